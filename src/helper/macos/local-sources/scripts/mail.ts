import { scriptOf } from './script.ts'

/**
 * Reads one mail through the app Mail. Only a filter by the id is quick: one by a text, or a list of every mail, makes the
 * app stand still for minutes, even after the script has ended.
 */
export const MAIL_SCRIPT = scriptOf(`
const mail = Application('Mail')

const ops = {
  read({ id, account, mailbox }) {
    const box = mailbox ? mail.accounts.byId(account).mailboxes.byName(mailbox) : mail.inbox
    const [found] = box.messages.whose({ id })()
    if (!found) return { error: 'not_found' }
    return { from: found.sender(), subject: found.subject(), at: found.dateReceived().getTime(), text: found.content() }
  },
}
`)
