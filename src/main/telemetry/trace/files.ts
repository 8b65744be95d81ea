import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { messageOf } from '../../../shared/util/message-of.ts'
import { renameOver, writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { chromeEventsOf } from './export.ts'
import { type LiveTrace, tracing } from './state.ts'

/** Spans within this delay are written together. */
export const FLUSH_MS = 5000
const SESSION_FLUSH_MS = 60_000

/** Schedules a write of the trace, either immediately or after the batching delay. */
export function scheduleFlush(trace: LiveTrace, now: boolean): void {
  if (tracing.folder === undefined) return
  if (now) {
    clearTimeout(trace.timer)
    trace.timer = undefined
    void flushTrace(trace)
    return
  }
  trace.timer ??= setTimeout(
    () => {
      trace.timer = undefined
      void flushTrace(trace)
    },
    trace.kind === 'session' ? SESSION_FLUSH_MS : FLUSH_MS,
  ).unref()
}

/** The trace's file as it should be now; undefined when traces stay in memory. */
function fileOf(trace: LiveTrace): { path: string; text: string } | undefined {
  const { folder } = tracing
  if (folder === undefined) return undefined
  return { path: join(folder, `${trace.askId}.json`), text: JSON.stringify(chromeEventsOf(trace)) }
}

/** Writes the trace's current state. Never rejects. */
export function flushTrace(trace: LiveTrace): Promise<void> {
  const { revision } = trace
  const file = fileOf(trace)
  if (!file) return Promise.resolve()
  trace.queue = trace.queue.then(async () => {
    try {
      await replaceFile(file.path, file.text)
      trace.writtenRevision = revision
    } catch (error) {
      warnOnce(error)
    }
  })
  return trace.queue
}

/** The synchronous form of `flushTrace`, for process exit. */
export function flushTraceSync(trace: LiveTrace): void {
  const file = fileOf(trace)
  if (!file) return
  try {
    writeFileAtomicSync(file.path, file.text, { flush: false })
    trace.writtenRevision = trace.revision
  } catch (error) {
    warnOnce(error)
  }
}

async function replaceFile(path: string, text: string): Promise<void> {
  const temp = `${path}.${process.pid}.tmp`
  const write = () => writeFile(temp, text, { mode: 0o600 })
  try {
    // The folder is missing only for the first file, or after it was deleted.
    await write().catch(async (error) => {
      if (errorCode(error) !== 'ENOENT') throw error
      await mkdir(dirname(path), { recursive: true, mode: 0o700 })
      await write()
    })
    await renameOver(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => undefined)
    throw error
  }
}

function warnOnce(error: unknown): void {
  if (tracing.writeFailed) return
  tracing.writeFailed = true
  console.warn('[jarn-trace] trace write failed; traces stay in memory:', messageOf(error))
}
