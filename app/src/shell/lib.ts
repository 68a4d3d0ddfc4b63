// The page's namespace `QF`: the kit that every screen is made with, the registry of the screens, and what screens and
// frame offer each other. A module adds its members here and to the type from its own file:
//
//   declare module './lib.ts' { interface Forge { share(thing: Thing): Promise<void> } }
//   QF.share = async thing => { … }

import { linkIn } from '../common/link-in.ts'
import type { Workspace } from '../common/records/route.ts'
import type { Api, Events } from '../main/context.ts'
import type { ScreenRoute } from './frame/routes.ts'
import { ago, firstName } from './kit/dates-and-names.ts'
import { add, btn, type Child, clear, h, icon, iconBtn, mark } from './kit/elements.ts'
import { closeMenu, cover, menu, sheet, toast } from './kit/overlays.ts'
import { redraw } from './kit/redraw.ts'
import { WS } from './workspaces.ts'

export type Answer<Method extends keyof Api> = Awaited<ReturnType<Api[Method]>>

/** All that the page gets of the world outside, as the global `qf`. */
export interface Bridge {
  readonly platform: string
  readonly version: string
  call<Method extends keyof Api>(method: Method, ...args: Parameters<Api[Method]>): Promise<Answer<Method>>
  /** `QF.on` is the handier one: it answers at once. */
  on(channel: string, listener: (payload: unknown) => void): Promise<() => void>
  /** The path on disk of a dropped file; '' when it has none. */
  pathFor(file: File): Promise<string>
}

declare global {
  const qf: Bridge
}

/** A screen registers itself in `QF.pages`; all but `render` is optional, and called at the moments named. */
export interface Screen {
  render(root: HTMLElement, route: ScreenRoute): void
  /** Another screen takes its place. */
  leave?(): unknown
  /** For the top bar of screens that show one thing. */
  title?(): string
  /** Main buttons for the top bar. */
  actions?(): Child
  /** Every message of the channel it belongs to. */
  heard?(message: unknown): void
  /** A list changed somewhere in the suite. */
  changed?(what?: string): void
  recents?(): void
  /** The account may have another name: only that is drawn anew, whatever the person typed meanwhile stays. */
  account?(): void
  ai?(): void
  reload?(): unknown
  /** A studio is about to show something else. */
  led?(ws: Workspace): void
  /** The person signed out: whatever was theirs is dropped. */
  forget?(): void
}

type Listener = (payload: never) => void

const listeners = new Map<string, Set<Listener>>()

/** Hears one channel of the main process; answers a function that ends it. A listener that fails never stops the others. */
function on<Channel extends keyof Events>(channel: Channel, listener: (payload: Events[Channel]) => void) {
  const heard = listeners.get(channel) ?? new Set<Listener>()
  if (!listeners.has(channel)) {
    listeners.set(channel, heard)
    qf.on(channel, payload => {
      for (const each of [...heard]) {
        try {
          each(payload as never)
        } catch (error) {
          console.error(error)
        }
      }
    })
  }
  heard.add(listener)
  return () => {
    heard.delete(listener)
  }
}

const kit = {
  pages: {} as Record<string, Screen | undefined>,
  WS,
  h,
  add,
  clear,
  btn,
  iconBtn,
  icon,
  mark,
  toast,
  cover,
  sheet,
  menu,
  closeMenu,
  redraw,
  ago,
  firstName,
  linkIn,
  on,
  call: ((method, ...args) => qf.call(method, ...args)) as Bridge['call'],
}

type Kit = typeof kit
export interface Forge extends Kit {}

/** Members of the frame and the screens are there once their scripts have loaded. */
export const QF = kit as Forge

export { takeTurns } from './kit/turns.ts'
export { isWorkspace, WORKSPACES, WS } from './workspaces.ts'
