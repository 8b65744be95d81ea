import type { Readable } from 'node:stream'

/** Calls `onLine` with each complete line that is not blank, trimmed. */
export function readLines(stream: Readable | null | undefined, onLine: (line: string) => void): void {
  let pending = ''
  // A pipe fails when its process is killed, which the process's exit reports.
  stream?.on('error', () => {})
  stream?.setEncoding('utf8').on('data', (chunk: string) => {
    const lines = (pending + chunk).split('\n')
    pending = lines.pop()!
    for (const line of lines) if (line.trim()) onLine(line.trim())
  })
}
