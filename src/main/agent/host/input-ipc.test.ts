import { afterEach, expect, it, vi } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import { createJarn } from '../../../preload/jarn.ts'
import { keepInvokeHandlers } from '../../ipc/kept-handlers.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { fakeWindow } from '../../lifecycle/application.testing.ts'
import { createTaskSurfaces } from '../../surfaces/task-surfaces.ts'
import { registerClipboardWrite, registerInputPreparation } from './input-ipc.ts'

afterEach(() => vi.restoreAllMocks())

function setUp() {
  const link = createMessageLink()
  const [character, island, other] = [fakeWindow({ link }), fakeWindow({ link }), fakeWindow({ link })]
  const surfaces = createTaskSurfaces({
    getCharacterWindow: () => character.window,
    getIslandWindow: () => island.window,
  })
  const pageOf = ({ endpoint }: typeof other) => createJarn(createIpcClient(endpoint), 'darwin')
  return {
    ...link,
    surfaces,
    getCharacterWindow: () => character.window,
    windows: { character, island },
    pages: { character: pageOf(character), island: pageOf(island), other: pageOf(other) },
  }
}

it('warms up only for the pages that take asks', async () => {
  const { messages, pages, surfaces, windows } = setUp()
  vi.spyOn(console, 'warn').mockReturnValue()
  const kept = keepInvokeHandlers(messages)
  const warmed: unknown[] = []
  registerInputPreparation({
    messages,
    requireTaskSurface: surfaces.requireTaskSurface,
    async warmConnectors(intent) {
      warmed.push(`connectors ${intent}`)
      throw new Error('offline')
    },
    prepareInput: async (intent) => ({ ready: intent }),
    startScreenPrefetch(intent) {
      warmed.push(`screen ${intent}`)
      throw new Error('no permission')
    },
    prewarmLoop: () => warmed.push('loop'),
  })
  expect(await pages.island.prepareInput('typing')).toEqual({ ready: 'typing' })
  expect(warmed).toEqual(['connectors typing', 'screen typing', 'loop'])
  expect(await pages.character.prepareInput('hover')).toEqual({ ready: 'hover' })
  expect(warmed.splice(0)).toHaveLength(4)

  await expect(pages.other.prepareInput('typing')).rejects.toThrow('may not')
  await expect(kept.call('jarn:prepareInput', 'typing')).rejects.toThrow('may not')
  windows.island.window.destroy()
  await expect(pages.island.prepareInput('typing')).rejects.toThrow('may not')
  expect(warmed).toEqual([])
})

it('lets only the character write the clipboard, and logs no text', async () => {
  const { messages, pages, getCharacterWindow } = setUp()
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const writeClipboardForUser = vi.fn(async (text: string) =>
    text ? { ok: true, verified: true } : { ok: false, verified: false, error: 'empty' },
  )
  registerClipboardWrite({ messages, getCharacterWindow, writeClipboardForUser })
  expect(await pages.island.writeClipboardText('hello')).toEqual({
    ok: false,
    verified: false,
    error: 'not-allowed',
  })
  expect(writeClipboardForUser).not.toHaveBeenCalled()
  expect(await pages.character.writeClipboardText('hello')).toEqual({ ok: true, verified: true })
  await pages.character.writeClipboardText(5 as never)
  expect(log.mock.calls.flat()).toEqual([
    '[jarn-desktop] writeClipboardText → 5 chars ok=true verified=true',
    '[jarn-desktop] writeClipboardText → 0 chars ok=false verified=false (empty)',
  ])
})

it('relays events to the surfaces that exist', () => {
  const { surfaces, windows } = setUp()
  const heard: unknown[] = []
  for (const { endpoint } of Object.values(windows))
    createIpcClient(endpoint).onDomainEvent('jarn:domain:background', 'test:news', (news) => heard.push(news))
  expect(surfaces.relayToSurfaces('test:news', 1)).toBe(true)
  windows.character.window.destroy()
  expect(surfaces.relayToSurfaces('test:news', 2)).toBe(true)
  windows.island.window.destroy()
  expect(surfaces.relayToSurfaces('test:news', 3)).toBe(false)
  expect(heard).toEqual([1, 1, 2])
})
