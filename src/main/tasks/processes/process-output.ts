import { closeSync, mkdirSync, openSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { boundOutput } from '../../desktop/toolchain/output/bound-output.ts'

const HEAD_CHARS = 8000
const TAIL_CHARS = 24_000
const CAPTURE_CHARS = 64 * 1024 * 1024
/** A program that prints errors without an end must not fill the disk. */
const ERROR_CHARS = 4 * 1024 * 1024
const ERROR_LINE =
  /\b(?:errors?|err!|fail(?:ed|ure|ures)?|fatal|exception|panic(?:ked)?|traceback|cannot|denied|not found)\b|✖|✗|[a-z]Error\b/i

export type ProcessOutput = ReturnType<typeof createProcessOutput>

/**
 * What one process has printed: the start and the end in memory, and all of it in the capture file, which is only
 * created for an output that the start does not hold.
 */
export function createProcessOutput(capturePath?: string, captureChars = CAPTURE_CHARS) {
  let head = ''
  let tail = ''
  let total = 0
  /** The end of what came after the capture limit. */
  let lastTail = ''
  let errorRoom = ERROR_CHARS
  let file: number | undefined
  let isCapturing = capturePath !== undefined

  function write(text: string): void {
    if (!isCapturing) return
    try {
      if (file === undefined) {
        mkdirSync(dirname(capturePath!), { recursive: true, mode: 0o700 })
        file = openSync(capturePath!, 'w', 0o600)
      }
      for (let rest = Buffer.from(text); rest.length > 0; ) rest = rest.subarray(writeSync(file, rest))
    } catch (error) {
      console.warn('[jarn-background] the output of a process is no longer saved:', error)
      end()
      file = undefined
    }
  }

  function end(): void {
    isCapturing = false
    if (file !== undefined) closeSync(file)
  }

  function capture(text: string, before: number): void {
    if (total <= HEAD_CHARS) return
    if (before <= HEAD_CHARS) write(head.slice(0, before))
    if (total <= captureChars) {
      write(text)
      return
    }
    if (before <= captureChars)
      write(
        '\n[Capture limit reached; from here only error lines are saved, and the last part of the output at the end.]\n',
      )
    const errors = text.split('\n').filter((line) => ERROR_LINE.test(line))
    if (errors.length > 0 && errorRoom > 0) {
      const lines = `${errors.join('\n')}\n`.slice(0, errorRoom)
      errorRoom -= lines.length
      write(lines)
    }
    lastTail = (lastTail + text).slice(-TAIL_CHARS)
  }

  return {
    get tail() {
      return tail
    },

    /** The number of characters. */
    get printed() {
      return total
    },

    append(text: string): void {
      const before = total
      total += text.length
      head += text.slice(0, HEAD_CHARS - head.length)
      tail = (tail + text).slice(-TAIL_CHARS)
      capture(text, before)
    },

    /** Completes the capture file. */
    end(): void {
      if (!isCapturing) return
      if (lastTail) write(`\n[The last ${lastTail.length} characters of the output:]\n${lastTail}`)
      if (isCapturing) end()
    },

    bounded: (limit?: number): string =>
      boundOutput(head, tail, total, file === undefined ? undefined : capturePath, limit),

    /** What was printed since an earlier call returned `offset`, as far as it is kept. */
    since(offset: number) {
      if (!Number.isInteger(offset) || offset < 0 || offset > total)
        throw new Error('Invalid terminal output cursor.')
      const start = total - tail.length
      return { output: tail.slice(Math.max(0, offset - start)), offset: total, truncated: offset < start }
    },
  }
}
