import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isSubmitChord } from '../../../../shared/desktop/keys.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { LoopGateInput } from '../act-request.ts'
import { destinationMismatch, recipientOf, withoutAccents } from '../facts/destination.ts'
import { structuralEffect } from '../facts/effects.ts'
import { type MailDraft, mailDraft } from '../facts/mail-draft.ts'
import {
  EMAIL_ADDR_RE,
  extractObservedEmailRecipients,
  needsRecipients,
  withRecipients,
} from '../facts/observed.ts'
import { openConversationNames } from '../facts/open-conversation.ts'
import { BEFORE_NAME } from '../facts/roles.ts'
import { isSendChord } from '../facts/send-chords.ts'
import { isChatSurface, isForwardLabel, isMailSurface } from '../facts/surfaces.ts'
import type { GateDestination, GateHost } from '../facts/vocabulary.ts'

type Rows = readonly GuideElement[]

interface Screen {
  host: GateHost
  /** The window's title. */
  window: string
  rows(): Promise<Rows>
  /** Also what is scrolled out of view. */
  allRows(): Promise<Rows>
  /** The rows of the last observation. */
  earlierRows(): Rows
}

/** Many chat apps title their window with their own name, whichever conversation is open. */
const isUnnamedInTitle = (destination: GateDestination) =>
  !destination.expect?.includes('@') && destinationMismatch(destination)

/** Whether a text may go out by the act itself, and not only by a later one. */
function mayReachOthers(input: LoopGateInput, host: GateHost): boolean {
  const { act, key = '', control } = input
  if (act === 'key') return isSubmitChord(key) || isSendChord(key, host.app ?? '')
  const effect = act === 'click' && structuralEffect({ ...input, act, control, host, filled: true })
  return effect === 'commit' || effect === 'unknown'
}

/**
 * The recipients in the draft's field "To", if they contradict the expected one. The window's title may name that one all the
 * same, as the sender or the subject of another mail. An address doesn't tell whose it is where only a name is expected.
 */
async function namedInDraft(
  input: LoopGateInput,
  destination: GateDestination | undefined,
  host: GateHost,
  read: Pick<Screen, 'rows'>,
): Promise<string | undefined> {
  if (!recipientOf(destination) || !mayReachOthers(input, host)) return undefined
  const observed = mailDraft(await read.rows(), input.control).named.join(', ')
  const canTell = !observed.includes('@') || needsRecipients(destination)
  return canTell && destinationMismatch({ ...destination, observed }) ? observed : undefined
}

/** "To", "À :" and "Reply to" lead to a name, and so do its initials. "Mei Li" is another one. */
const LEADS_TO_NAME = new RegExp(
  `^(?:\\p{L}+ ?:|\\p{Script=Latin}{1,2}|bcc|(?:\\p{L}+ )?${BEFORE_NAME} ?:?)$`,
  'u',
)

/**
 * Whether a line says one of the recipient's names, and beside it at most an address and a word on either side: "To Helen
 * Abara". Beside a text that does, a button such as "Add Cc" may stand.
 */
function saysOnly(names: readonly string[], line: MailDraft['above']): boolean {
  const wordsOf = (text: string) => text.replace(EMAIL_ADDR_RE, '').trim()
  const isWord = (text: string) => /^(?:\p{L}+:?)?$/u.test(text)
  const isName = (text: string) =>
    names.some((name) => {
      const [before = '', after, ...more] = ` ${text} `.split(` ${withoutAccents(name)} `).map(wordsOf)
      const isLead = isWord(before) || LEADS_TO_NAME.test(before)
      return after !== undefined && more.length === 0 && isLead && isWord(after)
    })
  const isBesideName = (text: string) => LEADS_TO_NAME.test(text) || wordsOf(text) === ''
  const isRecipient = (rows: MailDraft['above']) => {
    const texts = rows.map(({ label }) =>
      withoutAccents(oneLine(label.replace(/[()<>×\p{So}]|[,;]\s*$/gu, ' '))),
    )
    return texts.some(isName) && texts.every((text) => isName(text) || isBesideName(text))
  }
  return isRecipient(line) || isRecipient(line.filter(({ tag }) => tag !== 'button'))
}

/**
 * Says whom the act would reach, as far as the screen shows it. `unseen` means that only the user can tell, because it may
 * send a mail whose draft has no recipient in a field, or opens a draft.
 */
export async function recipientsOnScreen(
  input: LoopGateInput,
  destination: GateDestination | undefined,
  { host, window, ...read }: Screen,
): Promise<{ observed: string; unseen: boolean }> {
  const { url_host } = host
  const place = window && [window, host.app, url_host].filter(Boolean).join(' · ')
  let names: readonly string[] = []
  /** Where the names come from: the draft's own fields, or texts that may belong to another mail. */
  let source: 'draft' | 'texts' | undefined
  if (needsRecipients(destination, place)) {
    const rows = await read.rows()
    // The observation's rows may still show an earlier draft.
    const shown = rows.length > 0 ? rows : read.earlierRows()
    const { recipients } = mailDraft(shown, input.control)
    source = recipients.length > 0 ? 'draft' : 'texts'
    names = source === 'draft' ? recipients : extractObservedEmailRecipients(shown)
  } else if (input.act !== 'type' && isUnnamedInTitle({ ...destination, observed: place, url_host }))
    names = openConversationNames(await read.rows(), window, isMailSurface(host))

  const observed = withRecipients(place, names)
  const named = await namedInDraft(input, destination, host, read)
  if (named) return { observed: named, unseen: false }
  const isOther = destinationMismatch({ ...destination, observed, url_host })
  const recipient = recipientOf(destination)
  // A page's title may name the sender of what is forwarded.
  if (recipient && input.opens_draft)
    return { observed, unseen: isOther || isForwardLabel(input.control?.label) }
  const isSure = source === 'draft' || (!isOther && source !== 'texts')
  if (isSure || !recipient || !mayReachOthers(input, host)) return { observed, unseen: false }
  const { recipients, isMail, above } = mailDraft(await read.allRows(), input.control)
  const isReply = !isChatSurface(host) && saysOnly([recipient, destination?.id ?? ''].filter(Boolean), above)
  return recipients.length > 0
    ? { observed: withRecipients(place, recipients), unseen: false }
    : { observed, unseen: isOther && (isMail || isReply) }
}
