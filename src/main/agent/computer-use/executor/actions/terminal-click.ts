import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import type { DesktopWindow } from '../../../../../shared/ipc/windows.ts'
import { isTerminalTarget } from '../../../../desktop/focus/app-keys.ts'
import { contains } from '../../../../surfaces/rectangles.ts'
import type { Desktop } from '../deps.ts'
import type { Act } from './bracket.ts'

const CONTROL_ROLE = /button|tab$|menu|checkbox|combobox|textfield|slider|scrollbar/i
const RAISE_CHECKS = 5
const RAISE_CHECK_MS = 100

const IN_FRONT: ExecActionResult = {
  ok: true,
  route: 'focus',
  method: 'terminal-focus',
  evidence: 'the terminal window is in front, and keystrokes go to its front tab',
}
const NOT_RAISED: ExecActionResult = {
  ok: false,
  route: 'focus',
  error:
    'raise-failed: this terminal window could not be brought to the front, so keystrokes would go to another one. Do not type.',
}

type Hit = { pid?: number; role: string }

const isTerminalWindow = ({ app, bundle = '' }: DesktopWindow) => isTerminalTarget(app, bundle)

const topWindow = (rows: readonly DesktopWindow[], isMeant: (row: DesktopWindow) => boolean) =>
  rows
    .filter((row) => row.onScreen && !row.overlay && isMeant(row))
    .toSorted((one, other) => one.z - other.z)[0]

/**
 * Returns the handler of a plain left click while a terminal is in front. A click into a terminal's text could move
 * its cursor or press something in a program that runs there, so the window is only raised.
 */
export function createTerminalClick({ windows, input, overlay }: Desktop) {
  const listWindows = async () =>
    (await windows.listWindows({ fresh: true, quiet: true, axProbe: false })).windows
  // The window of a second terminal app is the first of its own process while it lies behind the front one.
  const isFrontmost = (row: DesktopWindow, rows: readonly DesktopWindow[]) =>
    topWindow(rows, isTerminalWindow)?.id === row.id

  async function raise(row: DesktopWindow): Promise<ExecActionResult> {
    await windows.raiseWindow(row).catch(() => {})
    for (let check = 0; check < RAISE_CHECKS; check++) {
      if (isFrontmost(row, await listWindows())) return IN_FRONT
      await input.sleep(RAISE_CHECK_MS)
    }
    return NOT_RAISED
  }

  /** "press": the point is on one of the terminal's controls. Null: it is not on a terminal. */
  return async function routeTerminalClick(
    act: Act,
    point: Point,
    hit: Hit | null,
  ): Promise<ExecActionResult | 'press' | null> {
    if (!hit || !isTerminalTarget(act.front.name, act.front.bundle)) return null
    const rows = await listWindows()
    const row = topWindow(rows, ({ x, y, w, h }) => contains({ x, y, width: w, height: h }, point))
    if (!row || !isTerminalWindow(row) || (hit.pid && hit.pid !== row.pid)) return null
    if (CONTROL_ROLE.test(hit.role)) return 'press'

    overlay.pointer.point(point)
    const wasInFront = isFrontmost(row, rows)
    const result = wasInFront
      ? IN_FRONT
      : await act.send({ action: 'left_click', clickPoint: point }, () => raise(row))
    const outcome = wasInFront ? 'already in front' : result.ok ? 'raised' : 'not raised'
    console.log(
      `[jarn-pointer] left click into ${row.app}'s text replaced by no click; the window was ${outcome}`,
    )
    return result
  }
}
