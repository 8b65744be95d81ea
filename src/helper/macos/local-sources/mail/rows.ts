import { holdsWords } from '../../../../shared/ranking/words.ts'
import { withoutAccents } from '../../../../shared/util/without-accents.ts'

export interface MailRow {
  /** By which Mail knows it too. */
  id: number
  from: string
  subject: string
  /** In ms since 1970. */
  at: number
  mailbox: string
  isUnread: boolean
}

export interface MailSearch {
  /** In the subject or the sender. */
  words: readonly string[]
  from: readonly string[]
  /** In ms since 1970. */
  since: number
  onlyUnread: boolean
  max: number
}

const holds = (text: string, words: readonly string[]) =>
  holdsWords(withoutAccents(text), words.map(withoutAccents))

/** Returns the first `max` of the mails that fit. */
export function fittingMails<Row extends MailRow>(
  mails: Iterable<Row>,
  { words, from, since, onlyUnread, max }: MailSearch,
): Row[] {
  const found: Row[] = []
  for (const mail of mails) {
    if (found.length >= max) break
    if (mail.at < since || (onlyUnread && !mail.isUnread)) continue
    if (holds(`${mail.subject}\n${mail.from}`, words) && holds(mail.from, from)) found.push(mail)
  }
  return found
}

/** "Ann Lee <ann@example.com>", or what there is of it. */
export function personText({
  name = '',
  address = '',
}: {
  name?: string
  address?: string | undefined
}): string {
  return name && address && name !== address ? `${name} <${address}>` : name || address
}
