import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isSubmitChord } from '../../../../shared/desktop/keys.ts'
import type { LoopGateInput } from '../act-request.ts'
import { destinationMismatch, recipientOf } from '../facts/destination.ts'
import { structuralEffect } from '../facts/effects.ts'
import { mailDraft } from '../facts/mail-draft.ts'
import { extractObservedEmailRecipients, needsRecipients, withRecipients } from '../facts/observed.ts'
import { openConversationNames } from '../facts/open-conversation.ts'
import { isSendChord } from '../facts/send-chords.ts'
import { isMailSurface } from '../facts/surfaces.ts'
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

/**
 * Says whom the act would reach, as far as the screen shows it. `unseen` means that it may send a mail whose draft names
 * nobody.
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
  const isSure = source === 'draft' || (!isOther && source !== 'texts')
  if (isSure || !recipientOf(destination) || !mayReachOthers(input, host)) return { observed, unseen: false }
  const { recipients, isMail } = mailDraft(await read.allRows(), input.control)
  return recipients.length > 0
    ? { observed: withRecipients(place, recipients), unseen: false }
    : { observed, unseen: isOther && isMail }
}
