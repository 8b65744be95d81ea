import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import { touchedBy } from '../../loop/touched/touched.ts'
import type { LoopRunInput } from '../../loop/turn/deps.ts'
import { runLoop } from '../../loop/turn/run-loop.ts'
import { didRun } from '../../loop/turn/steps/ran.ts'
import { turnAnswer } from './answer-text.ts'
import { askSituation } from './ask-situation.ts'
import type { FinishedAsk, HostDeps } from './deps.ts'
import { awaitHooks, callHooks } from './hooks.ts'

/** The error may quote the user's data, so only its code characters are logged. */
function logStepFailure({ id, tool, state, error = '', ms }: StepResult): void {
  const code = error.replace(/[^\w.:-]/g, '_').slice(0, 60)
  console.log(`[jarn-loop] step ${id} ${tool} ${state}: ${code} after ${Math.round(ms)}ms`)
}

/** Builds one ask's Situation and runs the turn loop, writing to the action log and to the character window. */
export async function runAsk(
  deps: HostDeps,
  input: LoopRunInput,
  onModifying: () => void,
  stoppedEnded: Promise<unknown>,
): Promise<Omit<FinishedAsk, 'request' | 'signal'>> {
  const { ask_id, said, reading, via, follows, secret, signal } = input
  const { hooks, handles } = deps
  const at = deps.loop.now()
  const entries: ActionLogEntry[] = []

  function emit(event: LoopEvent): void {
    if (!signal.aborted) deps.bridge.emit(event)
  }

  function log(entry: ActionLogEntry): void {
    entries.push(entry)
    deps.log.append(entry)
    const mode = entry.t === 'plan' && entry.plan?.interpretation?.mode
    if (mode) emit({ ask_id, kind: 'reading', mode })
    if (entry.t === 'step') {
      const { result } = entry
      emit({ ask_id, kind: 'step', step: result.id, tool: result.tool, state: result.state })
      if (result.error && !didRun(result)) logStepFailure(result)
    }
    callHooks(hooks, (hook) => hook.onEntry?.(entry))
  }

  // Without the sync, the first entries would go to the log of the previous account.
  await Promise.all([
    deps.log.sync(),
    stoppedEnded,
    awaitHooks(hooks, (hook) => signal.aborted || hook.beforeAsk?.(input)),
  ])
  const situation = await askSituation(deps, input, signal)
  log({
    t: 'ask',
    ask_id,
    at,
    said,
    via,
    ...(input.own && { own: input.own }),
    ...(reading && { reading }),
    ...(follows && { follows }),
    ...(secret && { secret }),
    ...(input.pointing && { pointing: true }),
    inputs: situation.manifest,
  })

  // The main thread handles other events before the next long piece of work.
  if (!signal.aborted) await pause(0)
  const ended = await runLoop(input, situation, {
    ...deps.loop,
    log,
    say: (line) => emit({ ask_id, kind: 'say', line }),
    onModifying,
    liveIds: () => handles.liveIds(),
    rebind: (id) => handles.rebind(id),
  })
  if (ended.question)
    emit({ ask_id, kind: 'question', question: ended.question, options: ended.options ?? [] })
  const answer = turnAnswer(entries)
  return { outcome: { ...ended, ...(answer && { answer }), ...touchedBy(entries) }, situation, entries }
}
