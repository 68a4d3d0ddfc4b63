// The one object of an open cover. Every piece of the editor adds what it can do to it, and reaches the others through it.

import type { CoverAi, CoverDoc, CoversEvent } from '../../../../main/covers/types.ts'
import type { Analysis, PlacedBox } from '../../../covers/classic/index.ts'
import type { Prepared } from '../../../covers/letters.ts'
import type { Design, Reading } from '../../../covers/title-art/index.ts'
import type { Child } from '../../../kit/elements.ts'
import type { Art } from '../pictures.ts'

/** What the hand-overs and sharing may use of an open editor. */
export interface CoverEditor {
  /** Changed in place, and replaced whole by Undo and Redo: never hold it across a wait. */
  doc: CoverDoc
  /** Stores whatever has changed. Never rejects. */
  save(): Promise<void>
  /** The line under the cover; '' clears it. */
  setStatus(text: string): void
  /**
   * The cover at full size, encoded; `as` lays the same design out for another size. Null when it can't be drawn whole.
   * Ends as a Stop does when its title can't be set and the person would rather not go on.
   */
  fullSize(type: 'image/png' | 'image/jpeg', quality?: number, as?: string): Promise<Uint8Array | null>
}

/** An entry of the menu under "Use it"; `own` puts the cover on what it was made for. */
export interface CoverUse {
  icon?: string
  label: string
  run(): void
  own?: boolean
}

export type Side = 'words' | 'style'
export type Busy = 'art' | 'text' | ''
export type WordsKey =
  'title' | 'subtitle' | 'author' | 'narrator' | 'tagline' | 'series' | 'about' | 'artNote' | 'textNote'

export interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}

export interface EditorState {
  /** False once the editor is left: whatever was waited for is dropped. */
  alive: boolean
  art: Art
  /** The project names an artwork whose file is gone or damaged. */
  artLost: boolean
  /** Of the framed artwork, for classic lettering. */
  analysis: Analysis | null
  /** Where the words lie, in canvas pixels, before each is turned by its block's angle. */
  placed: PlacedBox[]
  /** The vector lettering on the screen, which may be a moment behind the design. */
  lettering: Prepared | null
  /** The cover's size on screen, and canvas pixels for each of those. */
  cw: number
  ch: number
  dpr: number
  /** The id of the chosen words, or ''. */
  sel: string
  tab: 'edit' | 'versions'
  /** "Move artwork" and "Move lettering"; never both. */
  artMode: boolean
  layerMode: boolean
  /** Drawn in place of the project's design while words are being sized by hand. */
  preview: Design | null
  /** A centred line has snapped to the middle. */
  guide: boolean
  /** The ids of the designs on offer under the cover. */
  options: string[]
  ai: CoverAi
  aiKnown: boolean
  busy: Busy
  progress: string
  /** How far the drawing is, 0 to 100. */
  pct: number
  stopAsked: boolean
  /** The wishes for the lettering that the last classic design followed. */
  heededNote: string
  /** Why the last drawing came to nothing; '' when it didn't, or another picture was taken since. */
  artFailed: string
  /** A drawing that began before this editor opened is waited for. */
  watching: boolean
  /** A picture is being chosen or brought in: a second press would ask for it twice. */
  bringing: boolean
  exporting: boolean
  /** A change in plain words is being asked for, and its words. */
  chatBusy: boolean
  chatPending: string
  /** Snapshots, oldest first. */
  undo: string[]
  redo: string[]
  /** A change waits to be saved. */
  dirty: boolean
}

export interface Steps {
  /** An Undo step of what has changed: at once with `now`, else when the changes rest. */
  commit(now?: boolean): void
  /** Takes the step that waits, so that the next change is one of its own. */
  settle(): void
  /** What has changed counts as how it always was: no Undo leads back over it. */
  forgetChange(): void
  stepBack(): Promise<void>
  stepOn(): Promise<void>
}

/** Words, or all the lettering, picked up from the cover. */
export interface Lift {
  /** In screen pixels from where they were picked up. */
  move(dx: number, dy: number, scale?: number): void
  /** They stay as they are shown until the lettering has caught up with the design. */
  drop(): void
}

export interface Stage {
  /** Draws the cover at the next frame. */
  soon(): void
  /** Draws it once its typefaces are there. */
  repaint(): Promise<void>
  paintOverlay(): void
  /** Without an id, all the lettering. */
  lift(id?: string): Lift
  /** Around all the vector lettering, in screen pixels. */
  layerBox(): Box | null
}

export interface WordsPanel {
  /** Every field takes the project's text. */
  putTextsBack(): void
  /** Says under the Title field when the lettering on the screen has none of its letters. */
  noteUntitled(): void
  /** Nothing for a role without a field. */
  focusField(key: string, options?: { select?: boolean }): void
}

export interface Ground {
  /** Puts an artwork under the lettering, fitted to it. Neither draws nor takes a step. */
  useArt(file: string): Promise<void>
  /** Fits the lettering when the artwork, the part that shows or the cover's shape has changed. Each step does it. */
  fitLettering(): void
  /** The lettering that was put back was fitted to what now lies under it. */
  wasFitted(): void
}

export interface Making {
  loadAi(): Promise<void>
  setBusy(kind: Busy, text?: string): void
  /** Puts an artwork under the lettering and takes the step. */
  takeArt(file: string): Promise<void>
  createBoth(): Promise<void>
  newArtwork(): Promise<void>
  newLettering(options?: NewLettering): Promise<void>
  /** Without a path the person is asked for one. */
  ownPicture(path?: string): Promise<void>
  heard(message: CoversEvent): void
}

export interface NewLettering {
  /** From the genre's own looks, without the writer. */
  quick?: boolean
  /** Without a word in the status line. */
  quiet?: boolean
}

/** For vector lettering. */
export interface LetteringTools {
  isArt(): boolean
  newLettering(options?: NewLettering): Promise<void>
  /** Fits the lettering to the artwork in use; false for any other kind of lettering. */
  retune(): boolean
  readArt(): Reading | null
  panel(): Child
  /** The lettering on the screen has caught up: what the panel says of it follows. */
  shown(): void
  pointer(event: PointerEvent, overlay: HTMLElement): void
  /** True when the key was used. */
  key(event: KeyboardEvent): boolean
  /** The strip of designs on offer. */
  choices: HTMLElement
  paintChoices(): void
  /** Null when it can't be made whole. */
  svgFile(part: 'cover' | 'lettering'): Promise<{ svg: string; untitled: boolean } | null>
  askChange(words: string): Promise<void>
}

export interface Editor extends CoverEditor, EditorState, Steps, Stage, WordsPanel, Ground, Making {
  tools: LetteringTools
  /** Saves once the changes have rested. */
  saveSoon(): void
  /** '' drops the choice. */
  select(id: string): void
  /** At most one of the two ways of moving. */
  setMode(mode: 'art' | 'layer' | ''): void
  paintTools(): void
  paintSide(): void
  paintActions(): void
  /** A drawing is a step further. */
  paintProgress(): void
  /** In a narrow window, which of the two side panels shows. */
  showSide(side: Side): void
  /** Fires when the editor is left. */
  left: AbortSignal
}
