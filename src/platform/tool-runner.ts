import { SHARE_ENV, Worker } from 'node:worker_threads'
import type { OperatingSystem, ToolResult } from './operating-system.ts'
import { runTool } from './run-tool.ts'

/** A cloned error loses its own properties, such as `code`, so a failure is sent as a plain object. */
type Reply = { id: number } & ({ result: ToolResult } | { failure: { message: string } })

interface Call {
  id: number
  call: Parameters<typeof runTool>
}

/** Where the tools are started, and the way there. */
export interface ToolServer {
  send(call: Call): void
  onReply(listener: (reply: Reply) => void): void
  onError(listener: (error: Error) => void): void
  ref(): void
  unref(): void
}

/** Runs there from its source text, so it can use nothing else of this module. */
function serveRuns(
  run: typeof runTool,
  onCall: (listener: (call: Call) => void) => void,
  reply: (reply: Reply) => void,
): void {
  onCall(({ id, call }) => {
    run(...call).then(
      (result) => reply({ id, result }),
      (error) => reply({ id, failure: { ...error, message: error.message } }),
    )
  })
}

/** The source text of a server. `onCall` and `reply` are expressions for functions. */
export const serverScript = (onCall: string, reply: string): string =>
  `(${serveRuns})(${runTool}, ${onCall}, ${reply})`

/** Starting a process blocks its thread for tens of milliseconds. */
function startWorker(): ToolServer {
  const port = "process.getBuiltinModule('node:worker_threads').parentPort"
  const script = serverScript(
    `(listener) => ${port}.on('message', listener)`,
    `(reply) => ${port}.postMessage(reply)`,
  )
  const worker = new Worker(script, { eval: true, env: SHARE_ENV, execArgv: [] })
  return {
    send: (call) => worker.postMessage(call),
    onReply: (listener) => void worker.on('message', listener),
    onError: (listener) => void worker.on('error', listener),
    ref: () => worker.ref(),
    unref: () => worker.unref(),
  }
}

/** Starts tools elsewhere than on the calling thread. */
export function createToolRunner(startServer = startWorker): OperatingSystem['run'] {
  const running = new Map<number, PromiseWithResolvers<ToolResult>>()
  let server: ToolServer | undefined
  let lastId = 0

  function start(): ToolServer {
    const started = startServer()
    started.onReply((reply) => {
      const run = running.get(reply.id)
      running.delete(reply.id)
      if (running.size === 0) started.unref()
      if ('result' in reply) run?.resolve(reply.result)
      else run?.reject(Object.assign(new Error(), reply.failure))
    })
    started.onError((error) => {
      // It may report its end twice, when another one has already started.
      if (server !== started) return
      server = undefined
      for (const run of running.values()) run.reject(error)
      running.clear()
    })
    return started
  }

  return async (tool, args, options = {}) => {
    // An abort must kill the tool at once, even when Jarn exits right after it.
    if (options.signal) return runTool(tool, args, options)
    const id = ++lastId
    const run = Promise.withResolvers<ToolResult>()
    server ??= start()
    server.send({ id, call: [tool, args, options] })
    server.ref()
    running.set(id, run)
    return run.promise
  }
}
