import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import PostalMime, { type Address } from 'postal-mime'
import { htmlToText } from '../../../../shared/page-text/html-to-text.ts'
import { personText } from './rows.ts'

const LINE_END = 10

export interface MailText {
  from: string
  subject: string
  /** In ms since 1970, if the mail tells it. */
  at?: number
  text: string
  to?: string[]
  attachments?: string[]
}

/** Lists the folders that hold the mails of a mailbox each. Mailboxes may lie inside others. */
async function* dataFolders(folder: string): AsyncGenerator<string> {
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    if (!entry.isDirectory()) continue
    const path = join(folder, entry.name)
    if (entry.name === 'Data') yield path
    else yield* dataFolders(path)
  }
}

/** Mail 106847 lies in "6/0/1": the digits of its thousands, the last one first. */
const folderOf = (id: number) => (id < 1000 ? [] : [...String(Math.floor(id / 1000))].reverse())

/** Returns the file's bytes, or undefined when Mail hasn't downloaded the mail. */
async function readMailFile(folder: string, id: number): Promise<Uint8Array | undefined> {
  // A partial file has the texts, and its attachments lie elsewhere.
  for await (const data of dataFolders(folder))
    for (const name of [`${id}.emlx`, `${id}.partial.emlx`]) {
      const bytes = await readFile(join(data, ...folderOf(id), 'Messages', name)).catch(() => undefined)
      if (bytes) return bytes
    }
  return undefined
}

/** The first line counts the bytes of the mail, and Mail's own notes follow it. */
function mailIn(file: Uint8Array): Uint8Array {
  const start = file.indexOf(LINE_END) + 1
  const size = Number.parseInt(Buffer.from(file.subarray(0, start)).toString(), 10)
  return file.subarray(start, start + size)
}

const people = (addresses: readonly Address[] = []) =>
  addresses
    .flatMap((each) => each.group ?? [each])
    .map(personText)
    .filter(Boolean)

/** Reads a mail's own file. Returns undefined when it isn't there. */
export async function readMail(folder: string, id: number): Promise<MailText | undefined> {
  const file = await readMailFile(folder, id)
  if (!file) return undefined
  const { from, to, cc, subject = '', date, text, html, attachments } = await PostalMime.parse(mailIn(file))
  const at = Date.parse(date ?? '')
  return {
    from: people(from && [from]).join(', '),
    subject,
    ...(at && { at }),
    text: text?.trim() || htmlToText(html ?? ''),
    to: [...people(to), ...people(cc)],
    attachments: attachments.flatMap(({ filename }) => filename ?? []),
  }
}
