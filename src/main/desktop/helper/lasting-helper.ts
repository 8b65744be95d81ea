import type { ChildProcess } from 'node:child_process'
import type { JsonObject } from '../../../shared/util/json.ts'
import { type LineLimit, readJsonLines } from './json-lines.ts'

interface HelperEnd {
  /** "exit code=1 signal=null", "error spawn EACCES" */
  why: string
  code: number | null
}

/** Reads a persistent helper's output, and reports once how it ended. Its input and output are pipes. */
export function followHelper(
  child: ChildProcess,
  onLine: (line: JsonObject) => void,
  onEnd: (end: HelperEnd) => void,
  limit?: LineLimit,
): void {
  let ended = false
  const end = (why: string, code: number | null) => {
    if (ended) return
    ended = true
    onEnd({ why, code })
  }
  child.on('exit', (code, signal) => end(`exit code=${code} signal=${signal}`, code))
  child.on('error', ({ message }) => end(`error ${message}`, null))
  // Writes to an exited helper fail; its exit is reported above.
  child.stdin?.on('error', () => {})
  if (child.stdout) readJsonLines(child.stdout, onLine, limit)
}
