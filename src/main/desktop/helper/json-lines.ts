import type { Readable } from 'node:stream'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'

export interface LineLimit {
  /** A line longer than this is discarded. */
  maxChars: number
  tooLong?(): void
}

/** Reads a stream of JSON objects, one on each line, and skips other lines. */
export function readJsonLines(stream: Readable, onLine: (line: JsonObject) => void, limit?: LineLimit): void {
  let pending = ''
  stream.setEncoding('utf8').on('data', (chunk: string) => {
    const end = chunk.lastIndexOf('\n')
    if (end < 0) pending += chunk
    else {
      const lines = (pending + chunk.slice(0, end)).split('\n')
      pending = chunk.slice(end + 1)
      for (const text of lines) {
        const line = asObject(parseJson(text))
        if (line) onLine(line)
      }
    }
    if (limit && pending.length > limit.maxChars) {
      pending = ''
      limit.tooLong?.()
    }
  })
}
