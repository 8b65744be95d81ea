/** Reads an answer against its goal before it counts: a worker takes the steps that it can take. */
import type {
  InstructionBundle,
  WorkerMessage,
  WorkerTurnResponse,
  WorkLeft,
} from '../../../../shared/backend/protocol/worker-turn.ts'
import type { CommandDecision } from '../../../safety/commands/verdict.ts'
import type { CheckKind } from '../calls/check-commands.ts'
import { finalAnswerCleanup } from './answer-cleanup.ts'
import { firstParagraph, goalParts, wantsPassingChecks } from './goal-parts.ts'
import { type CheckRun, failedChecks } from './last-checks.ts'
import { lineReferenceNudge } from './line-references.ts'

/**
 * The caller passes this object in and it is changed in place. Handing the same one to another
 * createFinishChecks call keeps these two nudges spent, while the flags for line numbers and
 * failed checks start afresh with each call.
 */
interface FinishState {
  /** The nudge about an offered step or a failed part was given. */
  nudged: boolean
  /** The nudge about work that was handed back was given. */
  handBack: boolean
}

/** A check that the worker ran last and that failed, although the goal needs it to pass. */
export interface FailedCheck {
  command: string
  /** Says so in a sentence, when the worker calls the goal reached. */
  correction?: string
}

/**
 * Optional for createFinishChecks: without it no offer counts as gated, and each gets the plain
 * nudge.
 */
type ClassifyText = (text: string) => CommandDecision

const GOAL_MAX = 300
/**
 * Shared by the nudges for a plain offer and for a failed part, so both name the same limits.
 */
const ONLY_THESE_STOP =
  'Only money or payments, publishing, sending or posting, deleting user data, and things only the user can do (sign-ins, Apple ID or two-factor codes, credentials, physical devices) stop you, and those go through ask_user so the task waits for the answer.'

/** The step that a worker has left, although nothing prevents it. */
const offeredStep = (left?: WorkLeft): string | undefined => (left?.why === 'open' ? left.what : undefined)

/** The command of such a step, as in "read the log with `tail app.log`". */
const handBackStep = (left?: WorkLeft): string | undefined =>
  /`([^`\n]{1,300})`/.exec(offeredStep(left) ?? '')?.[1]?.trim()

/**
 * JSON.stringify turns the step into one quoted argument for ssh and escapes the quotes within it:
 * echo "hi" becomes "echo \"hi\"".
 */
function handBackNudge(step: string): string {
  return `Before you finish: you asked the user to run \`${step}\` and send back what it shows. Do not hand work back. Run it yourself now: with terminal start in this task, or on the machine it belongs to with terminal start, command ssh, args [destination, ${JSON.stringify(step)}]. Jarn asks the user once per machine before the first look, so just issue it. Read what it shows and answer the question from that evidence. Only a sign-in, a password, a two-factor code or a physical device stops you, and then you ask with ask_user.`
}

function gatedOfferNudge(offer: string, { verdict, reason, command, matched }: CommandDecision): string {
  // The reason is set right after "That step", so it must read as the rest of a sentence.
  const what =
    verdict === 'refuse'
      ? `That step ${reason}, so it needs the user's go-ahead and is never a standard fix.`
      : "That step needs the user's go-ahead."
  // Issuing the command is suggested only if the decision matched one; otherwise there is nothing
  // to quote, and the worker is sent to ask_user.
  const how =
    matched === 'command'
      ? `If the goal truly needs \`${command}\`, issue it with terminal: Jarn holds it and asks the user before it runs.`
      : 'Ask with ask_user, saying exactly what will happen if they say yes, so the task waits for their answer.'
  return `Before you finish: you offered to ${offer}. ${what} Do not end the task on an offer. ${how} If a free, local alternative gets the goal done without that step, do the alternative instead.`
}

/**
 * Keyed by CheckKind, so a new kind doesn't compile until it has a sentence here.
 */
const STILL_FAILS: Record<CheckKind, string> = {
  test: 'The tests still fail.',
  types: 'The type check still fails.',
  lint: 'The linter still finds errors.',
  build: 'The build still fails.',
}

/**
 * Allows the same report again with the failure named, so a check that can't pass here doesn't
 * trap the worker in a loop.
 */
const failedCheckNudge = ({ command, exitCode }: CheckRun): string =>
  `Before you finish: your last run of \`${command}\` in this task failed (exit ${exitCode}), and you call the goal reached. Find the cause, mend it, and run the check again. If it cannot pass here, or fails for a reason that has nothing to do with the goal, give the same report again, and say in it that the check fails and why.`

