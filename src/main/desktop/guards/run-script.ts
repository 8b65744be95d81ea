import { once } from 'node:events'
import type { Readable } from 'node:stream'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ScriptLanguage } from './script-statements.ts'

const SCRIPT_RUN_MS = 30_000
const OUTPUT_MAX = 4000

async function beginningOf(stream: Readable | null): Promise<string> {
  let text = ''
  stream?.setEncoding('utf8')
  // Read to the end, or the tool would block on a full pipe.
  for await (const part of stream ?? []) if (text.length < OUTPUT_MAX) text += part
  return text.slice(0, OUTPUT_MAX).trim()
}

/** Runs a script with the system's script runner. Rejects when that can't start or the signal aborts. */
export async function runScript(
  os: Pick<OperatingSystem, 'spawn'>,
  language: ScriptLanguage,
  { script, args }: { script: string; args: readonly string[] },
  signal: AbortSignal,
): Promise<{ code: number | null; stdout: string; stderr: string }> {
  const options = { signal, timeout: SCRIPT_RUN_MS, killSignal: 'SIGKILL' } as const
  const child = os.spawn('/usr/bin/osascript', ['-l', language, '-', ...args], options)
  child.stdin?.on('error', () => {})
  child.stdin?.end(script)
  const [[code], stdout, stderr] = await Promise.all([
    once(child, 'exit'),
    beginningOf(child.stdout),
    beginningOf(child.stderr),
  ])
  return { code, stdout, stderr }
}
