/*
 * Types how a page starts a computer turn, cancels it and hands over a picture. These requests are
 * entries of `PlainChannels` and give back a result, while text and block progress arrive
 * separately as a loop event. The `requestId` joins the two: the page picks it, gets it back in
 * the events, and cancels by it.
 */
import type { JsonObject } from '../util/json.ts'

/** Computer turns that a page runs through the main process. `event` travels on the loop domain. */
export const COMPUTER_TURN_CHANNELS = {
  call: 'jarn:computerTurn:call',
  stream: 'jarn:computerTurn:stream',
  cancel: 'jarn:computerTurn:cancel',
  putFrame: 'jarn:computerTurn:putFrame',
  event: 'jarn:computerTurn:event',
} as const

/**
 * A list of values, not just a type, so code can test a mode at run time; `ComputerTurnCall.mode`
 * derives from it and follows a new entry.
 */
export const TURN_EDGE_MODES = ['turn', 'plan', 'verify', 'generate'] as const

export interface ComputerTurnCall {
  /** Unique among the page's running calls. */
  requestId: string
  mode: (typeof TURN_EDGE_MODES)[number]
  request: JsonObject
  headers?: { model?: string; claudeModel?: string; askId?: string }
  timeoutMs?: number
}

export interface TurnBlockEvent {
  index: number
  type: string
  name?: string
  atMs: number
  phase: 'start' | 'stop'
}

export type ComputerTurnEvent = { requestId: string } & (
  | { kind: 'text'; delta: string; full: string }
  | ({ kind: 'block' } & TurnBlockEvent)
)

export interface PageFrame {
  askId: string
  /** Base64 or a data URL. */
  data: string
  width?: number
  height?: number
}

declare module './ipc.ts' {
  interface PlainChannels {
    [COMPUTER_TURN_CHANNELS.call]: (call: ComputerTurnCall) => object
    [COMPUTER_TURN_CHANNELS.stream]: (call: ComputerTurnCall) => object
    [COMPUTER_TURN_CHANNELS.cancel]: (requestId: string) => boolean
    [COMPUTER_TURN_CHANNELS.putFrame]: (frame: PageFrame) => { handle: string }
  }
  interface LoopEvents {
    [COMPUTER_TURN_CHANNELS.event]: (event: ComputerTurnEvent) => void
  }
}
