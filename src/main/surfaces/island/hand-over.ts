import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { frameAlive } from '../../ipc/page-send.ts'

interface HandOverDeps {
  getCharacterWindow(): AppWindow | null
  /** Returns the keyboard to the user's app. */
  releaseKeyboard(): void
}

export type HandOver = ReturnType<typeof createHandOver>

/** Hands the user's texts to the character page. */
export function createHandOver({ getCharacterWindow, releaseKeyboard }: HandOverDeps) {
  let listeningPageId: number | null = null
  const listeners = createListeners<[]>('character listening')

  function isListening(): boolean {
    const character = getCharacterWindow()
    return character?.page.id === listeningPageId && frameAlive(character.page)
  }

  return {
    isListening,
    /** Calls back when a character page has subscribed to asks. */
    onListening: listeners.add,

    /** Takes the id of the character page that has subscribed to asks, or null. */
    setListeningPage(id: number | null): void {
      listeningPageId = id
      if (id !== null) listeners.emit()
    },

    /** Returns false when the page was not there to take the text. */
    handOver(event: 'guide:ask' | 'guide:answer' | 'guide:voiceEnd', text: unknown, own?: unknown): boolean {
      if (typeof text !== 'string' || !text.trim() || !isListening()) return false
      // Keys that Jarn presses for this ask must reach the user's app.
      if (event !== 'guide:answer') releaseKeyboard()
      const character = getCharacterWindow()
      if (event === 'guide:ask' && typeof own === 'string')
        emitDomainEvent(character, IPC_DOMAIN.island, event, text, own)
      else emitDomainEvent(character, IPC_DOMAIN.island, event, text)
      return true
    },
  }
}
