import type { Readable } from 'node:stream'

/** Reads texts that each end with `end`. */
export function readMessages(stream: Readable, end: string, take: (message: string) => void): void {
  let pending = ''
  stream.setEncoding('utf8').on('data', (chunk: string) => {
    pending += chunk
    // A picture comes in many pieces: it is looked through once, when it is whole.
    if (!chunk.includes(end)) return
    const messages = pending.split(end)
    pending = messages.pop()!
    for (const message of messages) take(message)
  })
}
