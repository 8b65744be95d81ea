import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Socket } from 'node:net'
import { PassThrough, pipeline } from 'node:stream'

/** What the small process tells of a program. A pipe comes with its number, as a socket beside the message. */
type News = { id: number } & (
  | { pid: number }
  | { pipe: number }
  | { error: { message: string; code?: string } }
  | { code: number | null; signal: NodeJS.Signals | null }
)

/** Runs in the small process from its source text, so it can use nothing else of this module. */
function serveStarts(): void {
  const { spawn: start } = process.getBuiltinModule('node:child_process')
  const tell = (news: News, pipe?: Socket) => process.send!(news, pipe)
  type Start = { id: number; file: string; args: string[]; options: SpawnOptions }
  process.on('message', ({ id, file, args, options }: Start) => {
    const child = start(file, args, options)
    child.on('error', ({ message, code }: NodeJS.ErrnoException) =>
      tell({ id, error: { message, ...(code && { code }) } }),
    )
    if (!child.pid) return
    tell({ id, pid: child.pid })
    for (const [pipe, stream] of child.stdio.entries()) {
      if (!stream) continue
      // Until the socket has moved, this process must not read what the program prints.
      ;(stream as unknown as { _handle: { readStop(): void } })._handle.readStop()
      tell({ id, pipe }, stream as Socket)
    }
    child.on('exit', (code, signal) => tell({ id, code, signal }))
  })
  // The programs run on. Jarn ends those that are its own.
  process.on('disconnect', () => process.exit())
}

/** Stands in for the `ChildProcess` of a program that another process has started. It has its id with "spawn". */
class DistantChild extends EventEmitter {
  pid: number | undefined
  exitCode: number | null = null
  signalCode: NodeJS.Signals | null = null
  readonly stdio: (PassThrough | null)[]

  constructor(stdio: readonly unknown[]) {
    super()
    this.stdio = stdio.map((kind) => (kind === 'pipe' ? new PassThrough() : null))
  }

  get stdin() {
    return this.stdio[0]
  }
  get stdout() {
    return this.stdio[1]
  }
  get stderr() {
    return this.stdio[2]
  }

  kill(signal: NodeJS.Signals = 'SIGTERM'): boolean {
    try {
      return this.pid !== undefined && process.kill(this.pid, signal)
    } catch {
      return false
    }
  }

  connect(pipe: number, socket: Socket): void {
    const stream = this.stdio[pipe]!
    if (pipe === 0) pipeline(stream, socket, () => {})
    else pipeline(socket, stream, () => {})
  }

  /** Emits "close" once all output was read, as a `ChildProcess` does. */
  async end(code: number | null, signal: NodeJS.Signals | null): Promise<void> {
    this.stdin?.destroy()
    const outputs = this.stdio.slice(1).filter((stream) => stream !== null)
    for (const stream of outputs) if (stream.readableFlowing === null) stream.resume()
    await Promise.all(
      outputs.map((stream) => stream.closed || new Promise((done) => stream.once('close', done))),
    )
    this.emit('close', code, signal)
  }
}

/**
 * Returns a `spawn` for programs that lead a group of their own and print into pipes. A small process starts them. On
 * Linux, a new process begins as a copy of the one that starts it, for which all threads of a large one stand still.
 */
export function createSpawnApart() {
  const running = new Map<number, DistantChild>()
  let server: ChildProcess | undefined
  let lastId = 0

  function hear(news: News, socket?: Socket): void {
    const child = running.get(news.id)
    if (!child) return
    if ('pid' in news) {
      child.pid = news.pid
      child.emit('spawn')
    } else if ('pipe' in news) child.connect(news.pipe, socket!)
    else {
      running.delete(news.id)
      if (running.size === 0) unref()
      if ('error' in news) {
        child.emit('error', Object.assign(new Error(), news.error))
        for (const stream of child.stdio) stream?.destroy()
        void child.end(-1, null)
      } else {
        child.exitCode = news.code
        child.signalCode = news.signal
        child.emit('exit', news.code, news.signal)
        void child.end(news.code, news.signal)
      }
    }
  }

  function unref(): void {
    server?.unref()
    server?.channel?.unref()
  }

  function start(): ChildProcess {
    const started = spawn(process.execPath, ['-e', `(${serveStarts})()`], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      serialization: 'advanced',
    })
    started.on('message', (news, socket) => hear(news as News, socket as Socket | undefined))
    const lost = () => {
      if (server !== started) return
      server = undefined
      const error = { message: 'The process that starts commands has ended.' }
      for (const id of running.keys()) hear({ id, error })
    }
    started.on('error', lost)
    started.on('exit', lost)
    return started
  }

  return (file: string, args: readonly string[], options: SpawnOptions): ChildProcess => {
    const id = ++lastId
    const child = new DistantChild(options.stdio as readonly unknown[])
    running.set(id, child)
    server ??= start()
    server.ref()
    server.channel?.ref()
    server.send({ id, file, args, options: { ...options, env: options.env ?? process.env } })
    return child as unknown as ChildProcess
  }
}
