import type { PageEndpoint } from '../page-endpoint.ts'
import { type BridgeSettings, STORAGE } from './bridge-script.ts'
import { decode, encode } from './codec.ts'
import { shareStorage } from './shared-storage.ts'

// The page's scripts share this realm and can patch built-ins to read messages or impersonate the bridge. So
// everything used after they start is copied here and called through `apply`; tables have no prototype, and
// no array is spread or iterated.
const { apply } = Reflect
const { freeze } = Object
const NativePromise = Promise
const NativeError = Error
const { addEventListener } = EventTarget.prototype
const { send } = WebSocket.prototype
const readData = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')!.get!
const table = <T>(): Record<string | number, T> => Object.create(null)

const goneText = 'the main process has gone'

const tasks = scheduler
const { postTask } = tasks
const soon = { __proto__: null, priority: 'user-blocking' }

/** Supplied by the wrapper script. */
declare const jarnBridge: BridgeSettings

interface Call {
  resolve(value: unknown): void
  reject(error: Error): void
}

export function createChromiumPage(): PageEndpoint {
  const { secret, port, bootArguments, systemName } = jarnBridge
  const calls = table<Call>()
  const listeners = table<Record<number, (...args: unknown[]) => void>>()
  let lastId = 0

  // A page from the development server connects to the same page server as a built one.
  const isServedHere = location.port === `${port}`
  const host = isServedHere ? location.host : `localhost:${port}`
  const socket = new WebSocket(`ws://${host}/`)
  const early = table<string>()
  let earlyCount = 0
  let state: 'opening' | 'open' | 'closed' = 'opening'

  function say(message: unknown[]) {
    const text = encode(message)
    if (state === 'open') apply(send, socket, [text])
    else if (state === 'opening') early[earlyCount++] = text
  }

  function ask(kind: string, ...rest: unknown[]) {
    return new NativePromise<unknown>((resolve, reject) => {
      if (state === 'closed') throw new NativeError(goneText)
      const id = ++lastId
      say([kind, id, rest[0], rest[1]])
      calls[id] = { resolve, reject }
    })
  }

  const takeStored = isServedHere ? shareStorage(say) : undefined

  function take(text: string) {
    const message = decode(text) as unknown[]
    const [kind, first, second] = [message[0], message[1] as string | number, message[2]]
    if (kind === 'tell') {
      const heard = listeners[first]
      for (const id in heard) apply(heard[id as never] as () => void, undefined, second as unknown[])
      return
    }
    if (kind === STORAGE.change) {
      takeStored?.(first as string, second as string | null, message[3] === true)
      return
    }
    const call = calls[first]
    delete calls[first]
    if (kind === 'answer') call?.resolve(second)
    else call?.reject(new NativeError(second as string))
  }

  apply(addEventListener, socket, [
    'open',
    () => {
      state = 'open'
      apply(send, socket, [secret])
      for (let i = 0; i < earlyCount; i++) apply(send, socket, [early[i]])
    },
  ])
  // Page code that ran inside the socket's event handlers could read the socket from `window.event`.
  apply(addEventListener, socket, [
    'message',
    (event: MessageEvent) => {
      const text = apply(readData, event, [])
      apply(postTask, tasks, [() => take(text), soon])
    },
  ])
  apply(addEventListener, socket, [
    'close',
    () => {
      state = 'closed'
      apply(postTask, tasks, [
        () => {
          for (const id in calls) calls[id]!.reject(new NativeError(goneText))
        },
      ])
    },
  ])

  guardCapture((permission) => ask('permission', permission) as Promise<boolean>)

  return {
    bootArguments,
    systemName,
    invoke: (channel, ...args) => ask('call', channel, args),
    send: (channel, ...args) => say(['tell', channel, args]),
    on(channel, listener) {
      const id = ++lastId
      listeners[channel] ??= table()
      listeners[channel][id] = listener
      return () => {
        delete listeners[channel]![id]
      }
    },
    expose(name, api) {
      Object.defineProperty(globalThis, name, { value: sealed(api), enumerable: true })
    },
    fixZoom() {
      const keepSize = (event: WheelEvent) => {
        // A pinch arrives as a wheel event with `ctrlKey` set.
        if (event.ctrlKey) event.preventDefault()
      }
      addEventListener.call(window, 'wheel', keepSize as EventListener, { passive: false, capture: true })
    },
  }
}

/** Returns a frozen copy whose functions are wrappers that hide the originals. */
function sealed(value: unknown): unknown {
  if (typeof value === 'function') return freeze((...args: unknown[]) => apply(value, undefined, args))
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return freeze(value.map(sealed))
  return freeze(Object.fromEntries(Object.entries(value).map(([name, field]) => [name, sealed(field)])))
}

/** The engine grants every Jarn page the microphone and the camera, so this asks the main process first. */
function guardCapture(mayUse: (permission: string) => Promise<boolean>) {
  const { getUserMedia } = MediaDevices.prototype
  const NativeException = DOMException
  MediaDevices.prototype.getUserMedia = async function (constraints) {
    if (!(await mayUse(constraints?.video ? 'camera' : 'media')))
      throw new NativeException('Permission denied', 'NotAllowedError')
    return apply(getUserMedia, this, [constraints])
  }
}
