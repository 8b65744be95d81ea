/*
 * Reads the open windows and the displays from the helper and shares each result for a short time.
 * A request takes a recent list if one fits, and otherwise starts a read, which is stored before
 * it finishes so that calls at the same moment join it. Whatever changes a window must call
 * forgetWindows, or the old positions are served until the list expires. Failures are returned as
 * lists with ok false and a reason, and are not kept.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Screen } from '../../../platform/screen.ts'
import type { DesktopWindow, DisplayIdentity, WindowList } from '../../../shared/ipc/windows.ts'
import type { AskHelper } from './ask-helper.ts'
import { joinDisplays } from './display-identity.ts'
import { nearest } from './frame.ts'
import { displayForFrame } from './window-placement.ts'
import { readWindowRows } from './window-rows.ts'

/**
 * The age is counted from the end of a read, and a list of exactly this age is expired.
 */
export const LIST_CACHE_MS = 500
const LIST_TIMEOUT_MS = 3000
const DISPLAYS_TIMEOUT_MS = 1500

export interface WindowListDeps {
  os: Pick<OperatingSystem, 'name'>
  screen: Pick<Screen, 'displays' | 'primaryDisplay'>
  axBinaryPath(): string | null
  askHelper: AskHelper
  screenCaptureAllowed(): boolean
  /** Whether a display is the private one on which background tasks work. */
  isDeskDisplayId(id: number): boolean
  now?(): number
}

interface ListOptions {
  /** Bypasses the cache. */
  fresh?: boolean
  /**
   * Leaves out the summary in the log; the result is the same.
   */
  quiet?: boolean
  /** False skips the macOS probe of each window that detects minimized ones. */
  axProbe?: boolean
}

export type WindowLists = ReturnType<typeof createWindowLists>

