/*
 * Answers overlay calls while nothing is drawn: the window getters give null, and most other calls
 * do nothing.
 */
import type { AppWindow } from '../../platform/windows.ts'

/** Rings, pointers and everything else that is drawn over the screen. */
export const overlay = {
  getOverlayWindow: (): AppWindow | null => null,
  ensureOverlayWindow: (): AppWindow | null => null,
  // Throws because its return type, unlike that of the getters above, doesn't allow null.
  createPickOverlayWindow(): AppWindow {
    throw new Error('There are no overlays yet')
  },
  // Has a real effect: the window passed in is destroyed.
  destroyExtraOverlay(window: AppWindow) {
    window.destroy()
  },
  stopRingTracker() {},
  hlClear() {},
  pointAgentCursor() {},
  showActionCompanion() {},
  highlightTargets: async () => ({
    ok: false,
    drawn: [],
    missed: [{ reason: 'no-overlay-handler' }],
    queued: [],
  }),
  hideSettingsPointer() {},
  sendFlightTrailPoint() {},
  sendSwirlTrail() {},
  clearSwirlTrail() {},
  stopSnow: () => false,
}
