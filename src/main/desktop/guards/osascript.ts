/*
 * Runs an AppleScript through the system's script runner, with the source on standard input and
 * the values as arguments. A failed start, a non-zero exit and a timeout all come back as ok false
 * with empty output.
 */
import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import type { OperatingSystem } from '../../../platform/operating-system.ts'

const TIMEOUT_MS = 10_000
const OUTPUT_MAX = 4000

/** Runs one of Jarn's own AppleScripts. The values become its run arguments, never script text. Never rejects. */
export async function osascriptOnStdin(
  os: Pick<OperatingSystem, 'spawn'>,
  script: string,
  values: readonly string[] = [],
  timeoutMs = TIMEOUT_MS,
): Promise<{ ok: boolean; out: string }> {
  try {
    const child = os.spawn('/usr/bin/osascript', ['-', ...values], {
      stdio: ['pipe', 'pipe', 'ignore'],
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
    })
    // Without a listener, a write to a child that has already exited would raise an unhandled
    // error event.
    child.stdin?.on('error', () => {})
    child.stdin?.end(script)
    // Output is read while waiting for the exit, so a full pipe can't stall the child. After a
    // kill the code is null, which counts as failure.
    const [[code], out] = await Promise.all([once(child, 'exit'), child.stdout ? text(child.stdout) : ''])
    return code === 0 ? { ok: true, out: out.slice(0, OUTPUT_MAX) } : { ok: false, out: '' }
  } catch {
    return { ok: false, out: '' }
  }
}
