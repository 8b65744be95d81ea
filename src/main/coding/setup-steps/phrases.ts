/*
 * Turns setup steps into short wording that can be shown and spoken. A label or action is first
 * tidied so that it can stand inside a sentence. stepPhrase then takes the first form in its order
 * of preference that fits a length limit, and cuts the action short when none does. offerLine
 * joins the phrases of the doable steps into one question and drops phrases from the end until the
 * line fits.
 */
import { type CodingAgent, codingAgentName } from '../../../shared/coding/live-work.ts'
import type { SetupStep } from '../../../shared/coding/setup-steps.ts'

const LINE_CHARS = 200
const LABEL_WORDS = 6
const CLAUSE_START_MIN = 8
/** Words that can't end a phrase. */
const DANGLING = new Set(
  'a an the and or but nor so to of in on at by for from with into onto under over as is are be that which who if when then than your its their this these via per called named'.split(
    ' ',
  ),
)
const CLAUSE_BREAK = /[,;:(]|\s(?:and then|then|so that|so|which|where|because|to make sure)\s| [-–—] /i

/** Replaces dashes between words with commas, since the lines are also spoken. */
export function stripEmDashes(text: string): string {
  if (!/[—―–]/.test(text)) return text
  return text
    .replace(/(?<=\d)[ \t]*[—―–][ \t]*(?=\d)/g, '–')
    .replace(/[ \t]*[—―][ \t]*/g, ', ')
    .replace(/[ \t]+–[ \t]*|–[ \t]+/g, ', ')
    .replace(/([.!?;:,])(?:[ \t]*,)+[ \t]*/g, '$1 ')
    .replace(/,[ \t]*(?=[.!?;:]|$)/gm, '')
    .replace(/^[ \t]*,[ \t]*/gm, '')
    .replace(/[ \t]{2,}/g, ' ')
    .trim()
}

export function trimDangling(text: string): string {
  const words = text.replace(/[\s,;:.!-]+$/, '').split(' ')
  while (
    words.length > 1 &&
    DANGLING.has(
      words
        .at(-1)!
        .toLowerCase()
        .replace(/[^a-z]/g, ''),
    )
  ) {
    words.pop()
    // The word that is now last may carry punctuation from before the dropped one: "open the page,
    // and" loses "and", and then "page," becomes "page".
    words.push(words.pop()!.replace(/[,;:.!-]+$/, ''))
  }
  return words.join(' ')
}

/** Leaves names such as "API key" and "GitHub" as they are. */
function tidied(text: string): string {
  const plain = text
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[.!]+$/, '')
  return /^[A-Z][a-z]*(?:\s|$)/.test(plain) ? plain.charAt(0).toLowerCase() + plain.slice(1) : plain
}

const withService = (text: string, { service }: SetupStep): string =>
  text.toLowerCase().includes(service.toLowerCase()) ? text : `${text} in ${service}`

/** The step in a few words, as they stand in a sentence. */
export function stepPhrase(step: SetupStep, max = 60): string {
  const fits = (text: string) => text.length > 0 && text.length <= max
  const label = tidied(step.label ?? '')
  const action = tidied(step.action)
  // The search skips the first 8 characters so that an early comma can't leave a stub. The index
  // counts from there, so 8 is added back: in "open Stripe, then copy the key" it is 3, and the
  // clause is the first 11 characters, "open Stripe".
  const clause = action.slice(CLAUSE_START_MIN).search(CLAUSE_BREAK)
  const start = clause < 0 ? '' : trimDangling(action.slice(0, CLAUSE_START_MIN + clause))
  const candidates = [
    ...(label && label.split(' ').length <= LABEL_WORDS
      ? [trimDangling(withService(label, step)), label]
      : []),
    withService(action, step),
    ...(start ? [withService(start, step), start] : []),
  ]
  const chosen = candidates.find(fits)
  if (chosen) return chosen
  // A space at index max still counts, because the slice before it is exactly max characters long.
  // Without a space the cut falls inside the word.
  const end = action.lastIndexOf(' ', max)
  return trimDangling(action.slice(0, end > 0 ? end : max))
}

/** The question that offers the steps. */
export function offerLine(agent: CodingAgent, steps: readonly SetupStep[]): string {
  const doable = steps.filter((step) => step.doable)
  const head = `${codingAgentName({ agent })} left you ${steps.length} setup step${steps.length === 1 ? '' : 's'}`
  const tail =
    doable.length < steps.length
      ? ` I can do ${doable.length} of them. Want me to?`
      : ` Want me to do ${steps.length === 1 ? 'it' : 'them'}?`
  const phrases = doable.map((step) => stepPhrase(step, 50))
  // Ends at the latest with no phrases shown, where the line is returned whatever its length and
  // cut to 200. The length is measured after stripEmDashes, which can make the text longer.
  for (let shown = phrases.length; ; shown--) {
    const more = shown < phrases.length ? ', and more' : ''
    const list = shown > 0 ? `: ${phrases.slice(0, shown).join(', ')}${more}.` : '.'
    const line = stripEmDashes(head + list + tail)
    if (shown === 0 || line.length <= LINE_CHARS) return line.slice(0, LINE_CHARS)
  }
}
