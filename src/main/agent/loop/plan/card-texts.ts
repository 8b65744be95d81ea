import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { SITUATION_ID } from '../../../../shared/loop/situation.ts'
import { confirmOutcomeOf } from '../../../../shared/loop/wording/confirm/outcome.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { agentName, agentOfRow } from '../../../coding/agent-programs.ts'
import { fileActionOf } from './shape-steps.ts'

/** Leaves room for the question's lead within a card's preview. */
const RUN_TEXT_MAX = 450
const SEND_CARD_TEXT_MAX = 400

const REMOVING: readonly (readonly string[])[] = [
  ['delete', 'deleting'],
  ['remove', 'removing'],
  ['clear', 'clearing'],
  ['empty', 'emptying'],
  ['erase', 'erasing'],
  ['discard', 'discarding'],
  ['cancel', 'cancelling', 'canceling'],
  ['take', 'taking'],
]

/** A longer list of deletions is asked about in parts. */
const DELETIONS_MAX = 5

/** How many items one yes to the step lets it delete. */
export const deletionCount = ({ tool, effect, input }: LoopStep): number =>
  tool === 'computer' && effect === 'delete' && Number.isInteger(input.count)
    ? Math.min(Math.max(Number(input.count), 1), DELETIONS_MAX)
    : 1

function placeOf({ input, target = '' }: LoopStep): string {
  const place = trimmedText(input.cwd) || (SITUATION_ID.test(target) || target === 'shell' ? '' : target)
  return place && ` in ${place}`
}

/** "Deleting the note Milk" and "Delete the note Milk" become "delete the note Milk". */
function removalIn(line: string): string | undefined {
  const [, verb = '', rest = ''] = /^(\p{L}+) (.+)$/u.exec(line) ?? []
  const known = REMOVING.find((forms) => forms.includes(verb.toLowerCase()))
  return known && `${known[0]} ${rest}`
}

/**
 * The confirm question for a session step that carries a text, for memories to forget, for a write that overwrites a file,
 * and for a deletion on the screen that the plan puts into words. `removed` is what the step's tool would remove.
 */
export function runQuestion(step: LoopStep, removed: readonly string[] = []): string | undefined {
  const removal = [confirmOutcomeOf(step), oneLine(step.say ?? '')].map(removalIn).find(Boolean)
  const count = deletionCount(step)
  if (removal && step.tool === 'computer' && step.effect === 'delete')
    return `Okay to ${removal}?${count > 1 ? ` Your yes covers ${count} deletions.` : ''}`
  if (count > 1) return `Delete ${count} items?`
  // The usual question for a files step that deletes speaks of the Trash, where replaced content does not go.
  if (step.tool === 'files' && step.effect === 'delete' && fileActionOf(step) === 'write')
    // Otherwise the path's words run into those of the question. The card shows marks as they are written.
    return `Okay to replace what is in "${step.target}"?`
  const text = oneLine(step.text ?? '')
  // The plan may name a part of a fact, and all of it is forgotten.
  if (step.tool === 'memory_write' && removed.length === 1)
    return `Okay to forget “${ellipsize(oneLine(removed[0]!), RUN_TEXT_MAX)}”?`
  if (step.tool === 'memory_write' && step.effect === 'delete' && text)
    return `Okay to forget ${ellipsize(text.replace(/\bmy\b/gi, 'your'), RUN_TEXT_MAX)}?`
  if (step.tool !== 'session' || !text) return undefined
  const quoted = `"${ellipsize(text, RUN_TEXT_MAX)}"`
  const place = placeOf(step)
  const agent = agentOfRow({ kind: trimmedText(step.input.agent) || trimmedText(step.input.kind) })
  if (agent) return `Hand ${agentName(agent)} this job${place}? ${quoted}`
  if (step.action === 'send' && !place) return `Type this into that session? ${quoted}`
  return `Run this${place}? ${quoted}`
}

export const carriesText = ({ effect }: LoopStep): boolean => effect === 'send' || effect === 'publish'

/**
 * The person or channel that the plan sends to, since a step's target often names only the app that it sends with.
 * A plan names one destination, which would be wrong for a second send.
 */
export function recipientOf({ steps, interpretation }: LoopPlan): string | undefined {
  const { kind, display } = interpretation?.destination ?? {}
  const isNamed = kind === 'person' || kind === 'channel'
  return isNamed && steps.filter(carriesText).length <= 1 ? display : undefined
}

/** The text that a send carries. A computer step's own text is an instruction for the hands, not content. */
export function sendCardText(step: LoopStep, interpretation?: PlanInterpretation): string | undefined {
  const content = interpretation?.content.find(({ id }) => id === step.content_ref)?.text
  const text = oneLine(content || (step.tool === 'computer' ? '' : (step.text ?? '')))
  return ellipsize(text, SEND_CARD_TEXT_MAX) || undefined
}
