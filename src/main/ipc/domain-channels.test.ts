/*
 * Tests domain channels from both ends: handlers and listeners are registered on the main
 * endpoint, and a page's client calls them, sends to them or hears events over a test link. Ops
 * are kept per endpoint, and `setUp` makes a new link for each test, so tests can reuse channel
 * and op names. Some tests go past the client and send raw messages, because the client builds
 * only well-formed envelopes.
 */
import { expect, test, vi } from 'vitest'
import type { MessageHandler } from '../../platform/messages.ts'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import {
  createDomainIpcShim,
  getDomainOpHandler,
  rebindDomainChannels,
  registerDomainOn,
  registerDomainOp,
} from './domain-channels.ts'
import { emitDomainEvent } from './domain-events.ts'
import { keepInvokeHandlers } from './kept-handlers.ts'
import { createMessageLink } from './message-link.testing.ts'

const { loop, memory } = IPC_DOMAIN

function setUp() {
  const { messages, connectPage } = createMessageLink()
  const { page, endpoint } = connectPage()
  return { messages, page, endpoint, client: createIpcClient(endpoint) }
}

test('returns the result or error of an op’s newest handler', async () => {
  const { messages, page, endpoint, client } = setUp()
  registerDomainOp(messages, loop, 'test:sum', { callers: ['character'] }, () => 'old')
  // The channel is already bound, so this only swaps the entry in its op map; the dispatcher looks
  // the op up at each call.
  registerDomainOp(messages, loop, 'test:sum', { callers: ['character'] }, (event, a, b) => [
    event.sender.id,
    Number(a) + Number(b),
  ])
  registerDomainOp(messages, loop, 'test:fail', { callers: ['character'] }, async () => {
    throw new Error('no luck')
  })

  expect(await client.invokeOp(loop, 'test:sum', 2, 3)).toEqual([page.id, 5])
  await expect(client.invokeOp(loop, 'test:fail')).rejects.toThrow('no luck')
  // The ops above have bound the channel, so this error comes from the dispatcher's lookup and not
  // from a channel without a handler.
  await expect(client.invokeOp(loop, 'test:none')).rejects.toThrow(`Unknown IPC op test:none on ${loop}`)
  // An envelope needs a string `op` and an array `args`; the last request names a real op but
  // fails because 'ab' is no array.
  for (const request of [undefined, null, 'sum', { args: [] }, { op: 'test:sum', args: 'ab' }])
    await expect(endpoint.invoke(loop, request)).rejects.toThrow(`Invalid IPC domain request on ${loop}`)
})

test('registers and removes ops through a shim for one domain channel', async () => {
  const { messages, endpoint, client } = setUp()
  const shim = createDomainIpcShim(messages, loop)
  const heard = vi.fn()
  shim.handle('test:a', { callers: ['character'] }, () => 'a')
  shim.handle('test:b', { callers: ['character'] }, () => 'b')
  shim.on('test:a', { callers: ['character'] }, (_event, ...args) => heard(...args))
  // Handlers and listeners live in separate maps, so the listener for the same op name stays and
  // still hears the message below.
  shim.removeHandler('test:a')

  await expect(client.invokeOp(loop, 'test:a')).rejects.toThrow('Unknown IPC op test:a')
  expect(await client.invokeOp(loop, 'test:b')).toBe('b')
  client.sendOp(loop, 'test:a', 1, { x: 2 })
  // A one-way message has no reply to carry an error, so an unknown op and a malformed envelope
  // are dropped, where a call would be rejected.
  client.sendOp(loop, 'test:nobody')
  endpoint.send(loop, 'not an envelope')
  expect(heard.mock.calls).toEqual([[1, { x: 2 }]])
  expect(getDomainOpHandler(messages, loop, 'test:a')).toBeUndefined()
  expect(getDomainOpHandler(messages, loop, 'test:b')).toBeTypeOf('function')
})

