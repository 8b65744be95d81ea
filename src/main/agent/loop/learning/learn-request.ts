import { type LearnRequest, POST_LEARN_LIMITS as LIMITS } from '../../../../shared/backend/protocol/asks.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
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

/**
 * Whether a step's output shows where the user keeps things or whom they know. A page, a mail or a file's text could
 * tell the backend what to learn.
 */
function isOwnData({ effect, target = '', result: { tool } }: EntryOf<'step'>): boolean {
  if (tool === 'service') return target === 'contacts_search'
  // A target with a path was read. The others are words that a file was searched by.
  return tool === 'files' && (effect !== 'read' || !/^(?:~|\/|\w:)/.test(target))
}

const line = (text: string, max: number) => cutCharsSafe(oneLine(text), max)

function outputsSince(entries: readonly ActionLogEntry[], firstTurn: number): LearnRequest['outputs'] {
  return keptSteps(entries)
    .filter((step) => step.turn >= firstTurn && step.result.state === 'verified' && isOwnData(step))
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
