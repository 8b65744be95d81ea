/*
 * Works out where the task window goes and remembers the user's own bounds per display in a JSON
 * file. Stored bounds are fitted to the current work area when they are used, so they may come
 * from a time when the display was larger. Reading and writing failures are swallowed, and the
 * default corner then applies.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Rectangle, Screen } from '../../../platform/screen.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import type { BoundsByDisplay } from './deps.ts'

const SIZE = { width: 360, height: 280 }
const TASK_PIP_MIN = { width: 240, height: 190 }
const TASK_PIP_MAX = { width: 960, height: 720 }
const MARGIN = 20

/** The display that the user is at. */
export function userPipArea(screen: Screen): { displayId: number; workArea: Rectangle } {
  const { id, workArea } = screen.displayNearest(screen.pointer())
  return { displayId: id, workArea: { ...workArea } }
}

/** The user's own bounds for the display, or its lower right corner, inside the work area. */
export function taskPipBounds(area: Rectangle, stored?: Rectangle): Rectangle {
  // The work area has the last word: on one only 200 wide, the width is 200 despite the minimum of
  // 240.
  const side = (length: 'width' | 'height') =>
    Math.min(area[length], clamp((stored ?? SIZE)[length], TASK_PIP_MIN[length], TASK_PIP_MAX[length]))
  const [width, height] = [side('width'), side('height')]
  const right = area.x + area.width - width
  const bottom = area.y + area.height - height
  // Without stored bounds, an area of 1440 by 900 at 0, 0 gives x = 1440 - 360 - 20 = 1060 and y =
  // 900 - 280 - 20 = 600.
  return {
    x: Math.round(clamp(stored?.x ?? right - MARGIN, area.x, right)),
    y: Math.round(clamp(stored?.y ?? bottom - MARGIN, area.y, bottom)),
    width: Math.round(width),
    height: Math.round(height),
  }
}

/**
 * Guards against a damaged or edited file; a side that is missing or is a string drops the entry.
 */
const isRectangle = (value: unknown): value is Rectangle => {
  const row = asObject(value)
  return row !== null && ['x', 'y', 'width', 'height'].every((side) => Number.isFinite(row[side]))
}

/** Keeps the bounds that the user gave the window on each display. */
export function pipBoundsStore(path: string) {
  function load(): BoundsByDisplay {
    try {
      const stored = asObject(parseJson(readFileSync(path, 'utf8'))) ?? {}
      return Object.fromEntries(
        Object.entries(stored).filter(([, row]) => isRectangle(row)),
      ) as BoundsByDisplay
    } catch {
      return {}
    }
  }
  return {
    load,
    save(displayId: number, bounds: Rectangle): void {
      try {
        mkdirSync(dirname(path), { recursive: true })
        // The file is read again so that the bounds for other displays are kept.
        writeFileAtomicSync(path, JSON.stringify({ ...load(), [displayId]: bounds }))
      } catch {
        // The window then opens at its usual place.
      }
    },
  }
}
