/*
 * Lists, raises, moves, minimizes and closes the windows of other apps by joining two views of
 * them: the window server's list, and the accessibility elements through which a window can be
 * changed. The two are matched by window id, or by frame where a choice has no id. Actions on a
 * window look it up anew inside objects.release, because element references are valid only until
 * that ends, and the waits in raise repeat the lookup on each try. The private marks are kept
 * between calls, so titles learned for one list can serve the next.
 */
import { centreInside, type Frame } from '../../../shared/desktop/frame.ts'
import type { WindowChanges, WindowChoice, Windows } from '../../program/back.ts'
import { MAYBE_ACTED, Refusal, shows } from '../../program/commands/command.ts'
import { type Attributes, ENHANCED } from '../elements/attributes.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { RunningApps } from './apps.ts'
import { readDisplays } from './displays.ts'
import { isSamePlace } from './places.ts'
import { createPrivateMarks } from './private-marks.ts'
import { type ListedWindow, type ListWindows, WINDOW_LAYER } from './window-list.ts'

/** How long an app may take to close a window, or to ask about it. */
const CLOSE_MS = 500
/** How long the system may take to show another desktop. */
const OTHER_DESKTOP_MS = 1500
/** How long an app may take to come forward. */
const COME_FORWARD_MS = 500
/** Smaller ones are no windows to a person, such as the shadows and hints that some apps draw as windows. */
const MIN_SIDE = 40

interface WindowsDeps {
  system: MacSystem
  objects: Objects
  attributes: Attributes
  listWindows: ListWindows
  running: RunningApps
}

/**
 * For waits without a caller's signal, which end by their result or their time limit.
 */
const never = new AbortController().signal

/**
 * Drops the other fields of a listed window, so that spreading the result adds nothing but the
 * frame.
 */
const frameOf = ({ x, y, w, h }: Frame): Frame => ({ x, y, w, h })

