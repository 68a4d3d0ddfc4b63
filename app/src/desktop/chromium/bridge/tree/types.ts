// A page from outside as a screen reader meets it. The page's own world reads it, and the window makes it anew over the
// page's picture. It travels as plain data: what a page says is text there and never markup.

export interface TreeNode {
  /** Known only within its frame; 0 is the document itself. */
  id: number
  /** An ARIA role; '' for a stretch of text. */
  role: string
  /** '' where its parts say it. */
  name: string
  /** Left, top, width and height, from the corner of the node that it is a part of. */
  place: [number, number, number, number]
  /** Attributes of an element that tell of its state: `aria-…`, `lang` and `dir`. */
  states: Record<string, string>
  /** What it holds: text, and other nodes by their id. */
  parts: (string | number)[]
  /** It can have the focus. */
  takesKeys: boolean
  field: Field | null
  /** The name of the frame that it holds. */
  frame: string | null
}

export type Field =
  /** What is in it comes as `TreeText`, but never for a secret. */
  { kind: 'line' | 'lines' | 'secret'; look: BoxLook } | { kind: 'choice'; options: string[]; chosen: number }

/** With it a text breaks into the same lines as on the page, which are read one by one. */
export type BoxLook = Pick<CSSStyleDeclaration, 'font' | 'letterSpacing' | 'padding'>

/** What is different in one frame since it last told. */
export interface TreeNews {
  /** '' for the page itself, else its place among the frames, as in "0.2". */
  frame: string
  /** Nothing that was told before holds any more. */
  isNew: boolean
  nodes: TreeNode[]
  gone: number[]
  texts: TreeText[]
  /** What has the focus here; null when nothing has, or another frame does. */
  focus: number | null
  /** The `wish` of the last `focus` that this frame was asked for; 0 before the first. */
  heard: number
}

/** A change of what a field holds: `removed` letters from `at` on gave way to `text`. */
export interface TreeText {
  id: number
  at: number
  removed: number
  text: string
  start: number
  end: number
  /** How far it is scrolled down. */
  top: number
  /** Grows with each change of the text. */
  step: number
  /** Grows with each change that no `write` made. */
  turn: number
}

/** What a person does with a node, through a screen reader or the like. */
export type TreeAct =
  | { do: 'press'; id: number }
  | { do: 'focus'; id: number; wish: number }
  /** In the text as it was at that step. */
  | { do: 'select'; id: number; start: number; end: number; step: number }
  /**
   * The field is to hold that text, with its text cursor there, unless it has changed since that turn: then nothing of it
   * may be lost.
   */
  | { do: 'write'; id: number; text: string; cursor: number; turn: number }
  | { do: 'choose'; id: number; option: number }
  /** The keys come by Tab, or backwards. */
  | { do: 'enter'; back: boolean }

/** What is left for the engine to do, so that the page takes it for the person's own. */
export type TreeDeed = { press: { x: number; y: number } } | { write: string } | null
