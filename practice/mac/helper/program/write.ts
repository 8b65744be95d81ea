import type { Writable } from 'node:stream'

type Fault = 'die' | 'half' | undefined

/** Writes the text. A fault writes nothing or half of it, and exits like a crash. */
export async function write(text: string, fault?: Fault, to: Writable = process.stdout): Promise<void> {
  if (!fault) {
    to.write(text)
    return
  }
  const left = fault === 'half' ? text.slice(0, text.length / 2) : ''
  await new Promise(() => to.write(left, () => process.kill(process.pid, 'SIGKILL')))
}

/** Writes a line of JSON in the same way. */
export const tell = (line: object, fault?: Fault, to?: Writable) =>
  write(`${JSON.stringify(line)}\n`, fault, to)
