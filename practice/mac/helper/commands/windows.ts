/*
 * Answers the commands that list apps, windows and displays, and those that move, raise, resize,
 * minimize or close a window. A command that changes a window first looks it up among the listed
 * ones, then sends the change to the screen's page, and refuses when either step doesn't find it.
 * Moves and state changes read the window again, so that the reply tells what came of them.
 * Several replies and argument orders differ between Windows and other systems, which is why the
 * system is handed down.
 */
import type { SystemName } from '../../../../src/platform/operating-system.ts'
import type { Rectangle } from '../../../../src/platform/screen.ts'
import type {
  HelperReplies,
  HelperWindow,
  HelperWindowList,
} from '../../../../src/shared/desktop/helper/commands.ts'
import { displayOf } from '../../displays.ts'
import type { WindowChange } from '../../screen/calls.ts'
import { levels } from '../../screen/desk.ts'
import type { MacForHelper } from '../deps.ts'
import { type App, flat, isOnScreen, type SeenWindow, type Sight } from '../sight.ts'
import {
  type Command,
  type Commands,
  numbersOf,
  Refusal,
  readOptions,
  rectangleOf,
  shows,
} from './command.ts'

/** How long an app may take to close a window, or to ask about it. */
const CLOSE_MS = 250

const appFacts = ({ name, bundle, exe, pid }: App, system: SystemName) => ({
  name,
  ...(system === 'win32' ? { exe } : { bundle }),
  pid,
})

/**
 * Each side may be off by one, so a window at x 100 matches a wanted 101 but not 102. This serves
 * both to find a window by its place and to tell whether a move was exact.
 */
const isAt = ({ bounds }: SeenWindow, at: Rectangle) =>
  (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(bounds[side] - at[side]) <= 1)

