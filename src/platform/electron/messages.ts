import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from 'electron'
import type { MessageEndpoint, MessageEvent } from '../messages.ts'
import { pageOf } from './pages.ts'

/** The reply to a page's call. Errors are sent as values, because Electron would add a prefix to their message. */
export type Answer = { value: unknown } | { failure: string }

export function createMessages(): MessageEndpoint {
  const from = ({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): MessageEvent => ({
    // Only the pages of Jarn's windows have the bridge, so other senders are unknown.
    sender: pageOf(sender)!,
    // The frame is null once it has gone: then nobody can tell which one it was.
    isMainFrame: senderFrame !== null && senderFrame.parent === null,
  })
  return {
    handle: (channel, handler) =>
      ipcMain.handle(channel, async (event, ...args): Promise<Answer> => {
        try {
          return { value: await handler(from(event), ...args) }
        } catch (error) {
          return { failure: error instanceof Error ? error.message : String(error) }
        }
      }),
    removeHandler: (channel) => ipcMain.removeHandler(channel),
    on: (channel, listener) => void ipcMain.on(channel, (event, ...args) => listener(from(event), ...args)),
  }
}
