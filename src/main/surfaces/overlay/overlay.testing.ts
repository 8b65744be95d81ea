/*
 * Builds the real overlay area on a fake desktop, with fake helper processes and a fake clock, for
 * tests to drive. The `app` object is what the desktop reads answer from, so changing it changes
 * what the next read sees. In the other direction, the real preload bridge subscribes for each new
 * overlay and records its events in `page`, which shows what would be drawn. Helpers are kept in
 * `children`, so a test can print lines as if they came from the native process.
 */
import { EventEmitter } from 'node:events'
import { onTestFinished, vi } from 'vitest'
import type { Display, Point } from '../../../platform/screen.ts'
import { createJarnOverlay } from '../../../preload/jarn-overlay.ts'
import { overlayMembers } from '../../../preload/overlay.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import type { AgentCursor, OverlayRing } from '../../../shared/ipc/overlay.ts'
import { EMPTY_SCENE } from '../../../shared/overlay/scene/types.ts'
import { createLifecycle } from '../../lifecycle/lifecycle.ts'
import { setPrivacyGate } from '../../storage/privacy-gate.ts'
import { fakeDesktop, laptop } from '../desktop.testing.ts'
import type { Surfaces } from '../install.ts'
import type { OverlayDesktop } from './desktop.ts'
import { installOverlay } from './install.ts'
import { createTrails } from './trails.ts'
import { createOverlayWindows } from './windows.ts'

/**
 * The pid of Notes; Chat gets the next one, 701.
 */
export const PID = 700
export const MONITOR: Display = { ...laptop, id: 2, bounds: { x: 1440, y: 0, width: 2000, height: 1200 } }

/**
 * The id defaults to the label, so two elements with the same label need ids of their own to be
 * told apart.
 */
export const elementAt = (label: string, x: number, y: number, id = label): GuideElement => ({
  index: 0,
  label,
  tag: 'button',
  bbox: { x, y, w: 80, h: 30 },
  inViewport: true,
  target: { source: 'ax', id, pid: PID },
})

function createChild(mode: string) {
  // `setEncoding` returns the stream itself because the code under test chains `on` to it.
  const stdout = Object.assign(new EventEmitter(), { setEncoding: () => stdout })
  const child = Object.assign(new EventEmitter(), {
    mode,
    killed: false,
    stdout,
    stdin: Object.assign(new EventEmitter(), { end: (_request: string) => {} }),
    // Only marks the child as killed. No `close` event follows, unlike with a real process.
    kill: () => Object.assign(child, { killed: true }),
    print: (line: string | object) =>
      stdout.emit('data', `${typeof line === 'string' ? line : JSON.stringify(line)}\n`),
  })
  return child
}

