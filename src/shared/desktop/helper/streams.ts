import type { HelperElement, HelperHit } from './commands.ts'

/** The protocols of the persistent helpers. Each line is one JSON object. */

/** The focus guard's commands. */
export type FocusGuardOrder =
  /** Guards the front, and continues for the tail time after a disarm. */
  | { op: 'arm'; exclude: number[]; tailMs: number }
  | { op: 'disarm' }
  /** Jarn itself is about to bring the process (or any) forward. */
  | { op: 'allow'; ms: number; pid?: number }
  /** Turns the "front" and "input" events on or off. */
  | { op: 'watch'; on: boolean }

export type FocusGuardEvent =
  /** Without a tap, the guard knows only the system's idle time. */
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

/** Sent one at a time as `{id, request}`; answered as `{id, result}`. */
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
  /** The version that a "wait_for_change" waits to change. */
  version?: string
}

interface OfWindow {
  pid: number
  windowId: number
}

export interface ControlMutation extends OfWindow {
  /** The inspection whose rows `target` indexes. */
  sequence: number
  target: number
  action: 'insert-text' | 'set-value' | 'keys' | 'press'
  text?: string
  keys?: string[]
  /** The menu commands that the chords stand for. */
  menuPaths?: Record<string, string[]>
}

/** Sent as `{id, request}`, several at once; answered as `{id, result}`. */
export type ControlRequest =
  | ({ kind: 'window-inspect' | 'background-probe' } & OfWindow)
  | ({ kind: 'mutate' } & ControlMutation)
  | ({ kind: 'menu-shortcut'; keys: string[] } & OfWindow)
  /** Replaces the list of processes for which the user's own input is reported. */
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

/** An unsolicited event. */
export interface ControlEvent {
  event: 'user-input'
  pid: number
  kind: string
  at: number
}
