import type { AppWindow, Windows } from '../../../platform/windows.ts'
import { DEFAULT_CHARACTER, isCharacterId, NO_CHARACTER } from '../../../shared/character/catalog.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitToWindows } from '../../ipc/domain-events.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const CHOICE_KEY = 'characterId'
/** The one that was there before the user hid it. */
const LAST_KEY = 'lastCharacterId'

interface ChoiceDeps {
  windows: Pick<Windows, 'all'>
  settings: Pick<KeyValueStore, 'get' | 'set'>
}

export type CharacterChoice = ReturnType<typeof createCharacterChoice>

/** Which character the user has chosen, if any. */
export function createCharacterChoice({ windows, settings }: ChoiceDeps) {
  function read(key: string): string | undefined {
    try {
      const stored = settings.get(key)
      return isCharacterId(stored) ? stored : undefined
    } catch {
      return undefined
    }
  }
  const isHidden = () => read(CHOICE_KEY) === NO_CHARACTER

  function choose(id: string): void {
    const before = read(CHOICE_KEY)
    if (id === NO_CHARACTER && before && before !== NO_CHARACTER) settings.set(LAST_KEY, before)
    settings.set(CHOICE_KEY, id)
    emitToWindows(windows.all(), IPC_DOMAIN.settings, 'jarn:characterChanged', id)
  }

  /** Shows the last character again if the user has hidden it. */
  function bringBack(): void {
    if (isHidden()) choose(read(LAST_KEY) ?? DEFAULT_CHARACTER)
  }

  return {
    current: () => read(CHOICE_KEY) ?? DEFAULT_CHARACTER,
    choose,
    isHidden,
    bringBack,

    /** Hides the character until the user brings it back, also after a restart. */
    hide: () => choose(NO_CHARACTER),

    /** Shows or hides the character without taking the focus from the user's app. */
    toggle(window: AppWindow): void {
      if (window.isVisible() && !isHidden()) {
        window.hide()
        return
      }
      bringBack()
      window.showInactive()
    },
  }
}
