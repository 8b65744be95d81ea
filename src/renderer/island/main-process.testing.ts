import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { heightFor, type IslandSafeArea, TOP_OVERSCAN } from '../../shared/island/sizes.ts'
import type { IslandState } from '../../shared/island/state.ts'
import { installFakeBridge } from '../shared/bridge/fake-bridge.testing.ts'

export const NO_CUTOUT: IslandSafeArea = { top: 0, halfWidth: 0, fit: null }
export const CUTOUT: IslandSafeArea = { top: 38, halfWidth: 105, fit: null }

interface PlayOptions {
  state?: IslandState
  safeArea?: IslandSafeArea
  signedIn?: boolean
  platform?: 'darwin' | 'win32'
  /** Receives the height that the island's window would get. */
  onWindowHeight?(height: number): void
  /** Runs once the page listens and is shown. */
  onShown?(): void
}

/** Plays the main process for the island's page: shows it with a state, and takes every ask and answer. */
export function playMainProcess(options: PlayOptions = {}) {
  const { state = {}, safeArea = NO_CUTOUT, signedIn = true, platform, onWindowHeight, onShown } = options
  const { auth, island } = IPC_DOMAIN
  const bridge = installFakeBridge(platform)
  const update = (patch: IslandState) => bridge.emit(island, 'island:update', patch)

  const session = { email: 'ada@example.com', userId: 'ada', expiresAt: '', lifecycle: 'signed-in' } as const
  bridge.answer(auth, 'jarn:auth:session', () => (signedIn ? session : null))
  bridge.answer(island, 'jarn:island:listening', () => {
    bridge.emit(island, 'island:safeArea', safeArea)
    update(state)
    bridge.emit(island, 'island:shown')
    onShown?.()
  })
  bridge.answer(island, 'jarn:island:setMode', (mode, height) => {
    const granted = heightFor(mode, safeArea, height) + TOP_OVERSCAN
    onWindowHeight?.(granted)
    return granted
  })
  bridge.answer(island, 'jarn:island:submitAsk', () => ({ ok: true }))
  bridge.answer(island, 'jarn:island:answer', () => ({ ok: true }))
  bridge.answer(island, 'jarn:island:endVoice', () => ({ ok: true }))
  for (const op of ['nudgeFocus', 'cancelTask', 'dismiss', 'endPeek', 'endRealtime'] as const) {
    bridge.answer(island, `jarn:island:${op}`, () => {})
  }
  return { ...bridge, update }
}
