/*
 * Checks that a call from a page carries its trace context into the main process handler and that
 * the handler never sees it. A real client and a message link stand on both sides, so the context
 * is attached, taken off and used as in a normal call. The other tests cover the tracer's own
 * channels, an endpoint that refuses the hook, and the places where the context may sit among the
 * arguments.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { rebindDomainChannels, registerDomainOp } from '../../ipc/domain-channels.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { extractTraceContext, installTraceIpc } from './ipc.ts'
import { record, span } from './spans.ts'
import { startTracing } from './state.ts'
import { getTrace, heldTraces } from './store.ts'

beforeEach(() => startTracing({}))

test('continues the page’s span in the handler', async () => {
  const { messages, connectPage } = createMessageLink()
  const client = createIpcClient(connectPage().endpoint)
  const given: unknown[] = []
  // Registered before the hook on purpose: its channel is only traced once `rebindDomainChannels`
  // registers it again.
  registerDomainOp(
    messages,
    IPC_DOMAIN.loop,
    'test:look',
    { callers: ['character'] },
    async (_event, ...args) => {
      given.push(args)
      await Promise.resolve()
      return span('perception.ax', undefined, () => 3, { endArgs: (rows) => ({ rows }) })
    },
  )
  installTraceIpc(messages)
  // The second call must do nothing, since the endpoint is already hooked.
  installTraceIpc(messages)
  rebindDomainChannels(messages)
  // This channel gets no transport span, so what the handler records hangs directly under the
  // page's span `p1`.
  messages.handle('jarn:verdict', (_event, request) => {
    given.push(request)
    return record('decision.step', { ms: 1 })?.parent
  })
  messages.handle('test:fail', () => {
    throw new Error('no')
  })

  expect(await client.invokeOp(IPC_DOMAIN.loop, 'test:look', { deep: 1 })).toBe(3)
  // Without a context, the call works but leaves no trace behind.
  expect(heldTraces()).toEqual([])

  client.setTraceContext({ askId: 'ask1', spanId: 'p1' })
  expect(await client.invokeOp(IPC_DOMAIN.loop, 'test:look', { deep: 1 }, 'now')).toBe(3)
  expect(await client.invoke('jarn:verdict', { battery: 'lane', input: 'x' })).toBe('p1')
  await expect(client.invoke('test:fail', {})).rejects.toThrow('no')
  expect(given).toEqual([[{ deep: 1 }], [{ deep: 1 }, 'now'], { battery: 'lane', input: 'x' }])

  const spans = getTrace('ask1')?.spans ?? []
  // Spans are stored when they finish. The flow end comes first, then the inner span, and only
  // then the transport span around it, at index 2.
  const transport = spans[2]
  expect(spans).toMatchObject([
    { name: 'transport.ipc', ph: 'f', parent: 'p1', flowId: 'p1', lane: 'main', loop: 'reflex' },
    { name: 'perception.ax', parent: transport?.id },
    { name: 'transport.ipc', ph: 'X', parent: 'p1', args: { channel: IPC_DOMAIN.loop } },
    { name: 'decision.step', parent: 'p1' },
    { name: 'transport.ipc', ph: 'f' },
    { name: 'transport.ipc', ph: 'X', args: { ok: false } },
  ])
})

test('answers the pages’ tracer channels', async () => {
  const { messages, connectPage } = createMessageLink()
  const { endpoint } = connectPage()
  const client = createIpcClient(endpoint)
  installTraceIpc(messages)
  client.setTraceContext({ askId: 'ask1', spanId: 'p1' })
  expect(await client.invoke('jarn:trace:clock', { t0: 1 })).toEqual({ mainMs: expect.any(Number) })
  expect(
    await client.invoke('jarn:trace:clockAlign', { offsetMs: 2, uncertaintyMs: 1, rttMs: 1, samples: 8 }),
  ).toMatchObject({ offsetMs: 2, source: 'ping' })
  const batch = [{ name: 'route.model', trace: 'ask1', id: 'p1', ts: 1, dur: 1 }]
  expect(await client.invoke('jarn:trace:spans', batch)).toEqual({ accepted: 1, dropped: 0 })
  // The same batch arrives once as a request and once as a one-way message. Both are kept, which
  // makes two spans although their ids are equal.
  endpoint.send('jarn:trace:spans', batch)
  expect(getTrace('ask1')?.spans).toHaveLength(2)
})

test('works untraced on an endpoint that can’t be wrapped', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { messages } = createMessageLink()
  // Replacing `handle` on a frozen object throws in module code; the installer must turn that into
  // a warning rather than fail.
  installTraceIpc(Object.freeze(messages))
  expect(warn).toHaveBeenCalledWith('[jarn-trace] IPC hook not installed:', expect.any(String))
})

const CONTEXT = { askId: 'ask1', spanId: 'p1' }
// A context with a bad id is still taken off the arguments, but it is not used. A last argument
// that has other fields beside `_trace` is passed on untouched.
test.each([
  ['the first argument', [{ n: 1, _trace: CONTEXT }, 2], CONTEXT, [{ n: 1 }, 2]],
  ['an argument of its own', ['x', { _trace: CONTEXT }], CONTEXT, ['x']],
  [
    'a last argument that holds more',
    ['x', { n: 1, _trace: CONTEXT }],
    undefined,
    ['x', { n: 1, _trace: CONTEXT }],
  ],
  ['a bad span id', [{ n: 1, _trace: { askId: 'ask1', spanId: 'a b' } }], undefined, [{ n: 1 }]],
  ['nothing', [], undefined, []],
])('the context in %s', (_, given, context, args) => {
  expect(extractTraceContext(given)).toEqual({ context, args })
})
