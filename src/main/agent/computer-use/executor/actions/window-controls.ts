import type { Frame } from '../../../../../shared/desktop/frame.ts'
import { matcherOf, wordsOf } from '../../../../../shared/ranking/words.ts'
import type { Desktop } from '../deps.ts'

const LISTED_MAX = 30
/** Between two scans, a control that has not moved lies within this part of its window. */
const SAME_PLACE = 0.01

/** A control outside the window's content, such as a button of a toolbar. */
export interface WindowControl {
  label: string
  role: string
  /** The bar that it lies in; empty when that has no name. */
  group: string
}

const isSamePlace = (one: Frame, other: Frame) =>
  Math.abs(one.x - other.x) <= SAME_PLACE && Math.abs(one.y - other.y) <= SAME_PLACE

const fits = ({ label, group }: WindowControl, query: string): boolean => {
  const words = wordsOf(`${label} ${group}`)
  return wordsOf(query).some((term) => words.some(matcherOf(term)))
}

/**
 * Finds the controls of a window that fit a query, or else lists them all. Buttons without a name get one from their
 * tooltips. Names that were read once are kept.
 */
export function createWindowControls({ appMenus }: Desktop) {
  return async function windowControls({
    pid,
    query,
  }: {
    pid: number
    query: string
  }): Promise<WindowControl[]> {
    const scan = await appMenus.uiMapScanBridge({ pid })
    if (!scan.ok) return []
    const named: WindowControl[] = scan.controls.filter(({ unnamed }) => !unnamed)
    const unknown = scan.controls.filter(({ unnamed, rel, role, group }) => {
      const known = unnamed && scan.learned.find((each) => each.role === role && isSamePlace(each.rel, rel))
      if (known) named.push({ label: known.label, role, group })
      return unnamed && !known
    })
    const found = named.filter((control) => fits(control, query))
    if (found.length > 0 || unknown.length === 0)
      return (found.length > 0 ? found : named).slice(0, LISTED_MAX)

    const { learned } = await appMenus.runTooltipScan({ pid, ids: unknown.map(({ id }) => id) })
    for (const { id, label } of learned) {
      const { role, group } = unknown.find((control) => control.id === id)!
      named.push({ label, role, group })
    }
    const now = named.filter((control) => fits(control, query))
    return (now.length > 0 ? now : named).slice(0, LISTED_MAX)
  }
}
