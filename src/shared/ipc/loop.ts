import type { AskReceipt, LoopScope } from '../loop/controls.ts'
import type { ConfirmReply, LoopEvent } from '../loop/events.ts'
import type { LoopRunReply, StopCause } from '../loop/outcome.ts'
import type { LoopRequest } from '../loop/request.ts'
import type { StandingGrant } from '../loop/standing-grant.ts'

export const LOOP_IPC = {
  run: 'jarn:loop:run',
  prewarm: 'jarn:loop:prewarm',
  heard: 'jarn:loop:heard',
  stop: 'jarn:loop:stop',
  hold: 'jarn:loop:hold',
  confirm: 'jarn:loop:confirm',
  scope: 'jarn:loop:scope',
  toggleScreenSight: 'jarn:loop:toggleScreenSight',
  receipt: 'jarn:loop:receipt',
  picture: 'jarn:loop:picture',
  mayOpen: 'jarn:loop:mayOpen',
  grantStanding: 'jarn:loop:grantStanding',
  standingGrants: 'jarn:loop:standingGrants',
  revokeStanding: 'jarn:loop:revokeStanding',
  event: 'jarn:loop:event',
} as const

declare module './ipc.ts' {
  interface LoopOps {
    /** Replies when the ask has ended. */
    [LOOP_IPC.run]: (request: LoopRequest) => LoopRunReply
    [LOOP_IPC.prewarm]: () => void
    /** The words heard so far, while the user is still speaking. */
    [LOOP_IPC.heard]: (text: string) => void
    /** Returns whether something was stopped. */
    [LOOP_IPC.stop]: (askId: string, cause?: StopCause) => boolean
    /** While it is held, the running ask begins no step and no input. */
    [LOOP_IPC.hold]: (isHeld: boolean) => void
    /** Returns whether the reply answered the card on screen. */
    [LOOP_IPC.confirm]: (reply: ConfirmReply) => boolean
    [LOOP_IPC.scope]: () => LoopScope
    [LOOP_IPC.toggleScreenSight]: () => { screenSightPaused: boolean }
    [LOOP_IPC.receipt]: (askId: string) => AskReceipt | null
    /** The last picture of the screen that the ask's steps left, as a data URI. */
    [LOOP_IPC.picture]: (askId: string) => string | null
    /**
     * Whether the walkthrough of an ask may open an address that its model wrote. `seen` is what the model was shown of the
     * screen, and `from` the app or the page's address.
     */
    [LOOP_IPC.mayOpen]: (askId: string, address: string, seen: { text: string; from: string }[]) => boolean
    [LOOP_IPC.grantStanding]: (grant: Partial<StandingGrant>) => StandingGrant
    /** Those in force. */
    [LOOP_IPC.standingGrants]: () => StandingGrant[]
    /** Returns those that are left. */
    [LOOP_IPC.revokeStanding]: (id: string) => StandingGrant[]
  }

  interface LoopEvents {
    [LOOP_IPC.event]: (event: LoopEvent) => void
    /** An ask from the debug server. With `heard`, the transcript before any edit, it counts as spoken. */
    'jarn:debug:ask': (text: string, heard?: string) => void
  }
}
