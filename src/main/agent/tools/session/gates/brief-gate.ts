/*
 * Judges the text that an agent is about to get and returns either the text to send or a receipt
 * that stops the step. The policy's verdict comes first, then an earlier yes from the session
 * memory, and only then a question to the user. Callers have to send the returned `text` and not
 * their own copy, because after a no it carries the instruction that forbids the refused part.
 */
import { COMMIT_EFFECTS, isOneOf } from '../../../../../shared/loop/plan/vocabulary.ts'
import { cutCharsSafe } from '../../../../../shared/util/cut-text.ts'
import { expandHome } from '../../../../../shared/util/expand-home.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { agentName, type StartableAgent } from '../../../../coding/agent-programs.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { homeOf } from '../../files/paths/home.ts'
import type { SessionToolDeps } from '../deps.ts'
import type { SessionMemory } from '../memory.ts'
import { refusal } from './refusal.ts'

const CONFIRM_TEXT_MAX = 300
const REASON_MAX = 200
const ACT = phrase`(?:publish|deploy|release|pay|buy|purchase|subscribe|transfer|(?:e-?)?mail|send)\b`
/** What does it later is no order: "add a form to send feedback", "it fails when I try to publish". */
const NO_ORDER = phrase`
  (?:add|build|create|design|implement|make|write) an? (?:[\w-]+ ){0,3}
    (?:script|page|site|website|app|button|form|link|menu|command|option|tool|function|method|class|module|component|dialog|
    endpoint|route|api|service|bot|feature|test|way)|
  how|(?:I|we|you|they|users) try|trying|unable`
/** An order to act on the outside world. "Users can buy a ticket" is none. */
const AGENT_BRIEF_GATE_RE = phrase`
  (?:^|[.;,:!?\n]\s*|\b(?:and|then|please|also|finally|(?<!\b${NO_ORDER} )to)\s+)${ACT}|
  \bto ${ACT}.*\b(?:and|then) (?:run|do) it\b`

const stopNote = (why: string, refused: string) =>
  `The user said no to one part of this: ${refused ? `"${refused}", which ${why}` : `what ${why}`}. Do not do it, and do not reach the same by another way. Do the rest, publish, send and delete nothing without the user's yes, and report back.`

type Passed = { text: string; note?: string }

/** Asks the user before an agent gets a job that deletes, pays, publishes or sends. A no narrows the job. */
export async function briefGate(
  { briefPolicy, home }: Pick<SessionToolDeps, 'briefPolicy' | 'home'>,
  memory: SessionMemory,
  { ask_id: askId, step, confirmed, confirm, holdUnordered }: ToolRunContext,
  { agent, text, folder, id }: { agent: StartableAgent; text: string; folder?: string; id?: string },
): Promise<Passed | { refused: ToolReceipt }> {
  const unchanged = { text }
  // Empty text leaves nothing to judge. A confirmed step, or one whose effect is among the commit
  // effects, is not asked about here.
  if (!text.trim() || confirmed || isOneOf(COMMIT_EFFECTS, step.effect)) return unchanged
  const { verdict, reason, matched, command } = briefPolicy(text)
  // A hit on a mere phrase is waived unless the text orders the act. "add a form to send feedback"
  // is waived, because "to" follows something that is being built; "fix the page, then deploy" is
  // asked about. Matches of another kind are never waived.
  const isHarmless = matched === 'phrase' && verdict === 'ask' && !AGENT_BRIEF_GATE_RE.test(text)
  if (verdict === 'allow' || isHarmless) {
    const at = folder
      ? homeOf(home).placeOf(expandHome(folder, home))
      : { path: '', shown: id ? 'its session' : 'a new folder' }
    // A job that needs no yes can still be held back by `holdUnordered`, where the context has it;
    // its receipt then stops the start.
    const refused = await holdUnordered?.({ does: 'delegate', at, agent: agentName(agent), text })
    return refused ? { refused } : unchanged
  }
  // The key covers the agent, the text, the folder and the session, so a repeated try of the same
  // job isn't asked about again, while a changed job is.
  const yesKey = memory.yesKey(askId, `brief:${agent}`, text, folder, id)
  if (memory.hasSaidYes(yesKey)) return unchanged

  const why = cutCharsSafe(reason, REASON_MAX) || 'needs your go-ahead'
  const who = agentName(agent)
  const reused = id !== undefined
  if (!confirm)
    return {
      refused: refusal(
        'needs_confirm',
        `this job for ${who} ${why}: it needs the user's yes first (plan it with effect publish, send, delete or money, whichever it is); nothing was started`,
        { reused, ...(id && { data: { id } }) },
      ),
    }
  // The reason is worded for the planner, so "the user's" becomes "your" in a sentence that the
  // user reads.
  const question = `This hands ${who} a job that ${why.replace(/\bthe user's\b/g, 'your')}. Let it do that? "${cutCharsSafe(text.trim(), CONFIRM_TEXT_MAX)}"`
  // A question that fails counts as a no. Null is different: the answer is still open, so nothing
  // is sent and the question goes back in the receipt.
  const answer = await confirm(question).catch(() => false)
  if (answer === null)
    return {
      refused: refusal(
        'needs_user',
        `the user has not answered yet; ${who} was not started or sent anything`,
        {
          reused,
          data: { ...(id && { id }), question },
        },
      ),
    }
  if (answer) {
    memory.noteYes(yesKey)
    return unchanged
  }
  // After a no the agent still gets the whole job, with the stop note at its end. The note quotes
  // a command only if the policy matched one; otherwise it gives just the reason.
  return {
    text: `${text}\n\n${stopNote(why, matched === 'command' ? command : '')}`,
    note: `the user said no to that part (${why}): ${who} was told not to do it, and to report back`,
  }
}
