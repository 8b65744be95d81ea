/*
 * Arranges windows in a grid after an ask has ended, in two passes over what its footprint
 * recorded. The first pass takes windows that were not there before the ask and belong to apps it
 * opened. The second takes the windows that hold the terminals it worked in, and needs the first
 * pass's result to avoid laying out the same windows twice. Both passes give way when the signal
 * is aborted.
 */
import type { DesktopWindow, DisplayIdentity } from '../../../../shared/ipc/windows.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { terminalWindowIds } from '../../../desktop/terminals/tabs/listings.ts'
import { WINDOW_IDS_SCRIPT } from '../../../desktop/terminals/tabs/scripts.ts'
import { gridRects, newWindowsToTile, TILED_MAX } from '../../../desktop/terminals/tiling.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { displayForFrame } from '../../../desktop/windows/window-placement.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskFootprint, AskFootprints } from './footprints.ts'

const WINDOW_IDS_TIMEOUT_MS = 3000
const WINDOW_IDS_MAX_BYTES = 16_384

interface TileAfterDeps {
  footprints: AskFootprints
  windows: Pick<Windows, 'listWindows' | 'listDisplays' | 'moveWindow'>
  terminals: Pick<Terminals, 'osa'>
}

/** Lays out side by side the windows that an ask opened and the terminal windows that it worked in, from two on. */
export function tileAfterHook({ footprints, windows, terminals }: TileAfterDeps): AskHook {
  const visibleWindows = async () =>
    (await windows.listWindows({ fresh: true, quiet: true })).windows.filter(isVisible)

  async function tile(
    picked: DesktopWindow[],
    display: DisplayIdentity,
    signal: AbortSignal,
  ): Promise<string> {
    const { workArea: area } = display
    let moved = 0
    // Cell and window are paired by position. The signal is checked before each move, so an abort
    // leaves the windows already moved where they are, and the returned count, such as "1/3",
    // tells how far it came.
    for (const [at, cell] of gridRects(picked.length, { ...area, width: area.w, height: area.h }).entries()) {
      if (!signal.aborted && (await windows.moveWindow(picked[at]!, cell)).ok) moved++
    }
    return `${moved}/${picked.length}`
  }

  async function tileOpened({ windowsBefore, openedApps }: AskFootprint, signal: AbortSignal) {
    // Without a list from before the ask, new windows cannot be told from old ones, so none are
    // moved.
    const before = await windowsBefore
    if (!before || openedApps.size === 0 || signal.aborted) return []
    const picked = newWindowsToTile(before, await visibleWindows(), process.pid, [...openedApps])
    if (!picked[0]) return []
    const displays = await windows.listDisplays()
    // The grid goes on the display of the first picked window, or on the primary one if no display
    // fits its frame.
    const display = displayForFrame(picked[0], displays) ?? displays.find(({ primary }) => primary)
    if (!display) return []
    console.log(`[jarn-loop] tiled ${await tile(picked, display, signal)} windows Jarn opened`)
    return picked
  }

  async function tileTtys(ttys: string[], tiled: readonly DesktopWindow[], signal: AbortSignal) {
    if (ttys.length < 2 || signal.aborted) return
    const out = await terminals.osa(WINDOW_IDS_SCRIPT, ttys, WINDOW_IDS_TIMEOUT_MS, WINDOW_IDS_MAX_BYTES)
    const ids = terminalWindowIds(ttys, out ?? '')
    // Several tabs can share a window, so two ttys may give a single id, which needs no layout. If
    // just some of the windows were tiled by the first pass, all of them are laid out again
    // together.
    if (ids.length < 2 || ids.every((id) => tiled.some((window) => window.id === id))) return
    const list = (await visibleWindows()).filter(({ app }) => app === 'Terminal')
    // Keeps the order of the ids and drops those without a visible Terminal window. The cap comes
    // after that, so hidden windows take no place in the grid.
    const picked = ids.flatMap((id) => list.find((window) => window.id === id) ?? []).slice(0, TILED_MAX)
    const display = (await windows.listDisplays()).find(({ primary }) => primary)
    if (!display || picked.length < 2) return
    const moved = await tile(picked, display, signal)
    console.log(`[jarn-loop] tiled ${moved} terminal windows this ask worked in`)
  }

  return {
    async afterAsk({ request, signal }) {
      const footprint = footprints.of(request.ask_id)
      // A layout that the user asked for must not be undone by this one.
      if (footprint.tiledOnRequest) return
      const tiled = await tileOpened(footprint, signal)
      await tileTtys([...footprint.ttys], tiled, signal)
    },
  }
}
