import { type LearnRequest, POST_LEARN_LIMITS as LIMITS } from '../../../../shared/backend/protocol/asks.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { type ActionLogEntry, type EntryOf, entriesOf, keptSteps } from '../action-log/entries.ts'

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

/** The action that the plan gave a step. */
function plannedAction(entries: readonly ActionLogEntry[], { turn, result }: EntryOf<'step'>): unknown {
  const planned = entriesOf(entries, 'plan').findLast((entry) => entry.turn === turn)
  return objectsOf(planned?.plan?.steps).find(({ id }) => id === result.id)?.action
}

/**
 * Whether a step's output shows where the user keeps things or whom they know. A page, a mail or a file's text could
 * tell the backend what to learn.
 */
function isOwnData(entries: readonly ActionLogEntry[], step: EntryOf<'step'>): boolean {
  const { effect, target, result } = step
  if (result.tool === 'service') return target === 'contacts_search'
  // A search returns paths. A file may also be read by its name alone, so the target does not tell them apart.
  return result.tool === 'files' && (effect !== 'read' || plannedAction(entries, step) === 'find')
}

const line = (text: string, max: number) => cutCharsSafe(oneLine(text), max)

function outputsSince(entries: readonly ActionLogEntry[], firstTurn: number): LearnRequest['outputs'] {
  return keptSteps(entries)
    .filter(({ turn, result }) => turn >= firstTurn && result.state === 'verified')
    .filter((step) => isOwnData(entries, step))
    .flatMap(({ target = '', result: { tool, out = '' } }) => {
      const text = out.replace(/[^\P{Cc}\t\n]+/gu, ' ').trim()
      if (text.length < OUTPUT_MIN) return []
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
