import type { Readable } from 'node:stream'

/** Reads messages that are terminated by `end`. */
export function readMessages(stream: Readable, end: string, take: (message: string) => void): void {
  let pending = ''
  stream.setEncoding('utf8').on('data', (chunk: string) => {
    pending += chunk
    // A picture arrives in many chunks, so the buffer is searched only once it is complete.
    if (!chunk.includes(end)) return
    const messages = pending.split(end)
    pending = messages.pop()!
    for (const message of messages) take(message)
  })
}
