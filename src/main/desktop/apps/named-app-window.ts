import type { SystemName } from '../../../platform/operating-system.ts'
import type { NamedAppWindowResult } from '../../../shared/ipc/desktop.ts'
import type { DesktopWindow, WindowList } from '../../../shared/ipc/windows.ts'
import { asObject } from '../../../shared/util/json.ts'
import { overlapArea } from '../windows/frame.ts'
import { appCalled, isSameName } from './app-names.ts'
import { askNamedApp } from './named-app.ts'

const ASK_MAX = 4000
/** Smaller ones are palettes and the like, in logical pixels. */
const MIN_MAIN_W = 200
const MIN_MAIN_H = 150
const COVERED_SHARE = 1 / 4
const NAMED_WINDOW_MAX_EDGE = 1600
const NAMED_WINDOW_QUALITY = 80

interface WindowPicture {
  /** JPEG. */
  dataUrl: string
  width: number
  height: number
}

export interface NamedAppWindowDeps {
  os: { name: SystemName }
  installedApps(): Promise<string[]>
  runningAppsDetailed(): Promise<readonly { name: string; shownName?: string }[]>
  listWindows(options: { quiet: true }): Promise<WindowList>
  getFrontmostAppInfo(options: { quiet: true }): Promise<{ name: string }>
  /** Applications that are never captured. */
  isSensitiveApp(name: string, bundle: string): boolean
  isPrivateWindow(title: string, rows: readonly [], app: string): boolean
  /** Captures a window even when it is covered. The quality is JPEG's, in percent. */
  captureWindow(windowId: number, size: { maxEdge: number; quality: number }): Promise<WindowPicture | null>
  now?(): number
}

export function pickAppWindow(app: string, windows: readonly DesktopWindow[]): DesktopWindow | null {
  const [main] = windows
    .filter((window) => app !== '' && isSameName(window.app, app) && window.id > 0 && !window.minimized)
    .filter(({ w, h }) => w >= MIN_MAIN_W && h >= MIN_MAIN_H)
    .toSorted((one, other) => Number(other.onScreen) - Number(one.onScreen) || one.z - other.z)
  return main ?? null
}

/** Whether another application's window covers a large part of it. */
export function isCovered(window: DesktopWindow, windows: readonly DesktopWindow[]): boolean {
  const area = window.w * window.h
  return windows.some(
    (other) =>
      other.z < window.z &&
      other.onScreen &&
      !other.minimized &&
      !other.overlay &&
      other.pid !== process.pid &&
      !isSameName(other.app, window.app) &&
      area > 0 &&
      overlapArea(window, other) >= area * COVERED_SHARE,
  )
}

const log = (line: string) => console.log(`[jarn-named-app] ${line}`)

/** Finds the application that an ask names and, unless only a peek is wanted, takes a picture of its main window. */
async function findNamedAppWindow(
  ask: string,
  deps: NamedAppWindowDeps,
  { peek = false } = {},
): Promise<NamedAppWindowResult> {
  const { now = Date.now } = deps
  const [installed, apps] = await Promise.all([
    deps.installedApps().catch(() => []),
    deps.runningAppsDetailed().catch(() => []),
  ])
  const running = apps.map(({ name }) => name)
  const shown = apps.flatMap(({ shownName }) => shownName ?? [])
  const named = askNamedApp(ask, [...running, ...shown, ...installed])
  if (!named) return { kind: 'none' }
  const app = appCalled(apps, named)?.name ?? named
  const isNamed = (name: string) => isSameName(name, app)
  const notRunning = (): NamedAppWindowResult =>
    running.length > 0 ? { kind: 'not-running', app } : { kind: 'none' }

  if (peek) {
    if (!running.some(isNamed)) return notRunning()
    log(`peek: "${app}" is named by the ask and running`)
    return { kind: 'running', app }
  }

  const [windows, front] = await Promise.all([
    deps.listWindows({ quiet: true }).then(
      (list) => list.windows,
      () => [],
    ),
    deps.getFrontmostAppInfo({ quiet: true }).then(
      ({ name }) => name,
      () => '',
    ),
  ])
  if (isNamed(front)) return { kind: 'front', app }
  const own = windows.filter((window) => isNamed(window.app))
  if (own.length === 0 && !running.some(isNamed)) {
    if (running.length > 0) log(`"${app}" is named by the ask and not running`)
    return notRunning()
  }
  const bundle = own.find((window) => window.bundle)?.bundle ?? ''
  if (deps.isSensitiveApp(app, bundle)) {
    log(`"${app}" is a sensitive app; its window is never captured`)
    return { kind: 'withheld', app }
  }
  const window = pickAppWindow(app, windows)
  if (!window) {
    log(`"${app}" is running with no window to capture (${windows.length} window(s) listed)`)
    return { kind: 'no-window', app, front, reason: 'no-window' }
  }
  if (deps.isPrivateWindow(window.title, [], window.app)) {
    log(`"${app}" front window is private; never captured`)
    return { kind: 'withheld', app }
  }

  const at = now()
  const size = { maxEdge: NAMED_WINDOW_MAX_EDGE, quality: NAMED_WINDOW_QUALITY }
  const picture = await deps.captureWindow(window.id, size).catch(() => null)
  if (!picture?.dataUrl) {
    log(`"${app}" window capture failed`)
    return { kind: 'no-window', app, front, reason: 'capture-failed' }
  }
  const { dataUrl: screenshot, width, height } = picture
  const covered = isCovered(window, windows)
  const cover = `${covered ? 'covered by another app' : 'not covered'}${window.onScreen ? '' : ', off screen'}`
  log(`"${app}" window captured ${width}x${height} in ${now() - at}ms (${cover}; front="${front || '?'}")`)
  return { kind: 'window', app, title: window.title, front, covered, screenshot, width, height, at }
}

/** The handler for pages, whose arguments are untrusted. */
export function namedAppWindowHandler(deps: NamedAppWindowDeps) {
  return async (_event: unknown, ask: unknown, options?: unknown): Promise<NamedAppWindowResult> => {
    const text = typeof ask === 'string' ? ask.slice(0, ASK_MAX) : ''
    if (!text.trim() || deps.os.name !== 'darwin') return { kind: 'none' }
    const peek = asObject(options)?.peek === true
    return findNamedAppWindow(text, deps, { peek }).catch((): NamedAppWindowResult => ({ kind: 'none' }))
  }
}