/** Lists the windows and displays. */
export function createWindowLists(deps: WindowListDeps) {
  const { os, screen, axBinaryPath, askHelper, screenCaptureAllowed, isDeskDisplayId, now = Date.now } = deps
  // A probed list can also answer a plain request, but not the other way round, because a plain
  // one lacks the minimized state.
  type Kind = 'probed' | 'plain'
  /** The newest list of each kind, including one still being read. */
  const lists = new Map<Kind, { readAt: number; list: Promise<WindowList> }>()
  let toldMissing = false

  const failed = (reason: string): WindowList => ({
    ok: false,
    windows: [],
    caps: { platform: os.name, supported: false, axTrusted: false, titles: false, reason },
  })

  // Asks the screen anew at each call, so displays that were added or removed are noticed.
  const joined = (rows?: unknown) => joinDisplays(rows, screen.displays(), screen.primaryDisplay().id)

  async function read(kind: Kind, quiet: boolean): Promise<WindowList> {
    const reply = await askHelper(
      ['listwindows', kind === 'plain' ? '--no-ax-probe' : undefined],
      LIST_TIMEOUT_MS,
    )
    if (reply?.ok !== true || !Array.isArray(reply.windows)) return failed('helper-failed')

    const titlesRead = reply.titles === true
    // Both are needed: the helper must have read the titles, and the app's own setting must allow
    // them.
    const titles = titlesRead && screenCaptureAllowed()
    const axTrusted = reply.axTrusted === true
    const { displays } = joined(reply.displays)
    // The position among the valid rows becomes z, so dropped rows leave no gaps.
    const windows = readWindowRows(reply.windows).map((row, z): DesktopWindow => {
      const { app, pid, title, x, y, w, h, id, onScreen, bundle, exe, minimized, maximized, overlay } = row
      // A window outside all displays gets the nearest one; the id is 0 only if neither lookup
      // finds a display.
      const display = displayForFrame(row, displays) ?? nearest(row, displays)
      return {
        app,
        pid,
        title: titles ? title : '',
        x,
        y,
        w,
        h,
        display: display?.id ?? 0,
        z,
        id,
        onScreen,
        ...(bundle && { bundle }),
        ...(exe && { exe }),
        ...(kind === 'probed' && minimized !== undefined && { minimized }),
        ...(maximized !== undefined && { maximized }),
        ...(overlay && { overlay }),
      }
    })
    // The first two exclude each other, while the third can join either. Missing titles or trust
    // do not make the list fail.
    const reasons = [
      !titlesRead && 'screen-recording-denied',
      titlesRead && !titles && 'privacy-gate-screen-capture',
      !axTrusted && 'accessibility-not-trusted',
    ].filter(Boolean)
    if (!quiet) {
      const places = new Set(windows.map(({ display }) => display)).size
      console.log(
        `[jarn-windows] list → ${windows.length} window(s) across ${places} display(s), titles=${titles ? 'on' : 'off'} ax=${axTrusted ? 'trusted' : 'untrusted'}`,
      )
    }
    return {
      ok: true,
      windows,
      caps: {
        platform: os.name,
        supported: true,
        axTrusted,
        titles,
        ...(reasons.length > 0 && { reason: reasons.join(',') }),
      },
      ...(Array.isArray(reply.displays) && { displays }),
    }
  }

  function recent(kind: Kind): Promise<WindowList> | undefined {
    const latest = lists.get(kind)
    // A read in progress has an infinite readAt, which makes its age negative infinity and so
    // always recent enough.
    return latest && now() - latest.readAt < LIST_CACHE_MS ? latest.list : undefined
  }

  const withoutDeskDisplays = <Known extends { id: number }>(displays: readonly Known[]): Known[] =>
    displays.filter(({ id }) => !isDeskDisplayId(id))

  return {
    /** Never rejects. */
    async listWindows({
      fresh = false,
      quiet = false,
      axProbe = true,
    }: ListOptions = {}): Promise<WindowList> {
      if (os.name === 'linux') return failed('unsupported-platform')
      // The probe can be skipped on macOS only; elsewhere each list counts as probed and shares
      // one cache entry.
      const kind = axProbe || os.name !== 'darwin' ? 'probed' : 'plain'
      // A fresh request skips the lookup, but its result still replaces the cached list for later
      // callers.
      const latest = fresh ? undefined : (recent('probed') ?? (kind === 'plain' ? recent(kind) : undefined))
      if (latest) return latest
      if (!axBinaryPath()) {
        if (!toldMissing)
          console.warn(
            '[jarn-windows] native helper not found — window layout read/write is unavailable (workspaces cannot save or restore positions on this install)',
          )
        toldMissing = true
        return failed('helper-missing')
      }
      const own = {
        readAt: Number.POSITIVE_INFINITY,
        list: read(kind, quiet).catch(() => failed('helper-failed')),
      }
      // Stored before the await, or calls made in the meantime would each start their own read.
      lists.set(kind, own)
      const list = await own.list
      // The time is set on this entry, not looked up in the map, so a list forgotten while it was
      // being read stays forgotten. A failed read removes only its own entry, because a newer read
      // may have taken its place.
      if (list.ok) own.readAt = now()
      else if (lists.get(kind) === own) lists.delete(kind)
      return list
    },

    async listDisplays({ fresh = false } = {}): Promise<DisplayIdentity[]> {
      // This can wait for a window list that is still being read. If that fails it has no
      // displays, and the steps below are taken.
      const list = fresh ? undefined : await recent('probed')
      if (list?.displays) return withoutDeskDisplays(list.displays)
      // Elsewhere, or without the helper, the screen's own displays have to do.
      const asks = os.name === 'darwin' && axBinaryPath()
      const reply = asks ? await askHelper(['displays'], DISPLAYS_TIMEOUT_MS) : null
      const { displays, joinedByBounds } = joined(reply?.ok === true ? reply.displays : undefined)
      if (joinedByBounds > 0)
        console.log(`[jarn-windows] displays: ${joinedByBounds} joined by bounds (id disagreed)`)
      return withoutDeskDisplays(displays)
    },

    withoutDeskDisplays,
    // Goes by the display each window was given, so it needs rows from a finished list.
    withoutDeskWindows: <Listed extends { display: number }>(windows: readonly Listed[]): Listed[] =>
      windows.filter(({ display }) => !isDeskDisplayId(display)),

    /** Call after changing a window. */
    forgetWindows: () => lists.clear(),
  }
}
