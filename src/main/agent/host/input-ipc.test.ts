/*
 * Runs the two input channels from the page's own client through a message link to the registered
 * handlers. That way the rules on which page may call are tested together with the work behind
 * them. The two channels refuse differently: preparation rejects the call, while a clipboard write
 * resolves to a result that says it was not allowed.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import { createJarn } from '../../../preload/jarn.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import type { PageName } from '../../ipc/own-pages.ts'
import { registerClipboardWrite, registerInputPreparation } from './input-ipc.ts'

afterEach(() => vi.restoreAllMocks())

/**
 * All three pages share one link and differ only in their name, which decides what they may call.
 */
function setUp() {
  const { messages, connectPage } = createMessageLink()
  const page = (name: PageName) => createJarn(createIpcClient(connectPage(name).endpoint), 'darwin')
  return { messages, pages: { character: page('character'), island: page('island'), other: page('update') } }
}

it('warms up only for the pages that take asks', async () => {
  const { messages, pages } = setUp()
  // Both warm-ups below throw on purpose, so the warnings are silenced.
  vi.spyOn(console, 'warn').mockReturnValue()
  const warmed: unknown[] = []
  registerInputPreparation({
    messages,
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
  // The failures of the connectors and the screen must not keep the loop from being warmed, nor
  // the page from getting its answer.
  expect(warmed).toEqual(['connectors typing', 'screen typing', 'loop'])
  expect(await pages.character.prepareInput('hover')).toEqual({ ready: 'hover' })
  // Four entries: three from `typing` and one from `hover`, which warms only the connectors.
  // `splice(0)` also empties the list for the check after the refused call.
  expect(warmed.splice(0)).toHaveLength(4)

  await expect(pages.other.prepareInput('typing')).rejects.toThrow('may not')
  expect(warmed).toEqual([])
})

it('lets only the character write the clipboard, and logs no text', async () => {
  const { messages, pages } = setUp()
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const writeClipboardForUser = vi.fn(async (text: string) =>
    text ? { ok: true, verified: true } : { ok: false, verified: false, error: 'empty' },
  )
  registerClipboardWrite({ messages, writeClipboardForUser })
  expect(await pages.island.writeClipboardText('hello')).toEqual({
    ok: false,
    verified: false,
    error: 'not-allowed',
  })
  // The refusal must come before the handler, not after a write has happened.
  expect(writeClipboardForUser).not.toHaveBeenCalled()
  expect(await pages.character.writeClipboardText('hello')).toEqual({ ok: true, verified: true })
  // A number is not text and is written as an empty string, which gives the line with 0 chars
  // below.
  await pages.character.writeClipboardText(5 as never)
  expect(log.mock.calls.flat()).toEqual([
    '[jarn-desktop] writeClipboardText → 5 chars ok=true verified=true',
    '[jarn-desktop] writeClipboardText → 0 chars ok=false verified=false (empty)',
  ])
})
