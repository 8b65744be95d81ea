import { ChildProcess } from 'node:child_process'
import { Socket } from 'node:net'
import type { Readable, Writable } from 'node:stream'

export interface Span {
  from: number
  to: number
}

/** Milliseconds since the epoch, comparable between processes. */
export const preciseNow = () => performance.timeOrigin + performance.now()

/** Replaces a method by one that shows its arguments to `look` first. */
function spy(on: object, name: string, look: (...args: never[]) => void): void {
  const method = Reflect.get(on, name)
  Reflect.set(on, name, function (this: unknown, ...args: never[]) {
    look(...args)
    return method.apply(this, args)
  })
}

/** Prints each call that is written to one stream and answered on the other, both as JSON lines. */
function watchCalls(input: Writable, output: Readable): void {
  const asked = new Map<string, { command: string; at: number }>()
  spy(input, 'write', (text: unknown) => {
    for (const line of String(text).split('\n')) {
      const { id, method, kind } = line.startsWith('{') ? JSON.parse(line) : {}
      const command = method ?? kind
      if (command) asked.set(String(id ?? command), { command, at: preciseNow() })
    }
  })
  spy(output, 'emit', (event: string, text: unknown) => {
    for (const line of event === 'data' ? String(text).split('\n') : []) {
      // The rows of the screen answer a refresh, without its id.
      const id = line.startsWith('{"kind":"ax"') ? 'refresh' : /^\{[^[{]*?"id":"?([\w-]+)/.exec(line)?.[1]
      const call = id && asked.get(id)
      if (!call) continue
      asked.delete(id)
      console.log('mac-answer', call.command, call.at, preciseNow())
    }
  })
}

/** Loaded into Jarn's main process: prints when each answer of the practice Mac was asked for and when it came. */
export const ANSWER_PROBE = `
  import { printMacAnswers } from ${JSON.stringify(import.meta.url)}
  printMacAnswers()`

export function printMacAnswers(): void {
  const { connect } = Socket.prototype
  Socket.prototype.connect = function (this: Socket, ...target: [never]) {
    const socket = connect.apply(this, target)
    if (JSON.stringify(target).includes('.sock"')) watchCalls(this, this)
    return socket
  }
  const { spawn } = ChildProcess.prototype as unknown as { spawn(options: object): number }
  Reflect.set(ChildProcess.prototype, 'spawn', function (this: ChildProcess, options: object) {
    const error = spawn.call(this, options)
    if (this.stdin && this.stdout) watchCalls(this.stdin, this.stdout)
    return error
  })
}

export const readMacAnswers = (printed: string): (Span & { command: string })[] =>
  [...printed.matchAll(/^mac-answer (\S+) (\S+) (\S+)$/gm)].map(([, command = '', from, to]) => ({
    command,
    from: Number(from),
    to: Number(to),
  }))

/** How much of a span lies outside all the others. */
export function msOutside({ from, to }: Span, others: readonly Span[]): number {
  let [outside, at] = [0, from]
  for (const other of others.toSorted((a, b) => a.from - b.from)) {
    outside += Math.max(0, Math.min(other.from, to) - at)
    at = Math.max(at, Math.min(other.to, to))
  }
  return outside + Math.max(0, to - at)
}