/** The whole overlay area on a fake clock, over one app whose window and elements the test changes. */
export async function overlayForTests({ displays = [laptop, MONITOR], binds = false } = {}) {
  // Comes before the overlay is built, so that the timers made along the way are fake too.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Both permissions are granted, as the native watch refuses to start without control of other
  // apps.
  setPrivacyGate({ axControl: true, screenCapture: true })
  const desktop = fakeDesktop(displays)
  const app = {
    front: 'Notes',
    window: { x: 100, y: 100, w: 800, h: 600 } as Frame,
    elements: [elementAt('Save', 200, 150), elementAt('Open', 400, 150), elementAt('Print', 600, 150)],
    lastSynthInputAt: 0,
    /** Reads of the front app wait for this. */
    busy: undefined as Promise<void> | undefined,
  }
  const children: ReturnType<typeof createChild>[] = []
  const platform = Object.assign(desktop.platform, {
    os: {
      name: 'darwin',
      spawn(_helper: string, [mode]: string[]) {
        const child = createChild(mode!)
        // Answers the request as the helper would. With `binds` the element is held at the rect it
        // was given; otherwise the "unavailable" line ends the native watch, and tracking falls
        // back to text or elements.
        child.stdin.end = (request) => {
          const { pid, rect: bbox } = JSON.parse(request)
          // Put off to a microtask because the watch writes its request before it listens to
          // stdout, and an immediate answer would be lost.
          queueMicrotask(() =>
            child.print({ pid, bbox, retained: binds, status: binds ? 'matched' : 'unavailable' }),
          )
        }
        children.push(child)
        return child
      },
    },
  })
  const reads: OverlayDesktop = {
    frontApp: async () => {
      // A test can set `busy` to a promise to keep this read open while something else happens.
      await app.busy
      return { name: app.front, bundle: '' }
    },
    // Stays Notes even when a test brings another app to the front.
    lastUserApp: () => ({ name: 'Notes', bundle: '' }),
    isJarnApp: (name) => name === 'Jarn',
    // Both windows share one frame and follow `app.window`; Notes is listed in front with z 0.
    listWindows: async () =>
      ['Notes', 'Chat'].map((name, z) => ({
        ...app.window,
        app: name,
        pid: PID + z,
        id: z + 1,
        z,
        title: '',
        display: 1,
        onScreen: true,
      })),
    frontTabUrl: async () => '',
    readElements: async () => ({ elements: app.elements, partial: false }),
    lastElements: () => [],
    screenshotFrame: () => laptop.bounds,
    lastSynthInputAt: () => app.lastSynthInputAt,
    captureScreenJpeg: async () => ({ screenshot: '' }),
    imageSize: () => null,
    // The helper's text search finds nothing, so matches have to come from the elements.
    runHelper: async () => ({ stdout: '{"status":"not_found","matches":[]}' }),
  }

  // Created before any overlay, which makes it the first window; the next line takes its client as
  // the calling page.
  const character = platform.windows.create({ width: 90, height: 90, page: { bootArguments: [] } })
  const jarn = overlayMembers(desktop.windows[0]!.client)
  const signals: string[] = []
  jarn.onRingSignal(({ kind }) => signals.push(kind))
  /** What the overlay's page would draw. */
  const page = {
    ring: null as OverlayRing | null,
    boxes: [] as OverlayRing[],
    cursor: null as AgentCursor | null,
    scene: EMPTY_SCENE,
    isSnowing: false,
  }
  let rebuild: (() => unknown) | undefined
  const picker = { isOpen: false, onEnd() {} }
  const overlays = createOverlayWindows({
    platform,
    registerStealthWindow() {},
    attachRendererLogging() {},
    isAppShuttingDown: () => false,
    hardenPageContents(_page, { recreate }) {
      // Holds the way to recreate the newest overlay, replaced each time one is made.
      rebuild = recreate
      // The newest window is the overlay being set up, so this must run before another window is
      // created.
      const bridge = createJarnOverlay(desktop.windows.at(-1)!.client)
      bridge.onRing((ring) => Object.assign(page, { ring }))
      // A fading ring counts as gone at once.
      for (const on of [bridge.onRingHide, bridge.onRingFade]) on(() => Object.assign(page, { ring: null }))
      bridge.onRings((boxes) => Object.assign(page, { boxes }))
      bridge.onAgentCursor((cursor) => Object.assign(page, { cursor }))
      bridge.onScene((scene) => Object.assign(page, { scene }))
      bridge.onSnow(({ active }) => Object.assign(page, { isSnowing: active }))
      // Reported last, when the subscriptions stand, because events held for the page may be sent
      // on this signal.
      bridge.overlayReady()
    },
  })
  // `start` runs now, and the function it returns runs when the test ends.
  onTestFinished(overlays.start())
  const companion = { spot: null as Point | null }
  const getCharacterWindow = () => character
  const surfaces = {
    overlays,
    ...createTrails({ overlays, getCharacterWindow, getStageWindow: () => null }),
    getCharacterWindow,
    getIslandWindow: () => null,
    setCoachRingActive() {},
    // Keeps the latest spot, so a test can see where the companion was sent or that it was
    // released.
    setOutlineCompanionPosition: (_window: unknown, spot: Point | null) => Object.assign(companion, { spot }),
  } as unknown as Surfaces
  const lifecycle = createLifecycle('/nowhere')
  const overlay = installOverlay({
    platform,
    lifecycle,
    surfaces,
    helper: { helperFor: () => 'helper', trackHelperChild() {} },
    desktop: reads,
    workspaces: {
      cancelWorkspacePicker() {},
      workspacePickerActive: () => picker.isOpen,
      // Stores the callback in place of the empty one, so a test ends the picker by calling
      // `picker.onEnd()`.
      onWorkspacePickerEnd: (onEnd) => Object.assign(picker, { onEnd }),
    },
  })
  // Awaited before anything is returned, so tests get an overlay that has started.
  await lifecycle.startAreas()

  // Killed helpers are left out, so an empty list shows that a watch was ended. Without a mode it
  // lists the helpers of each kind.
  const running = (mode?: string) =>
    children.filter((child) => !child.killed && (!mode || child.mode === mode))
  return {
    desktop,
    app,
    jarn,
    page,
    signals,
    companion,
    overlay,
    surfaces,
    running,
    picker,
    /** Replaces the newest overlay, as after a crash of its page. */
    rebuildOverlay(): void {
      Object.assign(page, { ring: null, boxes: [], cursor: null, scene: EMPTY_SCENE, isSnowing: false })
      rebuild?.()
    },
    isShown: overlay.canvas.isVisible,
    // The async form also lets promises settle between timers, which the overlay's awaited reads
    // need.
    wait: (ms: number) => vi.advanceTimersByTimeAsync(ms),
    /** Has the running helpers of a mode print a line. */
    async print(mode: 'watchclicks' | 'watchbounds', line: string | object) {
      for (const child of running(mode)) child.print(line)
      // Moves no time, but lets the work that the line set off finish before the test looks.
      await vi.advanceTimersByTimeAsync(0)
    },
    // Shifts the window and its elements together, so places within the window stay the same: by
    // 50, the window goes from 100 to 150 and Save from 200 to 250. New objects are made, so lists
    // read earlier keep their old positions.
    moveWindow(dx: number): void {
      app.window = { ...app.window, x: app.window.x + dx }
      app.elements = app.elements.map((each) => ({ ...each, bbox: { ...each.bbox, x: each.bbox.x + dx } }))
    },
  }
}
