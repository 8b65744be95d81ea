import type { RealtimeCallbacks, RealtimeToolCall } from '../session.ts'

type Notices = Required<Omit<RealtimeCallbacks, 'onToolCall' | 'interceptUserAsk'>>

/** Calls the owner's callbacks so that a missing or failing one cannot break the line. */
export class Owner {
  readonly #callbacks: RealtimeCallbacks

  constructor(callbacks: RealtimeCallbacks) {
    this.#callbacks = callbacks
  }

  get runsTools(): boolean {
    return this.#callbacks.onToolCall !== undefined
  }

  notify<Name extends keyof Notices>(name: Name, ...args: Parameters<Notices[Name]>): void {
    const callback = this.#callbacks[name]
    try {
      if (callback) Reflect.apply(callback, this.#callbacks, args)
    } catch (error) {
      console.warn(`[jarn-realtime] ${name} failed`, error)
    }
  }

  /** Never rejects: a failure resolves to a text that starts with "failed". */
  async callTool(call: RealtimeToolCall): Promise<string> {
    try {
      return (await this.#callbacks.onToolCall?.(call)) ?? 'failed: no tools are available'
    } catch (error) {
      console.warn(`[jarn-realtime] the tool ${call.name} failed`, error)
      return 'failed: the tool did not run'
    }
  }

  /** Never rejects: after a failure the ask counts as not taken, so that the voice answers it. */
  async interceptUserAsk(ask: string): Promise<boolean> {
    try {
      return (await this.#callbacks.interceptUserAsk?.(ask)) === true
    } catch (error) {
      console.warn('[jarn-realtime] interceptUserAsk failed', error)
      return false
    }
  }
}
