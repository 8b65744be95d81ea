/*
 * Lets a page read and switch the browser-page feature and answer its questions, under the
 * `permissions` domain. A question arrives through `onQuestion`, and `reply` sends the answer back
 * with an id that says which question it belongs to.
 */
import type { PageScriptQuestion } from '../shared/ipc/browser-page.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function createJarnBrowserPage({ invokeOp, onDomainEvent }: IpcClient) {
  return {
    state: () => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:state'),
    // Without an `app`, the handler receives `undefined`.
    enable: (app?: string) => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:enable', app),
    setEnabled: (on: boolean) => invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:setEnabled', on),
    onQuestion: (callback: (question: PageScriptQuestion) => void) =>
      onDomainEvent(IPC_DOMAIN.permissions, 'jarn:browserPage:question', callback),
    /** Resolves with false when the question is no longer open. */
    reply: (id: string, reply: string) =>
      invokeOp(IPC_DOMAIN.permissions, 'jarn:browserPage:reply', id, reply),
  }
}