/** The helper's commands that list and change apps and their windows. */
export function createWindowCommands(mac: MacForHelper, sight: Sight): Commands {
  // The window can go between the lookup and this call, so a falsy answer from the screen is
  // refused like a failed lookup.
  async function change({ id }: SeenWindow, changes: Omit<WindowChange, 'window'>) {
    const isThere = await mac.screen.call('changeWindow', { window: id, ...changes })
    if (!isThere) throw new Refusal('window-not-found')
  }

  /** The windows that a person sees as such, from front to back. */
  const listed = async () =>
    (await sight.windows()).filter(({ level, shown }) => level === levels.window && shown)

  /** By its id, or by where it is; without either an app's front window. */
  async function find({ pid, id, at }: { pid: number; id?: number; at?: Rectangle }) {
    const windows = (await listed()).filter((window) => window.app.pid === pid)
    // An id of 0 counts as no id. With a real id the place is ignored; with neither, the first
    // match is the app's front window, because the list runs from front to back.
    const found = windows.find((window) => (id ? window.id === id : !at || isAt(window, at)))
    if (!found) throw new Refusal('window-not-found')
    return found
  }

  // Where titles are withheld the field stays, as an empty text, while an unprobed minimized state
  // is left out of the row altogether.
  function rowOf(window: SeenWindow, system: SystemName, { titles = true, probed = true }): HelperWindow {
    const { app, bounds, minimized, id } = window
    const { name, ...facts } = appFacts(app, system)
    return {
      id,
      app: name,
      ...facts,
      title: titles ? window.title : '',
      ...flat(bounds),
      display: displayOf(mac.state().displays, bounds).id,
      onScreen: !minimized,
      ...(probed ? { minimized } : {}),
      ...(system === 'win32' ? { maximized: window.zoomed } : {}),
    }
  }

  // The uuid and the model are derived from the id, so they stay the same between calls and differ
  // between displays: display 2 has model 41002.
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

  async function list(args: readonly string[], system: SystemName): Promise<HelperWindowList> {
    // Outside Windows, titles need the screen permission. Without it the windows are still listed,
    // and the reply says that titles are missing.
    const titles = system === 'win32' || mac.state().permissions.screen === 'granted'
    const probed = sight.isTrusted() && !args.includes('--no-ax-probe')
    return {
      ok: true,
      windows: (await listed()).map((window) => rowOf(window, system, { titles, probed })),
      titles,
      axTrusted: sight.isTrusted(),
      displays: displays(),
    }
  }

  // Both refusals come before the change, so a full-screen or minimized window is left untouched.
  async function move(window: SeenWindow, to: Rectangle): Promise<HelperReplies['movewindow']> {
    if (window.fullScreen) throw new Refusal('fullscreen')
    if (window.minimized) throw new Refusal('minimized')
    await change(window, { bounds: to })
    // The bounds are read back by id, because the window may end up with others than it was asked
    // to take; exact and applied tell of these.
    const { bounds } = await find({ pid: window.app.pid, id: window.id })
    return { ok: true, exact: isAt({ ...window, bounds }, to), resized: true, applied: flat(bounds) }
  }

  const raise: Command<HelperReplies['raise']> = async ({ args }) => {
    const { options, rest } = readOptions(args)
    // The id may come as an option or as the first word. Without it, the 0 makes the lookup go by
    // place, or take the app's front window.
    const { id = rest[0] ?? '0', x, y, w, h } = options
    const [number, pid] = numbersOf([id, options.pid ?? rest[1]]) as [number, number]
    // The place counts only when all four sides are given. They are still texts here, so a side of
    // "0" counts as given.
    const at = x && y && w && h ? { at: rectangleOf([x, y, w, h]) } : {}
    await change(await find({ pid, id: number, ...at }), { focus: true })
    return { ok: true, method: 'raise' }
  }

  return {
    async frontapp({ system }) {
      const front = await sight.front()
      const facts = appFacts(front, system)
      if (system !== 'win32') return { ok: true, ...facts }
      const window = (await listed()).find(({ app }) => app.pid === front.pid)
      return { ok: true, ...facts, ...(window ? { hwnd: window.id } : {}) }
    },

    async runningapps({ system }) {
      const [apps, windows] = await Promise.all([sight.apps(), listed()])
      if (system !== 'win32') return { ok: true, apps: apps.map((app) => appFacts(app, system)) }
      // On Windows an app without a listed window is dropped, so front is missing when the first
      // app has none.
      const rows = apps.flatMap((app) => {
        const window = windows.find((each) => each.app.pid === app.pid)
        return window ? [{ ...appFacts(app, system), title: window.title, hwnd: window.id }] : []
      })
      const front = rows.find(({ pid }) => pid === apps[0]?.pid)
      return { ok: true, ...(front ? { front } : {}), apps: rows }
    },

    windows: ({ args, system }) => list(args, system),
    listwindows: ({ args, system }) => list(args, system),
    displays: () => ({ ok: true, displays: displays() }),

    async movewindow({ args, system }) {
      // Only Windows' callers name the window, by 0 where they don't know it.
      const words = system === 'win32' ? args : ['0', ...args]
      // Word 0 is the id, word 1 the pid, and the target starts at word 2. With ten or more words,
      // the window's present place starts at word 6. Outside Windows the added 0 shifts the
      // caller's words by one, so nine of them make ten.
      const [id, pid] = numbersOf(words.slice(0, 2)) as [number, number]
      const at = words.length >= 10 ? { at: rectangleOf(words.slice(6)) } : {}
      return move(await find({ pid, id, ...at }), rectangleOf(words.slice(2)))
    },
    raisewindow: raise,
    raise,

    async windowstate({ args }) {
      const [id, pid] = numbersOf(args.slice(0, 2)) as [number, number]
      const window = await find({ id, pid })
      // Any third word other than these two restores the window. Maximizing also ends a minimized
      // state, so both are set in one change.
      if (args[2] === 'minimize') await change(window, { minimized: true })
      else if (args[2] === 'maximize') await change(window, { minimized: false, zoomed: true })
      // A minimized window comes back as it was.
      else await change(window, window.minimized ? { minimized: false } : { zoomed: false })
      const { minimized, zoomed } = await find({ id, pid })
      return { ok: true, minimized, maximized: zoomed }
    },

    async unminimize({ args }) {
      const { options } = readOptions(args)
      const [pid, id] = numbersOf([options.pid, options.id]) as [number, number]
      await change(await find({ pid, id }), { minimized: false })
      return { ok: true }
    },

    async leavefullscreen({ args }) {
      const { options, rest } = readOptions(args)
      const [pid] = numbersOf([options.pid ?? rest[0]])
      const windows = (await listed()).filter(({ app }) => app.pid === pid)
      if (windows.length === 0) throw new Refusal('no-windows')
      // An app with windows but none in full screen is no error: it gets left: 0. The windows are
      // changed one after another, and a refusal ends the loop with the earlier ones already
      // changed.
      const full = windows.filter(({ fullScreen }) => fullScreen)
      for (const window of full) await change(window, { fullScreen: false })
      return { ok: true, left: full.length }
    },

    async closewindow({ args, signal }) {
      const [id, pid] = numbersOf(args.slice(0, 2)) as [number, number]
      await change(await find({ id, pid }), { close: true })
      // The app may keep the window open, for instance to ask about it. That isn't refused but
      // answered with closed: false.
      const isGone = async () => !(await listed()).some((window) => window.id === id)
      return { ok: true, closed: await shows(isGone, CLOSE_MS, signal) }
    },

    async windowframes() {
      // The index counts only the same app's on-screen windows, from front to back: windows of the
      // apps 7, 9 and 7 get 0, 0 and 1.
      const windows = (await listed()).filter(isOnScreen)
      return windows.map((window) => ({
        pid: window.app.pid,
        app: window.app.name,
        index: windows.filter(({ app }) => app.pid === window.app.pid).indexOf(window),
        ...flat(window.bounds),
        display: displayOf(mac.state().displays, window.bounds).id,
      }))
    },
    async setwindowframe({ args }) {
      const [pid, index] = numbersOf(args.slice(0, 2)) as [number, number]
      // This must filter as windowframes does, or its indexes would name other windows. They hold
      // only while the front-to-back order stays the same. An index out of range is refused below.
      const window = (await listed()).filter((each) => isOnScreen(each) && each.app.pid === pid)[index]
      if (!window) throw new Refusal('window-not-found')
      return move(window, rectangleOf(args.slice(2, 6)))
    },
  }
}
