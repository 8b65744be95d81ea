/*
 * Maps the overlay's methods onto channels of the overlay IPC domain. Calls pass their arguments
 * unchanged to invokeOp, while the on-methods hand their callback to onDomainEvent for traffic the
 * other way. Coach actions and snow have both sides, with one channel for sending and another for
 * receiving.
 */
import type { Frame } from '../shared/desktop/frame.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { HighlightTarget, RingSignal } from '../shared/ipc/overlay.ts'
import type { HighlightAnchor } from '../shared/overlay/highlight/anchors.ts'
import type { SceneOp } from '../shared/overlay/scene/types.ts'
import type { SnowPayload } from '../shared/overlay/snow/state.ts'
import type { CoachAction, CoachStepCard } from '../shared/overlay/step-card.ts'
import type { IpcClient } from './client.ts'

/** Drawing over other apps. */
export function overlayMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { overlay } = IPC_DOMAIN
  return {
    // The anchor may be left out or hold just some of its fields. No defaults are filled in on
    // this side.
    overlayRing: (rect: Frame, anchor?: Partial<HighlightAnchor>) =>
      invokeOp(overlay, 'jarn:overlay:ring', rect, anchor),
    overlayHideRing: () => invokeOp(overlay, 'jarn:overlay:hideRing'),
    overlayHighlight: (targets: HighlightTarget[]) => invokeOp(overlay, 'jarn:overlay:highlight', targets),
    onRingSignal: (callback: (signal: RingSignal) => void) =>
      onDomainEvent(overlay, 'overlay:ringSignal', callback),
    // Null is accepted in place of a card and is sent like one, not filtered out here.
    showCoachStep: (card: CoachStepCard | null) => invokeOp(overlay, 'jarn:overlay:coachStep', card),
    overlayCoachNext: (action: CoachAction) => invokeOp(overlay, 'jarn:overlay:coachNext', action),
    overlaySetInteractive: (on: boolean) => invokeOp(overlay, 'jarn:overlay:setInteractive', on),
    onCoachAction: (callback: (action: CoachAction) => void) =>
      onDomainEvent(overlay, 'overlay:coachAction', callback),
    // The payload is unknown and reaches the callback unchecked, so the callback must narrow it
    // before use.
    onDebugAnnotate: (callback: (payload: unknown) => void) =>
      onDomainEvent(overlay, 'jarn:debug:annotate', callback),
    overlaySceneOp: (op: SceneOp) => invokeOp(overlay, 'jarn:overlay:scene', op),
    overlaySnow: (snow: SnowPayload) => invokeOp(overlay, 'jarn:overlay:snow', snow),
    onSnow: (callback: (snow: SnowPayload) => void) => onDomainEvent(overlay, 'overlay:snow', callback),
  }
}