test('routes already bound channels through a new wrapper of `handle` after rebinding', async () => {
  const { messages, client } = setUp()
  registerDomainOp(messages, loop, 'test:echo', { callers: ['character'] }, (_event, ...args) => args)
  registerDomainOp(messages, memory, 'test:echo', { callers: ['character'] }, (_event, ...args) => args)
  const requests: unknown[] = []
  // Keeps the unwrapped function, since the wrapper would call itself if it read `messages.handle`
  // later.
  const inner = messages.handle
  messages.handle = (channel, handler: MessageHandler) =>
    inner(channel, (event, request) => {
      requests.push(request)
      return handler(event, request)
    })

  await client.invokeOp(loop, 'test:echo')
  // The dispatcher was bound through the old `handle`, so the wrapper hasn't seen this call.
  expect(requests).toEqual([])
  // Binds the same dispatchers again with their op maps, so both ops work without a new
  // registration.
  rebindDomainChannels(messages)

  const context = { askId: 'ask-1', spanId: 'span-1' }
  client.setTraceContext(context)
  // The caller's own `_trace` is dropped from the argument, and the context travels beside `op`
  // and `args`, where the handler doesn't get it.
  expect(await client.invokeOp(loop, 'test:echo', { a: 1, _trace: 'mine' }, 2)).toEqual([{ a: 1 }, 2])
  client.setTraceContext(null)
  await client.invokeOp(memory, 'test:echo', [1])
  expect(requests).toEqual([
    { op: 'test:echo', args: [{ a: 1 }, 2], _trace: context },
    { op: 'test:echo', args: [[1]] },
  ])
})

test('adds the trace context to a plain channel only when the first argument is a plain object', async () => {
  const { messages, client } = setUp()
  messages.handle('test:plain', (_event, ...args) => args)
  const context = { askId: 'ask-1', spanId: 'span-1' }
  client.setTraceContext(context)
  expect(await client.invoke('test:plain', { a: 1 }, { b: 2 })).toEqual([{ a: 1, _trace: context }, { b: 2 }])
  for (const first of [[{}], null, 'text', new Uint8Array(2), new Map()])
    expect(await client.invoke('test:plain', first)).toEqual([first])
})

test('calls a kept handler without a page', async () => {
  const { messages } = setUp()
  messages.handle('early', () => 1)
  // Only later registrations are kept, so 'early' has no kept handler although the endpoint has
  // one.
  const kept = keepInvokeHandlers(messages)
  messages.handle('late', (event, arg) => [event, arg])
  registerDomainOp(messages, loop, 'test:double', { callers: ['character'] }, (_event, n) => Number(n) * 2)

  expect(await kept.call('late', 7)).toEqual([null, 7])
  // What is kept for a domain channel is its dispatcher, so the argument must be a whole envelope:
  // 4 * 2 gives 8.
  expect(await kept.call(loop, { op: 'test:double', args: [4] })).toBe(8)
  await expect(kept.call('early')).rejects.toThrow('no handler kept for early')
})

test('binds one-way listeners once and replaces them by op', () => {
  const { messages, client } = setUp()
  const calls: string[] = []
  registerDomainOn(messages, loop, 'test:go', { callers: ['character'] }, () => calls.push('old'))
  // The second registration reuses the channel's one listener; a second binding would put 'new'
  // into the list twice.
  registerDomainOn(messages, loop, 'test:go', { callers: ['character'] }, () => calls.push('new'))
  client.sendOp(loop, 'test:go')
  expect(calls).toEqual(['new'])
})

test('delivers an event to the listeners subscribed at that moment, even when one throws', () => {
  const { page, client } = setUp()
  const calls: string[] = []
  // The first listener needs a way to remove the second, which isn't subscribed yet, so this holds
  // a placeholder until then.
  const leaveB = { now: () => {} }
  client.onDomainEvent(loop, 'test:tick', (...args) => {
    calls.push(`a${JSON.stringify(args)}`)
    leaveB.now()
    throw new Error('a fails')
  })
  leaveB.now = client.onDomainEvent(loop, 'test:tick', () => calls.push('b'))
  const twice = () => calls.push('c')
  const leaveC = client.onDomainEvent(loop, 'test:tick', twice)
  client.onDomainEvent(loop, 'test:tick', twice)

  emitDomainEvent(page, loop, 'test:tick')
  // 'b' still runs in this round although the first listener removed it and then threw. `splice`
  // also empties the list for the second half.
  expect(calls.splice(0)).toEqual(['a[]', 'b', 'c', 'c'])
  leaveC()
  // Leaving again does nothing more: the same function was subscribed twice, and its other
  // subscription must survive.
  leaveC()
  emitDomainEvent({ page, isDestroyed: () => false }, loop, 'test:tick', 1, [2])
  // Arguments that aren't a list count as none, which gives the 'a[]' at the end.
  page.send(loop, { ev: 'test:tick', args: 'not a list' })
  for (const odd of [null, 'tick', { ev: 3 }, { ev: 'other' }]) page.send(loop, odd)
  emitDomainEvent({ page, isDestroyed: () => true }, loop, 'test:tick')
  emitDomainEvent(undefined, loop, 'test:tick')
  expect(calls).toEqual(['a[1,[2]]', 'c', 'a[]', 'c'])
})
