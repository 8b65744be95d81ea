import type { Point, Rectangle } from '../../../src/platform/screen.ts'
import type { Frame } from '../../../src/shared/desktop/frame.ts'
import type { ShownWindow } from '../screen/calls.ts'
import { createScreenReader, type ScreenElement } from './accessibility.ts'
import type { MacForHelper } from './deps.ts'

export interface App {
  /** That of its file. */
  name: string
  /** What the system shows. */
  shownName: string
  bundle: string
  /** What its program is called where there are no bundles. */
  exe: string
  pid: number
}

export interface SeenWindow extends Omit<ShownWindow, 'app'> {
  app: App
}

/** A window with all that is in it. */
export interface ReadWindow extends SeenWindow {
  elements: ScreenElement[]
}

const exeOf = (name: string) => `${name.replace(/\W/g, '')}.exe`

export const contains = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.y >= y && point.x < x + width && point.y < y + height

/** Rounds to whole points, as the helper's callers expect. */
export const flat = ({ x, y, width, height }: Rectangle) => {
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, w: Math.round(x + width) - left, h: Math.round(y + height) - top }
}

export const rectangleOf = ({ x, y, w, h }: Frame): Rectangle => ({ x, y, width: w, height: h })

/** Whether a person can see it. */
export const isOnScreen = ({ shown, minimized }: SeenWindow) => shown && !minimized

/** The front window of an app. */
export const frontWindowOf = <Window extends SeenWindow>(windows: Window[], pid: number) =>
  windows.find((window) => window.app.pid === pid && isOnScreen(window) && !window.alert)

/** The Mac's apps, windows and elements, as the native helper sees them. */
export function createSight(mac: MacForHelper) {
  const readScreen = createScreenReader({ devtools: mac.devtools, screen: mac.screen.session })
  /** The DevTools sessions of all that the screen shows. */
  const pages = new Set([mac.screen.session])
  mac.devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    if (targetInfo.type === 'iframe') pages.add(sessionId)
  })
  mac.devtools.on('Target.detachedFromTarget', ({ sessionId }) => pages.delete(sessionId))

  async function allApps(): Promise<(App & { running: boolean })[]> {
    const listed = await mac.screen.call('listApps')
    const jarn = { name: 'Jarn', bundleId: 'com.jarn.desktop.dev', pid: mac.jarnPid() ?? 0 }
    const firefox = { name: 'Firefox', bundleId: 'org.mozilla.firefox', pid: mac.firefox.pid() ?? 0 }
    const others = [jarn, firefox].map((app) => ({ ...app, shownName: app.name, running: app.pid > 0 }))
    return [...listed, ...others].map(({ name, shownName, bundleId, pid, running }) => {
      return { name, shownName, bundle: bundleId, exe: exeOf(name), pid, running }
    })
  }

  /** From front to back, also those that are out of sight. */
  async function windows(): Promise<SeenWindow[]> {
    const [shown, apps] = await Promise.all([mac.screen.call('listWindows'), allApps()])
    return shown.map((window) => ({ ...window, app: apps.find(({ name }) => name === window.app)! }))
  }

  async function readNow(withJarn: boolean): Promise<ReadWindow[]> {
    const [seen, { windows: read }] = await Promise.all([
      windows(),
      readScreen(withJarn ? undefined : mac.isJarnPage),
    ])
    return seen.map((window) => {
      const elements = read.find(({ id }) => id === window.id)?.elements ?? []
      return { ...window, elements }
    })
  }

  let current: Promise<unknown> = Promise.resolve()
  let next: { withJarn: boolean; reading: Promise<ReadWindow[]> } | undefined

  /**
   * A reading keeps every page busy, and several helpers read again and again. So all who ask during one share the
   * next: theirs must not begin before they ask. Without `withJarn`, the elements of Jarn's windows may be missing.
   */
  function read({ withJarn = true } = {}): Promise<ReadWindow[]> {
    next ??= { withJarn, reading: current.then(begin) }
    next.withJarn ||= withJarn
    return next.reading
  }

  function begin(): Promise<ReadWindow[]> {
    const reading = readNow(next!.withJarn)
    next = undefined
    current = reading.catch(() => {})
    return reading
  }

  const frontOf = <A extends App>(apps: A[]) =>
    apps.find(({ name }) => name === mac.state().frontApp) ?? apps[0]!

  return {
    windows,
    pages,
    front: async (): Promise<App> => frontOf(await allApps()),
    /** The app in front comes first. */
    async apps(): Promise<App[]> {
      const apps = await allApps()
      const first = frontOf(apps)
      return [first, ...apps.filter(({ running, pid }) => running && pid !== first.pid)]
    },
    read,
    windowAt: async (point: Point) =>
      (await windows()).find((window) => isOnScreen(window) && contains(window.bounds, point)),
    /** Reading and controlling other apps needs the person's permission. */
    isTrusted: () => mac.state().permissions.accessibility === 'granted',
  }
}

export type Sight = ReturnType<typeof createSight>
