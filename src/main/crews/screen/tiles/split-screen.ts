/*
 * Reserves a column of tiles on one display for a crew and narrows the user's window to make room.
 * Starting a split reads the windows and the front application, plans the tiles, and moves the
 * user's window if it is in the way. The returned layout then hands tiles to workers, with a lease
 * on each so that crews sharing a display do not collide. Ending it releases the tiles first and
 * then puts the user's window back, provided it still stands where the split left it.
 */
import type { Screen } from '../../../../platform/screen.ts'
import type { ScreenTile } from '../../../../shared/crews/crew.ts'
import { type Frame, frameOf } from '../../../../shared/desktop/frame.ts'
import type { DesktopWindow, WindowList } from '../../../../shared/ipc/windows.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import type { DesktopWindows } from '../../../desktop/windows/desktop-windows.ts'
import { sidesOf } from '../../../desktop/windows/frame.ts'
import type { LeaseHolder, SurfaceLeases } from '../../../leases/surface-leases.ts'
import type { CrewScreen, PlacedWindow, SplitScreen, UserWindowRestore } from '../../contract/screen.ts'
import { displayFor, planSplitScreen } from './tile-plan.ts'
import { findUserApp, pickUserWindow, type UserAppDeps } from './user-window.ts'

/** Applications round the frame that they are given. */
const SAME_PLACE = 1
/** Some keep their size in steps, such as a terminal's lines. */
const STILL_THERE = 12

export interface SplitScreenDeps {
  screen: Pick<Screen, 'displays' | 'pointer'>
  windows: Pick<DesktopWindows, 'listWindows' | 'moveWindow'>
  apps: UserAppDeps
  leases: Pick<SurfaceLeases, 'acquire' | 'release'>
}

/**
 * What a worker holds. The index names the lease, and the holder is kept because the release has
 * to pass the same one as the acquire.
 */
interface Claim {
  index: number
  tile: ScreenTile
  holder: LeaseHolder
}

/**
 * The outcome of making room. `restoreTarget` is set just when the user's window was really moved,
 * so its absence means that there is nothing to put back.
 */
interface Place {
  displayId: number
  tiles: readonly Frame[]
  restoreTarget?: UserWindowRestore
}

const log = (line: string) => console.log(`[jarn-crew-layout] ${line}`)

/**
 * True when no side differs by more than the tolerance, which itself still counts: with 12, a side
 * at 960 matches 948 but not 947.
 */
const isNear = (one: Frame, other: Frame, tolerance: number): boolean => {
  const sides = sidesOf(other)
  return sidesOf(one).every((side, index) => Math.abs(side! - sides[index]!) <= tolerance)
}

const targetOf = ({ pid, id, x, y, w, h }: { pid: number; id: number } & Frame) => ({ pid, id, x, y, w, h })

