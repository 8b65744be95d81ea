/*
 * Answers the settings pages' reads and writes of two stored choices. Values are checked on
 * writing and again on reading, so a stored value that is no longer valid reads as null instead of
 * reaching a page. A write is stored before the windows are told, so a window that reads back on
 * the event finds the new value.
 */
import type { MessageEndpoint } from '../../platform/messages.ts'
import { isUseCaseId } from '../../shared/backend/use-cases.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { isVoiceStyle } from '../../shared/ipc/settings.ts'
import { asObject } from '../../shared/util/json.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { emitToWindows, type WindowTarget } from '../ipc/domain-events.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const fromUser = { callers: USER_PAGES }

interface LocalChoicesDeps {
  messages: MessageEndpoint
  store: Pick<KeyValueStore, 'get' | 'set'>
  /**
   * Called at each event and not at registration, so the set of windows may change in between.
   */
  windows: { all(): Iterable<WindowTarget> }
}

/** This machine's copy of the voice style and the use case. The character page keeps it in step with the account. */
export function registerLocalChoices({ messages, store, windows }: LocalChoicesDeps): void {
  const { settings } = IPC_DOMAIN
  registerDomainOp(messages, settings, 'jarn:voice:get', fromUser, () => {
    const style = store.get('voiceStyle')
    return isVoiceStyle(style) ? style : null
  })
  // An invalid style is answered with ok: false, and the stored one stays as it was.
  registerDomainOp(messages, settings, 'jarn:voice:set', fromUser, (_event, style, options) => {
    if (!isVoiceStyle(style)) return { ok: false }
    store.set('voiceStyle', style)
    // The options come from a page and may have any shape. Only a literal true asks for the
    // preview; 1 or 'true' stores the style without an event.
    if (asObject(options)?.preview === true)
      emitToWindows(windows.all(), IPC_DOMAIN.voice, 'realtime:voicePicked')
    return { ok: true }
  })
  registerDomainOp(messages, settings, 'jarn:useCase:get', fromUser, () => {
    const useCase = store.get('useCase')
    return isUseCaseId(useCase) ? useCase : null
  })
  registerDomainOp(messages, settings, 'jarn:useCase:set', fromUser, (_event, useCase) => {
    if (!isUseCaseId(useCase)) return { ok: false }
    store.set('useCase', useCase)
    // This event carries the new value, unlike the one for the voice, so listeners need not read
    // it back.
    emitToWindows(windows.all(), settings, 'jarn:useCaseChanged', useCase)
    return { ok: true }
  })
}
