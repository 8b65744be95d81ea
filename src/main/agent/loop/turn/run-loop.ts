import type { LoopOutcome } from '../../../../shared/loop/outcome.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { reportError } from '../../../logging/error-reports.ts'
import type { Ask, AskDeps } from './ask.ts'
import type { Ending, LoopRunInput } from './deps.ts'
import { end } from './ending.ts'
import { runPlannerTurns } from './planning/planner-turns.ts'
import { giveUp } from './planning/turn-ending.ts'
import { uncheckedLine } from './reports.ts'
import { startAsk } from './start-ask.ts'
import { rereadSteps } from './steps/checks.ts'
import { didRun } from './steps/ran.ts'

/** How many unverified steps are read again before an ask ends as done. */
const REREAD_STEPS_MAX = 3

async function runFastStarts(ask: Ask): Promise<Ending | undefined> {
  for (const fastStart of ask.deps.fastStarts ?? []) {
    const ending = ask.stops.soft.aborted ? undefined : await fastStart(ask)
    if (ending) return ending
    // The main thread handles other events before the next long piece of work.
    if (!ask.stops.soft.aborted) await pause(0)
  }
  return undefined
}

async function conduct(ask: Ask): Promise<Ending> {
  const ending = (await runFastStarts(ask)) ?? (await runPlannerTurns(ask))
  if (ending.status === 'done' && !ask.stops.soft.aborted) {
    await rereadSteps(
      ask,
      ask.state.all.filter(({ state }) => state === 'unverified').slice(-REREAD_STEPS_MAX),
    )
    const hasAnswered = ask.state.all.some((result) => result.tool === 'answer' && didRun(result))
    const speak = ask.state.interp?.speak
    if ((speak === 'result' || speak === 'answer') && !hasAnswered)
      // Cut to a progress line, it would lose that nobody saw the change.
      ask.speech.say('fail', uncheckedLine(ask.state), undefined, 'answer')
  }
  return ending
}

/** Runs one ask to its end. Never rejects. */
export async function runLoop(
  input: LoopRunInput,
  situation: Situation,
  deps: AskDeps,
): Promise<LoopOutcome> {
  const ask = startAsk(input, situation, deps)
  const ending = await conduct(ask).catch((error): Ending => {
    if (ask.stops.soft.aborted) return { status: 'stopped' }
    reportError(error, { where: 'loop.ask' })
    return giveUp(ask, 'loop_error')
  })
  return end(ask, ending)
}
