import type { Frame } from '../../../shared/ipc/windows.ts'

export const TILED_MAX = 9
const TILED_MIN_WIDTH = 200
const TILED_MIN_HEIGHT = 150

/** Divides an area among windows. Neighbouring cells share their edges. */
export function gridRects(
  count: number,
  area: { x: number; y: number; width: number; height: number },
): Frame[] {
  if (count < 2) return []
  const columns = Math.ceil(Math.sqrt(count))
  const rows = Math.ceil(count / columns)
  const left = (column: number) => area.x + Math.floor((area.width * column) / columns)
  const top = (row: number) => area.y + Math.floor((area.height * row) / rows)
  return Array.from({ length: count }, (_, index) => {
    const [column, row] = [index % columns, Math.floor(index / columns)]
    return { x: left(column), y: top(row), w: left(column + 1) - left(column), h: top(row + 1) - top(row) }
  })
}

interface ListedWindow {
  pid: number
  id: number
  app: string
  w: number
  h: number
  display?: number
}

/**
 * The windows that an ask opened in these applications, on the display that has most of them. Empty when there are fewer
 * than two.
 */
export function newWindowsToTile<Window extends ListedWindow>(
  before: readonly Pick<ListedWindow, 'pid' | 'id'>[],
  after: readonly Window[],
  selfPid: number,
  apps: readonly string[],
): Window[] {
  const keyOf = (app: string) => app.trim().toLowerCase()
  const opened = after.filter(
    ({ pid, id, app, w, h }) =>
      pid !== selfPid &&
      w >= TILED_MIN_WIDTH &&
      h >= TILED_MIN_HEIGHT &&
      apps.some((name) => keyOf(name) === keyOf(app)) &&
      !before.some((old) => old.pid === pid && old.id === id),
  )
  const [most = []] = [...Map.groupBy(opened, ({ display }) => display).values()].sort(
    (a, b) => b.length - a.length,
  )
  return most.length < 2 ? [] : most.slice(0, TILED_MAX)
}
