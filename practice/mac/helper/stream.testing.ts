/*
 * Runs the helper program as a child process and lets a test talk with it in lines of JSON.
 * Arriving lines are kept in an array until a test asks for one by its fields, so a test may ask
 * before or after the line comes. A daemon is reached in two steps: its standard output names a
 * socket or pipe, and requests then travel over that connection.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { connect } from 'node:net'
import { readLines } from '../../../src/helper/program/json-lines.ts'
import type { macForTests } from '../mac.testing.ts'

// biome-ignore lint/suspicious/noExplicitAny: each test knows what it reads.
export type Line = any

/** Collects a stream's lines and waits for a matching one. */
function hear(stream: NodeJS.ReadableStream) {
  const lines: Line[] = []
  const waiting = new Set<() => void>()
  // Reading runs in the background for as long as the stream lasts. A stream that breaks is
  // ignored here, so a waiting test then stays waiting.
  void (async () => {
    for await (const line of readLines(stream as never)) {
      lines.push(line)
      for (const look of waiting) look()
    }
  })().catch(() => {})
  return {
    lines,
    /** Returns the first unconsumed line with these fields. */
    next: (fields: object) =>
      new Promise<Line>((resolve) => {
        // Comparing the JSON forms lets a field hold an object or array. The order of keys inside
        // it counts.
        const fits = (line: Line) =>
          Object.entries(fields).every(
            ([name, value]) => JSON.stringify(line[name]) === JSON.stringify(value),
          )
        // A found line is taken out of the array, so two equal requests get two different lines.
        const look = () => {
          const at = lines.findIndex(fits)
          if (at < 0) return
          waiting.delete(look)
          resolve(lines.splice(at, 1)[0])
        }
        // The order matters: if the line is already there, look removes itself from the set. Added
        // afterwards, it would stay and swallow a later line.
        waiting.add(look)
        look()
      }),
  }
}

type Mac = ReturnType<typeof macForTests>

/** Starts a persistent helper. */
export function startHelper(mac: Mac, args: string[], environment: NodeJS.ProcessEnv = {}) {
  const child: ChildProcess = spawn(mac.helperPath, args, {
    env: { ...process.env, ...mac.environment, ...environment },
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  mac.atEnd(() => child.kill('SIGKILL'))
  // Gives the signal's name if one ended the process, otherwise the exit code.
  const ended = new Promise<number | NodeJS.Signals | null>((resolve) =>
    child.once('exit', (code, signal) => resolve(signal ?? code)),
  )
  return {
    child,
    ended,
    ...hear(child.stdout!),
    send: (line: object) => void child.stdin!.write(`${JSON.stringify(line)}\n`),
  }
}

/** Starts a daemon and connects with it, as Jarn does. */
export async function startDaemon(mac: Mac, environment: NodeJS.ProcessEnv = {}) {
  const windows = environment.JARN_SYSTEM === 'win32'
  const path = `${mac.folder}/d-${process.hrtime.bigint()}.sock`
  // With the Windows setting no socket path is passed, and the place comes from the daemon's ready
  // message as a pipe.
  const args = ['daemon', ...(windows ? [] : [`--socket=${path}`]), `--parent-pid=${process.pid}`]
  const daemon = startHelper(mac, args, environment)
  const { params } = await daemon.next({ method: 'daemon.ready' })
  const place = params.socket ?? params.pipe
  const socket = connect(place)
  const { next } = hear(socket)
  // The daemon greets again on the connection, and requests start only after that.
  await next({ method: 'daemon.ready' })
  let lastId = 0
  const write = (lane: number, method: string, params: object, timeoutMs = 10_000) => {
    const id = ++lastId
    socket.write(`${JSON.stringify({ jsonrpc: '2.0', id, lane, method, params, timeoutMs })}\n`)
    // The id lets the caller wait for the answer that belongs to this request.
    return id
  }
  // The later "next" replaces the one from the standard output, so tests hear the connection.
  // "lines" and "send" still belong to the process's own streams.
  return {
    ...daemon,
    path: place,
    next,
    write,
    ask: (lane: number, args: string[], input?: object) =>
      next({ id: write(lane, args[0]!, { args, ...(input ? { input: JSON.stringify(input) } : {}) }) }),
  }
}
