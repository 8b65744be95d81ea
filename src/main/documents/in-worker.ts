import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { Readers } from './worker/start.ts'

const TIMEOUT_MS = 60_000
/**
 * A small file can fill gigabytes, and in Electron all threads share 4 GB. The application ends when these are full, and
 * also when a worker at its limit takes 16 MB more before it stops, which a large young generation can do at once.
 */
const LIMITS = { maxOldGenerationSizeMb: 2000, maxYoungGenerationSizeMb: 8 }

/** In an installer, the built file lies beside the archive, as the packages that it loads do. */
const WORKER = new URL(
  import.meta.url.endsWith('.ts')
    ? import.meta.url.replace(/[^/]*$/, 'worker/start.ts')
    : import.meta.url
        .replace(/app\.asar(?=\/)/, 'app.asar.unpacked')
        .replace(/(?:chunks\/)?[^/]*$/, 'document-worker.mjs'),
)

/**
 * Reads a file in a thread of its own, as this takes seconds. Rejects when the reader does, and when it takes too long.
 */
export async function inWorker<Name extends keyof Readers>(
  reader: Name,
  bytes: Uint8Array,
): Promise<Awaited<ReturnType<Readers[Name]>>> {
  // Options that Node was started with, such as "-e", would keep the worker from starting.
  const worker = new Worker(WORKER, { workerData: { reader, bytes }, execArgv: [], resourceLimits: LIMITS })
  try {
    const [result] = await once(worker, 'message', { signal: AbortSignal.timeout(TIMEOUT_MS) })
    return result
  } finally {
    await worker.terminate()
  }
}
