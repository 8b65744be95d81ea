import { EventEmitter } from 'node:events'
import type { HostRequest } from '../host-messages.ts'

/** Calls the callback among the further arguments of a `send`, as Node.js does. */
export function callBack(rest: readonly unknown[]): void {
  const callback = rest.find((argument) => typeof argument === 'function')
  if (callback) process.nextTick(callback, null)
}

/** What `fork` returns to the running module: a child that another host runs. */
export class ForkedChild extends EventEmitter {
  readonly #id: number
  readonly #post: (request: HostRequest) => void
  readonly pid = undefined
  connected = true
  killed = false
  exitCode: number | null = null

  constructor(id: number, post: (request: HostRequest) => void) {
    super()
    this.#id = id
    this.#post = post
  }

  send(message: unknown, ...rest: unknown[]): boolean {
    this.#post({ type: 'child-send', id: this.#id, message })
    callBack(rest)
    return true
  }

  kill(): boolean {
    this.killed = true
    this.#post({ type: 'child-kill', id: this.#id })
    return true
  }

  disconnect(): void {
    this.kill()
  }

  ref(): void {}

  unref(): void {}

  exited(code: number | null): void {
    this.connected = false
    this.exitCode = code
    this.emit('exit', code, null)
    this.emit('close', code, null)
  }
}
