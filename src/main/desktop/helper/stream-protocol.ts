import type { HelperElement, HelperHit } from './protocol.ts'

/** The lines of the helpers that stay. Each line is one JSON object. */

/** What the focus guard takes. */
export type FocusGuardOrder =
  /** Guards the front, and goes on for the tail after a disarm. */
  | { op: 'arm'; exclude: number[]; tailMs: number }
  | { op: 'disarm' }
  /** Jarn itself is about to bring the process (or any) forward. */
  | { op: 'allow'; ms: number; pid?: number }
  /** Turns the "front" and "input" events on or off. */
  | { op: 'watch'; on: boolean }

export type FocusGuardEvent =
  /** Without a tap, the guard knows only how long nobody has touched anything. */
  | { event: 'ready'; tap: boolean }
  | { event: 'armed'; userApp?: string; userPid?: number }
  | {
      event: 'refront'
      app?: string
      bundle?: string
      pid: number
      restored: boolean
      toApp?: string
      to?: number
    }
  | { event: 'accept'; app?: string; pid: number; why: string }
  | { event: 'front'; app: string; bundle: string; pid: number; at: number }
  | { event: 'input'; kind: string; at: number }

/** Asked one at a time as `{id, request}`; answered as `{id, result}`. */
export type ObserveRequest =
  | { kind: 'windows' }
  | { kind: 'tabs' | 'terminal' | 'snapshot'; app?: string; pid?: number }
  | {
      kind: 'element'
      app?: string
      pid?: number
      elementId: string
      textRange?: { location: number; length: number }
    }
  | { kind: 'ocr'; region: { x: number; y: number; width: number; height: number } }
  | { kind: 'wait_for_change'; app?: string; pid?: number; sinceVersion: string; timeoutMs?: number }

export interface ObserveResult {
  status: 'ok' | 'partial' | 'unavailable' | 'ambiguous' | 'failed' | 'invalid'
  observationId: string
  observedAt: number
  source?: string
  partial?: boolean
  data?: unknown
  /** What a "wait_for_change" waits to see changed. */
  version?: string
}

interface OfWindow {
  pid: number
  windowId: number
}

export interface ControlMutation extends OfWindow {
  /** The inspection in whose rows `target` counts. */
  sequence: number
  target: number
  action: 'insert-text' | 'set-value' | 'keys' | 'press'
  text?: string
  keys?: string[]
  /** The menu commands that the chords stand for. */
  menuPaths?: Record<string, string[]>
}

/** Asked as `{id, request}`, several at once; answered as `{id, result}`. */
export type ControlRequest =
  | ({ kind: 'window-inspect' | 'background-probe' } & OfWindow)
  | ({ kind: 'mutate' } & ControlMutation)
  | ({ kind: 'menu-shortcut'; keys: string[] } & OfWindow)
  /** Replaces the processes in which the person's own input is told. */
  | { kind: 'control-watch'; pids: number[] }

interface ControlReceipt {
  delivery: 'exact' | 'posted-unverified' | 'sent-unconfirmed' | string
  focusDisturbed: boolean
  settleMs: number
  settledBy: string
  target?: HelperHit
}

export interface ControlResults {
  'window-inspect': {
    sequence: number
    partial: boolean
    rows: (HelperElement & { index: number })[]
    stats?: { nodes: number; axCalls: number; ms: number }
  }
  mutate: { receipt: ControlReceipt }
  'menu-shortcut': { items: { combo: string; path: string[]; keys?: string; timedOut?: boolean }[] }
  'background-probe': {
    listen: boolean
    records: boolean
    getWindow: boolean
    postToPid: boolean
    window: string
  }
  'control-watch': { tap: boolean; syntheticFocus: boolean }
}

export type ControlResult<Kind extends keyof ControlResults = keyof ControlResults> =
  ({ status: 'ok' } & ControlResults[Kind]) | { status: 'refused'; reason: string }

/** Told without having been asked. */
export interface ControlEvent {
  event: 'user-input'
  pid: number
  kind: string
  at: number
}
