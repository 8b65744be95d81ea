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
  onChange(): void
}

export type CharacterChoice = ReturnType<typeof createCharacterChoice>

/** Which character the user has chosen, if any. */
export function createCharacterChoice({ windows, settings, onChange }: ChoiceDeps) {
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
    onChange()
  }

  /** Shows the last character again if the user has hidden it. */
  function bringBack(): void {
    if (isHidden()) choose(read(LAST_KEY) ?? DEFAULT_CHARACTER)
  }

  const isShown = (window: AppWindow) => window.isVisible() && !isHidden()

  /** Leaves the focus with the user's app. */
  function show(window: AppWindow): void {
    bringBack()
    window.showInactive()
  }

  return {
    current: () => read(CHOICE_KEY) ?? DEFAULT_CHARACTER,
    choose,
    isHidden,
    bringBack,
    isShown,
    show,

    /** Takes the account's choice when none has been made on this computer. */
    adopt(id: string): void {
      if (!read(CHOICE_KEY)) choose(id)
    },

    /** Hides the character until the user brings it back, also after a restart. */
    hide: () => choose(NO_CHARACTER),

    toggle(window: AppWindow): void {
      if (isShown(window)) window.hide()
      else show(window)
    },
  }
}
