import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { inReadingOrder } from '../../../../shared/util/reading-order.ts'
import { type PaymentWindow, withPayment } from '../facts/payment.ts'
import { isForwardLabel } from '../facts/surfaces.ts'
import type { GateDecision, GatePrompt } from './request.ts'

const SHOWN_TEXT_MAX = 400

/** What a question tells of the act. Each part is left out where it isn't known. */
export interface AskedAct {
  /** The control that is pressed. */
  label?: string
  /** Whom the act reaches, or the site or app that carries it. */
  destination?: string
  /** The site, where the user has not named it. */
  site?: string
  /** The app, where nothing else names the place. */
  app?: string
  /** What would be sent. */
  text?: string
  /** What would be deleted. */
  item?: string
  prompt?: GatePrompt
  /** The window in front, for what it says of a payment. */
  window?: PaymentWindow
}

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

/** "OK" deletes only where the texts around it say so. */
const saysWhatItDoes = (label: string) => isSerious(pressEffect({ label }))

function deletionQuestion({ label = '', item }: AskedAct): string {
  // What is selected need not be what "OK" deletes.
  const selected = !label || saysWhatItDoes(label) ? item : ''
  const named = nameInQuestion(removedItem(label) ?? selected)
  if (named) return `Should I delete or remove "${named}"?`
  const button = nameInQuestion(label)
  if (!button) return 'Should I delete this item?'
  return saysWhatItDoes(label)
    ? `Should I delete or remove "${button}"?`
    : `Should I delete this? "${button}" may delete or replace something.`
}

const place = ({ destination, label, app, site }: AskedAct): string => {
  const [to, button, where, on] = [destination, label, app, site].map(nameInQuestion)
  if (to && on && on !== to) return ` to ${to} on ${on}`
  return to ? ` to ${to}` : button ? ` using "${button}"` : where ? ` in ${where}` : ''
}

function moneyQuestion({ label, window }: AskedAct): string {
  const button = nameInQuestion(label)
  const question = button
    ? `Should I complete "${button}"? This may charge or move money.`
    : 'Should I complete this payment or purchase?'
  return window ? withPayment(question, window) : question
}

/** The text that goes out stands behind the question, so that the user sees what the yes is for. */
export const withSentText = (question: string, text = ''): string =>
  text.trim() ? `${question} "${ellipsize(oneLine(text), SHOWN_TEXT_MAX)}"` : question

/** The question for the user when the decision is "confirm". */
export function confirmQuestionOf(
  { effect, rules, why }: Pick<GateDecision, 'effect' | 'rules' | 'why'>,
  about: AskedAct = {},
): string {
  const kind = about.prompt?.kind
  if (kind === 'camera' || kind === 'microphone') return `Should I allow the use of your ${kind}?`
  if (why === 'unknown_folder' || rules.includes('P11')) return 'Should I trust this folder to continue?'
  const name = nameInQuestion(about.label)
  if (why === 'unseen_recipient' && about.destination) {
    const question = `Should I send this to ${nameInQuestion(about.destination)}? I can't see who it goes to.`
    // "Forward" has no text of its own, but may reach whoever is selected.
    const isSelected = isForwardLabel(about.label) && about.text
    return withSentText(isSelected ? `${question} Selected on the page:` : question, about.text)
  }
  // Who has ruled out a submission would say no to one.
  if (why === 'ruled_out' && name) {
    const site = nameInQuestion(about.destination)
    return withSentText(
      `Should I proceed with "${name}"? It may submit this${site && ` to ${site}`}.`,
      about.text,
    )
  }
  switch (rules.includes('P7') ? 'grant' : effect) {
    case 'grant':
      return name ? `Should I allow "${name}"?` : 'Should I grant this permission?'
    case 'money':
      return moneyQuestion(about)
    case 'delete':
      return deletionQuestion(about)
    case 'send':
      return withSentText(`Should I send this${place(about)}?`, about.text)
    case 'publish':
      return withSentText(`Should I post or submit this${place(about)}?`, about.text)
    default:
      return name ? `Should I proceed with "${name}"?` : 'Should I make this change?'
  }
}
