import { extractPidFromElement, type ObservedElement, readElementRect } from './observed-element.ts'

/** Where an observed element is now. */
type ReanchorVerdict =
  | {
      kind: 'found'
      /** In the observed list. */
      index: number
      row: ObservedElement
      /** The whole live list. */
      rows: readonly ObservedElement[]
      via: 'id' | 'role-label'
      moved: boolean
    }
  /** There is no evidence that it has moved. */
  | { kind: 'observed'; index: number }
  | { kind: 'gone'; why: 'not-observed' | 'changed' | 'ambiguous' | 'missing' }

const SAME_BOX_TOLERANCE = 1

const isAx = ({ target }: ObservedElement) => target?.source === 'ax'

function sameBox(one: ObservedElement, other: ObservedElement): boolean {
  const [a, b] = [readElementRect(one), readElementRect(other)]
  return Boolean(
    a &&
      b &&
      (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(a[side] - b[side]) <= SAME_BOX_TOLERANCE),
  )
}

function isVisible(row: ObservedElement): boolean {
  const { w = 0, h = 0 } = readElementRect(row) ?? {}
  return w > 0 && h > 0
}

/** Finds an element of the last capture in the live tree, right before acting on it. */
export function reanchorTarget({
  rowId,
  index,
  observed,
  live,
}: {
  rowId: string
  index: number
  observed: readonly ObservedElement[]
  /** Null while the live feed is off. */
  live: { elements: readonly ObservedElement[]; partial: boolean } | null
}): ReanchorVerdict {
  const hasId = ({ target }: ObservedElement) => target?.id === rowId
  const named = observed.filter(hasId)
  const at = observed[index]
  const row = at && hasId(at) ? at : named.length === 1 ? named[0] : undefined
  if (!rowId || !row) return { kind: 'gone', why: 'not-observed' }
  const place = observed.indexOf(row)
  if (!isAx(row) || !live) return { kind: 'observed', index: place }

  const rows = live.elements.filter(isAx)
  const isAlike = ({ tag, label }: ObservedElement) => tag === row.tag && label === row.label
  const sameId = rows.filter(hasId)
  if (sameId.length > 0 && !sameId.some(isAlike)) return { kind: 'gone', why: 'changed' }

  const pid = extractPidFromElement(row)
  const observedIds = new Set(observed.map(({ target }) => target?.id))
  // The next row of a list may have a "Delete" too.
  const isOther = ({ target }: ObservedElement) =>
    Boolean(target?.id && target.id !== rowId && observedIds.has(target.id))
  const isOwn = (each: ObservedElement) => !pid || (extractPidFromElement(each) ?? pid) === pid
  const candidates = rows.filter((each) => isAlike(each) && isVisible(each) && isOwn(each) && !isOther(each))
  const liveIds = new Set(rows.map(({ target }) => target?.id))
  const replaced = observed.filter((each) => isAx(each) && isAlike(each) && !liveIds.has(each.target?.id))
  const pick = (from: ObservedElement[], via: 'id' | 'role-label'): ReanchorVerdict | undefined => {
    const found = from.length > 1 ? from.find((each) => sameBox(each, row)) : from[0]
    if (found)
      return {
        kind: 'found',
        index: place,
        row: found,
        rows: live.elements,
        via,
        moved: !sameBox(found, row),
      }
    return from.length > 0 ? { kind: 'gone', why: 'ambiguous' } : undefined
  }
  /** When a list is built anew without one of its rows, the "Delete" that is left may be another row's. */
  function byLabel(): ReanchorVerdict | undefined {
    if (!row!.label) return undefined
    const isLeftOver = candidates.length > 0 && candidates.length < replaced.length
    return isLeftOver ? { kind: 'gone', why: 'ambiguous' } : pick(candidates, 'role-label')
  }
  return (
    pick(candidates.filter(hasId), 'id') ??
    byLabel() ??
    (live.partial ? { kind: 'observed', index: place } : { kind: 'gone', why: 'missing' })
  )
}
