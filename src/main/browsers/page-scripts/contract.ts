// What the main process and the scripts in web pages send each other. A page may forge any reply.
import type { Frame } from '../../../shared/desktop/frame.ts'

/** The role that a script reports for a password field. */
export const SECURE_ROLE = 'axsecuretextfield'

export interface TabIdentity {
  url: string
  title: string
  /** Stored in the page by the read that identified it. A reloaded page has none. */
  nonce: string
}

/** Drops a leading unread counter or mark, which changes while the page stays the same. */
export const normalizeTitle = (title: string): string =>
  title.replace(/^\s*(?:\(\d+\+?\)|\[\d+\+?\]|[\u2022\u25cf*])\s*/, '').trim()

export interface PageGeometry {
  screenX: number
  screenY: number
  outerWidth: number
  outerHeight: number
  innerWidth: number
  innerHeight: number
  dpr: number
}

interface PageRevision {
  /** Identifies one document at one address. */
  document: string
  /** How often the address and the content have changed since the first read. */
  nav: number
  rev: number
  startedAt: number
  /** 0 until a change is seen. */
  changedAt: number
  /** When the first read began to watch for changes. */
  since: number
  readAt: number
  readyState: string
}

export interface PageControl {
  id: string
  role: string
  label: string
  /** In CSS pixels from the corner of the viewport. */
  box: Frame
  secure: boolean
  value?: string
  checked?: boolean | 'mixed'
  selected?: boolean
  expanded?: boolean
  url?: string
}

export interface MissingFrame {
  origin: string
  reason: 'same-origin' | 'cross-origin'
  box?: Frame
}

export interface PageDigest extends TabIdentity {
  geometry: PageGeometry
  revision: PageRevision
  controls: PageControl[]
  frames: { total: number; missing: MissingFrame[] }
}

export interface BrowserActRequest {
  target: { id?: string; document?: string }
  /** "verify" does nothing; it succeeds while the control is still where it was read. */
  action: 'click' | 'fill' | 'select' | 'verify'
  text?: string
}

export interface Readback {
  value?: string
  checked?: boolean
  moved?: boolean
  url?: string
}

export type ActReply = { ok: true; readback: Readback } | { ok: false; error: string; why?: string }

export interface NodeQuery {
  nodeId: string
  selector: string
}

/** What the bridge's scripts report of every element. */
export interface NodeFacts {
  nodeId: string
  backendNodeId: number
  role: string
  tag: string
  inputType?: string
  autocomplete?: string
  label: string
  disabled: boolean
  isDefaultButton?: true
  inForm?: true
}

export interface FrameNode extends NodeFacts {
  value?: string
  checked?: boolean
  /** In CSS pixels from the corner of the frame's viewport. */
  rect: Frame
  depth: number
}

export interface FrameSnapshot {
  url: string
  origin: string
  title: string
  nodes: FrameNode[]
}

/** Names a control by the id of a read, by a selector that matches it alone, or, without both, as the focused one. */
export interface ControlQuery {
  nodeId?: string
  selector?: string
}

export interface WorkerPageRow {
  nodeId: string
  role: string
  label: string
  inViewport: boolean
  value?: string
  checked?: boolean
  /** Where a link leads. */
  href?: string
  disabled?: true
}

/** A dialog that the page wanted to show, and that was answered without it. */
export interface PageDialogNote {
  kind: 'alert' | 'confirm' | 'prompt'
  message: string
}

export interface WorkerPageRead extends TabIdentity {
  rows: WorkerPageRow[]
  text: string
  dialogs: PageDialogNote[]
}

/** By what a press of the control is judged. */
export interface ControlFacts {
  label: string
  role: string
  tag: string
  /** An input's or a button's type. */
  type?: string
  /** The names that the page's code gives to the control and its picture. */
  hint?: string
  /** The words around it. */
  context: string
  /** The address to which it leads, if it is a link to another page. */
  leadsTo?: string
  /** Absent outside a form. */
  form?: {
    /** The label of its submit button, if it has one. */
    submit?: string
    /** It has a field for a payment card. */
    takesCard: boolean
    isSearch: boolean
  }
  /** Whether a field of the page, beside its search, holds text that a press may send. Absent where that isn't known. */
  isFilled?: boolean
  isPassword: boolean
}

export type ProbeReply = ({ ok: true } & ControlFacts) | { ok: false; error: string; count?: number }

export interface ControlAct extends ControlQuery {
  action: 'click' | 'fill' | 'press' | 'scroll'
  /** The control must still have this label. */
  label?: string
  text?: string
  key?: string
  /** For a scroll without a control. */
  pixels?: number
}
