import type { KeyValueStore } from '../storage/key-value-store.ts'
import { createLiveSetup } from './live-setup.ts'
import { createProgress } from './progress.ts'

export type SetupState = ReturnType<typeof createSetupState>

/** What the other areas ask of the setup. It exists before them, and the setup itself after them. */
export function createSetupState(settings: Pick<KeyValueStore, 'get' | 'set'>) {
  const progress = createProgress(settings)
  return { progress, liveSetup: createLiveSetup(progress) }
}
