/*
 * Opens one socket to Firefox and returns a function that runs scripts over it. Incoming bytes
 * collect in `received` until a whole message is there, and its id then picks the promise in
 * `waiting` to settle. The session and the chrome context are set up in that order before the
 * caller gets the function. When the socket closes, whatever still waits is rejected.
 */
import { once } from 'node:events'
import { connect } from 'node:net'

const COLON = 58

interface Waiting {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Runs a script in Firefox's own code, with `args`. */
export type RunInFirefox = <Result>(script: string, args: readonly unknown[]) => Promise<Result>

/** Connects to the port on which Firefox takes its tests' commands, each as "LENGTH:JSON". */
export async function connectToFirefox(port: number): Promise<RunInFirefox> {
  const socket = connect(port, '127.0.0.1')
  await once(socket, 'connect')
  const waiting = new Map<number, Waiting>()
  let received = Buffer.alloc(0)
  let lastId = 0

  function receive(message: unknown): void {
    // The first message is a greeting.
    if (!Array.isArray(message)) return
    const [, id, error, result] = message as [number, number, { message: string } | null, unknown]
    if (error) waiting.get(id)?.reject(new Error(error.message))
    else waiting.get(id)?.resolve(result)
    waiting.delete(id)
  }

  socket.on('data', (data: Buffer) => {
    received = Buffer.concat([received, data])
    // One chunk may hold half a message or several. For `5:[1,2]` the colon is at 1 and `end` is
    // 7; with fewer bytes the rest stays for the next chunk.
    for (let colon = received.indexOf(COLON); colon > 0; colon = received.indexOf(COLON)) {
      const end = colon + 1 + Number(received.subarray(0, colon))
      if (received.length < end) return
      const message = JSON.parse(received.toString('utf8', colon + 1, end))
      received = received.subarray(end)
      receive(message)
    }
  })
  socket.once('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('Firefox has ended'))
  })
  // Reported by "close".
  socket.on('error', () => {})

  async function send<Result>(name: string, parameters: object): Promise<Result> {
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    waiting.set(++lastId, { resolve, reject })
    const text = JSON.stringify([0, lastId, name, parameters])
    // The length counts bytes, so "é" adds two.
    socket.write(`${Buffer.byteLength(text)}:${text}`)
    return (await promise) as Result
  }

  await send('WebDriver:NewSession', {})
  await send('Marionette:SetContext', { value: 'chrome' })
  return async <Result>(script: string, args: readonly unknown[]) => {
    // Firefox appends its callback as the last argument. A failure travels back as a plain `error`
    // value and is thrown again below.
    const whole = `const done = arguments[arguments.length - 1]
      ;(async (args) => { ${script} })(arguments[0]).then((value) => done({ value }), (error) => done({ error: String(error) }))`
    const parameters = { script: whole, args: [args], sandbox: 'system' }
    const { value } = await send<{ value: { value: Result; error?: string } }>(
      'WebDriver:ExecuteAsyncScript',
      parameters,
    )
    if (value.error) throw new Error(value.error)
    return value.value
  }
}
