import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron'
import type { MessageEndpoint, MessageEvent } from '../messages.ts'
import { type Answer, BEFORE_ANSWER } from './answer.ts'
import { pageOf } from './pages.ts'

export function createMessages(): MessageEndpoint {
  const from = ({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): MessageEvent => ({
    // Only the pages of Jarn's windows have the bridge, so other senders are unknown.
    sender: pageOf(sender)!,
    // The frame is null once it has gone: then nobody can tell which one it was.
    isMainFrame: senderFrame !== null && senderFrame.parent === null,
  })
  let answers = 0
  function announceAnswer(page: WebContents): number {
    if (!pageOf(page)?.canReceive()) return 0
    // Directly, because the `send` of a `Page` may hold messages back until the page has made a call.
    page.send(BEFORE_ANSWER, ++answers)
    return answers
  }
  return {
    handle: (channel, handler) =>
      ipcMain.handle(channel, async (event, ...args): Promise<Answer> => {
        let result: Answer['result']
        try {
          result = { value: await handler(from(event), ...args) }
        } catch (error) {
          result = { failure: error instanceof Error ? error.message : String(error) }
        }
        return { result, number: announceAnswer(event.sender) }
      }),
    removeHandler: (channel) => ipcMain.removeHandler(channel),
    on: (channel, listener) => void ipcMain.on(channel, (event, ...args) => listener(from(event), ...args)),
  }
}
