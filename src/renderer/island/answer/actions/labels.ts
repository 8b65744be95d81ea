/*
 * Derives short button texts from free-form asks by pattern and word list. An ask is first reduced
 * to a seed without lead-in and closing punctuation; actionLabel builds a verb with an object or
 * particle from it, and answerConfirm has the same seed classified for risk and words the second
 * tap around that label. The word sets are in lower case, so words are lowered before they are
 * looked up.
 */
import { classifyOfferRisk, type OfferRisk } from '../../../../shared/asks/offer-risk.ts'
import { capitalised, wordSet } from '../../../../shared/util/words.ts'

const ANSWER_DO_IT = 'Do it'
const ANSWER_OPEN_TASK = 'Open task'
export const MAX_LABEL = 22
const MAX_QUESTION = 70

const NOT_VERBS = wordSet(
  'a an the this that these those it its i you we my your our how what why when where which who is are was do does can could would should yes no ok okay',
)
const PARTICLES = wordSet('up down on off in out over back away rid')
const DETERMINERS = wordSet('a an the this that these those my your our me some all new')
const STOPS = wordSet(
  'to for in on at with from of by into about as and or then so that using via now please',
)
const SHOW_ME =
  /^(?:(?:show|teach|tell) me (?:how (?:to|i can|i|you) )|walk me through (?:how to )?|how (?:do|can) i )/i
/**
 * Takes a whole run of lead-in words at once. It is applied before and after SHOW_ME, since both
 * patterns match only at the start and one may uncover the other.
 */
const LEADERS =
  /^(?:(?:please|now|just|ok|okay|jarn|can you|could you|go ahead and|help me|let['’]s)\b[,\s]*)+/i
const END_PUNCTUATION = /[.!?,;:\s]+$/

/** The ask without its lead-in and its closing punctuation. */
const seedOf = (demoAsk: string) =>
  demoAsk.trim().replace(LEADERS, '').replace(SHOW_ME, '').replace(LEADERS, '').replace(END_PUNCTUATION, '')

function objectPhrase(words: string[]): string[] {
  const phrase: string[] = []
  // Gives -1 when there are no words or nothing but determiners, and the phrase then stays empty.
  const start = words.findIndex((word) => !DETERMINERS.has(word.toLowerCase()))
  for (const written of start < 0 ? [] : words.slice(start)) {
    const word = written.replace(END_PUNCTUATION, '')
    if (STOPS.has(word.toLowerCase()) || !/^[\p{L}\d][\p{L}\d_'’.-]*$/u.test(word)) break
    phrase.push(word)
    // Punctuation after a word ends the phrase: "milk, then eggs" yields just "milk".
    if (word !== written) break
  }
  return phrase
}

/** Returns the short label of the button that runs an answer's demo ask. */
export function actionLabel(demoAsk: string): string {
  const [first = '', ...rest] = seedOf(demoAsk).split(/\s+/)
  if (!/^\p{L}[\p{L}'’-]*$/u.test(first) || NOT_VERBS.has(first.toLowerCase())) return ANSWER_DO_IT
  const verb = capitalised(first.toLowerCase())
  const particle = rest[0]?.toLowerCase() ?? ''
  if (PARTICLES.has(particle)) return `${verb} ${particle}`
  const phrase = objectPhrase(rest)
  // A phrase of three or more words is cut to its last: "quarterly sales report" becomes "report".
  // A shorter one is tried whole first, then by its last word, and the bare verb is left if
  // neither fits MAX_LABEL.
  const candidates = phrase.length <= 2 ? [phrase, phrase.slice(-1)] : [phrase.slice(-1)]
  return (
    candidates.map((words) => [verb, ...words].join(' ')).find((label) => label.length <= MAX_LABEL) ?? verb
  )
}

export function taskLabel({ source, url }: { source?: string; url?: string }) {
  const origin = `${source ?? ''} ${url ?? ''}`.toLowerCase()
  if (origin.includes('claude')) return { label: 'View in Claude', hint: 'Open this task in Claude' }
  if (/codex|chatgpt|openai/.test(origin)) return { label: 'View in Codex', hint: 'Open this task in Codex' }
  return { label: ANSWER_OPEN_TASK, hint: 'Open this task' }
}

export interface AnswerConfirm {
  risk: Exclude<OfferRisk['risk'], 'safe'>
  question: string
  /** The verb on the confirming button. */
  label: string
}

/** Returns the second tap that a risky demo ask needs; undefined for a safe one. */
export function answerConfirm(demoAsk: string, label = actionLabel(demoAsk)): AnswerConfirm | undefined {
  const seed = seedOf(demoAsk)
  const { risk, word } = classifyOfferRisk(seed)
  if (risk === 'safe') return undefined
  if (label === ANSWER_DO_IT) return { risk, question: 'Go ahead with this?', label: capitalised(word) }
  const words = label.split(' ')
  // The ask speaks as the user, but the question speaks to the user, so "my drafts" turns into
  // "your drafts".
  const addressed = seed.replace(/\bmy\b/gi, 'your').replace(/\bmine\b/gi, 'yours')
  return {
    risk,
    question: `${addressed.length <= MAX_QUESTION ? capitalised(addressed) : label}?`,
    label: words.slice(0, PARTICLES.has(words[1] ?? '') ? 2 : 1).join(' '),
  }
}
