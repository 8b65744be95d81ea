/*
 * Lets a page start, steer and follow the asks of the agent loop. `run` starts one, `onEvent`
 * reports what happens, `confirm` sends a reply back, and `stop`, `receipt`, `picture` and
 * `mayOpen` name the ask by its `askId`. Subscribe before calling `run`, so that no early event is
 * missed.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../shared/ipc/loop.ts'
import type { ConfirmReply, LoopEvent } from '../shared/loop/events.ts'
import type { StopCause } from '../shared/loop/outcome.ts'
import type { LoopRequest } from '../shared/loop/request.ts'
import type { StandingGrant } from '../shared/loop/standing-grant.ts'
import type { IpcClient } from './client.ts'

/** The agent loop, as `jarn.loop`. */
export function createLoop({ invokeOp, onDomainEvent }: IpcClient) {
  const { loop } = IPC_DOMAIN
  return {
    run: (request: LoopRequest) => invokeOp(loop, LOOP_IPC.run, request),
    stop: (askId: string, cause?: StopCause) => invokeOp(loop, LOOP_IPC.stop, askId, cause),
    // One method for both directions: true holds and false lets go, so a caller has to pair its
    // calls.
    hold: (isHeld: boolean) => invokeOp(loop, LOOP_IPC.hold, isHeld),
    confirm: (reply: ConfirmReply) => invokeOp(loop, LOOP_IPC.confirm, reply),
    // Events are not filtered by ask here, so the callback has to sort out the ones it cares
    // about.
    onEvent: (callback: (event: LoopEvent) => void) => onDomainEvent(loop, LOOP_IPC.event, callback),
    onDebugAsk: (callback: (text: string, heard?: string) => void) =>
      onDomainEvent(loop, 'jarn:debug:ask', callback),
    prewarm: () => invokeOp(loop, LOOP_IPC.prewarm),
    heard: (text: string) => invokeOp(loop, LOOP_IPC.heard, text),
    scope: () => invokeOp(loop, LOOP_IPC.scope),
    toggleScreenSight: () => invokeOp(loop, LOOP_IPC.toggleScreenSight),
    receipt: (askId: string) => invokeOp(loop, LOOP_IPC.receipt, askId),
    picture: (askId: string) => invokeOp(loop, LOOP_IPC.picture, askId),
    // Only forwards the question with the address and the texts seen so far, each with its source.
    // The decision is not made here, so wait for the answer before opening anything.
    mayOpen: (askId: string, address: string, seen: { text: string; from: string }[]) =>
      invokeOp(loop, LOOP_IPC.mayOpen, askId, address, seen),
    // With `Partial` every field may be missing, and even an empty object compiles.
    // `revokeStanding` later needs the id of a grant.
    grantStanding: (grant: Partial<StandingGrant>) => invokeOp(loop, LOOP_IPC.grantStanding, grant),
    standingGrants: () => invokeOp(loop, LOOP_IPC.standingGrants),
    revokeStanding: (id: string) => invokeOp(loop, LOOP_IPC.revokeStanding, id),
  }
}
