/*
 * Stands in for the app Mail in two ways, both fed by the mails that `mailsIn` reads back. One
 * prints the newest inbox mails as delimited text, column by column for each account. The other is
 * an object that a script queries, where reading a sender, subject, date or text counts as an
 * event of its own and asks for the automation permission again. Lookups by id are answered, while
 * broader reads end in a timeout error.
 */
import { NEXT_COLUMN, NEXT_ROW, TOO_LARGE } from '../../../../src/helper/macos/local-sources/mail/inbox.ts'
import { mailsIn, type PracticeMail } from './mail-files.ts'
import type { ScriptMac } from './script-run.ts'

/** The inboxes of the accounts. The newest mails come first only within each. */
function inboxesOf(home: string): PracticeMail[][] {
  const mails = mailsIn(home).filter(({ mailbox = 'INBOX' }) => mailbox === 'INBOX')
  return [false, true].map((other) => mails.filter(({ isOther = false }) => isOther === other))
}
const inboxOf = (home: string) => inboxesOf(home).flat()

/** What Jarn's script for the newest mails of the inbox prints. */
export function printNewestMails(home: string, [most, largest]: string[]): string {
  // The limit counts both accounts together, whereas `most` below applies to each account by
  // itself.
  if (inboxOf(home).length > Number(largest)) return TOO_LARGE
  return inboxesOf(home)
    .map((mails) => columnsOf(mails.slice(0, Number(most))))
    .join('')
}

function columnsOf(mails: readonly PracticeMail[]): string {
  // An account without mails adds nothing at all, not five empty columns.
  if (mails.length === 0) return ''
  const column = (read: (mail: PracticeMail) => unknown) => `${mails.map(read).join(NEXT_ROW)}${NEXT_COLUMN}`
  return [
    column(({ id }) => id),
    column(({ from }) => from),
    column(({ subject }) => subject),
    column(({ at }) => Math.round((Date.now() - at.getTime()) / 1000)),
    column(({ isRead = false }) => isRead),
  ].join('')
}

/** The app Mail, as scripts see it. It answers only filters by an id in time. */
export function createMailApp(mac: ScriptMac): object {
  function sendEvent<Result>(answer: () => Result): Result {
    if (mac.ask('automation') === 'granted') return answer()
    throw new Error('Not authorized to send Apple events to Mail. (-1743)')
  }
  const messageOf = (mail: PracticeMail) => ({
    sender: () => sendEvent(() => mail.from),
    subject: () => sendEvent(() => mail.subject),
    dateReceived: () => sendEvent(() => mail.at),
    content: () => sendEvent(() => mail.text),
  })
  const mailbox = (mails: () => PracticeMail[]) => ({
    messages: Object.assign(
      () => {
        // Reading all messages fails at once, before any permission is asked.
        throw new Error('Mail got an error: AppleEvent timed out. (-1712)')
      },
      {
        whose: (filter: { id?: number }) => () =>
          sendEvent(() => {
            // The filter must have `id` as its sole key. This check runs inside the event, so a
            // refused permission is reported first.
            if (Object.keys(filter).join() !== 'id')
              throw new Error('Mail got an error: AppleEvent timed out. (-1712)')
            return mails()
              .filter(({ id }) => id === filter.id)
              .map(messageOf)
          }),
      },
    ),
  })
  return {
    inbox: mailbox(() => inboxOf(mac.home)),
    accounts: {
      // The account's id isn't looked at, so the mailbox name is matched among the mails of both
      // accounts.
      byId: () => ({
        mailboxes: {
          byName: (name: string) => mailbox(() => mailsIn(mac.home).filter((mail) => mail.mailbox === name)),
        },
      }),
    },
  }
}
