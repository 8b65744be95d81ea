import type { Readable, Writable } from 'node:stream'

/** Reads a stream of JSON objects, one on each line, and skips other lines. */
export async function* readLines(stream: Readable): AsyncGenerator<Record<string, unknown>> {
  let pending = ''
  for await (const chunk of stream.setEncoding('utf8')) {
    const lines = (pending + chunk).split('\n')
    pending = lines.pop() ?? ''
    for (const line of lines) {
      try {
        const object = JSON.parse(line)
        if (object && typeof object === 'object' && !Array.isArray(object)) yield object
      } catch {
        // A malformed line gets no answer.
      }
    }
  }
}

export const writeLine = (line: object, to: Writable = process.stdout): void =>
  void to.write(`${JSON.stringify(line)}\n`)
