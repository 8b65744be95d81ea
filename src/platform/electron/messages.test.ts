/*
 * Joins the main process's end of a call to the page's end through a faked Electron, and checks
 * what the caller gets back. `wire` stands for the connection: `handle` stores a handler in it,
 * and `invoke` looks that handler up and gives it the sender and frame that the test has set.
 */
import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'

const wire = vi.hoisted(() => ({
  handlers: new Map<string, (...args: unknown[]) => unknown>(),
  frame: null as { parent: object | null } | null,
  sender: {},
}))
vi.mock('electron', () => ({
  ipcMain: { handle: (channel: string, handler: () => unknown) => wire.handlers.set(channel, handler) },
  ipcRenderer: Object.assign(new EventEmitter(), {
    // Cloning both ways copies values as Electron's messages do: a property set to undefined
    // survives, which it would not in JSON.
    invoke: async (channel: string, ...args: unknown[]) =>
      structuredClone(
        await wire.handlers.get(channel)!(
          { sender: wire.sender, senderFrame: wire.frame },
          ...structuredClone(args),
        ),
      ),
  }),
}))

beforeAll(() => void vi.stubGlobal('document', { documentElement: null }))
afterAll(() => void vi.unstubAllGlobals())

it('carries a call’s result, and its error message unchanged', async () => {
  const messages = (await import('./messages.ts')).createMessages()
  const page = (await import('./page.ts')).createElectronPage()
  messages.handle('echo', (_event, ...args) => args)
  messages.handle('nothing', () => undefined)
  messages.handle('fails', async () => {
    throw new RangeError('no, “é”')
  })
  expect(await page.invoke('echo', undefined, { a: undefined })).toStrictEqual([undefined, { a: undefined }])
  expect(await page.invoke('nothing')).toBeUndefined()
  // The anchors matter: Electron puts words of its own before the message of an error that a
  // handler throws, so the message has to travel inside the answer.
  await expect(page.invoke('fails')).rejects.toThrow(/^no, “é”$/)
})

it.each([
  ['the page itself', { parent: null }, true],
  ['a frame inside the page', { parent: {} }, false],
  ['a frame that has gone', null, false],
])('tells the application that a call comes from %s', async (_who, frame, isMainFrame) => {
  const messages = (await import('./messages.ts')).createMessages()
  const page = (await import('./page.ts')).createElectronPage()
  messages.handle('who', (event) => event.isMainFrame)
  wire.frame = frame
  expect(await page.invoke('who')).toBe(isMainFrame)
})

it('returns from a call of a document that has no root element yet, although the messages to it are lost', async () => {
  const contents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler() {},
    isDestroyed: () => false,
    isCrashed: () => false,
    mainFrame: { isDestroyed: () => false, detached: false },
    send: vi.fn(),
  })
  ;(await import('./pages.ts')).createPage(contents as unknown as WebContents)
  const messages = (await import('./messages.ts')).createMessages()
  const page = (await import('./page.ts')).createElectronPage()
  messages.handle('theme', () => 'dark')
  wire.sender = contents
  expect(await page.invoke('theme')).toBe('dark')
  // The announcement was sent, but this `send` delivers it nowhere. The page would wait for number
  // 1 without end if the missing root element didn't make it skip the wait.
  expect(contents.send).toHaveBeenCalledOnce()
})
