import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { emitToWindows, type WindowTarget } from '../ipc/domain-events.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const STORE_KEY = 'devBadge'

interface DevBadgeDeps {
  messages: MessageEndpoint
  store: Pick<KeyValueStore, 'get' | 'set'>
  windows: { all(): Iterable<WindowTarget> }
}

/** Keeps whether the notch of a development build says so. It does until the user turns that off. */
export function registerDevBadgeIpc({ messages, store, windows }: DevBadgeDeps): void {
  const { settings } = IPC_DOMAIN
  const ipc = createDomainIpcShim(messages, settings)
  const callers = ['island'] as const
  ipc.handle('jarn:devBadge:get', { callers }, () => store.get(STORE_KEY) !== false)
  ipc.handle('jarn:devBadge:set', { callers, args: [z.boolean()] }, (_event, show) => {
    store.set(STORE_KEY, show)
    emitToWindows(windows.all(), settings, 'jarn:devBadgeChanged', show)
    return { show }
  })
}
