/*
 * Connects the overlay's page to the events it draws and carries its answers back. One helper
 * makes the subscriptions, and the callback types come from `OverlayEvents`, so a changed event
 * payload is changed there. The page subscribes, then calls `overlayReady`, and during a workspace
 * pick it reports through `workspacePickToggle` and `workspacePickDone`.
 */
import { type ArgumentsOf, IPC_DOMAIN, type OverlayEvents } from '../shared/ipc/ipc.ts'
import {
  OVERLAY_AGENT_CURSOR_CHANNEL,
  OVERLAY_POINTER_CHANNEL,
  OVERLAY_POINTER_HIDE_CHANNEL,
} from '../shared/ipc/overlay.ts'
import {
  OVERLAY_PICK_CHANNEL,
  OVERLAY_PICK_HIDE_CHANNEL,
  OVERLAY_PICK_SELECTION_CHANNEL,
  OVERLAY_READY_CHANNEL,
  PICK_DONE_CHANNEL,
  PICK_TOGGLE_CHANNEL,
} from '../shared/ipc/workspaces.ts'
import type { AppKey } from '../shared/workspaces/workspaces.ts'
import type { IpcClient } from './client.ts'

/** The events that the overlay's page draws, and its answers. */
export function createJarnOverlay({ invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { overlay } = IPC_DOMAIN
  // Works in two steps: `on(ev)` fixes the event, and the function it returns takes the callback.
  // For `on('overlay:ring')` the callback's parameters are the arguments that `OverlayEvents`
  // lists for that name, and a name that is no key of it does not compile. Building the object
  // below subscribes to nothing yet; that happens when the page calls a member.
  const on =
    <Ev extends keyof OverlayEvents>(ev: Ev) =>
    (callback: (...args: ArgumentsOf<OverlayEvents[Ev]>) => void) =>
      onDomainEvent(overlay, ev, callback)
  return {
    onRing: on('overlay:ring'),
    onRingFade: on('overlay:ringFade'),
    onRingHide: on('overlay:ringHide'),
    onRings: on('overlay:rings'),
    onSnow: on('overlay:snow'),
    onSwirlTrail: on('overlay:swirlTrail'),
    onFlightTrail: on('overlay:flightTrail'),
    onExitFlight: on('overlay:exitFlight'),
    onCoachStep: on('overlay:coachStep'),
    onScene: on('overlay:scene'),
    onSketch: on('overlay:sketch'),
    closeSketch: () => invokeOp(overlay, 'jarn:overlay:closeSketch'),
    onAgentCursor: on(OVERLAY_AGENT_CURSOR_CHANNEL),
    onSettingsPointer: on(OVERLAY_POINTER_CHANNEL),
    onSettingsPointerHide: on(OVERLAY_POINTER_HIDE_CHANNEL),
    onWorkspacePick: on(OVERLAY_PICK_CHANNEL),
    onWorkspacePickSelection: on(OVERLAY_PICK_SELECTION_CHANNEL),
    onWorkspacePickHide: on(OVERLAY_PICK_HIDE_CHANNEL),
    // Reports one application and its new state, while `workspacePickDone` carries the whole list.
    workspacePickToggle: (toggle: { key: AppKey; selected: boolean }) =>
      sendOp(overlay, PICK_TOGGLE_CHANNEL, toggle),
    // `apps` is required even with `cancelled` set, so a cancelled pick still sends an array,
    // which may be empty.
    workspacePickDone: (answer: { apps: AppKey[]; cancelled?: boolean }) =>
      sendOp(overlay, PICK_DONE_CHANNEL, answer),
    /** Call this after subscribing to the events above. */
    overlayReady: () => sendOp(overlay, OVERLAY_READY_CHANNEL),
  }
}
