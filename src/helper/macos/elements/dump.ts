/*
 * Reads the windows of one app into a single list of rows, with a summary of each window and the
 * reasons why something may be missing. The app is that of the wanted window, else the named one,
 * else the one in front. Its windows are listed, narrowed to those meant and read under one shared
 * deadline, and then their texts are cut to a shared length. A window's place in `readings` is its
 * number in the rows, in `ids` and in the summaries, so these lists must keep the same order.
 */
import type { Elements } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Ref } from '../system/functions.ts'
import type { FindDeps } from './find-element.ts'
import { isDialog } from './kinds.ts'
import type { PageTrees } from './page-trees.ts'
import { ifReadable, readWindow } from './read-window.ts'
import { createRowReader } from './rows.ts'

const DEFAULT_BUDGET_MS = 2000

type Asked = Parameters<Elements['dump']>[0]

interface DumpDeps extends FindDeps {
  idOf(ref: Ref): string
  frontPid(): number
  pageTrees: PageTrees
}

/** Returns the command that reads an app's windows. */
export function createDump(deps: DumpDeps): Elements['dump'] {
  const { objects, attributes, listWindows, readElement, idOf, frontPid, pageTrees } = deps
  const rowsOf = createRowReader(deps)

  /** The app's windows, the front one first. */
  function windowsOf(pid: number): Ref[] {
    const app = attributes.app(pid)
    pageTrees.request(pid)
    const front = objects.elementOf(attributes.read(app, 'AXFocusedWindow'))
    // The front window is taken out here so that it isn't read twice; ids are compared because two
    // references to one window need not be the same object. A window that doesn't tell whether it
    // is minimized stays in, and the front one is never asked.
    const others = objects
      .listOf(attributes.read(app, 'AXWindows'))
      .filter((each) => !front || idOf(each) !== idOf(front))
      .filter((each) => objects.booleanOf(attributes.read(each, 'AXMinimized')) !== true)
    return front ? [front, ...others] : others
  }

  function dump({ pid: named, window, focusedWindow, scrolled, budgetMs, textMax }: Asked) {
    const started = performance.now()
    const wanted = window ? listWindows('all').find(({ id }) => id === window) : undefined
    const pid = wanted?.pid ?? named ?? frontPid()
    // All windows share this deadline, which also covers listing them. With the default of 2000
    // ms, a first window that takes 1500 ms leaves at most 500 ms for the others.
    const options = { deadline: started + (budgetMs ?? DEFAULT_BUDGET_MS), scrolled }
    const all = windowsOf(pid)
    const meant = wanted
      ? all.filter((ref) => attributes.windowIdOf(ref) === wanted.id)
      : all.slice(0, focusedWindow ? 1 : undefined)
    // A window that can't be read is left out without an error, and only when none is left does
    // the command fail.
    const readings = meant.flatMap((ref) => ifReadable(() => readWindow(ref, readElement, options)) ?? [])
    if (readings.length === 0) throw new Refusal('no-window')

    const ids = readings.map((reading) => attributes.windowIdOf(reading.window.ref))
    let text = textMax ?? Number.POSITIVE_INFINITY
    // The cap runs on across all windows. With `textMax` 10 and texts of 6, 3 and 4 characters, 4
    // and then 1 are left, and the third text brings it to -3 and is dropped. It never rises
    // again, so every later text is dropped too, even a short one, while other rows stay.
    const elements = readings.flatMap((reading, win) =>
      rowsOf(reading, { win, pid, windowId: ids[win] }).filter(({ tag, label }) => {
        if (tag === 'text') text -= label.length
        return tag !== 'text' || text >= 0
      }),
    )
    const partial = readings.some((reading) => reading.partial)
    const pages = readings.map((reading, win) => ({
      id: ids[win],
      hasPage: reading.elements.some(({ element }) => element.role === 'AXWebArea'),
    }))
    // A reading that ran out of time may not have reached the page, so its `hasPage` proves
    // nothing, and only complete readings are judged.
    const isBuilding = !partial && pageTrees.isBuilding(pid, pages)
    const sum = (part: 'visited' | 'offscreen') => readings.reduce((all, reading) => all + reading[part], 0)
    // `rows` counts what the text cap left over, while `visited` also includes the elements whose
    // texts were dropped.
    return {
      elements,
      partial,
      ms: Math.round(performance.now() - started),
      visited: sum('visited'),
      incomplete: [
        ...(partial ? ['time'] : []),
        ...(text < 0 ? ['text-cap'] : []),
        ...(isBuilding ? ['tree-unhealthy'] : []),
      ],
      omitted: { offscreen: sum('offscreen') },
      windows: readings.map((reading, win) => ({
        role: reading.window.role,
        ...(ids[win] === undefined ? {} : { id: ids[win] }),
        pid,
        rows: elements.filter((row) => row.win === win).length,
        status: 'ok',
        partial: reading.partial,
        owned: true,
        ...(isDialog(reading.window.subrole) && { modal: true }),
      })),
    }
  }

  // References taken on the way end here, so the result may hold only plain values.
  return async (asked) => objects.release(() => dump(asked))
}
