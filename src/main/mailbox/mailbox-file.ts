import type { MailboxMessage } from '../../shared/mailbox/messages.ts'
import { asObject } from '../../shared/util/json.ts'
import { DurableFile } from '../storage/durable-file.ts'
import { persistable, validate } from './message-rows.ts'

const STORAGE_VERSION = 1
const MAX_FILE_BYTES = 4 * 1024 * 1024

/** Numbers the rows that have no `seq` after the highest one, in their order in the file. */
function numbered(rows: MailboxMessage[]): MailboxMessage[] {
  let last = Math.max(0, ...rows.map(({ seq }) => seq))
  return rows.map((row) => (row.seq ? row : { ...row, seq: ++last })).sort((a, b) => a.seq - b.seq)
}

/** The stored messages. */
export class MailboxFile {
  readonly #file: DurableFile
  #warned = false

  constructor(path: string) {
    this.#file = new DurableFile(path, { store: 'mailbox' })
  }

  read(): MailboxMessage[] {
    const parse = (text: string) => {
      if (Buffer.byteLength(text) > MAX_FILE_BYTES) throw new Error('it exceeds its size limit')
      const messages = asObject(JSON.parse(text))?.messages
      if (!Array.isArray(messages)) throw new Error('it holds no messages')
      return numbered(messages.flatMap((row) => validate(row) ?? []).filter(persistable))
    }
    return this.#file.readIfPossible(parse) ?? []
  }

  /** Returns false when the messages are too large for the file. A failed write is retried in the background. */
  save(messages: readonly MailboxMessage[]): boolean {
    const encoded = JSON.stringify({ version: STORAGE_VERSION, messages })
    if (Buffer.byteLength(encoded) > MAX_FILE_BYTES) return false
    const result = this.#file.write(encoded)
    if (!result.ok && !this.#warned)
      console.warn(
        '[jarn-mailbox] The task mailbox could not be saved; messages stay in memory.',
        result.code ?? 'error',
      )
    this.#warned = !result.ok
    return true
  }
}
