/** Reads an answer against its goal before it counts: a worker takes the steps that it can take. */
import type { InstructionBundle, WorkerMessage } from '../../../../shared/backend/protocol/worker-turn.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { CommandDecision } from '../../../safety/commands/verdict.ts'
import type { CheckKind } from '../calls/check-commands.ts'
import { finalAnswerCleanup } from './answer-cleanup.ts'
import { contradictsCheck } from './check-claims.ts'
import { firstParagraph, goalParts, wantsPassingChecks } from './goal-parts.ts'
import { handBackStep } from './hand-back.ts'
import { type CheckRun, failedChecks } from './last-checks.ts'
import { lineReferenceNudge } from './line-references.ts'
import { offeredStep } from './offered-step.ts'

interface FinishState {
  /** The nudge about an offered step or a failed part was given. */
  nudged: boolean
  /** The nudge about work that was handed back was given. */
  handBack: boolean
}

/** A check that the worker ran last and that failed, although the task needs it to pass or the report denies it. */
export interface FailedCheck {
  command: string
  /** Says so in a sentence, when the worker's report claims the opposite or leaves it out. */
  correction?: string
}

type ClassifyText = (text: string) => CommandDecision

const GOAL_MAX = 300
/** A worker that insists is not sent back for ever. */
const CHECK_NUDGES_MAX = 3
const FAILED = phrase`\b(?:failed|could not|couldn't|(?:wasn't|was not) able|unable to|did(?: not|n't) (?:start|run|complete|finish)|error|not installed|no dev(?:elopment)? build|is not running|(?:was )?not started)\b`
/** A new test has to fail against broken code. */
const FAILED_ON_PURPOSE = phrase`\bfailed (?:(?:once|first) )?(?:before\b|as (?:it|they) should|as (?:expected|intended)|against (?:the )?(?:broken|old)|(?:when|while|after) I broke)`
const ONLY_THESE_STOP =
  'Only money or payments, publishing, sending or posting, deleting user data, and things only the user can do (sign-ins, Apple ID or two-factor codes, credentials, physical devices) stop you, and those go through ask_user so the task waits for the answer.'

function handBackNudge(step: string): string {
  return `Before you finish: you asked the user to run ${step ? `\`${step}\`` : 'a command'} and send back what it shows. Do not hand work back. Run it yourself now: with terminal start in this task, or on the machine it belongs to with terminal start, command ssh, args [destination, ${JSON.stringify(step || 'the command')}]. Jarn asks the user once per machine before the first look, so just issue it. Read what it shows and answer the question from that evidence. Only a sign-in, a password, a two-factor code or a physical device stops you, and then you ask with ask_user.`
}

function gatedOfferNudge(offer: string, { verdict, reason, command, matched }: CommandDecision): string {
  const what =
    verdict === 'refuse'
      ? `That step ${reason}, so it needs the user's go-ahead and is never a standard fix.`
      : "That step needs the user's go-ahead."
  const how =
    matched === 'command'
      ? `If the goal truly needs \`${command}\`, issue it with terminal: Jarn holds it and asks the user before it runs.`
      : 'Ask with ask_user, saying exactly what will happen if they say yes, so the task waits for their answer.'
  return `Before you finish: you offered to ${offer}. ${what} Do not end the task on an offer. ${how} If a free, local alternative gets the goal done without that step, do the alternative instead.`
}

const STILL_FAILS: Record<CheckKind, string> = {
  test: 'The tests still fail.',
  types: 'The type check still fails.',
  lint: 'The linter still finds errors.',
  build: 'The build still fails.',
}

const failedCheckNudge = ({ command, exitCode }: CheckRun): string =>
  `Before you finish: your last run of \`${command}\` in this task failed (exit ${exitCode}), and your report does not say so. Find the cause, mend it, and run the check again. If it cannot pass here, or fails for a reason that has nothing to do with the goal, say in your report that it fails and why. Report nothing that your own checks contradict.`

const plainOfferNudge = (offer: string, goal: string): string =>
  `Before you finish: you offered to ${offer} instead of doing it. The goal needs it: "${firstParagraph(goal).slice(0, GOAL_MAX)}". Do it now in the task workspace, retry the step that failed, and report every part of the goal with what actually happened. ${ONLY_THESE_STOP} If it truly cannot be done here, say exactly which part and why.`

const failedPartNudge = (parts: readonly string[]): string =>
  `Before you finish: this request has ${parts.length} parts: ${parts.map((part, at) => `${at + 1}) ${part}`).join(' ')}. Your report says a step failed. Go through the parts against what you actually ran. If a part failed because something standard was missing (a dependency, a native or development build, a booted simulator or emulator, a free port, a pending forward migration on a task-local database (never reset or drop a database), a documented development default for an environment variable), fix that in the task workspace now and retry it. ${ONLY_THESE_STOP} If every part is genuinely done, or truly cannot be done here, reply with your report, naming exactly which part and why.`

export function createFinishChecks(goal: string, classifyText: ClassifyText | undefined, state: FinishState) {
  let areLinesNudged = false
  const nudgedRuns = new Set<string>()

  function finishCheck(answer: string): string | null {
    const handedBack = state.handBack ? undefined : handBackStep(answer)
    if (handedBack !== undefined) {
      state.handBack = true
      return handBackNudge(handedBack)
    }
    if (state.nudged) return null
    const offer = offeredStep(answer)
    const parts = goalParts(goal)
    if (!offer && !(parts.length > 1 && FAILED.test(answer.split(FAILED_ON_PURPOSE).join('')))) return null
    state.nudged = true
    if (!offer) return failedPartNudge(parts)
    const decision = classifyText?.(offer)
    return decision && decision.verdict !== 'allow'
      ? gatedOfferNudge(offer, decision)
      : plainOfferNudge(offer, goal)
  }

  /** Each failed run is named once, so that a worker that can't mend it still comes to an end. */
  function checkNudge(answer: string, messages: readonly WorkerMessage[]): string | null {
    const failed = failedChecks(messages).find(
      ({ id, kind }) => !nudgedRuns.has(id) && contradictsCheck(answer, kind),
    )
    if (!failed || nudgedRuns.size >= CHECK_NUDGES_MAX) return null
    nudgedRuns.add(failed.id)
    return failedCheckNudge(failed)
  }

  return {
    state: state as Readonly<FinishState>,

    /** Returns what the model must still do, or null. */
    nudge(answer: string, messages: readonly WorkerMessage[]): string | null {
      const step = finishCheck(answer) ?? checkNudge(answer, messages)
      if (step || areLinesNudged) return step
      const lines = lineReferenceNudge(goal, answer)
      areLinesNudged = lines !== null
      return lines
    },

    failedCheck(answer: string, messages: readonly WorkerMessage[]): FailedCheck | undefined {
      const failed = failedChecks(messages)
      const unreported = failed.find(({ kind }) => contradictsCheck(answer, kind))
      if (unreported) return { command: unreported.command, correction: STILL_FAILS[unreported.kind] }
      return failed[0] && wantsPassingChecks(goal) ? { command: failed[0].command } : undefined
    },

    cleaned: (answer: string, bundle: InstructionBundle | undefined): string =>
      finalAnswerCleanup(answer, bundle, goal).trim(),
  }
}
