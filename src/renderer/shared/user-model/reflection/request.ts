import type { ReflectionRequest } from '../../../../shared/backend/protocol/reflection.ts'
import { cleanUserModelText, EVIDENCE_MAX, isLive } from '../../../../shared/user-model/entry.ts'
import { allEntries, type UserModel } from '../../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../../shared/user-model/ops.ts'
import { REFLECT_LIMITS } from '../../../../shared/user-model/reflect-limits.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import type { UserModelOutcome } from './outcomes.ts'

export type ThreadTurn = ReflectionRequest['thread'][number]

export function reflectRequest(
  reason: ReflectionRequest['reason'],
  turns: readonly ThreadTurn[],
  outcomes: readonly UserModelOutcome[],
  model: UserModel,
): ReflectionRequest {
  const limits = REFLECT_LIMITS
  const first = <Entry>(entries: Entry[]) => entries.slice(0, limits.perList)
  return {
    reason,
    thread: turns
      .map((turn) => ({ ...turn, text: trimmedText(turn.text, limits.turnText) }))
      .filter(({ text }) => text)
      .slice(-limits.turns),
    outcomes: outcomes
      .map(({ ask, status, route, app }) => ({
        ask: trimmedText(ask, limits.ask),
        status,
        ...presentFields({ route: trimmedText(route, limits.route), app: trimmedText(app, limits.app) }),
      }))
      .filter(({ ask }) => ask)
      .slice(-limits.outcomes),
    model: {
      goals: first(model.goals.filter(isLive)).map(({ id, text, confirmed }) => ({ id, text, confirmed })),
      tasks: first(model.tasks.filter(isLive)).map(({ id, text, status, source }) => ({
        id,
        text,
        status,
        source,
      })),
      help: first(model.help.filter(isLive)).map(({ id, text, count }) => ({ id, text, count })),
    },
  }
}

function opOf(candidate: JsonObject, model: UserModel): UserModelOp | null {
  const kind = (['goal', 'task', 'help_area'] as const).find((known) => known === candidate.kind)
  if (!kind || (candidate.confidence !== 'high' && candidate.confidence !== 'medium')) return null
  const text = cleanUserModelText(candidate.text)
  const evidence = presentFields({ evidence: cleanUserModelText(candidate.evidence, EVIDENCE_MAX) })
  if (candidate.op === 'add')
    return text ? { op: 'add', kind, text, source: 'reflection', confirmed: false, ...evidence } : null

  const target = allEntries(model).find(({ id }) => id === candidate.target_id)
  if (target?.kind !== kind || target.status === 'dropped') return null
  const guard = { id: target.id, ifUnchangedSince: target.updatedAt }
  if (candidate.op === 'complete')
    return kind === 'help_area' ? null : { op: 'complete', ...guard, ...evidence }
  // What the user confirmed is neither reworded nor dropped.
  if (target.confirmed)
    return candidate.op === 'update' && evidence.evidence
      ? { op: 'update', ...guard, ...evidence, seen: true }
      : null
  if (candidate.op === 'drop') return { op: 'drop', ...guard, ifUnconfirmed: true }
  if (candidate.op !== 'update') return null
  return { op: 'update', ...guard, ...presentFields({ text }), ...evidence, seen: true, ifUnconfirmed: true }
}

/** The changes in the backend's reply that are confident and fit the model. */
export const reflectionOps = (reply: unknown, model: UserModel): UserModelOp[] =>
  objectsOf(asObject(reply)?.candidates)
    .slice(0, REFLECT_LIMITS.candidates)
    .flatMap((candidate) => opOf(candidate, model) ?? [])
