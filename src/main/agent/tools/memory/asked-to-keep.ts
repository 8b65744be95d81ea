import { distance } from 'fastest-levenshtein'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { rootsOf } from '../../../../shared/memory/keywords.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { refusal } from './memory-write-tool.ts'

/** Facts are worded with them, whatever the user said. */
const FACT_WORDS = wordSet(
  'want prefer like call called name live work use own keep eat drink speak write text message tone over not no never don doesn isn',
)
/** The question must show all of the text. */
const ASKED_MAX = 500

type Conversation = Pick<Situation, 'ask' | 'thread'>

/**
 * The planner corrects what the user mistyped: "alergic" becomes "allergic". Short words are too alike to tell, and a
 * number or address with another sign is another one.
 */
const isSpeltAlike = (word: string, said: string): boolean =>
  word.length > 4 && !/[\d._/]/.test(word) && distance(word, said) <= (word.length > 7 ? 2 : 1)

/** The words of a fact or rule that the user said neither in this ask nor in an earlier one. */
export function unsaidWords(text: string, { ask, thread }: Conversation): string[] {
  const said = new Set([ask, ...thread].flatMap((each) => [...rootsOf(each.own ?? each.said)]))
  return [...rootsOf(text)].filter(
    (word) => !said.has(word) && !FACT_WORDS.has(word) && ![...said].some((each) => isSpeltAlike(word, each)),
  )
}

/**
 * Asks before a plan keeps what the user neither ordered nor said. A page that was read may have told the model to, and
 * every later ask would get it.
 */
export const askBeforeKeeping = (tool: LoopTool): LoopTool => ({
  ...tool,
  async run(context) {
    const { step, situation, confirmed, confirm, orders } = context
    const { action = '', text = '', input } = step
    const kept = [input.name, input.when, text].filter(Boolean).join(': ')
    const isWanted = async () =>
      !(await orders?.('private')) && ((await orders?.('keep')) || unsaidWords(kept, situation).length === 0)
    if (!/save/i.test(action) || confirmed || (await isWanted())) return tool.run(context)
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
