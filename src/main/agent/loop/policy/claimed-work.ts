import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool, type StepResult } from '../../../../shared/loop/steps.ts'
import { REQUEST_PASTS } from '../../../../shared/loop/wording/past-tense.ts'
import { answerCopies } from '../planner/stream/streamed-answer.ts'
import { didRun } from '../turn/steps/ran.ts'
import { isAnswer } from './plan-shape.ts'

/** Without the lookahead, V8 compiles the list once for each way to reach it, and the first use takes over 20 ms. */
const DONE = String.raw`(?=\w)(?:${[...REQUEST_PASTS].join('|')})`
/** Models begin with a word to the user, or with a sign: "✅ Done", "Got it, I added eggs", "**Done!**" */
const LEAD =
  /^[^\p{L}\p{N}]*(?:(?:okay|ok|sure|yes|great|perfect|got it|all right|alright|of course)[,.!]* )?/iu
/** "I've just moved both files." */
const ownWork = (verbs: string, before = String.raw`[^.!?\n]*\b`) =>
  String.raw`^${before}I(?:['’]ve| have)?(?: (?:just|now|also|already|successfully))? (?:${verbs})\b(?! (?:no|nothing|into|out of)\b)`
/** "Done.", "Added eggs to your list." */
const CLAIM = new RegExp(
  String.raw`^(?:(?:(?:it|that)(?:['’]s| is) )?done|all (?:done|set)|${DONE})\b|${ownWork(DONE)}`,
  'i',
)
/** What opening something never does: "Sent Mara your message.", "I booked the table." */
const COMMITTED = 'sent|told|texted|messaged|emailed|posted|replied|deleted|paid|bought|ordered|booked'
const COMMIT_CLAIM = new RegExp(
  [
    // "Sent mail is open." names what was opened, and so does "I opened the mail I sent to Mara."
    String.raw`^(?:${COMMITTED})\b(?! [^\s.!?,;:]+ (?:is|are)\b)`,
    ownWork(COMMITTED, String.raw`(?:[^.!?\n]*(?:,| and) )?`),
  ].join('|'),
  'i',
)
/** No step goes on after the ask: "I'll let you know when the download is done." */
const PROMISE =
  /^I(?:['’]ll| will) (?:remind you|let you know|notify you|alert you|keep (?:you posted|an eye)|get back to you|check (?:back|again))\b/i
/** "Your reminder has been set for nine.", "Reminder set for nine.", "The note is saved." */
const PASSIVE_CLAIM = new RegExp(
  String.raw`^(?:[^\s.!?,;:]+ ){1,6}?(?:(?:is|are|was|were|has been|have been)(?: now| just)? (?:${DONE})\b|(?:${DONE})(?=[.!]|$| (?:to|for|from|in|on|at|as)\b))`,
  'i',
)
/** As in "No reminder was set", "The note can be saved", "Dark mode is already turned on" and "Which file was moved?" */
const NOT_SAID_AS_DONE =
  /^[^.!?\n]*(?:\?|n['’]t\b|\b(?:no|not|none|nothing|never|neither|cannot|can|could|should|would|will|may|might|must|if|when|until|once|before|after|what|which|how|that|already|to be)\b)/i

/** Whether an answer begins by saying that something was done for the user. */
export function claimsWork(given = ''): boolean {
  const text = given.trim().replace(LEAD, '')
  return CLAIM.test(text) || PROMISE.test(text) || (PASSIVE_CLAIM.test(text) && !NOT_SAID_AS_DONE.test(text))
}

/** "Added to your list:" claims a change elsewhere. These verbs say how the text below was made. */
const TEXT_MADE = [
  String.raw`(?:corrected|edited|fixed)(?: \p{L}+){0,2}(?: for you)?`,
  String.raw`(?:wrote|made|put together)(?: (?!changes\b)\p{L}+){0,9}`,
  '(?:updated|changed)(?: the)? (?:version|text|wording|sentence|paragraph)',
  String.raw`turned(?: (?:it|this|that|them))? into [^.!?\n]*`,
].join('|')
/** As in "Corrected version:" above the text that was asked for, or before it in quotes. */
const PRESENTS_TEXT = new RegExp(String.raw`^\W*(?:I(?:['’]ve| have)? )?(?:${TEXT_MADE}):\W*[\n"“]`, 'iu')

/** An answer can be the work itself: it copies to the clipboard, or holds a text that is written nowhere else. */
const isWork = ({ input, text = '' }: LoopStep, { interpretation }: LoopPlan): boolean =>
  answerCopies(input) || (!interpretation?.destination && PRESENTS_TEXT.test(text.trim()))

/** Refuses an answer which says that the ask was done, when no step of the ask has done anything like it. */
export function claimWithoutWork(plan: LoopPlan, results: readonly StepResult[]): string | undefined {
  const claims = plan.steps.filter((step) => isAnswer(step) && claimsWork(step.text) && !isWork(step, plan))
  if (plan.interpretation?.mode !== 'do' || claims.length === 0) return undefined
  const worked = [...results.filter(didRun), ...plan.steps].filter(({ tool }) => isActingTool(tool))
  const saysMore = claims.some(({ text = '' }) => COMMIT_CLAIM.test(text.trim().replace(LEAD, '')))
  if (worked.some(({ tool }) => tool !== 'open' || !saysMore)) return undefined
  return 'nothing_done: the answer says that something was done or will be, but no step of this ask does it. Plan the steps that do it, or answer what is true'
}
