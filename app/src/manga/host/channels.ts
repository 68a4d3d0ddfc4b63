// All that the site's manga pages and the main process say to each other. Types only: the bridge sends what they say,
// and the host checks every value again when it arrives.

import type { Refusal } from '../../common/result.ts'

/** How the workspace's AI runs: on this computer, with the person's own key, hosted, or not chosen yet. */
export type MangaRoute = 'local' | 'own_key' | 'plan' | ''
/** The studio knows only "here" and "online". */
export type StudioRoute = 'local' | 'plan' | ''
/** Which online AI it is, as the page notes it under `xm-ai-route`. */
export type PageRoute = 'xandrel' | 'own' | ''
export type Mode = 'local' | 'cloud'

/**
 * `desktop.start` in the bridge, worked out afresh for each document; an empty record off the site's origin. The two
 * sheets travel apart because the frame's begins with an import. `shipped.ts` says where their files lie.
 */
export type Boot = {
  /** The site's frame sheet; may be empty. */
  css: string
  /** The suite's own sheet; may be empty. */
  own: string
  dark: boolean
  route: MangaRoute
  pageRoute: PageRoute
  signedIn: boolean
  /** The suite's version. */
  qf: string
}

// Local AI

export interface EngineStatus {
  state: string
  model?: string
  variant?: string
  perPicture?: true
}

/** The part of a writer that reads pictures. */
export interface Vision {
  ready: boolean
  canGet: boolean
  sizeMB: number
  downloading: boolean
  /** 0 to 99. */
  pct: number
  /** The writer's name. */
  model: string
}

/** `mode` is what is in effect: 'local' needs the route and a model. Ids are '' where there is none. */
export interface LocalAiState {
  available: boolean
  mode: Mode
  active: string
  models: { id: string; name: string; secondsPerPanel: number; refs: boolean }[]
  /** The art model in use draws from reference pictures. */
  refs: boolean
  engine: EngineStatus
  text: {
    available: boolean
    mode: Mode
    active: string
    models: { id: string; name: string }[]
    engine: EngineStatus
    vision: Vision
  }
  updates: 0
  /** Whether a model of each kind suits this computer; null until it has been checked. */
  fits: { art: boolean; text: boolean } | null
  route: StudioRoute
  downloading: { count: number; pct: number } | null
}

export interface PanelRequest {
  /** Up to 8,000 characters. */
  prompt: string
  /** For a model that reads tags; up to 2,000, as is `negative`. */
  shortPrompt: string
  negative: string
  /** '1:1'. */
  aspect: string
  /** -1: any. */
  seed: number
  /** '' for the one in use. */
  model: string
  adult: boolean
  /** Two at most: PNG or JPEG data addresses under 4,000,000 characters. */
  refs: { url: string; name: string }[]
}

export interface ChatRequest {
  /** Twelve at most, each of up to 24,000 characters and two data addresses under 3,000,000. */
  messages: { role: string; content: string; images: string[] }[]
  maxTokens: number
  temperature: number
  json: boolean
  model: string
}

export interface LocalAiFailure {
  ok: false
  error: string
  code?: 'unsupported' | 'no_model' | 'no_vision' | 'adult_minor' | 'store_content'
  cancelled?: boolean
  lowMemory?: boolean
  /** With 'no_vision'. */
  canGet?: boolean
  sizeMB?: number
}

interface Made {
  ok: true
  seconds: number
  model: string
  modelName: string
}

export type PanelResult = (Made & { dataUrl: string; width: number; height: number; note: '' }) | LocalAiFailure
export type ChatResult = (Made & { text: string }) | LocalAiFailure
export type VisionResult =
  | { ok: true; ready: true }
  | { ok: true; download: { id: string; state: string; received: number; total: number }; sizeMB: number }
  | LocalAiFailure

export interface PanelProgress {
  stage: 'queued' | 'loading' | 'sampling' | 'decoding'
  /** Steps, while sampling. */
  completed: number | null
  total: number | null
  seconds: number
  /** False: the wait is over, however it ended. */
  waitingForMemory?: boolean
  note?: string
}

/** The studio's own switches. `active` and `activeText` name the art model and the writer. */
export interface SwitchPatch {
  mode?: Mode
  active?: string
  textMode?: Mode
  activeText?: string
  route?: 'local' | 'plan'
}

export interface Switches {
  mode: Mode
  active: string
  textMode: Mode
  activeText: string
  route: StudioRoute
  wantMode: Mode
  wantTextMode: Mode
  keepLoadedMinutes: 0
  compute: 'auto'
  computeChoices: []
}

// The person's own keys. No key ever goes to a page.

export type KeyJob = 'text' | 'image'
/** An empty model is the company's recommended one. */
export type KeyChoice = Partial<Record<KeyJob, { provider: string; model: string }>>

export interface MaskedKey {
  provider: string
  label: string
  mask: string
}

/** With `has`, it also names the main key. */
export interface KeyStatus extends Partial<MaskedKey> {
  has: boolean
  multi?: true
  keys: MaskedKey[]
  choice: KeyChoice
  /** Keys from before accounts were told apart. */
  unclaimed?: MaskedKey[]
}

export type KeyResult = { ok: true; status: KeyStatus } | { ok: false; error?: string; status?: KeyStatus }
export type KeyTest = { ok: true; unchecked?: true } | Refusal

// Sharing

export type ShareSize = 'square' | 'story' | 'wide'
export type ShareNetwork =
  | 'x'
  | 'facebook'
  | 'instagram'
  | 'threads'
  | 'bluesky'
  | 'reddit'
  | 'pinterest'
  | 'linkedin'
  | 'tumblr'
  | 'whatsapp'
  | 'telegram'
  | 'email'

