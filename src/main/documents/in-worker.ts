import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'

const TIMEOUT_MS = 60_000
/** The packages that a worker loads are unpacked beside the archive. */
const HERE = fileURLToPath(import.meta.url).replace(/app\.asar(?=[\\/])/, 'app.asar.unpacked')

type Work<Result> = (load: NodeJS.Require, bytes: Uint8Array) => Promise<Result>

async function answer(work: Work<unknown>): Promise<void> {
  const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
  const load = process.getBuiltinModule('node:module').createRequire(workerData.here)
  parentPort!.postMessage(await work(load, workerData.bytes))
}

/**
 * Runs a function that would block the main thread for seconds. It runs from its source text, so it can use nothing else
 * of its module. Rejects when the function rejects or takes too long.
 */
export async function inWorker<Result>(work: Work<Result>, bytes: Uint8Array): Promise<Result> {
  const worker = new Worker(`(${answer})(${work})`, { eval: true, workerData: { here: HERE, bytes } })
  try {
    const [result] = await once(worker, 'message', { signal: AbortSignal.timeout(TIMEOUT_MS) })
    return result
  } finally {
    await worker.terminate()
  }
}