/** The windows of other apps. */
export function createWindows(deps: WindowsDeps): { windows: Windows; windowChanges: WindowChanges } {
  const { system, objects, attributes, listWindows, running } = deps
  const isTrusted = () => system.functions.AXIsProcessTrusted()
  const privateMarks = createPrivateMarks()

  // A process that is unknown to the running apps, or isn't a regular app, has no windows here.
  const isWindow = ({ layer, w, h, pid }: ListedWindow) =>
    layer === WINDOW_LAYER && w >= MIN_SIDE && h >= MIN_SIDE && running.appOf(pid)?.regular === true

  /** From front to back; those that are minimized or on another desktop come last. */
  function listed(): ListedWindow[] {
    const shown = listWindows('on-screen').filter(isWindow)
    // Apps keep windows that they never show, which have no title.
    const knowsTitles = shown.some(({ title }) => title !== undefined)
    // If no shown window has a title, titles can't be read, and asking for one here would drop
    // every window that is minimized or on another desktop. The id check keeps the shown ones from
    // being listed twice.
    const others = listWindows('all').filter(
      (each) =>
        isWindow(each) && !shown.some(({ id }) => id === each.id) && (!knowsTitles || Boolean(each.title)),
    )
    return [...shown, ...others]
  }

  // The size comes as a point, with the width in x and the height in y. If either part is missing,
  // there is no frame.
  const frameOfElement = (window: Ref): Frame | undefined => {
    const place = objects.pointOf(attributes.read(window, 'AXPosition'))
    const size = objects.sizeOf(attributes.read(window, 'AXSize'))
    return place && size && { x: place.x, y: place.y, w: size.x, h: size.y }
  }

  const flag = (window: Ref, name: string) => objects.booleanOf(attributes.read(window, name)) === true

  /** The chosen window, unless its app doesn't tell of it. */
  function reachable({ pid, id, at }: WindowChoice): { app: Ref; window: Ref } | undefined {
    const app = attributes.app(pid)
    const front = objects.elementOf(attributes.read(app, 'AXFocusedWindow'))
    const all = objects.listOf(attributes.read(app, 'AXWindows'))
    // An id decides alone, even when a place is given too. The place counts only without one.
    const isMeant = (each: Ref) =>
      id ? attributes.windowIdOf(each) === id : isSamePlace(frameOfElement(each), at)
    // A choice with neither id nor place means the app's focused window, or else the first it
    // tells of. A given id or place that matches nothing never falls back to these.
    const window = id || at ? all.find(isMeant) : (front ?? all[0])
    return window ? { app, window } : undefined
  }

  // Call it inside objects.release, and don't keep the references beyond it.
  function elementOf(choice: WindowChoice): { app: Ref; window: Ref } {
    const found = reachable(choice)
    if (!found) throw new Refusal('window-not-found')
    return found
  }

  /** The ids of the minimized windows. Those of an app that doesn't answer are left out. */
  function minimizedOf(pids: Iterable<number>): number[] {
    return [...pids].flatMap((pid) => {
      try {
        const windows = objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))
        return windows
          .filter((each) => flag(each, 'AXMinimized'))
          .flatMap((each) => attributes.windowIdOf(each) ?? [])
      } catch {
        return []
      }
    })
  }

  /** Reads the titles that browsers give to accessibility clients, once for each window and page. */
  function learnPrivate(rows: readonly ListedWindow[]): void {
    const windows = rows.map(({ id, pid, title = '' }) => {
      return { id, pid, title, app: running.appOf(pid)?.name ?? '' }
    })
    for (const pid of privateMarks.unread(windows)) {
      try {
        for (const element of objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))) {
          const listedId = attributes.windowIdOf(element)
          // The app's elements and the window server's rows share the window id. An element
          // without a row, or without a title, teaches nothing and is tried again only if the
          // marks still count its app as unread.
          const window = windows.find(({ id }) => id === listedId)
          const title = objects.textOf(attributes.read(element, 'AXTitle'))
          if (window && title) privateMarks.learn(window, title)
        }
      } catch {
        // The browser doesn't answer. Its windows are read for the next list.
      }
    }
  }

  return {
    windows: {
      list: async (probe) =>
        objects.release(() => {
          const displays = readDisplays(system)
          const rows = listed()
          const probed = probe && isTrusted()
          // Only apps with a window off screen are asked about minimized ones. Each question is a
          // message to the app, which may take up to half a second to fail.
          const hidden = new Set(rows.filter(({ onScreen }) => !onScreen).map(({ pid }) => pid))
          const minimized = probed ? minimizedOf(hidden) : []
          // Comes before the rows are built, so that titleOf can use what was just learned.
          if (probed) learnPrivate(rows)
          // A window belongs to the display that holds its centre, or else to the first one. The
          // minimized field is absent when it wasn't probed, which differs from false.
          return {
            windows: rows.map((window) => ({
              id: window.id,
              app: running.appOf(window.pid)?.name ?? window.owner,
              bundle: running.appOf(window.pid)?.bundle ?? '',
              pid: window.pid,
              title: privateMarks.titleOf({ id: window.id, title: window.title ?? '' }),
              ...frameOf(window),
              display: (displays.find((display) => centreInside(window, display)) ?? displays[0])?.id ?? 0,
              onScreen: window.onScreen,
              ...(probed && {
                minimized: !window.onScreen && minimized.includes(window.id),
              }),
            })),
            titles: rows.some(({ title }) => title !== undefined),
            axTrusted: isTrusted(),
            displays,
          }
        }),
      displays: async () => ({ displays: readDisplays(system) }),
      async front() {
        const pid = running.frontPid()
        // The list runs from front to back, so the first match is the front app's topmost window.
        const window = listWindows('on-screen').find((each) => each.pid === pid && isWindow(each))
        if (!window) throw new Refusal('no-window')
        return frameOf(window)
      },
      async raise(choice) {
        const { pid, id } = choice
        // Makes its own reference to the app, since it runs in separate releases, and one from an
        // earlier release would no longer be valid.
        const comeForward = () => attributes.set(attributes.app(pid), 'AXFrontmost', objects.yes())
        const isReachable = async () => objects.release(() => reachable(choice) !== undefined)
        // Only a window that the system lists but its app doesn't tell of can be on another
        // desktop. An id that is in neither goes on to the lookup below, which refuses it as not
        // found.
        if (id && !(await isReachable()) && listWindows('all').some((each) => each.id === id)) {
          // An app tells only of its windows on this desktop. The system leaves it only for an app that has none here.
          if (listWindows('on-screen').some((each) => each.pid === pid && isWindow(each)))
            throw new Refusal('on-another-desktop')
          objects.release(comeForward)
          // If the other desktop doesn't show in time, the lookup below refuses.
          await shows(isReachable, OTHER_DESKTOP_MS, never)
        }
        objects.release(() => {
          const { window } = elementOf(choice)
          if (flag(window, 'AXMinimized')) attributes.set(window, 'AXMinimized', objects.no())
          comeForward()
        })
        // An app that comes forward shows the window that was used last, above one that was raised before.
        const isInFront = async () =>
          objects.release(() => {
            // Each try raises the window again before it looks, so a window that the app put above
            // it meanwhile is overtaken on the next try. Both the focused window and the app's own
            // front flag must agree.
            const { app, window } = elementOf(choice)
            attributes.perform(window, 'AXRaise')
            const front = objects.elementOf(attributes.read(app, 'AXFocusedWindow'))
            const isShown =
              front !== undefined && attributes.windowIdOf(front) === attributes.windowIdOf(window)
            return isShown && flag(app, 'AXFrontmost')
          })
        await shows(isInFront, COME_FORWARD_MS, never)
        return { method: 'ax-raise' }
      },
    },

    windowChanges: {
      move: async (choice, to) =>
        objects.release(() => {
          const { app, window } = elementOf(choice)
          // Both refusals come before the first change, so a refused move leaves the window and
          // the app's settings as they were.
          if (flag(window, 'AXFullScreen')) throw new Refusal('fullscreen')
          if (flag(window, 'AXMinimized')) throw new Refusal('minimized')
          // Windows move slowly while this is set, so it is off during the move and set again
          // afterwards, but only for an app that had it.
          const isEnhanced = flag(app, ENHANCED)
          if (isEnhanced) attributes.set(app, ENHANCED, objects.no())
          attributes.set(window, 'AXPosition', objects.point(to))
          const resized = attributes.isSettable(window, 'AXSize')
          if (resized) attributes.set(window, 'AXSize', objects.size(to))
          if (isEnhanced) attributes.set(app, ENHANCED, objects.yes())
          // Read back from the app, which may have settled on another frame than the one asked
          // for. If it doesn't tell, the wanted frame stands in.
          const applied = frameOfElement(window) ?? to
          return { exact: isSamePlace(applied, to), resized, applied }
        }),
      setState: async (choice, state) =>
        objects.release(() => {
          const { window } = elementOf(choice)
          if (state === 'maximize') throw new Refusal('unsupported-state')
          // Any state but minimize brings the window back from the Dock.
          attributes.set(window, 'AXMinimized', state === 'minimize' ? objects.yes() : objects.no())
          return { minimized: state === 'minimize', maximized: false }
        }),
      // Returns how many windows were told to leave full screen, which is 0 when none was in it.
      // An app without windows is refused instead.
      leaveFullScreen: async (pid) =>
        objects.release(() => {
          const windows = objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))
          if (windows.length === 0) throw new Refusal('no-windows')
          const full = windows.filter((window) => flag(window, 'AXFullScreen'))
          for (const window of full) attributes.set(window, 'AXFullScreen', objects.no())
          return full.length
        }),
      // Tells whether the window has gone within the time limit. It may still be there because the
      // app asks the user first.
      async close(choice, signal) {
        const { pid, id } = choice
        objects.release(() => {
          const button = objects.elementOf(attributes.read(elementOf(choice).window, 'AXCloseButton'))
          if (!button) throw new Refusal('no-close-button')
          try {
            attributes.perform(button, 'AXPress')
          } catch (error) {
            // It asks the user first.
            if ((error as Error).message !== MAYBE_ACTED) throw error
          }
        })
        // Asks the window server and not the app, which may not answer while its dialog is open.
        const isGone = async () => !listWindows('all').some((each) => each.id === id && each.pid === pid)
        return shows(isGone, CLOSE_MS, signal)
      },
    },
  }
}
