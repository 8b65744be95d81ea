/*
 * Describes apps, windows and displays in the helper's terms, and changes windows through calls to
 * the screen. A change first finds the window by the caller's choice, then sends the change, and
 * mostly reads the windows again to report what became of it. Answers differ by system: on
 * Windows, rows carry an exe and window handles, elsewhere a bundle and names derived from the
 * app's path. The marks of private browser windows are the only state kept between calls.
 */
import { appNames } from '../../../../src/helper/macos/desktop/app-names.ts'
import { createPrivateMarks } from '../../../../src/helper/macos/desktop/private-marks.ts'
import type { Apps, Back, WindowChanges, WindowChoice, Windows } from '../../../../src/helper/program/back.ts'
import { Refusal, shows } from '../../../../src/helper/program/commands/command.ts'
import type { Frame } from '../../../../src/shared/desktop/frame.ts'
import type { HelperWindow } from '../../../../src/shared/desktop/helper/commands.ts'
import { displayOf } from '../../displays.ts'
import type { WindowChange } from '../../screen/calls.ts'
import { levels } from '../../screen/desk.ts'
import type { BrowserPages } from '../browser-pages.ts'
import type { MacForHelper } from '../deps.ts'
import { type App, flat, frontWindowOf, rectangleOf, type SeenWindow, type Sight } from '../sight.ts'

/** How long an app may take to close a window, or to ask about it. */
const CLOSE_MS = 250

