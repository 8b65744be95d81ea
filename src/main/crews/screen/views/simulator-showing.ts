/*
 * Opens Simulator for a worker's device, waits for its window and moves it into the worker's tile.
 * Throughout, it checks whether Simulator came to the front; once that happens, the showing is
 * switched off for good and the tile is given back. Closing also switches it off, which stops a
 * showing that is still waiting, and then ends the application if it was started here and has no
 * other windows.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { FrontmostAppInfo } from '../../../../shared/ipc/apps.ts'
import type { DesktopWindow, WindowList } from '../../../../shared/ipc/windows.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { CrewWorkerContext } from '../../contract/worker-context.ts'
import { createSimulatorApp, isSimulatorApp } from './simulator-app.ts'
import type { WorkerTile } from './worker-tile.ts'

const WINDOW_WAIT_MS = 15_000
const LOOK_EVERY_MS = 500
const UDID_RE = /^[\dA-F]{8}-(?:[\dA-F]{4}-){3}[\dA-F]{12}$/i
const TOOK_FOCUS =
  'Simulator came to the front when it was shown, so the iPhone runs unshown for the rest of this crew.'

export interface SimulatorShowingDeps {
  os: Pick<OperatingSystem, 'run'>
  windows: { listWindows(options: { fresh: true; quiet: true }): Promise<WindowList> }
  apps: { getFrontmostAppInfo(options: { quiet: true }): Promise<Pick<FrontmostAppInfo, 'name'>> }
}

interface Device {
  id: string
  /** Empty when it is not known. */
  name: string
}

/** Shows the window of a worker's simulated iPhone in its tile. */
export function createSimulatorShowing(
  deps: SimulatorShowingDeps,
  tile: WorkerTile,
  { link, watch }: CrewWorkerContext,
) {
  const { os, windows, apps } = deps
  const { layout, note } = tile
  const app = createSimulatorApp(os)
  let device: Device | undefined
  /** It came to the front, or the views are closed. */
  let isOff = false
  // Set after a successful start from here. It permits `close` to end the application, and lets a
  // sole window count as the device's when titles cannot be read.
  let hasLaunched = false

  const isInFront = async () =>
    isSimulatorApp((await apps.getFrontmostAppInfo({ quiet: true }).catch(() => null))?.name ?? '')

  async function listed(): Promise<{ own: DesktopWindow[]; hasTitles: boolean } | null> {
    const list = await windows.listWindows({ fresh: true, quiet: true }).catch(() => null)
    if (!list?.ok) return null
    return { own: list.windows.filter((window) => isSimulatorApp(window.app)), hasTitles: list.caps.titles }
  }

  async function findWindow({ name }: Device): Promise<DesktopWindow | undefined> {
    const { own, hasTitles } = (await listed()) ?? { own: [], hasTitles: false }
    // With titles at hand, an unknown name finds nothing, since any window picked then would be a
    // guess.
    if (hasTitles) return name ? own.find(({ title }) => title.includes(name)) : undefined
    return hasLaunched && own.length === 1 ? own[0] : undefined
  }

  function giveUp(line: string): void {
    // The tile may hold another kind of view by now, which has to stay.
    if (tile.shows() === 'simulator-window') tile.release()
    note(line)
  }

  /** Returns a function that resolves to whether the application has come to the front since now. */
  async function followFront(): Promise<() => Promise<boolean>> {
    const since = Date.now()
    const wasInFront = await isInFront()
    return async () => {
      // Reported events also catch a brief visit to the front that ended before this look. The
      // direct check counts only if Simulator was not in front at the start, when the user may
      // have been using it.
      const events = watch?.report().events ?? []
      const wasReported = events.some(
        ({ kind, at, to }) => kind === 'frontmost' && at >= since && /simulator/i.test(to),
      )
      return wasReported || (!wasInFront && (await isInFront()))
    }
  }

  async function show(shown: Device): Promise<void> {
    // Has to come before the start of the application, or the state it is compared with would
    // already include the change.
    const cameToFront = await followFront()
    watch?.noteAction({ workerId: link.workerId, tool: 'simulator', action: 'show' })
    if (!(await app.isRunning())) {
      if (!(await app.open(shown.id))) return giveUp('Simulator could not open, so the iPhone runs unshown.')
      hasLaunched = true
    }
    const tookFocus = async () => {
      if (isOff || !(await cameToFront())) return false
      isOff = true
      giveUp(TOOK_FOCUS)
      return true
    }

    let window: DesktopWindow | undefined
    // Looks at once and then after each pause, up to 31 times: at 0, 500 and so on to 15000 ms.
    // The time that the looks themselves take is not counted.
    for (let waited = 0; !window && !isOff && waited <= WINDOW_WAIT_MS; waited += LOOK_EVERY_MS) {
      if (waited > 0) await pause(LOOK_EVERY_MS)
      if (await tookFocus()) return
      window = await findWindow(shown)
    }
    // `close` may have run during a pause. It needs no note, so this returns silently.
    if (isOff) return
    if (!window)
      return giveUp("The task device's Simulator window did not appear, so the iPhone runs unshown.")
    // The tile is claimed once there is a window to put in it, so a failed start does not occupy
    // it.
    if (!tile.mayShow('simulator-window') || !tile.claim('simulator-window')) return
    const placed = await layout!.placeWindow(link.workerId, window)
    if (isOff) return
    if (placed.stoleFocus) {
      isOff = true
      giveUp(TOOK_FOCUS)
    } else if (!(await tookFocus()) && !placed.ok)
      giveUp(
        `The Simulator window could not be placed (${placed.error || 'unknown error'}), so it stays where it opened.`,
      )
  }

  return {
    async started(deviceId: string, name = ''): Promise<void> {
      if (isOff || device?.id === deviceId || !tile.mayShow('simulator-window')) return
      if (!UDID_RE.test(deviceId))
        return note('The task device has no usable id, so the iPhone runs unshown.')
      const shown: Device = { id: deviceId, name: name.trim() }
      // Stored before the first await, so a repeated start for the same device returns early
      // instead of showing it twice.
      device = shown
      shown.name ||= await app.deviceName(deviceId)
      if (!isOff) await show(shown)
    },

    /** Ends the application if it was started for this device and shows no other. */
    async close(): Promise<void> {
      // Comes first, so that a `show` still in progress stops at its next check.
      isOff = true
      if (!hasLaunched || !(await app.isRunning())) return
      const list = await listed()
      if (!list) return
      const { own, hasTitles } = list
      const isOther = ({ title }: DesktopWindow) => !title.includes(device!.name)
      // A title without the device's name means that another window is open, such as "iPad Air"
      // beside "iPhone 15". Without titles or a name, more than one window is enough to leave the
      // application running.
      const hasOthers = hasTitles && device?.name ? own.some(isOther) : own.length > 1
      if (!hasOthers) await app.quit()
    },
  }
}
