/*
 * Walks the step targets, referents and destination of a raw plan and swaps stale handles for live
 * ones. `rebindMember` treats one holder at a time and notes each swap in a shared map, whose size
 * decides whether the copy or the given value is returned.
 */
import { asObject } from '../../util/json.ts'
import { isHandleId } from './ids.ts'

export type ReboundPair = [stale: string, live: string]

/** Replaces stale handle ids in a plan that is not parsed yet. Returns the same value when none was replaced. */
export function rebindPlanIds<Wire>(
  wire: Wire,
  liveIds: ReadonlySet<string>,
  rebind: (id: string) => string | null | undefined,
): { wire: Wire; rebound: ReboundPair[] } {
  const plan = asObject(wire)
  if (!plan) return { wire, rebound: [] }
  const rebound = new Map<string, string>()

  function rebindMember(holder: unknown, key: string): unknown {
    // A holder of the wrong shape yields an empty id and passes through untouched, leaving its
    // refusal to the parser.
    const object = asObject(holder)
    const value = object?.[key]
    const id = typeof value === 'string' ? value.trim() : ''
    if (!isHandleId(id) || liveIds.has(id)) return holder
    const live = rebind(id)
    // A replacement that is itself stale is ignored.
    if (!live || !liveIds.has(live)) return holder
    if (!rebound.has(id)) rebound.set(id, live)
    return { ...object, [key]: live }
  }
  const rebindEach = (list: unknown, key: string) =>
    Array.isArray(list) ? list.map((item) => rebindMember(item, key)) : list

  const copy: Record<string, unknown> = { ...plan, steps: rebindEach(plan.steps, 'target') }
  const interpretation = asObject(plan.interpretation)
  if (interpretation) {
    copy.interpretation = {
      ...interpretation,
      referents: rebindEach(interpretation.referents, 'id'),
      destination: rebindMember(interpretation.destination, 'id'),
    }
  }
  return { wire: rebound.size > 0 ? (copy as Wire) : wire, rebound: [...rebound] }
}