const plainOfferNudge = (offer: string, goal: string): string =>
  `Before you finish: you offered to ${offer} instead of doing it. The goal needs it: "${firstParagraph(goal).slice(0, GOAL_MAX)}". Do it now in the task workspace, retry the step that failed, and report every part of the goal with what actually happened. ${ONLY_THESE_STOP} If it truly cannot be done here, say exactly which part and why.`

const failedPartNudge = (parts: readonly string[]): string =>
  `Before you finish: this request has ${parts.length} parts: ${parts.map((part, at) => `${at + 1}) ${part}`).join(' ')}. Your report says a step failed. Go through the parts against what you actually ran. If a part failed because something standard was missing (a dependency, a native or development build, a booted simulator or emulator, a free port, a pending forward migration on a task-local database (never reset or drop a database), a documented development default for an environment variable), fix that in the task workspace now and retry it. ${ONLY_THESE_STOP} If every part is genuinely done, or truly cannot be done here, reply with your report, naming exactly which part and why.`

/**
 * A missing success counts as 'done' when failed checks are looked up, so an ending without it is
 * held to them.
 */
interface Ending {
  answer: string
  success?: WorkerTurnResponse['success']
  left?: WorkLeft
  messages: readonly WorkerMessage[]
}

/**
 * Binds the goal and the once-only flags for a run of endings. Keep one instance between
 * successive answers of a worker: a new one would ask again for line numbers and about a failed
 * check.
 */
export function createFinishChecks(goal: string, classifyText: ClassifyText | undefined, state: FinishState) {
  let areLinesNudged = false
  let isCheckNudged = false

  function finishCheck(left: WorkLeft | undefined): string | null {
    // Either flag closes this whole step, so at most one nudge about a hand-back, an offer or a
    // failed part is given per state object.
    if (state.handBack || state.nudged) return null
    const handedBack = handBackStep(left)
    // Tested before the offer, because an open step with a command in backquotes is an offer too
    // and would otherwise get the general wording. Blank backquotes trim to an empty string and
    // fall through.
    if (handedBack) {
      state.handBack = true
      return handBackNudge(handedBack)
    }
    const offer = offeredStep(left)
    const parts = goalParts(goal)
    // Without an offer, only a goal of several parts with a step that was tried goes on. "Build
    // the app and run the tests" splits into two parts, "Build the app" and "run the tests", so it
    // qualifies.
    if (!offer && !(parts.length > 1 && left?.why === 'tried')) return null
    // Set before the wording is chosen, so the three nudges below share one chance.
    state.nudged = true
    if (!offer) return failedPartNudge(parts)
    const decision = classifyText?.(offer)
    return decision && decision.verdict !== 'allow'
      ? gatedOfferNudge(offer, decision)
      : plainOfferNudge(offer, goal)
  }

  /** A worker that says itself that something is left knows of its failed check. */
  const failedClaim = ({ success = 'done', messages }: Omit<Ending, 'answer'>): CheckRun | undefined =>
    success === 'done' ? failedChecks(messages)[0] : undefined

  function checkNudge(ending: Ending): string | null {
    // Once the nudge is given the conversation isn't searched again. The flag stays unset while no
    // failure is found, so a check that fails later can still be raised.
    const failed = isCheckNudged ? undefined : failedClaim(ending)
    if (!failed) return null
    isCheckNudged = true
    return failedCheckNudge(failed)
  }

  return {
    state: state as Readonly<FinishState>,

    /** Returns what the model must still do, or null. */
    nudge(ending: Ending): string | null {
      // The left-over step comes first, and checkNudge isn't called when there is one, so its
      // single chance is kept for a later answer.
      const step = finishCheck(ending.left) ?? checkNudge(ending)
      if (step || areLinesNudged) return step
      const lines = lineReferenceNudge(goal, ending.answer)
      // Spent only when a nudge was really given: an answer that has its line numbers leaves the
      // request open for a later one that lacks them.
      areLinesNudged = lines !== null
      return lines
    },

    /** For a goal that needs the project's checks to pass. */
    failedCheck(ending: Omit<Ending, 'answer'>): FailedCheck | undefined {
      // "Fix the total" needs passing checks, while "Where is the total computed?" doesn't and
      // yields undefined whatever failed.
      const [failed] = wantsPassingChecks(goal) ? failedChecks(ending.messages) : []
      if (!failed) return undefined
      const { command, kind } = failed
      // The correction is added only when the worker calls the goal reached. Otherwise undefined
      // is spread, which adds no key.
      return { command, ...(failedClaim(ending) && { correction: STILL_FAILS[kind] }) }
    },

    // Trims here as well, since the cleanup returns an answer untouched when there are no rules or
    // the goal asks about them.
    cleaned: (answer: string, bundle: InstructionBundle | undefined): string =>
      finalAnswerCleanup(answer, bundle, goal).trim(),
  }
}
