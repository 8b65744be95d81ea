/*
 * Connects messages from the island and from the Connections page to the window's controls. Each
 * handler lists its permitted callers and the answer that others get, so a refused call yields a
 * plain value of the expected type. Opening is lenient about its argument, and the other handlers
 * take none.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { CONNECTIONS_WINDOW_IPC } from '../../../shared/ipc/connections-window.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import type { ConnectionsWindow } from './window.ts'

const MAX_URL = 2048
const short = z.string().max(80)
/**
 * A text over its limit fails the whole request, not just that field: a service name of 81
 * characters opens the window with no request at all.
 */
const openRequest = z.discriminatedUnion('show', [
  z.object({ show: z.literal('service'), service: short }),
  z.object({ show: z.literal('add-server'), url: z.string().max(MAX_URL).optional() }),
  z.object({ show: z.literal('request'), name: short.optional() }),
])

/** Registers the requests by which the island opens and closes the window, and those of the window's own page. */
export function registerConnectionsWindowOps(messages: MessageEndpoint, window: ConnectionsWindow): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.connectors)
  // The window's own page is listed too, so it can close itself.
  const openers = { callers: ['island', 'connections'], refusal: () => false } as const
  const ownPage = { callers: ['connections'] } as const

  ipc.handle(
    CONNECTIONS_WINDOW_IPC.open,
    // A request that doesn't match still opens the window.
    { ...openers, args: [openRequest.optional().catch(undefined)] },
    (_event, request) => {
      // An undefined request becomes null in the window code, which leaves a request that is still
      // waiting untouched.
      window.openConnectionsWindow(request)
      return true
    },
  )
  ipc.handle(CONNECTIONS_WINDOW_IPC.close, openers, () => {
    window.closeConnectionsWindow()
    return true
  })
  ipc.handle(CONNECTIONS_WINDOW_IPC.focus, { ...ownPage, refusal: () => false }, () => {
    window.focusConnectionsWindow()
    return true
  })
  // A refused caller gets null, the same answer as when nothing is waiting.
  ipc.handle(CONNECTIONS_WINDOW_IPC.takePending, { ...ownPage, refusal: () => null }, () =>
    window.takePendingRequest(),
  )
}
