/*
 * Turns a WebSocket into a command channel with one promise per command. Each send takes the next
 * id and stores a settle function in `pending`; a reply, the command's timer or the loss of the
 * socket calls it. Settling clears the timer and removes the entry, so whichever comes first
 * decides the outcome.
 */
import { WebSocket } from 'ws'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'

const CONNECT_TIMEOUT_MS = 1500
/**
 * Caps the wait for the connection only. A caller that passes 10000 waits at most 3000 to connect,
 * but up to 10000 for each command.
 */
const CONNECT_TIMEOUT_MAX_MS = 3000
const COMMAND_TIMEOUT_MS = 2500

/** How error messages begin. "Browser" is a Firefox that Jarn has started, which speaks BiDi. */
type SocketName = 'CDP' | 'BiDi' | 'Browser'

export interface CommandSocket {
  /** Resolves with the reply's result. Rejects on an error reply, a timeout and the loss of the socket. */
  send<Result = JsonObject>(method: string, params?: object, sessionId?: string): Promise<Result>
  isConnected(): boolean
  close(): void
}

/**
 * CDP puts an object with a message under `error`, while BiDi marks the whole reply with type
 * "error" and gives a code and a message. Undefined means success.
 */
function errorOf(name: SocketName, { type, error, message }: JsonObject): string | undefined {
  if (name === 'CDP') return error === undefined ? undefined : textOr(asObject(error)?.message, 'CDP error')
  if (type !== 'error') return undefined
  const refused = name === 'Browser' ? 'Browser command refused' : 'BiDi error'
  return `${refused}: ${textOr(error, 'unknown')} ${textOr(message, '')}`.trimEnd()
}

function opened(socket: WebSocket, name: SocketName, timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      // Rejects before terminating, because ending a socket that is still connecting raises an
      // error event, and the first rejection is the one that counts.
      reject(new Error(`${name} connect timeout`))
      socket.terminate()
    }, timeoutMs)
    // The error listener stays for the life of the socket, since an error event without a listener
    // would be thrown.
    socket.once('open', resolve).on('error', () => reject(new Error(`${name} connect error`)))
    for (const event of ['open', 'close']) socket.once(event, () => clearTimeout(timer))
  })
}

/** A WebSocket that matches commands and replies by id, and ignores the protocol's events. It never reconnects. */
export async function openCommandSocket(
  url: string,
  name: SocketName,
  timeoutMs?: number,
): Promise<CommandSocket> {
  const socket = new WebSocket(url)
  await opened(socket, name, Math.min(timeoutMs ?? CONNECT_TIMEOUT_MS, CONNECT_TIMEOUT_MAX_MS))
  const pending = new Map<unknown, (failure?: string, result?: unknown) => void>()
  let lastId = 0

  function failAll(why: string): void {
    // Works on a copy, as each settle deletes its own entry from the map.
    for (const settle of [...pending.values()]) settle(`${name} ${why}`)
  }
  const isConnected = () => socket.readyState === WebSocket.OPEN

  socket.on('close', () => failAll('disconnected'))
  socket.on('error', () => failAll('socket error'))
  socket.on('message', (data) => {
    const reply = asObject(parseJson(String(data))) ?? {}
    // Events carry no id of a command, and a reply that comes after its timeout finds no entry, so
    // both are dropped.
    pending.get(reply.id)?.(errorOf(name, reply), reply.result)
  })

  return {
    isConnected,
    close() {
      // Done before closing, so waiting commands fail with "closed". The close event that follows
      // finds the map empty.
      failAll('closed')
      socket.close()
    },
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        // Thrown inside the promise's executor, so the caller gets a rejection, not an exception.
        if (!isConnected()) throw new Error(`${name} disconnected`)
        const id = ++lastId
        const timer = setTimeout(() => settle(`${name} timeout: ${method}`), timeoutMs ?? COMMAND_TIMEOUT_MS)
        function settle(failure?: string, result?: unknown): void {
          clearTimeout(timer)
          pending.delete(id)
          // A successful reply without a result resolves with an empty object.
          if (failure === undefined) resolve((result ?? {}) as never)
          else reject(new Error(failure))
        }
        // Registered before sending, so a reply cannot arrive without an entry. JSON.stringify
        // leaves out an undefined sessionId.
        pending.set(id, settle)
        socket.send(JSON.stringify({ id, method, params, sessionId }))
      }),
  }
}
