interface WindowCandidate {
  app: string
  pid: number
  title?: string
  onScreen?: boolean
  /** Smaller is nearer the front. */
  z?: number
  w?: number
  h?: number
}

/** Smaller windows are toolbars, status bubbles and overlays. */
const WORKING_WINDOW_MIN = 120

/** A window of unknown size counts as one that the user works in. */
export const isWorkingWindow = ({
  w = WORKING_WINDOW_MIN,
  h = WORKING_WINDOW_MIN,
}: WindowCandidate): boolean => Math.min(w, h) >= WORKING_WINDOW_MIN

/** The window that the user would call the top one. */
export function userTopWindow<Row extends WindowCandidate>(rows: readonly Row[]): Row | undefined {
  const ofOneApp = rows.every(({ app, pid }) => app === rows[0]!.app && pid === rows[0]!.pid)
  const first = (test: (row: Row) => boolean, a: Row, b: Row) => Number(test(b)) - Number(test(a))
  return rows.toSorted(
    (a, b) =>
      first((row) => row.onScreen !== false, a, b) ||
      first(isWorkingWindow, a, b) ||
      first((row) => ofOneApp && !!row.title?.trim(), a, b) ||
      (a.z ?? Number.MAX_SAFE_INTEGER) - (b.z ?? Number.MAX_SAFE_INTEGER),
  )[0]
}
