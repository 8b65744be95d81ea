/*
 * Runs the phone channel with its real client against a small local WebSocket server, through one
 * whole life: join, traffic both ways, a cut, a new join and the close. The server records each
 * frame it gets, and the test reads both these records and what the listener was told.
 */
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { type WebSocket, WebSocketServer } from 'ws'
import { soon } from '../../../tests/soon.testing.ts'
import { createOpenPhoneChannel } from './phone-channel.ts'

interface Frame {
  topic: string
  event: string
  ref: string | null
  payload: Record<string, unknown>
}

/** A realtime server that admits everybody and repeats who is present. */
async function startServer() {
  // Port 0 lets the system pick a free one, which can be read only after the server is listening.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  onTestFinished(() => server.close())
  await new Promise((done) => server.once('listening', done))
  const frames: Frame[] = []
  const sockets: WebSocket[] = []
  server.on('connection', (socket) => {
    sockets.push(socket)
    socket.on('message', (data) => {
      const frame: Frame = JSON.parse(String(data))
      frames.push(frame)
      const { topic, ref } = frame
      // The client matches a reply to its request by `ref`, so this one answer confirms joins,
      // presence and broadcasts alike.
      socket.send(JSON.stringify({ topic, ref, event: 'phx_reply', payload: { status: 'ok', response: {} } }))
    })
  })
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    frames,
    sockets,
    // Goes to the newest connection, as a client that joined again has a new socket.
    send: (topic: string, event: string, payload: object) =>
      sockets.at(-1)!.send(JSON.stringify({ topic, event, payload, ref: null })),
  }
}

test('joins as the signed-in user, passes messages on, joins again after a cut, and leaves at the end', async () => {
  const server = await startServer()
  const states: string[] = []
  const messages: unknown[] = []
  const present: string[][] = []
  const open = createOpenPhoneChannel({
    supabaseUrl: server.address,
    supabaseAnonKey: 'public',
    getAccessToken: async () => 'token',
  })
  const channel = open('companion:d1', {
    onState: (state) => states.push(state),
    onMessage: (message) => messages.push(message),
    onPresence: (keys) => present.push([...keys]),
  })
  await soon(() => states).toEqual(['ready'])
  const topic = 'realtime:companion:d1'
  const join = server.frames.find(({ event }) => event === 'phx_join')
  expect(join).toMatchObject({
    topic,
    payload: { access_token: 'token', config: { private: true, presence: { key: 'desktop' } } },
  })

  const envelope = { d: 'p1', n: 'bm9uY2U=', c: 'Ym94' }
  await channel.send(envelope)
  await soon(() => server.frames.filter(({ event }) => event === 'broadcast')).toMatchObject([
    { topic, payload: { event: 'desktop', payload: envelope } },
  ])
  server.send(topic, 'broadcast', { type: 'broadcast', event: 'phone', payload: envelope })
  // This carries the computer's own event name, so the listener must not get it.
  server.send(topic, 'broadcast', { type: 'broadcast', event: 'desktop', payload: {} })
  server.send(topic, 'presence_state', {
    desktop: { metas: [{ phx_ref: '1' }] },
    'phone:p1': { metas: [{ phx_ref: '2' }] },
  })
  // The presence was sent after both broadcasts on the same socket. Once it is here, a wrongly
  // passed message would have arrived too.
  await soon(() => present).toEqual([['desktop', 'phone:p1']])
  expect(messages).toEqual([envelope])

  // Cuts the connection without a closing handshake, as a network failure would.
  server.sockets[0]!.terminate()
  await soon(() => [states.includes('error'), states.at(-1)]).toEqual([true, 'ready'])

  const { length } = states
  // Not awaited on purpose: a message sent just before `close` must still reach the server, as its
  // last frame.
  void channel.send({ ...envelope, d: 'last' })
  channel.close()
  await soon(() => server.sockets.every(({ readyState }) => readyState === 3)).toBe(true)
  expect(server.frames.at(-1)).toMatchObject({ payload: { payload: { d: 'last' } } })
  // The listener hears nothing after `close`, not even that the channel has closed.
  expect(states).toHaveLength(length)
})
