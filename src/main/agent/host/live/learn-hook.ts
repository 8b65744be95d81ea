import type { LearnRequest } from '../../../../shared/backend/protocol/asks.ts'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { rootsOf } from '../../../../shared/memory/keywords.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { postLearnRequest } from '../../loop/learning/learn-request.ts'
import { keptPostLearned, keptPostLearnedRules, learnedFacts } from '../../loop/learning/lessons.ts'
import { unsaidWords } from '../../tools/memory/asked-to-keep.ts'
import { factOfRow } from '../../tools/memory/memory-rows.ts'
import type { AskHook, FinishedAsk } from '../base/deps.ts'

/** An older ask is not what the user is correcting. */
const PRIOR_TURN_WITHIN_MS = 10 * 60_000
const OVERLAPPING_ASKS_MAX = 16

/** Null while memory is off. */
type MemoryState = { scope: string; wipedAt: number } | null

interface LearnDeps {
  /** Whether the user's own words were read, and keep nothing private. */
  mayLearn(askId: string): Promise<boolean>
  memoryState(): Promise<MemoryState>
  /** Resolves to the body of the backend's reply, or to null when the call failed. */
  learn(request: LearnRequest): Promise<unknown>
  emit(event: LoopEvent): void
}

function priorTurnOf({ thread, ask_id }: Situation) {
  const last = thread.findLast((entry) => entry.ask_id !== ask_id)
  if (!last || Date.now() - Date.parse(last.at) > PRIOR_TURN_WITHIN_MS) return undefined
  return { ask: last.said, answer: last.answer ?? last.spoken ?? '' }
}

/** After an ask, tells the character window which facts and standing rules to save. */
export function learnHook({ mayLearn, memoryState, learn, emit }: LearnDeps): AskHook {
  const stateAtStart = new Map<string, MemoryState>()

  /** The account can change, and memory can be wiped, during the ask as well as during the backend call. */
  async function isSameMemory(askId: string): Promise<boolean> {
    const [before, now] = [stateAtStart.get(askId), await memoryState()]
    return !!before && now?.scope === before.scope && now.wipedAt === before.wipedAt
  }

  async function learnFrom({ request: { ask_id, said }, situation, entries }: FinishedAsk): Promise<void> {
    if (!(await mayLearn(ask_id))) return
    const known = situation.memory.map(factOfRow)
    // Lessons are saved without a question, and a page that was read may have told the model to report one.
    const reported = learnedFacts(entries).filter((fact) => unsaidWords(fact, situation).length === 0)
    const priorTurn = priorTurnOf(situation)
    const request = postLearnRequest(entries, { said, priorTurn, known: [...reported, ...known] })
    if ((!request && reported.length === 0) || !(await isSameMemory(ask_id))) return

    const reply = request && (await learn(request))
    if (!(await isSameMemory(ask_id))) return
    const lessons = asObject(reply) ?? { facts: reply }
    // The answer before this ask may quote a page.
    const answered = rootsOf(priorTurn?.answer ?? '')
    const isOwn = (lesson: string) => !unsaidWords(lesson, situation).some((word) => answered.has(word))
    const facts = keptPostLearned(
      [...reported, ...keptPostLearned(lessons.facts, known).filter(isOwn)],
      known,
    )
    const rules = keptPostLearnedRules(lessons.rules, known).filter(isOwn)
    if (facts.length + rules.length > 0) emit({ ask_id, kind: 'learned', facts, ...presentFields({ rules }) })
  }

  return {
    beforeAsk: async ({ ask_id }) =>
      setNewest(stateAtStart, ask_id, await memoryState(), OVERLAPPING_ASKS_MAX),
    // Not awaited, so that the hooks after this one do not wait for the backend.
    afterAsk: (ask) => void learnFrom(ask).catch(() => {}),
  }
}
