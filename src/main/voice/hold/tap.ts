import type { AppWindow } from '../../../platform/windows.ts'
import { AT_WORK_NOTICE } from '../../../shared/island/at-work-notice.ts'
import type { PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const TAUGHT_KEY = 'tapToggleTaught'
/** These pass the keyboard on to another machine, and use a tap of a modifier as their own command. */
const KEYBOARD_PASSTHROUGH_APP_RE =
  /virtualbox|vmware|parallels|remote desktop|screen sharing|^(utm|mstsc|windows app)$/i

export interface TapDeps {
  armedTrigger(): PttTrigger | undefined
  settings: Pick<KeyValueStore, 'get' | 'set'>
  getFrontmostAppInfo(): Promise<{ name: string }>
  liveCharacter(): AppWindow | null
  island: {
    /** An ask runs, or its question is up. */
    isGuideActive(): boolean
    getIslandMode(): string
    nudgeFocus(on: boolean): void
    isIslandIdleVisible(): boolean
    hasKeyboard(): boolean
    hideIsland(): void
  }
  /** Opens the island with the keyboard in its field. */
  openNotch(): void
  notice(line: string): void
}

/**
 * A quick tap of the keys opens Jarn with the caret in its field, or hides it if it has the keyboard and is idle. The
 * first tap of an install also explains that. While an ask runs, a tap only gives its question the keyboard.
 */
export async function handleTap(deps: TapDeps): Promise<void> {
  const { settings, island } = deps
  // Its tap switches the capitals.
  if (deps.armedTrigger() === 'capslock') return
  if (KEYBOARD_PASSTHROUGH_APP_RE.test((await deps.getFrontmostAppInfo()).name)) return
  if (island.isGuideActive()) {
    if (island.getIslandMode() === 'question') island.nudgeFocus(true)
    // The keyboard must stay with the app in which the ask may be typing.
    else deps.notice(AT_WORK_NOTICE)
    return
  }
  const character = deps.liveCharacter()
  // The island also appears under a resting pointer. It then has no keyboard, and the tap is for typing.
  if (island.isIslandIdleVisible() && island.hasKeyboard()) {
    island.hideIsland()
    character?.hide()
  } else {
    if (character && !character.isVisible()) character.showInactive()
    deps.openNotch()
  }
  if (settings.get(TAUGHT_KEY) === true) return
  settings.set(TAUGHT_KEY, true)
  deps.notice('Quick tap opens or hides Jarn. Hold the keys to talk.')
}
