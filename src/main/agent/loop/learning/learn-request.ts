import { type LearnRequest, POST_LEARN_LIMITS as LIMITS } from '../../../../shared/backend/protocol/asks.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { type ActionLogEntry, entriesOf, keptSteps } from '../action-log/entries.ts'

/** Their output says nothing new about the user. */
const NOT_SHOWN = ['answer', 'open', 'guide', 'memory_search', 'history_search', 'docs_fetch']
const OUTPUT_MIN = 8

export interface LearnContext {
  said: string
  priorTurn?: { ask: string; answer: string }
  known: readonly string[]
}

/** Only an ask that ended well teaches anything, and one that wrote to memory has saved what it wanted. */
export const canLearnFrom = (entries: readonly ActionLogEntry[]): boolean =>
  entriesOf(entries, 'end').at(-1)?.status === 'done' &&
  !entriesOf(entries, 'step').some(({ result }) => result.tool === 'memory_write')

const line = (text: string, max: number) => cutCharsSafe(oneLine(text), max)

function outputsSince(entries: readonly ActionLogEntry[], firstTurn: number): LearnRequest['outputs'] {
  return keptSteps(entries)
    .flatMap(({ turn, target = '', result: { tool, state, out = '' } }) => {
      const text = out.replace(/[^\P{Cc}\t\n]+/gu, ' ').trim()
      if (turn < firstTurn || state !== 'verified' || NOT_SHOWN.includes(tool) || text.length < OUTPUT_MIN)
        return []
      return {
        tool,
        ...presentFields({ target: line(target, LIMITS.targetChars) }),
        out: cutCharsSafe(text, LIMITS.outChars),
      }
    })
    .slice(0, LIMITS.outputs)
}

/** The account of a finished ask for the backend's learn function. Null when there is nothing to learn from. */
export function postLearnRequest(
  entries: readonly ActionLogEntry[],
  context: LearnContext,
): LearnRequest | null {
  const turns = entriesOf(entries, 'plan').flatMap(({ plan, turn }) => (plan ? turn : []))
  const ask = line(context.said, LIMITS.askChars)
  if (!canLearnFrom(entries) || turns.length === 0 || !ask) return null

  const outputs = outputsSince(entries, Math.max(...turns))
  const priorTurn = {
    ask: line(context.priorTurn?.ask ?? '', LIMITS.priorAskChars),
    answer: line(context.priorTurn?.answer ?? '', LIMITS.priorAnswerChars),
  }
  const hasPriorTurn = Boolean(priorTurn.ask && priorTurn.answer)
  if (outputs.length === 0 && !hasPriorTurn) return null
  const known = [...new Set(context.known.map((fact) => line(fact, LIMITS.knownChars)).filter(Boolean))]
  return { v: 1, ask, outputs, known: known.slice(0, LIMITS.known), ...(hasPriorTurn && { priorTurn }) }
}
