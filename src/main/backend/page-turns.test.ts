/*
 * Tests the computer turn channels against a fake client and a map of the registered handlers. The
 * cases cover refused calls, request ids that are separate for each page, cancelling, and the
 * events sent during a stream. Each test makes its own set-up, so no running calls carry over.
 */
import { expect, test, vi } from 'vitest'
import { COMPUTER_TURN_CHANNELS as CHANNELS } from '../../shared/ipc/computer-turns.ts'
import { untilAborted } from '../../shared/util/until-aborted.ts'
import { registerComputerTurnIpc } from './page-turns.ts'
import type { TurnObservers } from './turn-stream.ts'

/**
 * `setUp` gives this page the name 'update' and all others 'island'. Only the latter may use the
 * channels.
 */
const STRANGER = 9
const CALL = { requestId: 'r1', mode: 'turn', request: { messages: [] } }

function setUp() {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  // `turn` never settles by itself and ends only when its signal aborts, so a call stays running
  // for as long as a test needs. `stream` sends one piece of text and then succeeds.
  const client = {
    turn: vi.fn((_request: unknown, { signal }: { signal: AbortSignal }) =>
      untilAborted(new Promise(() => {}), signal).catch(() => ({ aborted: true })),
    ),
    stream: async (_request: unknown, { onText }: TurnObservers) => {
      onText?.('a', 'a')
      return { success: true }
    },
    prepareFrame: vi.fn(),
  }
  registerComputerTurnIpc(
    { handle: (channel, handler) => void handlers.set(channel, handler as never) },
    {
      client: client as never,
      frames: { putFrame: () => 'fr_1' },
    },
  )
  const send = vi.fn()
  const invoke = (page: number, channel: string, argument: unknown) =>
    handlers.get(channel)!(
      {
        sender: { id: page, name: page === STRANGER ? 'update' : 'island', isDestroyed: () => false, send },
        isMainFrame: true,
      },
      argument,
    )
  return { client, invoke, send }
}

// The first two rows are refused because of the page, the last two because of the input: an array
// as the request, and a mode other than 'turn' on the stream channel. That last reply has the
// other shape, because the shape follows the mode.
test.each([
  [STRANGER, CHANNELS.call, CALL, { success: false, status: 0, kind: 'not-allowed' }],
  [STRANGER, CHANNELS.putFrame, { askId: 'a', data: 'AAAA' }, { handle: '' }],
  [1, CHANNELS.call, { ...CALL, request: [] }, { success: false, status: 0, kind: 'bad-request' }],
  [1, CHANNELS.stream, { ...CALL, mode: 'plan' }, { status: 0, body: {}, error: 'bad-request' }],
])('refuses page %i on %s with %j', async (page, channel, argument, reply) => {
  const { client, invoke } = setUp()
  expect(await invoke(page, channel, argument)).toEqual(reply)
  expect(client.turn).not.toHaveBeenCalled()
  expect(client.prepareFrame).not.toHaveBeenCalled()
})

test('keeps request ids apart by page, and frees an id when its call ends', async () => {
  const { client, invoke } = setUp()
  // Not awaited, since it ends only with the cancel further down.
  const first = invoke(1, CHANNELS.call, CALL)
  expect(await invoke(1, CHANNELS.call, CALL)).toMatchObject({ kind: 'duplicate-request' })
  // Page 2 has no call yet, and its cancel must not reach the call that page 1 runs under the same
  // id.
  expect(invoke(2, CHANNELS.cancel, 'r1')).toBe(false)
  void invoke(2, CHANNELS.call, CALL)
  expect(invoke(1, CHANNELS.cancel, 'r1')).toBe(true)
  expect(await first).toEqual({ aborted: true })
  // The same id is accepted again because the first call has ended.
  void invoke(1, CHANNELS.call, CALL)
  // Three calls reached the client: the cancelled one, that of page 2 and the repeated one of page
  // 1. The duplicate is not among them.
  expect(client.turn.mock.calls.map(([, { signal }]) => signal.aborted)).toEqual([true, false, false])
})

test('sends the streamed text to the calling page', async () => {
  const { invoke, send } = setUp()
  await invoke(1, CHANNELS.stream, CALL)
  expect(send.mock.calls[0]![1]).toEqual({
    ev: CHANNELS.event,
    args: [{ requestId: 'r1', kind: 'text', delta: 'a', full: 'a' }],
  })
})