export interface ShareRequest {
  /** 'more' is the share menu of macOS. */
  target: ShareNetwork | 'copy' | 'save' | 'more'
  /** '' for the target's own. */
  size: ShareSize | ''
  text: string
  url: string
}

export type LinkAction = 'make' | 'status' | 'stop'

export interface LinkResult {
  ok: boolean
  /** After 'status'. */
  saved?: boolean
  shared?: boolean
  url?: string
  /** After 'make': this save went through, so the link shows the newest pages. */
  fresh?: boolean
  /** Why the save did not. */
  error?: string
  /** 'signed_out', 'not_saved', 'failed', or a sentence of the site's. */
  reason?: string
}

// Settings, help and files

export type SettingName = 'theme' | 'uiZoom' | 'lastStudio'

/** A value as text, and when it last changed (ms since 1970). */
export interface Stamped {
  v: string
  t: number
}

export type Place =
  'back' | 'ai' | 'settings' | 'signin' | 'signout' | 'home' | 'memory' | 'studio' | 'library' | 'gallery'

/** The help actions that the page carries out itself, by pressing the studio's control. */
export type PageCommand =
  | 'feedback'
  | 'morvith'
  | 'keys'
  | 'new-project'
  | 'save-manga'
  | 'export'
  | 'share'
  | 'outline'
  | 'cast'
  | 'project-settings'
  | 'versions'
  | 'check'
  | 'read-mode'
  | 'studio-options'

export interface SupportRequest {
  report: boolean
  summary: string
  message: string
  context: string
}

export interface SavedExport {
  /** For `xm:download-act`; 0 when it failed. */
  id: number
  name: string
  /** "Downloads › Quillane Forge". */
  where: string
  state: 'saved' | 'shown' | 'failed'
  mac: boolean
}

export type BlockedKind = 'art' | 'text' | 'help' | 'unlisted'

/** `desktop.request`. A sender that is refused is answered null: see `ipc-guard.ts`. */
export interface Asked {
  'xm:share': (request: ShareRequest) => { ok: boolean; message: string }
  'xm:share-link': (action: LinkAction) => LinkResult
  'xm:lai-state': () => LocalAiState
  'xm:lai-generate': (request: PanelRequest) => PanelResult
  /** Both stops answer whether there was something to stop. */
  'xm:lai-stop': () => boolean
  'xm:lai-chat': (request: ChatRequest) => ChatResult
  'xm:lai-chat-stop': () => boolean
  'xm:lai-get-vision': () => VisionResult
  /** `note` is the page's `xm-ai-route` at that moment. */
  'xm:lai-set': (patch: SwitchPatch, note: string) => Switches
  'xm:ownkey-status': () => KeyStatus
  'xm:ownkey-set': (provider: string, key: string) => KeyResult
  /** '' removes them all. */
  'xm:ownkey-remove': (provider: string) => KeyResult
  'xm:ownkey-choose': (choice: Partial<Record<KeyJob, { provider: string; model?: string }>>) => KeyResult
  /** An empty key tries the saved one. */
  'xm:ownkey-test': (provider: string, key: string) => KeyTest
  /** Counts only while the suite can't tell the account itself. */
  'xm:ownkey-owner': (tag: string) => KeyResult
  'xm:ownkey-claim': () => KeyResult
  'xm:ownkey-drop': () => KeyResult
  'xm:settings-get': () => Record<SettingName, Stamped>
  'xm:settings-set': (changes: Partial<Record<SettingName, Stamped>>) => { ok: boolean; applied: SettingName[] }
  'xm:settings-reset': () => { ok: true }
  /** Once, and only to the support page. */
  'xm:error-report': () => { summary: string; text: string } | null
  'xm:suite-open': (what: { app: string; link: string; web: string }) => { how: 'app' | 'none' }
}

/** `desktop.send`. */
export interface Told {
  'xm:download-act': [id: number, act: 'open' | 'show']
  'xm:show-exports': []
  'xm:open-file-ready': []
  'xm:keep-awake': [on: boolean]
  /** 0 to 1 a bar, 2 work without a count, -1 none. */
  'xm:progress': [share: number]
  'xm:notify': [title: string, body: string]
  'xm:share-copy-link': [address: string]
  'xm:error-report-sent': []
  'xm:open-support': [request: SupportRequest]
  'xm:log': [level: 'error' | 'warn' | 'info', source: string, message: string]
  'xm:help-action': [name: string]
  'xm:go': [place: Place]
  /** Older pages send these two; nothing comes of them. */
  'xm:morvith-access': [access: { locked: boolean; reason: string }]
  'xm:onboarded': [value: string]
}

/** `desktop.on`: what the host tells the page. */
export interface HostEvents {
  'xm:lai-changed': [state: LocalAiState]
  'xm:lai-progress': [progress: PanelProgress]
  /** Never for a change that the page asked for. */
  'xm:route': [route: { page: PageRoute; studio: StudioRoute }]
  'xm:ai-blocked': [refusal: { kind: BlockedKind; label: string; message: string }]
  'xm:download': [file: SavedExport]
  'xm:save-cancelled': []
  'xm:open-file': [file: { name: string; bytes: Uint8Array }]
  'xm:settings-changed': [change: Stamped & { name: SettingName }]
  'xm:cmd': [name: PageCommand]
}

/** All that the bridge hears: the suite's frame tells every site page two things more. */
export interface Heard extends HostEvents {
  'xt:theme': [look: { theme: string; dark: boolean }]
  'xt:app-cmd': [name: string]
}
