import type { AppWindow } from '../../../platform/windows.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const TAUGHT_KEY = 'tapToggleTaught'
/** These pass the keyboard on to another machine, and use a tap of a modifier as their own command. */
const KEYBOARD_PASSTHROUGH_APP_RE =
  /virtualbox|vmware|parallels|remote desktop|screen sharing|^(utm|mstsc|windows app)$/i

interface TapDeps {
  settings: KeyValueStore
  getFrontmostAppInfo(): Promise<{ name: string }>
  liveCharacter(): AppWindow | null
  toggleCharacter(window: AppWindow): void
  notice(line: string): void
}

/** A quick tap of the keys shows or hides the character. The first tap of an install also explains that. */
export async function handleTap({
  settings,
  getFrontmostAppInfo,
  liveCharacter,
  toggleCharacter,
  notice,
}: TapDeps): Promise<void> {
  if (KEYBOARD_PASSTHROUGH_APP_RE.test((await getFrontmostAppInfo()).name)) return
  const window = liveCharacter()
  if (!window) return
  toggleCharacter(window)
  if (settings.get(TAUGHT_KEY) === true) return
  settings.set(TAUGHT_KEY, true)
  notice('Quick tap opens or hides Jarn. Hold the keys to talk.')
}
