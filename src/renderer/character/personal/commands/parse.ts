import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { UserModelTopic } from '../../../shared/user-model/wording.ts'
import { isNotAHome, matchHome } from '../../local-asks/places/home-asks.ts'
import { SCOPED_SAVE } from '../questions/project-of-ask.ts'

/** A `tentative` command is one only when it fits a saved note: "forget the meeting" may mean the calendar. */
export type MemoryCommand =
  | { verb: 'save' | 'correct' | 'forget'; text: string; tentative?: true }
  | { verb: 'learned' }
  | { verb: 'forget-all' }
  | { verb: 'model'; topic: UserModelTopic }

const POLITE_RE = phrase`^(?:can|could|would|will) you (?:please )?`
const REMEMBER = phrase`remember|memori[sz]e|keep in mind|don't forget`

/** "Mum's birthday is". */
const OWNED_THING_IS =
  /(?!(?:what|who|where|how|it|that|there|here|let)['’])\S+['’]s (?:\S+ ){1,4}(?:is|are) /
/** "I'm vegetarian, remember that." But "I can never remember that" and "I was told to remember this" state nothing. */
const SAVED_AFTER_RE = phrase`^((?:i|i'm|i've|we|we're|my|our) .+?(?<!\b(?:to|you|i|we|if|never|always|even|hardly|really|still|can|could|will|should|must|not)))[,.;]? (?:so |and )?(?:please )?(?:remember (?:that|this|it)|keep (?:that|this|it) in mind|don't forget (?:that|this|it))$`

/** "Remember my flight" states nothing to save. */
const BARE_THING_RE = phrase`^(?:my|our)(?: (?!(?:is|are|was|were|has|have) )\S+){1,2}$`
/** "Remember that I have to call Mum at 5" wants a reminder. */
const TIMED_DUTY_RE = phrase`^(?:I|we)(?:'ve| have)? (?:have to|need to|got to|gotta|must|should) .*
  \b(?:at (?:\d|noon|midnight)|today|tonight|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day|in (?:an?|half an|\d+) (?:minutes?|hours?))\b`
const NAME_IS_RE = /\b(name)['’]s /i

/** "Remember that time we went to Rome" and "remember that guy from work" state nothing. */
const POINTS_BACK = phrase`(?:time|day|night|guy|man|woman|girl|song|movie|film|place|restaurant|thing) (?!(?:is|was|has|goes|flies|called|named)\b)`

/** The first pattern that matches decides. The text is what follows the match. */
const LEADS: [pattern: RegExp, verb: 'save' | 'correct' | 'forget', tentative?: true][] = [
  [SCOPED_SAVE, 'save'],
  [
    phrase`^${REMEMBER}(?:(?: that| this)?[:,] (?:that (?=(?:i|i'm|my|we|our) ))?| that (?!${POINTS_BACK})(?!for (?!(?:the |my |our )?\S+ (?:project|repo) ))(?=(?:\S+ ){2}|(?:i'm|we're) )| (?=(?:i|i'm|i've|i'd|we|my|our) |${OWNED_THING_IS}))`,
    'save',
  ],
  [
    phrase`^(?:actually,? )?(?:correction(?: for [^:]{1,80})?|(?:correct|update) (?:that|your memory|memory))[:,] `,
    'correct',
  ],
  [
    phrase`^(?:actually|(?:no,? )?that's (?:wrong|incorrect|not (?:right|true|correct))|no)[,.]? (?=(?:i|i'm|we|we're|my|our) )`,
    'correct',
    true,
  ],
  [
    phrase`^forget (?:that (?=(?:\S+ ){2}|(?:i'm|we're) )|what i (?:said|told you) about |(?=(?:(?:everything|all)(?: you know)?|what you know) about ))`,
    'forget',
  ],
  [
    phrase`^(?:forget|delete|remove|erase) (?:the|my|your) (?:memory|saved (?:note|fact)) (?:about|of|that) `,
    'forget',
  ],
  [phrase`^forget (?:about )?`, 'forget', true],
]

const LEARNED_RE = phrase`^what (?:have you|did you|has jarn) learn(?:ed|t)?(?: about me| so far)?$`
const FORGET_ALL_RE = phrase`^forget (?:everything|all)(?: (?:that )?(?:you know|i(?:'ve)? (?:ever )?(?:said|told you)))?(?: about me)?$|
  ^(?:forget|delete|erase|clear|wipe|reset) (?:(?:everything|all) (?:you know|you remember|you have) about me|all about me|(?:all )?(?:my|your) (?:saved )?memor(?:y|ies))$`
const MODEL_QUESTIONS: [RegExp, UserModelTopic][] = [
  [phrase`^what(?: are|'s| is) my goals?$`, 'goal'],
  [phrase`^what (?:tasks )?do i have in progress$`, 'task'],
  [phrase`^(?:what do i (?:need help|struggle) with|where do i get stuck)(?: most)?$`, 'help_area'],
]

/** What is on the screen, or a second thing to do, is the agent loop's. */
function needsTheLoop(text: string): boolean {
  const laterClauses = text.split(/,? (?:and then|and|then) |[.;,] /i).slice(1)
  return (
    /\b(?:this|these|here)\b(?! (?:project|repo|week|month|year))|\?/i.test(text) ||
    laterClauses.some(hasVerbHead)
  )
}

/** The home city has its own route, which replaces the earlier home and tells the weather. */
function isHomeCityAsk(ask: string): boolean {
  const home = matchHome(ask)
  return home?.op === 'clear' || (home?.op === 'set' && !isNotAHome(home.place))
}

export function parseMemoryCommand(ask: string): MemoryCommand | null {
  const said = stripLeadFiller(oneLine(ask))
  const asked = trimEndChars(said.replace(POLITE_RE, ''), POLITE_RE.test(said) ? ' .!?' : ' .!')
  const request = asked.replace(SAVED_AFTER_RE, 'remember that $1')
  const question = trimEndChars(request, '?')
  if (LEARNED_RE.test(question)) return { verb: 'learned' }
  if (FORGET_ALL_RE.test(request)) return { verb: 'forget-all' }
  const topic = MODEL_QUESTIONS.find(([pattern]) => pattern.test(question))?.[1]
  if (topic) return { verb: 'model', topic }

  const lead = LEADS.find(([pattern]) => pattern.test(request))
  if (!lead || isHomeCityAsk(ask)) return null
  const [pattern, verb, tentative] = lead
  const text = request
    .replace(pattern, '')
    .replace(/,? please$/i, '')
    .replace(NAME_IS_RE, '$1 is ')
    .trim()
  if (!text || needsTheLoop(text)) return null
  if (verb === 'save' && (BARE_THING_RE.test(text) || TIMED_DUTY_RE.test(text))) return null
  return { verb, text, ...(tentative && { tentative }) }
}
