/*
 * Stands in for the main process, so that the island's page can run against a fake bridge.
 * `playMainProcess` registers answers for the auth and island calls, then waits: nothing is
 * emitted until the page reports that it listens. Mode changes run through the main process's own
 * geometry functions, on a display made up from the page's `screen`. The caller gets the bridge
 * back together with `update`, which pushes later states to the page.
 */
import { boundsForOn, maxHeightOn, stageEnvelope } from '../../main/surfaces/island/geometry.ts'
import type { Display, Rectangle } from '../../platform/screen.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IslandSafeArea } from '../../shared/island/sizes.ts'
import type { IslandState } from '../../shared/island/state.ts'
import { installFakeBridge } from '../shared/bridge/fake-bridge.testing.ts'

export const NO_CUTOUT: IslandSafeArea = { top: 0, halfWidth: 0, fit: null }
export const CUTOUT: IslandSafeArea = { top: 38, halfWidth: 105, fit: null }

function displayOfPage(): Display {
  // Read again at each call, so a changed screen size counts from the next request on. The work
  // area equals the full bounds, so nothing is set aside for a menu bar or taskbar.
  const { width, height } = screen
  const bounds = { x: 0, y: 0, width, height }
  return { id: 1, label: '', scaleFactor: 1, bounds, workArea: bounds, builtIn: true }
}

interface PlayOptions {
  state?: IslandState
  safeArea?: IslandSafeArea
  signedIn?: boolean
  platform?: 'darwin' | 'win32'
  /** Receives the size that the island's window would get. */
  onWindowSize?(size: Pick<Rectangle, 'width' | 'height'>): void
  /** Runs once the page listens and is shown. */
  onShown?(): void
}

/** Plays the main process for the island's page: shows it with a state, and takes every ask and answer. */
export function playMainProcess(options: PlayOptions = {}) {
  const { state = {}, safeArea = NO_CUTOUT, signedIn = true, platform, onWindowSize, onShown } = options
  const { auth, island } = IPC_DOMAIN
  const bridge = installFakeBridge(platform)
  const update = (patch: IslandState) => bridge.emit(island, 'island:update', patch)

  const session = { email: 'ada@example.com', userId: 'ada', expiresAt: '', lifecycle: 'signed-in' } as const
  bridge.answer(auth, 'jarn:auth:session', () => (signedIn ? session : null))
  bridge.answer(auth, 'jarn:auth:offeredProviders', () => ['google', 'apple'])
  bridge.answer(island, 'jarn:island:listening', () => {
    // The order matters: safe area, then state, then the shown event. `onShown` comes last, so a
    // callback can count on all three having been emitted.
    bridge.emit(island, 'island:safeArea', { maxHeight: maxHeightOn(displayOfPage()), ...safeArea })
    update(state)
    bridge.emit(island, 'island:shown')
    onShown?.()
  })
  bridge.answer(island, 'jarn:island:setMode', (mode, heightOverride, widthOverride) => {
    const display = displayOfPage()
    // The page is told just the granted height, while `onWindowSize` receives the envelope worked
    // out from the granted bounds.
    const granted = boundsForOn(display, safeArea, { mode, heightOverride, widthOverride })
    onWindowSize?.(stageEnvelope(granted, display, safeArea))
    return granted.height
  })
  bridge.answer(island, 'jarn:island:submitAsk', () => ({ ok: true }))
  bridge.answer(island, 'jarn:island:answer', () => ({ ok: true }))
  bridge.answer(island, 'jarn:island:endVoice', () => ({ ok: true }))
  for (const op of ['nudgeFocus', 'cancelTask', 'dismiss', 'endPeek', 'endRealtime'] as const) {
    bridge.answer(island, `jarn:island:${op}`, () => {})
  }
  return { ...bridge, update }
}