/** The helper's view of apps and their windows. */
export function createWindowBack(
  mac: MacForHelper,
  sight: Sight,
  system: Back['system'],
  pages?: BrowserPages,
): { apps: Apps; windows: Windows; windowChanges: WindowChanges } {
  // Lives as long as this back, so what one probing list learns also serves later lists that don't
  // probe.
  const privateMarks = createPrivateMarks()

  // The app's address is made up from its name, with spaces and the like encoded, because the
  // names are derived from a path.
  const appFacts = ({ name, shownName, bundle, exe, pid }: App) =>
    system === 'win32'
      ? { name, exe, pid }
      : { ...appNames(`file:///Applications/${encodeURIComponent(name)}.app/`, shownName), bundle, pid }

  /** Only the titles that accessibility clients get tell which windows of the browser are private. */
  function learnPrivate(windows: readonly SeenWindow[]): void {
    const rows = windows.map(({ id, app, title, listedTitle }) => {
      return { id, pid: app.pid, app: app.name, title: listedTitle, accessible: title }
    })
    // Only apps whose windows still have something to learn are gone through, but then with all
    // their rows.
    const unread = privateMarks.unread(rows)
    for (const row of rows) if (unread.includes(row.pid)) privateMarks.learn(row, row.accessible)
  }

  // Windows shows the full title. Elsewhere the listed title goes through the marks, which have to
  // be learned beforehand.
  function titleOf({ id, title, listedTitle }: SeenWindow): string {
    return system === 'win32' ? title : privateMarks.titleOf({ id, title: listedTitle })
  }

  // Allows one pixel of difference on each side, for rounding: a window at x 100.6 is at 100, but
  // one at 102 isn't.
  const isAt = ({ bounds }: SeenWindow, at: Frame) => {
    const { x, y, width: w, height: h } = bounds
    return Object.entries({ x, y, w, h }).every(([side, place]) => Math.abs(place - at[side as 'x']) <= 1)
  }

  async function change({ id }: SeenWindow, changes: Omit<WindowChange, 'window'>) {
    // The screen answers falsely if the window has gone since it was found, which ends in the same
    // refusal as not finding it.
    const isThere = await mac.screen.call('changeWindow', { window: id, ...changes })
    if (!isThere) throw new Refusal('window-not-found')
  }

  /** The windows that a person sees as such, from front to back. */
  const listed = async () =>
    (await sight.windows()).filter(({ level, shown }) => level === levels.window && shown)

  async function find({ pid, id, at }: WindowChoice) {
    const windows = (await listed()).filter((window) => window.app.pid === pid)
    // An id outweighs a place. With neither, the first window matches, which is the app's front
    // one. The pid has to fit in each case, so an id of another app's window is refused.
    const found = windows.find((window) => (id ? window.id === id : !at || isAt(window, at)))
    if (!found) throw new Refusal('window-not-found')
    return found
  }

  // Without the right to titles, the title is empty rather than missing. The minimized flag is
  // given only when probed, so its absence means unknown and not false.
  function rowOf(window: SeenWindow, titles: boolean, probed: boolean): HelperWindow {
    const { app, bounds, minimized, id } = window
    const { name, ...facts } = appFacts(app)
    return {
      id,
      app: name,
      ...('exe' in facts ? { exe: facts.exe } : { bundle: facts.bundle }),
      pid: app.pid,
      title: titles ? titleOf(window) : '',
      ...flat(bounds),
      display: displayOf(mac.state().displays, bounds).id,
      onScreen: !minimized,
      ...(probed ? { minimized } : {}),
      ...(system === 'win32' ? { maximized: window.zoomed } : {}),
    }
  }

  const displays = () =>
    mac.state().displays.map(({ id, bounds, workArea, scaleFactor, builtIn }) => ({
      id,
      uuid: `PRACTICE-DISPLAY-${id}`,
      vendor: 1552,
      model: 41000 + id,
      serial: 0,
      builtin: builtIn,
      mirrorOf: 0,
      name: builtIn ? 'Built-in Display' : `Display ${id}`,
      scale: scaleFactor,
      ...flat(bounds),
      visible: flat(workArea),
    }))

  return {
    apps: {
      async front() {
        const front = await sight.front()
        // Stays false on a Mac, and undefined if the app has no listed window; either way the
        // handle is left out.
        const window = system === 'win32' && (await listed()).find(({ app }) => app.pid === front.pid)
        return { ...appFacts(front), ...(window ? { hwnd: window.id } : {}) }
      },
      async running() {
        const [apps, windows] = await Promise.all([sight.apps(), listed()])
        if (system !== 'win32') return { apps: apps.map(appFacts) }
        // On Windows, an app counts as running here only if it has a listed window. Its frontmost
        // one gives the title and the handle.
        const rows = apps.flatMap((app) => {
          const window = windows.find((each) => each.app.pid === app.pid)
          return window ? [{ ...appFacts(app), title: window.title, hwnd: window.id }] : []
        })
        // Missing when the first app has no listed window, as it then has no row either.
        const front = rows.find(({ pid }) => pid === apps[0]?.pid)
        return { ...(front ? { front } : {}), apps: rows }
      },
    },

    windows: {
      async list(probe) {
        // On a Mac, titles depend on the permission to record the screen.
        const titles = system === 'win32' || mac.state().permissions.screen === 'granted'
        const probed = sight.isTrusted() && probe
        const windows = await listed()
        // Has to come before the rows are built, since their titles are taken from the marks.
        if (probed) learnPrivate(windows)
        return {
          windows: windows.map((window) => rowOf(window, titles, probed)),
          titles,
          axTrusted: sight.isTrusted(),
          displays: displays(),
        }
      },
      displays: async () => ({ displays: displays() }),
      async front() {
        // Looks through all windows, not just the listed ones, to find the front app's.
        const [windows, front] = await Promise.all([sight.windows(), sight.front()])
        const window = frontWindowOf(windows, front.pid)
        if (!window) throw new Refusal('no-window')
        return flat(window.bounds)
      },
      async raise(choice) {
        await change(await find(choice), { focus: true })
        return { method: 'raise' }
      },
    },

    windowChanges: {
      async move(choice, to) {
        const window = await find(choice)
        // A full-screen or minimized window is refused before anything is changed.
        if (window.fullScreen) throw new Refusal('fullscreen')
        if (window.minimized) throw new Refusal('minimized')
        await change(window, { bounds: rectangleOf(to) })
        if (window.app.name === 'Browser') pages?.requestAgain()
        // Searches by id, because a choice made by place would no longer match after the move. The
        // result tells where the window really ended up, and whether that is within a pixel of the
        // request.
        const { bounds } = await find({ pid: window.app.pid, id: window.id })
        return { exact: isAt({ ...window, bounds }, to), resized: true, applied: flat(bounds) }
      },
      async setState(choice, state) {
        const window = await find(choice)
        // Maximizing also brings a minimized window back, in the same change.
        if (state === 'minimize') await change(window, { minimized: true })
        else if (state === 'maximize') await change(window, { minimized: false, zoomed: true })
        // A minimized window comes back as it was.
        else await change(window, window.minimized ? { minimized: false } : { zoomed: false })
        // The answer is what the window reads as afterwards, not what was asked for.
        const { minimized, zoomed } = await find(choice)
        return { minimized, maximized: zoomed }
      },
      async leaveFullScreen(pid) {
        const windows = (await listed()).filter(({ app }) => app.pid === pid)
        // No windows at all is a refusal, while windows of which none is full screen give 0.
        if (windows.length === 0) throw new Refusal('no-windows')
        const full = windows.filter(({ fullScreen }) => fullScreen)
        for (const window of full) await change(window, { fullScreen: false })
        return full.length
      },
      async close(choice, signal) {
        const { id } = await find(choice)
        await change(await find(choice), { close: true })
        // Watches for the id and not for the choice, which could match another window of the app
        // once this one is gone. Minimized windows stay listed, so minimizing doesn't pass for
        // closing.
        return shows(async () => !(await listed()).some((window) => window.id === id), CLOSE_MS, signal)
      },
    },
  }
}
