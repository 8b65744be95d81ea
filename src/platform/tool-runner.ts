import { SHARE_ENV, Worker } from 'node:worker_threads'
import type { OperatingSystem, ToolResult } from './operating-system.ts'
import { runTool } from './run-tool.ts'

/** A cloned error loses its own properties, such as `code`, so a failure is sent as a plain object. */
type Reply = { id: number } & ({ result: ToolResult } | { failure: { message: string } })

/** Runs in the worker from its source text, so it can use nothing else of this module. */
function serveRuns(run: typeof runTool): void {
  const port = process.getBuiltinModule('node:worker_threads').parentPort!
  port.on('message', ({ id, call }: { id: number; call: Parameters<typeof run> }) => {
    run(...call).then(
      (result) => port.postMessage({ id, result }),
      (error) => port.postMessage({ id, failure: { ...error, message: error.message } }),
    )
  })
}

/** Starts tools from a worker thread, because starting a process blocks its thread for tens of milliseconds. */
export function createToolRunner(): OperatingSystem['run'] {
  const running = new Map<number, PromiseWithResolvers<ToolResult>>()
  let worker: Worker | undefined
  let lastId = 0

  function startWorker(): Worker {
    const started = new Worker(`(${serveRuns})(${runTool})`, { eval: true, env: SHARE_ENV, execArgv: [] })
    started.on('message', (reply: Reply) => {
      const run = running.get(reply.id)
      running.delete(reply.id)
      if (running.size === 0) started.unref()
      if ('result' in reply) run?.resolve(reply.result)
      else run?.reject(Object.assign(new Error(), reply.failure))
    })
    started.on('error', (error) => {
      worker = undefined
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
    worker ??= startWorker()
    worker.postMessage({ id, call: [tool, args, options] })
    worker.ref()
    running.set(id, run)
    return run.promise
  }
}
