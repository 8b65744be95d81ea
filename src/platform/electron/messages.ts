import { ipcMain, type WebContents } from 'electron'
import type { MessageEndpoint, MessageEvent } from '../messages.ts'
import { pageOf } from './pages.ts'

/** What answers a page's call. Electron would wrap the text of a failure into words of its own. */
export type Answer = { value: unknown } | { failure: string }

export function createMessages(): MessageEndpoint {
  // Only the pages of our windows have the bridge that sends.
  const from = (event: { sender: WebContents }): MessageEvent => ({ sender: pageOf(event.sender)! })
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
