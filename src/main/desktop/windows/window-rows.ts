import { z } from 'zod'

const number = z.number().catch(0)
const words = z.string().catch('')
const known = z.boolean().optional().catch(undefined)

const WindowRow = z.object({
  app: words,
  pid: number,
  title: words,
  x: number,
  y: number,
  w: number,
  h: number,
  display: number,
  id: number,
  onScreen: z.boolean().catch(true),
  bundle: words,
  exe: words,
  minimized: known,
  maximized: known,
  overlay: known,
  /** 0 for ordinary windows. Only the macOS daemon reports it. */
  layer: number,
})

/** The helper's rows that are windows, those on the screen before the others. */
export function readWindowRows(rows: readonly unknown[]) {
  const windows = rows
    .map((row) => WindowRow.safeParse(row).data)
    .filter((row) => row !== undefined)
    .filter(({ pid, w, h }) => pid !== 0 && w >= 1 && h >= 1)
  return [...windows.filter(({ onScreen }) => onScreen), ...windows.filter(({ onScreen }) => !onScreen)]
}
