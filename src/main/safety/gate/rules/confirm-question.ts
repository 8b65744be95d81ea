import { oneLine } from '../../../../shared/util/one-line.ts'
import { inReadingOrder } from '../../../../shared/util/reading-order.ts'
import type { GateDecision, GatePrompt } from './request.ts'

/** A page chooses its labels. Without quotes in it, a label can't end early and go on as if Jarn said the rest. */
export const nameInQuestion = (text = '') =>
  oneLine(
    inReadingOrder(text)
      .replaceAll('—', ' ')
      .replace(/["“”„«»]/g, "'"),
    50,
  )

/** "Delete Ideas for the garden" names a button. "Delete all" says more than "all". */
const REMOVES =
  /^(?:delete|remove|erase|discard)\s+(?=\S)(?!(?:it|this|all|selected|permanently|forever|post|page|comment|message|item|draft|account|file|note)s?\b[^\p{L}\p{N}]*$)/iu

/** What a button such as "Delete Draft 2" removes. Undefined when its label names nothing. */
export function removedItem(label = ''): string | undefined {
  const item = label.trim().replace(REMOVES, '')
  return item === label.trim() ? undefined : item
}

/** The question for the user when the decision is "confirm". */
export function confirmQuestionOf(
  { effect, rules, why }: Pick<GateDecision, 'effect' | 'rules' | 'why'>,
  about: { label?: string; destination?: string; prompt?: GatePrompt } = {},
): string {
  const kind = about.prompt?.kind
  if (kind === 'camera' || kind === 'microphone') return `Should I allow the use of your ${kind}?`

  const named = nameInQuestion((effect === 'delete' && removedItem(about.label)) || about.label)
  const label = named && `"${named}"`
  const destination = nameInQuestion(about.destination)
  if (why === 'unknown_folder' || rules.includes('P11')) return 'Should I trust this folder to continue?'
  switch (rules.includes('P7') ? 'grant' : effect) {
    case 'grant':
      return label ? `Should I allow ${label}?` : 'Should I grant this permission?'
    case 'money':
      return label
        ? `Should I complete ${label}? This may charge or move money.`
        : 'Should I complete this payment or purchase?'
    case 'delete':
      return label ? `Should I delete or remove ${label}?` : 'Should I delete this item?'
    case 'send':
      if (destination) return `Should I send this to ${destination}?`
      return label ? `Should I send this using ${label}?` : 'Should I send this?'
    case 'publish':
      return destination
        ? `Should I post or submit this to ${destination}?`
        : `Should I submit or publish ${label || 'this'}?`
    default:
      return label ? `Should I proceed with ${label}?` : 'Should I make this change?'
  }
}
