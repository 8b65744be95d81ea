import { distance } from 'fastest-levenshtein'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { rootsOf } from '../../../../shared/memory/keywords.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { refusal } from './memory-write-tool.ts'

/** Where an order can begin. "I always forget" and "Do you remember?" order nothing. */
const START = phrase`(?:^|[.,;:!?…—\n]\s*|\b(?:and|but|then|so|also|please|you to|(?:can|could|would|will) you) )`
const IN_OTHER_LANGUAGES = phrase`merke? dir|denke? daran|vergiss nicht|ab jetzt|von nun an|retiens|souviens-toi|n'oublie pas|
  dor[ée]navant|recuerda|no olvides|a partir de ahora|ricordat?i?|non dimenticare|d'ora in poi|lembra|lembre-se|n[ãa]o esque[çc]a|a partir de agora`
/** The user wants something kept, or done in this way from now on. */
const WANTS_KEPT = phrase`${START}(?:remember(?! (?:me|to|when)\b)|memori[sz]e|keep (?:(?:that|this|it) )?in mind|don't forget(?! (?:me|to)\b)|learn (?:that|this)|
  make a note|note (?:that|this|it|down)|write (?:that|this|it) down|(?:save|store|put|add|keep)\b[^.!?]* (?:to|in|into) (?:your |the )?memory(?! (?:stick|card)\b)|
  (?:make|create|save|add|turn|write|keep)\b[^.!?]* skill|save that (?:i|i'm|my|our|we)|
  always|never(?! mind\b)|whenever|by default|(?:every|each|next) time|call me (?!(?:an?|back|when|on|at|in|if|later|to|today|tonight|tomorrow|again|after|before)\b)|${IN_OTHER_LANGUAGES})\b|
  \b(?:from (?:now|today|here) on|going forward|in future)\b`
const FORBIDS_IN_OTHER_LANGUAGES = phrase`
  (?:merke?|speicher[en]?|behalte?|notiere?)\b[^.,;!?]{0,30} nicht\b|ne (?:retiens|m[ée]morise|garde|note|enregistre)s? (?:pas|rien)\b|
  no (?:lo |la )?(?:recuerdes|guardes|memorices|anotes)\b`
const FORBIDS = phrase`\b(?:${FORBIDS_IN_OTHER_LANGUAGES}|(?:don't|do not) want you to (?:save|remember|keep|store|memori[sz]e)|
  keep (?:this|that|it) (?:private|secret|confidential|to yourself))|\bthis is between (?:us|you and me)\b|
  (?<!\b(?:i|we|they|you|can|could) )\b(?:don't|do not|never) (?:save|remember|keep|store|note|memori[sz]e|write(?= .*\bdown\b)|learn)
  (?: down| from)? (?:that|this|it|any|anything|what|my|our)\b|(?<!\b(?:don't|not|never) )\bforget (?:that |what )?i (?:just )?(?:said|told you)\b|\boff the record\b|
  (?:^|[.,;!?] |\b(?:just|strictly|stays?|keep (?:it|this|that)) )between (?:us|you and me)\b|
  \bno need to remember\b|\b(?:don't|do not) (?:have|need) to remember\b`
/** Facts are worded with them, whatever the user said. */
const FACT_WORDS = wordSet(
  'want prefer like call called name live work use own keep eat drink speak over not no never don doesn isn',
)
/** The question must show all of the text. */
const ASKED_MAX = 500

/** A longer ask has pasted text, such as a mail, after the user's own words: "Summarise this: Dear Ada, …" */
const OWN_WORDS_MAX = 200

type Conversation = Pick<Situation, 'ask' | 'thread'>

const ownWordsOf = ({ said }: { said: string }): string =>
  said.length > OWN_WORDS_MAX ? said.split(/:\s|\n/, 1)[0]! : said

export const forbidsKeeping = (said: string): boolean => FORBIDS.test(said)

/**
 * The planner corrects what the user mistyped: "alergic" becomes "allergic". Short words are too alike to tell, and a
 * number or address with another sign is another one.
 */
const isSpeltAlike = (word: string, said: string): boolean =>
  word.length > 4 && !/[\d._/]/.test(word) && distance(word, said) <= (word.length > 7 ? 2 : 1)

/** The words of a fact or rule that the user said neither in this ask nor in an earlier one. */
export function unsaidWords(text: string, { ask, thread }: Conversation): string[] {
  const said = new Set([ask, ...thread].flatMap((each) => [...rootsOf(ownWordsOf(each))]))
  return [...rootsOf(text)].filter(
    (word) => !said.has(word) && !FACT_WORDS.has(word) && ![...said].some((each) => isSpeltAlike(word, each)),
  )
}

/** Whether the user ordered to keep something, also when the ask only answers Jarn's question about that order. */
function ordersKeeping({ ask, thread }: Conversation): boolean {
  const last = thread.at(-1)
  return (
    [ask, ...(last?.question ? [last] : [])].some((each) => WANTS_KEPT.test(ownWordsOf(each))) &&
    !forbidsKeeping(ask.said)
  )
}

/**
 * Asks before a plan keeps what the user neither ordered nor said. A page that was read may have told the model to, and
 * every later ask would get it.
 */
export const askBeforeKeeping = (tool: LoopTool): LoopTool => ({
  ...tool,
  async run(context) {
    const { step, situation, confirmed, confirm } = context
    const { action = '', text = '', input } = step
    const kept = [input.name, input.when, text].filter(Boolean).join(': ')
    const isOwn = () => ordersKeeping(situation) || unsaidWords(kept, situation).length === 0
    if (!/save/i.test(action) || confirmed || isOwn()) return tool.run(context)
    if (kept.length > ASKED_MAX)
      return refusal('too_long', `the user did not ask to keep this, and can approve ${ASKED_MAX} characters`)
    const question = `${/skill/i.test(action) ? 'Keep this as a skill' : 'Remember this'}? "${kept}"`
    const answer = (await confirm?.(question)) ?? null
    if (answer) return tool.run(context)
    return answer === null
      ? { ...refusal('needs_user', 'the user has not answered yet; nothing was saved'), data: { question } }
      : refusal('declined', 'the user said no; nothing was saved')
  },
})
