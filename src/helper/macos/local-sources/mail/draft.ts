import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { Refusal } from '../../../program/commands/command.ts'
import type { Op } from '../op.ts'
import type { SourcesMac } from '../sources-mac.ts'

const OPEN_MS = 10_000
/** A longer address may be cut off. */
const MAX_ADDRESS_CHARS = 8000
const MAIL_ADDRESS = /^[^\s@<>,;"]+@[^\s@<>,;"]+$/

/** "a%2Bb@example.com". A space is "%20" here, and a line break has two characters. */
const encoded = (text: string) =>
  encodeURIComponent(text.toWellFormed().replace(/\r?\n/g, '\r\n')).replaceAll('%40', '@')

/**
 * Opens a new mail with these texts, which the user reads and sends. The reader of one that a script has written would get
 * its text as a quotation.
 */
export const createDraft =
  ({ runTool }: Pick<SourcesMac, 'runTool'>): Op =>
  async ({ to, subject, body }) => {
    const said = [to]
      .flat()
      .map((each) => textOr(each, '').trim())
      .filter(Boolean)
    const known = said.filter((each) => MAIL_ADDRESS.test(each))
    const fields = Object.entries(presentFields({ subject: textOr(subject, ''), body: textOr(body, '') }))
    if (fields.length === 0) throw new Refusal('bad_input', { detail: 'it needs a subject or a text' })
    const address = `mailto:${known.map(encoded).join(',')}?${fields.map(([name, text]) => `${name}=${encoded(text!)}`).join('&')}`
    if (address.length > MAX_ADDRESS_CHARS)
      throw new Refusal('bad_input', { detail: 'the text is too long for a draft' })
    await runTool('/usr/bin/open', ['-b', 'com.apple.mail', address], OPEN_MS).catch((error) => {
      throw new Refusal('failed', { detail: messageOf(error).trim() })
    })
    const unknown = said.filter((each) => !known.includes(each))
    return { opened: { to: known }, ...(unknown.length > 0 && { user_fills_in: unknown }) }
  }
