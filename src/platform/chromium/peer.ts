/*
 * Carries calls in both directions over one duplex stream. An outgoing call gets a number and
 * stays in `waiting` until a line with the same id settles its promise. An incoming line with a
 * method runs a handler from `answers`, and the outcome goes back under the caller's id. When the
 * stream closes, the calls still waiting are rejected before `closed` runs.
 */
import type { Duplex } from 'node:stream'
import { readMessages } from './read-messages.ts'

type Calls = object
type Parameter<C, M extends keyof C> = C[M] extends (...args: infer A) => unknown ? A : never
type Answer<C, M extends keyof C> = C[M] extends (...args: never[]) => infer R ? R : never

export type Answers<C extends Calls> = {
  [M in keyof C]: (...args: Parameter<C, M>) => Answer<C, M> | Promise<Answer<C, M>>
}

export interface Peer<Theirs extends Calls> {
  call<M extends keyof Theirs & string>(method: M, ...args: Parameter<Theirs, M>): Promise<Answer<Theirs, M>>
  /** Sends a call without waiting for its result. Errors are ignored. */
  tell<M extends keyof Theirs & string>(method: M, ...args: Parameter<Theirs, M>): void
  close(): void
}

type Line =
  { id?: number; method: string; argument?: unknown } | { id: number; result?: unknown; error?: string }

/** Two-way RPC over one stream, one JSON line for each message. Calls arrive in the order sent. */
export function connectPeer<Ours extends Calls, Theirs extends Calls>(
  stream: Duplex,
  answers: Partial<Answers<Ours>>,
  closed: () => void = () => {},
): Peer<Theirs> {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let nextId = 1

  const write = (line: Line) => {
    // A line for a stream that has ended is dropped, such as the result of a slow handler.
    if (stream.writable) stream.write(`${JSON.stringify(line)}\n`)
  }

  // Without an id the call came from `tell`, so neither a result nor an error is sent back.
  async function answer(id: number | undefined, method: string, argument: unknown) {
    try {
      const handler = (answers as Record<string, ((argument: unknown) => unknown) | undefined>)[method]
      if (!handler) throw new Error(`nobody answers ${method}`)
      const result = await handler(argument)
      // A result that JSON can't hold, such as a cycle, throws here, and the caller gets that
      // error instead.
      if (id !== undefined) write({ id, result })
    } catch (error) {
      if (id !== undefined) write({ id, error: error instanceof Error ? error.message : String(error) })
    }
  }

  function take(line: Line) {
    if ('method' in line) {
      void answer(line.id, line.method, line.argument)
      return
    }
    // Handlers may finish in another order than they began, so replies are matched by id. A reply
    // with an unknown id is ignored.
    const call = waiting.get(line.id)
    waiting.delete(line.id)
    if (line.error === undefined) call?.resolve(line.result)
    else call?.reject(new Error(line.error))
  }

  readMessages(stream, '\n', (line) => {
    try {
      take(JSON.parse(line))
    } catch {
      // Malformed input closes the connection instead of crashing this process.
      stream.destroy()
    }
  })
  stream.on('error', () => stream.destroy())
  stream.on('close', () => {
    for (const call of waiting.values()) call.reject(new Error('the other side has gone'))
    waiting.clear()
    closed()
  })

  return {
    call(method, ...args) {
      // After the close nothing would settle a new entry in `waiting`, so the call is rejected
      // here.
      if (!stream.writable) return Promise.reject(new Error('the other side has gone'))
      const id = nextId++
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve: resolve as (value: unknown) => void, reject })
        // Only the first argument travels: a first call of `add` writes
        // {"id":1,"method":"add","argument":{"a":1,"b":2}}.
        write({ id, method, argument: args[0] })
      })
    },
    tell: (method, ...args) => write({ method, argument: args[0] }),
    close: () => stream.end(),
  }
}
