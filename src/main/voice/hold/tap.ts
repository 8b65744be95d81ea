import type { AppWindow } from '../../../platform/windows.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { toggleCharacter } from '../../surfaces/character/windows.ts'

const TAUGHT_KEY = 'tapToggleTaught'

interface TapDeps {
  settings: KeyValueStore
  liveCharacter(): AppWindow | null
  notice(line: string): void
}

/** A quick tap of the keys shows or hides the character. The first tap of an install also explains that. */
export function handleTap({ settings, liveCharacter, notice }: TapDeps): void {
  const window = liveCharacter()
  if (!window) return
  toggleCharacter(window)
  try {
    if (settings.get(TAUGHT_KEY) === true) return
    settings.set(TAUGHT_KEY, true)
  } catch {
    // With an unreadable store the lesson would be repeated at every tap.
    return
  }
  notice('Quick tap opens or hides Jarn. Hold the keys to talk.')
}
