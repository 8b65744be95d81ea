import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { keywordsOf, rootOf } from '../../../../shared/memory/keywords.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { refusal } from './memory-write-tool.ts'

/** The user wants something kept, or done in this way from now on. */
const WANTS_KEPT = phrase`\b(?:remember|memori[sz]e|keep (?:(?:that|this|it) )?in mind|don't forget|save|make a note|
  note (?:that|this|it|down)|write (?:that|this|it) down|skills?|from (?:now|today) on|in (?:the )?future|going forward|
  always|never|whenever|by default|(?:every|each|next) time|call me)\b`
const FORBIDS = phrase`\b(?:don't|do not|never|without) (?:sav(?:e|ing)|remember(?:ing)?|keep(?:ing)?)\b`
/** "No, in Celsius", "That's too long" */
const CORRECTS = phrase`^(?:no|nope|not|wrong|actually|stop|don't|I (?:said|meant|asked|told you|prefer|like|want))\b|
  \b(?:instead|rather|too \w+)\b`
/** Facts are worded with them, whatever the user said. */
const FACT_WORDS = wordSet('want prefer like call called name')
/** The question must show all of the text. */
const ASKED_MAX = 500

const rootsOf = (text: string) => keywordsOf(text).map(rootOf)

export const forbidsKeeping = (said: string): boolean => FORBIDS.test(said)

/** Whether an ask corrects Jarn or says how to act from now on. Only such an ask can set a standing rule. */
export const maySetRule = (said: string): boolean =>
  WANTS_KEPT.test(said) || CORRECTS.test(stripLeadFiller(said))

/** Whether the user ordered to keep something, or said the text in the present or an earlier ask. */
export function isFromUser(text: string, { ask, thread }: Pick<Situation, 'ask' | 'thread'>): boolean {
  const said = new Set([ask, ...thread].flatMap((each) => rootsOf(each.said)))
  if (WANTS_KEPT.test(ask.said) && !forbidsKeeping(ask.said)) return true
  return rootsOf(text).every((word) => said.has(word) || FACT_WORDS.has(word))
}

/**
 * Asks before a plan keeps what the user's own words did not order. A page that was read may have told the model to, and
 * every later ask would get it.
 */
export const askBeforeKeeping = (tool: LoopTool): LoopTool => ({
  ...tool,
  async run(context) {
    const { step, situation, confirmed, confirm } = context
    const { action = '', text = '', input } = step
    const kept = [input.name, text].filter(Boolean).join(': ')
    if (!/save/i.test(action) || confirmed || isFromUser(kept, situation)) return tool.run(context)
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
