import { expect, test, vi } from 'vitest'
import { frameAlive, guardPageSend } from './page-send.ts'

function fakePage(state: 'alive' | 'destroyed' | 'crashed' | 'failing', send = vi.fn()) {
  return {
    isDestroyed: () => state === 'destroyed',
    canReceive: () => {
      if (state === 'failing') throw new Error('gone')
      return state === 'alive'
    },
    send,
  }
}

test('treats only a page with a live document as able to receive', () => {
  const states = ['alive', 'destroyed', 'crashed', 'failing'] as const
  expect(states.map((state) => frameAlive(fakePage(state)))).toEqual([true, false, false, false])
})

test('drops messages to dead pages with one log line for each channel, and only logs a failing send', () => {
  const log = vi.fn()
  const pages = [fakePage('crashed'), fakePage('destroyed')].map((page) => guardPageSend(page, log))
  for (const page of pages) for (const channel of ['one', 'one', 'two']) page.send(channel, 1)
  expect(log.mock.calls).toEqual([
    [
      "[jarn-window] dropped 'one': the renderer frame is gone (further drops on this channel are counted, not logged)",
    ],
    [
      "[jarn-window] dropped 'two': the renderer frame is gone (further drops on this channel are counted, not logged)",
    ],
  ])

  log.mockClear()
  const send = vi.fn((channel: string) => {
    if (channel === 'bad') throw new Error('could not be cloned')
  })
  const page = guardPageSend(guardPageSend(fakePage('alive', send), log), log)
  page.send('good', 1, 2)
  page.send('bad')
  expect(send.mock.calls).toEqual([['good', 1, 2], ['bad']])
  expect(log.mock.calls).toEqual([["[jarn-window] send 'bad' failed: could not be cloned"]])
})
