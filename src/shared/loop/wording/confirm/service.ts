import { oneLine } from '../../../util/one-line.ts'
import { SITUATION_ID } from '../../situation.ts'

const PAGE_WORDS =
  /\b(?:billing|settings|account|subscriptions?|dashboard|portal|console|admin|home|overview)(?: (?:page|tab|screen|view|panel))?\b/gi
const DIRECT_CANCEL =
  /\bcancel (?:the |my |your )?([a-z\d][a-z\d ._-]{1,40}?)(?= (?:plan|subscription|membership|account|add-on|service)\b|[.,;!?]|$)/i
const NOT_A_NAME = /^(?:this|that|it|button|dialog|modal|cancellation|plans?|and)$/i
const TIER_WORD =
  /^(?:starter|plus|team|business|enterprise|hobby|basic|standard|premium|pro|professional|free|personal|family|individual|student|max|ultra|growth|unlimited)$/i
const NAMED_PAGE =
  /\bon (?:the )?([A-Z][\w.-]*(?: [A-Z][\w.-]*)?) (?:billing|settings|account|dashboard|subscription|page|tab|site)\b/

function cleanName(name: string): string {
  const head = name.replace(/\([^)]*\)/g, '').split(/[,—–|]/, 1)[0]!
  return oneLine(head.replace(PAGE_WORDS, '').replace(/\b(?:page|tab|screen|window)\s*$/i, ''))
    .replace(/^the(?: |$)/i, '')
    .replace(/['"`]/g, '')
    .trim()
}

/** The name of the service that a cancellation is about; empty when neither text names one. */
export function confirmServiceOf(text: string, destinationDisplay = ''): string {
  const line = oneLine(text)
  const display = cleanName(oneLine(destinationDisplay))
  const destination = SITUATION_ID.test(display) ? '' : display
  const name = cleanName(DIRECT_CANCEL.exec(line)?.[1] ?? '')
  if (!name || NOT_A_NAME.test(name)) return destination || cleanName(NAMED_PAGE.exec(line)?.[1] ?? '')
  const needsDestination = TIER_WORD.test(name) && !name.toLowerCase().includes(destination.toLowerCase())
  return needsDestination ? `${destination} ${name}` : name
}
