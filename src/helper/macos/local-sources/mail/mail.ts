/*
 * Searches and reads the user's mails, and opens drafts. Each search or read first looks for a
 * readable folder of Mail's files: with one, the index and the mail files answer, and without one,
 * the app is asked after `control.need` has allowed it. Rows from both ways pass through
 * `fittingMails`, so the same filters hold for them. The ids that a search returns are what
 * `mail_read` takes.
 */
import { nameWords } from '../../../../shared/ranking/words.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { Refusal } from '../../../program/commands/command.ts'
import type { Control } from '../control.ts'
import type { Op } from '../op.ts'
import type { RunScript } from '../run-script.ts'
import { MAIL_SCRIPT } from '../scripts/mail.ts'
import type { SourcesMac } from '../sources-mac.ts'
import { readTime, timeText } from '../times.ts'
import { createMailIndex, findMailFolder } from './database.ts'
import { createDraft } from './draft.ts'
import { type MailText, readMail } from './file.ts'
import { readNewestMails } from './inbox.ts'
import { fittingMails } from './rows.ts'

const MAX_MAILS = 20
const INBOX = 'INBOX'
const NOT_SEARCHED = 'the texts of the mails; the search field of the app Mail finds words in them'

/** Finds and reads the mails of the app Mail: in its files, or through the app where these can't be read. */
export function createMailOps(mac: SourcesMac, runScript: RunScript, control: Control): Record<string, Op> {
  /** Without a mailbox, Mail looks in the inbox. */
  async function askMail(id: number, { account = '', mailbox = INBOX } = {}): Promise<MailText> {
    await control.need('mail')
    // An inbox is asked for by the id alone, in whatever case its name is written: "Inbox" sends
    // neither account nor mailbox, while "Work" sends both.
    const where = mailbox.toUpperCase() === INBOX ? {} : { account, mailbox }
    return (await runScript(MAIL_SCRIPT, 'read', { id, ...where })) as MailText
  }

  return {
    async mail_search({ query, from, since, unread, limit }) {
      const max = numberOr(limit, MAX_MAILS)
      // Asks for one mail more than wanted, which shows whether there are others. With a limit of
      // 20 it looks for 21: if it finds 21, it returns 20 and sets `truncated`. Without a readable
      // `since`, the bound is 0, the start of 1970.
      const search = {
        words: nameWords(textOr(query, '')),
        from: nameWords(textOr(from, '')),
        since: readTime(since)?.at ?? 0,
        onlyUnread: unread === true,
        max: max + 1,
      }
      const folder = await findMailFolder(mac.home)
      // Has to come before `readNewestMails`, which runs a script against Mail and doesn't ask for
      // this itself.
      if (!folder) await control.need('mail')
      const found = folder
        ? createMailIndex(folder).find(search)
        : fittingMails(await readNewestMails(mac), search)
      return {
        mails: found.slice(0, max).map(({ id, from: sender, subject, at, mailbox, isUnread }) => ({
          id: String(id),
          from: sender,
          subject,
          at: timeText(at),
          mailbox,
          ...(isUnread && { unread: true }),
        })),
        truncated: found.length > max,
        ...(search.words.length > 0 && { not_searched: NOT_SEARCHED }),
        ...(!folder && { searched: 'only the newest mails of the inbox' }),
      }
    },
    async mail_read({ id: said }) {
      // Ids leave the search as text, so they are turned back into numbers here. A missing id
      // becomes NaN, and "0" or "1.5" fail the test as well.
      const id = Number(said)
      if (!(Number.isInteger(id) && id > 0))
        throw new Refusal('bad_input', { detail: 'it needs the id of a mail' })
      const folder = await findMailFolder(mac.home)
      // A mail can be in the index without its file, when Mail hasn't downloaded it. Only then is
      // the index asked for its account and mailbox, so that the app can find it there. If the
      // index doesn't know the id either, `askMail` falls back to the inbox.
      const mail = folder
        ? ((await readMail(folder, id)) ?? (await askMail(id, createMailIndex(folder).byId(id))))
        : await askMail(id)
      const { from, subject, at, text, to, attachments } = mail
      return { from, subject, ...(at && { at: timeText(at) }), text, ...presentFields({ to, attachments }) }
    },
    mail_create_draft: createDraft(mac),
  }
}
