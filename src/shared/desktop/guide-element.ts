import type { Frame } from './frame.ts'

/** Identifies an element to the source that reported it. */
export interface ElementTarget {
  source?: 'ax' | 'dom' | 'text'
  id?: string
  pid?: number
  windowId?: number
  /** The address of the page that the element belongs to. */
  document?: string
  selector?: string
}

/** How far an element is scrolled, in percent; an axis is absent where it doesn't scroll. */
interface ScrollPosition {
  v?: number
  h?: number
}

/** What the system's accessibility tree says of an element beside its name and value. */
export interface ElementFacts {
  role?: string
  subrole?: string
  /** The button that Return presses. */
  isDefault?: boolean
  checked?: boolean | 'mixed'
  selected?: boolean
  expanded?: boolean
  scroll?: ScrollPosition
  keys?: string
  /** A dialog covers it. */
  blocked?: boolean
  url?: string
  /** It lies in another application's window, or in one of Jarn's own. */
  elsewhere?: 'app' | 'jarn'
}

/** An element's state as sent to the model, without private text. */
export interface AxRowState {
  checked?: boolean | 'mixed'
  selected?: true
  expanded?: true
  scroll?: ScrollPosition
  keys?: string
  blocked?: true
  value?: string
}

/** One element of a numbered list of what is on the screen. */
export interface GuideElement {
  index: number
  label: string
  tag: string
  bbox: Frame
  /** The box to ring, where that isn't `bbox`. */
  highlightBbox?: Frame
  inViewport: boolean
  enabled?: boolean
  value?: string
  ax?: ElementFacts
  state?: AxRowState
  target?: ElementTarget
  /** Identifies the same element in later lists. */
  handleId?: string
  rowId?: string
  pid?: number
  role?: string
  /** "pixel": text that was read from the picture, with no element behind it. */
  source?: 'ax' | 'pixel'
  pixelId?: string
  confidence?: number
}

/** The tags of read-only text elements. */
export const AX_TEXT_TAGS: ReadonlySet<string> = new Set(['text', 'statictext', 'heading', 'paragraph'])

/** The maximum length of a control's label. A window's texts are not truncated. */
export const CONTROL_LABEL_MAX = 120
