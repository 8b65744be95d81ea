import { beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { desktopMembers } from '../../../preload/desktop.ts'
import type { DesktopWindow, WindowList } from '../../../shared/ipc/windows.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { registerInventoryIpc } from './inventory-ipc.ts'
import { isCovered, pickAppWindow } from './named-app-window.ts'

const log = vi.spyOn(console, 'log')
beforeEach(() => void log.mockReset().mockImplementation(() => {}))

const frame = { x: 0, y: 0, w: 800, h: 600 }
const row = (app: string, facts: Partial<DesktopWindow> = {}) =>
  ({ app, pid: 1, id: 1, z: 0, title: '', onScreen: true, ...frame, ...facts }) as DesktopWindow

/** A page that asks on a desktop with these apps running, the first in front. */
function pageOn(running: string[], windows: DesktopWindow[], name: SystemName = 'darwin') {
  const picture = { dataUrl: 'data:image/jpeg;base64,AA', width: 1600, height: 1200 }
  const captureWindow = vi.fn(
    async (id: number): Promise<typeof picture | null> => (id === 404 ? null : picture),
  )
  const listWindows = vi.fn(async () => ({ ok: true, windows }) as unknown as WindowList)
  const { messages, connectPage } = createMessageLink()
  registerInventoryIpc({
    messages,
    os: { name },
    installedApps: async () => ['Figma', 'Spotify', 'Vault'],
    runningAppsDetailed: async () => running.map((app) => ({ name: app })),
    listWindows,
    getFrontmostAppInfo: async () => ({ name: running[0] ?? '' }),
    isSensitiveApp: (app, bundle) => app === 'Vault' && bundle === 'com.vault',
    isPrivateWindow: (title) => title.endsWith('(Private)'),
    captureWindow,
    now: () => 5,
    desktopInventory: async () => {
      throw new Error('no')
    },
    openBrowserTabs: async () => [],
    frontmostBrowserUrl: async (app) => `https://${app}.example`,
  })
  const page = desktopMembers(createIpcClient(connectPage().endpoint))
  return { ...page, captureWindow, listWindows }
}

test('returns a picture of the window of the app that an ask names', async () => {
  const windows = [row('Chat', { id: 3 }), row('figma', { id: 9, z: 1, title: 'Logo' })]
  const { namedAppWindow, captureWindow } = pageOn(['Chat', 'Figma'], windows)
  expect(await namedAppWindow('What does Figma show?')).toEqual({
    kind: 'window',
    app: 'Figma',
    title: 'Logo',
    front: 'Chat',
    covered: true,
    at: 5,
    screenshot: 'data:image/jpeg;base64,AA',
    width: 1600,
    height: 1200,
  })
  expect(captureWindow).toHaveBeenCalledWith(9, { maxEdge: expect.any(Number), quality: expect.any(Number) })
  expect(log.mock.calls).toEqual([
    ['[jarn-named-app] "Figma" window captured 1600x1200 in 0ms (covered by another app; front="Chat")'],
  ])
})

test.each([
  ['in front', ['Figma', 'Chat'], [row('Figma')], { kind: 'front' }],
  ['not running', ['Chat'], [], { kind: 'not-running' }],
  ['running by its window alone', ['Chat'], [row('Figma')], { kind: 'window' }],
  ['not known to run', [], [], { kind: 'none' }],
  [
    'minimized',
    ['Chat', 'Figma'],
    [row('Figma', { minimized: true })],
    { kind: 'no-window', reason: 'no-window' },
  ],
  [
    'not to be captured',
    ['Chat', 'Figma'],
    [row('Figma', { id: 404 })],
    { kind: 'no-window', reason: 'capture-failed' },
  ],
  ['private', ['Chat', 'Figma'], [row('Figma', { title: 'Me (Private)' })], { kind: 'withheld' }],
])('an app that is %s', async (_, running, windows, result) => {
  expect(await pageOn(running, windows).namedAppWindow('What does Figma show?')).toMatchObject(result)
})

test('never captures a sensitive app, whichever of its windows identifies it', async () => {
  const windows = [row('Vault'), row('Vault', { id: 2, bundle: 'com.vault' })]
  const { namedAppWindow, captureWindow } = pageOn(['Chat', 'Vault'], windows)
  expect(await namedAppWindow('Open Vault')).toEqual({ kind: 'withheld', app: 'Vault' })
  expect(captureWindow).not.toHaveBeenCalled()
})

test('captures no window for a peek', async () => {
  const { namedAppWindow, listWindows } = pageOn(['Chat', 'Figma'], [])
  const peek = (ask: string) => namedAppWindow(ask, { peek: true })
  expect(await peek('Open Figma')).toEqual({ kind: 'running', app: 'Figma' })
  expect(await peek('Open Spotify')).toEqual({ kind: 'not-running', app: 'Spotify' })
  expect(await peek('Hello')).toEqual({ kind: 'none' })
  expect(await pageOn([], []).namedAppWindow('Open Figma', { peek: true })).toEqual({ kind: 'none' })
  expect(listWindows).not.toHaveBeenCalled()
})

test('tolerates malformed arguments, and reports an unreadable desktop', async () => {
  const { namedAppWindow, desktopInventory, frontmostBrowserUrl } = pageOn(['Figma'], [])
  expect(await namedAppWindow(['Open Figma'] as never)).toEqual({ kind: 'none' })
  expect(await pageOn(['Figma'], [], 'win32').namedAppWindow('Open Figma')).toEqual({ kind: 'none' })
  expect(await desktopInventory()).toMatchObject({ windows: [], caps: { reason: 'inventory-failed' } })
  expect(await frontmostBrowserUrl()).toBe('https://Figma.example')
})

test('picks a main window that is on screen, in front and large enough', () => {
  const palette = row('Figma', { w: 90 })
  const away = row('Figma', { z: 1, onScreen: false })
  const [behind, main] = [row('Figma', { z: 4 }), row('FIGMA', { z: 3 })]
  expect(pickAppWindow('Figma', [palette, away, row('Chat'), behind, main])).toBe(main)
  expect(pickAppWindow('Figma', [palette, away])).toBe(away)
  expect(pickAppWindow('', [row('')])).toBeNull()
})

test.each([
  ['a quarter, by another app', row('Chat', { x: 600 }), true],
  ['less', row('Chat', { x: 620 }), false],
  ['all, by its own app', row('Figma'), false],
  ['all, by a minimized window', row('Chat', { minimized: true }), false],
  ['all, from below', row('Chat', { z: 7 }), false],
  ['all, by an overlay', row('Video', { overlay: true }), false],
  ['all, by a window of Jarn', row('Jarn', { pid: process.pid }), false],
])('covered: %s', (_, other, covered) => {
  expect(isCovered(row('Figma', { z: 5 }), [other])).toBe(covered)
  expect(isCovered(row('Figma', { z: 5, w: 0 }), [other])).toBe(false)
})
