/*
 * Tells whether a later ask reversed something that an earlier one did, from their action logs.
 * Planned steps are joined with their results into plain text fields, then each verified earlier
 * step is compared with the later steps of the same tool. Files are compared by normalised path,
 * saved memories by their text.
 */
import { posix } from 'node:path'
import type { WireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { type ActionLogEntry, entriesOf, keptSteps } from '../action-log/entries.ts'

const NEVER_RAN = ['blocked', 'skipped', 'cancelled']
const MOVES = ['move', 'rename']

type DoneStep = Record<'tool' | 'action' | 'target' | 'to' | 'text', string>

function stepsIn(entries: readonly ActionLogEntry[], onlyVerified: boolean): DoneStep[] {
  // The turn is part of the key because a step id may occur again in another turn's plan.
  const planned = new Map(
    entriesOf(entries, 'plan').flatMap(({ turn, plan }) =>
      listOf(plan?.steps).map((step) => [`${turn}:${asObject(step)?.id}`, step as WireStep] as const),
    ),
  )
  return keptSteps(entries).flatMap(({ turn, result: { id, tool, state } }) => {
    const step = planned.get(`${turn}:${id}`)
    // The earlier step must be verified, as there is otherwise nothing sure to undo. A later step
    // counts in any state but those of `NEVER_RAN`.
    if (!step || (onlyVerified ? state !== 'verified' : NEVER_RAN.includes(state))) return []
    const to = trimmedText(asObject(parseJson(step.input))?.to)
    return {
      tool,
      action: trimmedText(step.action).toLowerCase(),
      target: trimmedText(step.target),
      to,
      text: trimmedText(step.text),
    }
  })
}

function undoesFileStep(earlier: DoneStep, later: DoneStep, home: string): boolean {
  const slashed = (path: string) => path.replaceAll('\\', '/').toLowerCase()
  // With the home "/Users/Ann", both "~/Docs/" and "docs" become "/users/ann/docs". A drive path
  // gets a leading slash, "C:\Temp" becoming "/c:/temp", or it would be resolved as a relative
  // one. An empty path stays empty.
  const keyOf = (path: string, folder = slashed(home)) =>
    path &&
    trimEndChars(
      posix.resolve(
        '/',
        folder,
        slashed(path)
          .replace(/^~/, () => `/${slashed(home)}`)
          .replace(/^(?=[a-z]:)/, '/'),
      ),
      '/',
    )
  // The destination of a rename is a name in the same folder.
  const destinationOf = ({ action, target, to }: DoneStep) =>
    action === 'rename' ? keyOf(to, posix.dirname(keyOf(target))) : keyOf(to)

  const [source, moved] = [keyOf(earlier.target), keyOf(later.target)]
  if (!source || !moved) return false
  if (later.action === 'trash') return ['write', 'mkdir'].includes(earlier.action) && source === moved
  if (!MOVES.includes(earlier.action) || !MOVES.includes(later.action) || !earlier.to) return false
  // After a move of "/a/x.txt" to the folder "/b", the later target "/b/x.txt" has the name of the
  // source; after a rename it has that of the destination.
  const isSameThing = [destinationOf(earlier), source].some(
    (path) => posix.basename(path) === posix.basename(moved),
  )
  // The way back may name the old path in full or just its folder, here "/a/x.txt" or "/a".
  return isSameThing && [source, posix.dirname(source)].includes(destinationOf(later))
}

/** Whether the later ask trashed what the earlier one wrote, moved back what it moved, or forgot what it saved. */
export function undoes(
  earlier: readonly ActionLogEntry[],
  later: readonly ActionLogEntry[],
  home: string,
): boolean {
  const reverses = (first: DoneStep, second: DoneStep) => {
    if (first.tool !== second.tool) return false
    if (first.tool === 'files') return undoesFileStep(first, second, home)
    const forgets = first.tool === 'memory_write' && first.action === 'save' && second.action === 'forget'
    return forgets && first.text !== '' && first.text.toLowerCase() === second.text.toLowerCase()
  }
  const laterSteps = stepsIn(later, false)
  return stepsIn(earlier, true).some((first) => laterSteps.some((second) => reverses(first, second)))
}