/** Makes room for the workers' windows beside the window that the user works in. */
export function createCrewScreen({ screen, windows, apps, leases }: SplitScreenDeps): CrewScreen {
  // A failed call becomes null, so callers treat it like a list that is not ok.
  const list = (): Promise<WindowList | null> =>
    windows.listWindows({ fresh: true, quiet: true }).catch(() => null)

  /** Null when the application in front is not known. */
  async function frontApp() {
    const app = await apps.getFrontmostAppInfo({ quiet: true }).catch(() => null)
    return app?.name ? app : null
  }

  /** Moves a window, and returns the application that came to the front meanwhile. */
  async function move(window: { pid: number; id: number } & Frame, to: Frame) {
    const before = await frontApp()
    const moved = await windows.moveWindow(targetOf(window), to)
    const after = await frontApp()
    // If either look gave no name, no change is claimed. Notes before and Safari after gives {
    // from: 'Notes', to: 'Safari' }.
    const raised =
      before && after && after.name !== before.name ? { from: before.name, to: after.name } : null
    return { moved, raised }
  }

  async function makePlace(crewId: string, count: number): Promise<Place> {
    const [listed, front] = await Promise.all([list(), frontApp()])
    const isUsable = listed?.ok === true
    const userApp = await findUserApp(apps, front)
    // Without a usable list there is no window to go by, and the display is then found by the
    // pointer.
    const userWindow = isUsable ? pickUserWindow(listed.windows, userApp, apps.isJarnApp) : undefined
    const display = displayFor(screen.displays(), userWindow, screen.pointer())
    // A place without tiles is a normal result: the crew still gets a layout, whose claims all
    // return undefined. Display 0 is used when there is no display at all.
    const without = (reason: string, displayId = 0): Place => {
      log(`crew ${crewId}: no tiles (${reason})`)
      return { displayId, tiles: [] }
    }
    if (!display) return without('no-display')
    if (!isUsable) return without(`windows-unavailable:${listed?.caps.reason ?? 'unknown'}`, display.id)
    if (!listed.caps.axTrusted) return without('accessibility-not-trusted', display.id)

    // Compared with the whole display and not its work area, so a window that merely fills the
    // space below the menu bar can still be narrowed.
    const isFullScreen = userWindow && isNear(userWindow, frameOf(display.bounds), SAME_PLACE)
    // Leaving the frame out makes the plan return tiles without a target, so a full-screen window
    // is not moved.
    const userFrame = isFullScreen ? undefined : userWindow
    const workArea = frameOf(display.workArea)
    const { tiles, userTarget } = planSplitScreen({ workArea, userFrame, count })
    const place: Place = { displayId: display.id, tiles }
    const summary = `crew ${crewId}: ${tiles.length} tile(s) on display ${display.id}; the user's window`
    // A window that already lies in the left part gets its own frame back as target. It counts as
    // near, and is not moved needlessly.
    if (!userFrame || !userTarget || tiles.length === 0 || isNear(userTarget, userFrame, SAME_PLACE)) {
      const small = tiles.length === 0 ? 'display-too-small' : undefined
      const reason = isFullScreen ? 'fullscreen' : userWindow ? small : 'no-user-window'
      log(`${summary} is left as it is${reason ? ` (${reason})` : ''}`)
      return place
    }
    return { ...place, ...(await narrow(crewId, userFrame, userTarget, summary)) }
  }

  async function narrow(
    crewId: string,
    window: DesktopWindow,
    to: Frame,
    summary: string,
  ): Promise<Pick<Place, 'restoreTarget'>> {
    const { moved, raised } = await move(window, to)
    if (raised) log(`narrowing the user's window brought "${raised.to}" in front of "${raised.from}"`)
    // Tiles stay in use after a failed move. Without a restore target, the end of the crew will
    // not touch the window.
    if (!moved.ok) {
      log(`crew ${crewId}: could not narrow the user's window (${moved.error}); tiling beside it anyway`)
      return {}
    }
    log(`${summary} narrowed, front app unchanged=${!raised}`)
    const { pid, x, y, w, h } = window
    // Keeps the frame from before the move, and the one the application really took instead of the
    // one requested. The restore looks for the window at the latter.
    return { restoreTarget: { pid, frame: { x, y, w, h }, movedTo: moved.applied } }
  }

  const restoreUserWindow: CrewScreen['restoreUserWindow'] = async (
    crewId,
    { pid, frame, movedTo },
  ): Promise<{ restored: boolean; error?: string }> => {
    const listed = await list()
    if (!listed?.ok) return { restored: false, error: 'windows-unavailable' }
    // The target carries no window id, so the window is recognised by its process and by standing
    // near the place it was moved to. If the process has other windows but none there, the user is
    // taken to have moved it.
    const own = listed.windows.filter((window) => window.pid === pid)
    const window = own.find((each) => isNear(each, movedTo, STILL_THERE))
    if (!window) return { restored: false, error: own.length > 0 ? 'moved-by-user' : 'window-gone' }
    const moved = await windows.moveWindow(targetOf(window), frame)
    const place = moved.ok ? 'is back where it was' : `could not be restored (${moved.error})`
    log(`crew ${crewId} ended; the user's window ${place}`)
    return moved.ok ? { restored: true } : { restored: false, error: moved.error }
  }

  return {
    restoreUserWindow,

    async beginSplitScreen(crewId, { tiles: count, onTile }): Promise<SplitScreen> {
      const { displayId, tiles, restoreTarget } = await makePlace(crewId, count)
      const claims = new Map<string, Claim>()
      let isEnded = false
      let ending: ReturnType<SplitScreen['end']> | undefined
      // The name holds the display and the position, not the crew, so that two crews on display 1
      // contend for the same `screen-tile:1:0`.
      const leaseOf = (index: number) => `screen-tile:${displayId}:${index}`
      const copyOf = (tile: ScreenTile): ScreenTile => structuredClone(tile)

      function releaseTile(workerId: string, kind?: ScreenTile['kind']): void {
        const claim = claims.get(workerId)
        // With a kind given, a worker's view can release its own tile without dropping one that
        // now shows something else.
        if (!claim || (kind && claim.tile.kind !== kind)) return
        // Forgotten before `onTile` is told, so a callback that asks for the tile finds it gone.
        claims.delete(workerId)
        leases.release(leaseOf(claim.index), claim.holder)
        attempt(() => onTile(workerId, undefined))
      }

      async function end() {
        // Set before anything is released, so no callback or late worker can claim a tile while
        // the window is being put back.
        isEnded = true
        for (const workerId of [...claims.keys()]) releaseTile(workerId)
        return restoreTarget ? restoreUserWindow(crewId, restoreTarget) : { restored: false }
      }

      return {
        restoreTarget,

        claimTile(workerId, kind, given) {
          if (isEnded) return undefined
          const own = claims.get(workerId)
          // Asking again for the same kind is harmless and returns the same tile; another kind is
          // refused until the first is released.
          if (own) return own.tile.kind === kind ? copyOf(own.tile) : undefined
          const holder = given ?? { crewId, workerId, taskId: `crew-layout:${crewId}`, label: workerId }
          const taken = new Set([...claims.values()].map(({ index }) => index))
          // The search itself takes the lease and stops at the first success, so at most one is
          // acquired. Tiles of this crew are skipped before `acquire` is reached.
          const index = tiles.findIndex((_, at) => !taken.has(at) && leases.acquire(leaseOf(at), holder).ok)
          if (index < 0) return undefined
          const tile: ScreenTile = { displayId, rect: tiles[index]!, kind }
          // The holder is copied, so that later changes to the caller's object cannot alter what
          // the release passes.
          claims.set(workerId, { index, tile, holder: { ...holder } })
          attempt(() => onTile(workerId, copyOf(tile)))
          return copyOf(tile)
        },

        tileRect(workerId) {
          const claim = claims.get(workerId)
          return claim && { ...claim.tile.rect }
        },

        async placeWindow(workerId, window): Promise<PlacedWindow> {
          const claim = claims.get(workerId)
          if (!claim) return { ok: false, error: 'no-tile' }
          const { moved, raised } = await move(window, claim.tile.rect)
          if (raised)
            log(
              `placing a window for ${workerId} brought "${raised.to}" in front of "${raised.from}"; the focus guard sends it back`,
            )
          const stoleFocus = raised !== null
          return moved.ok
            ? { ok: true, applied: moved.applied, stoleFocus }
            : { ok: false, error: moved.error, stoleFocus }
        },

        releaseTile,
        // The promise is stored at the first call, and later calls get the same one. A second run
        // would look for the window at a place it has already left.
        end: () => (ending ??= end()),
      }
    },
  }
}
