import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { type ActionLogEntry, type EntryOf, entriesOf, keptSteps } from '../action-log/entries.ts'

const FOCUS_ID_MAX = 200
const FOCUS_PER_ASK = 8
const PHRASE_MAX = 60

export interface BoundReferent {
  id: string
  phrase?: string
}

/** The plans that took effect: their turn ran a step, or they asked the user. */
export function effectivePlans(entries: readonly ActionLogEntry[]): EntryOf<'plan'>[] {
  const ran = keptSteps(entries)
  return entriesOf(entries, 'plan').filter(
    ({ turn, plan, escalated }) =>
      !escalated && (ran.some((step) => step.turn === turn) || trimmedText(plan?.ask?.question)),
  )
}

/** The path after the moves, also of something in a folder that was moved. */
const afterMoves = (path: string, moves: readonly { from: string; to: string }[]): string =>
  moves.reduce(
    (now, { from, to }) => (now === from || now.startsWith(`${from}/`) ? to + now.slice(from.length) : now),
    path,
  )

/** With these errors, the file that a step was to write does not exist. */
const NOT_CREATED: readonly unknown[] = ['not_asked', 'no_folder', 'not_found']

function pathsNotCreated(steps: readonly EntryOf<'step'>[]): Set<string | undefined> {
  const writes = steps.filter(({ effect, result }) => result.tool === 'files' && effect !== 'read')
  const missing = writes
    .filter(({ result }) => NOT_CREATED.includes(result.error))
    .map(({ target }) => target)
  const written = writes.filter(({ result }) => result.state === 'verified').map(({ target }) => target)
  return new Set(missing.filter((path) => !written.includes(path)))
}

/** What an ask's plans referred to, the latest mention last. A file that the ask moved has its new path. */
export function boundIn(entries: readonly ActionLogEntry[]): BoundReferent[] {
  const bound = new Map<string, BoundReferent>()
  const steps = keptSteps(entries)
  const notCreated = pathsNotCreated(steps)
  for (const { plan, turn } of effectivePlans(entries)) {
    // The old path of an earlier move may name another file by now.
    const moves = steps.flatMap((step) => (step.turn >= turn && step.moved) || [])
    const interpretation = asObject(plan?.interpretation) ?? {}
    const { kind, id, display } = asObject(interpretation.destination) ?? {}
    const destination = trimmedText(kind) ? [{ id, phrase: display }] : []
    for (const mention of [...objectsOf(interpretation.referents), ...destination]) {
      const id = afterMoves(trimmedText(mention.id), moves)
      if (!id || notCreated.has(id) || id.length > FOCUS_ID_MAX || bound.size >= FOCUS_PER_ASK) continue
      bound.delete(id)
      bound.set(id, { id, ...presentFields({ phrase: trimmedText(mention.phrase, PHRASE_MAX) }) })
    }
  }
  return [...bound.values()]
}
