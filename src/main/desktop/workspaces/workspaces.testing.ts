/*
 * Builds a whole fake desktop in memory for workspace tests. One mutable `desktop` object holds
 * the windows, applications, displays, tabs and terminals, and the dependencies read it at the
 * moment they are called, so a test can change it between two operations. The real workspace
 * operations run on top of it, with a store that can be made to fail. Moving a window changes its
 * frame in `desktop`, so a later capture sees the new place.
 */
import { vi } from 'vitest'
import type { DisplayIdentity, Frame } from '../../../shared/ipc/windows.ts'
import type { WriteResult } from '../../storage/durable-file.ts'
import type { FrameResult, FrameTarget, WindowFrame } from '../windows/window-frames.ts'
import type { OpenTerminal } from './capture.ts'
import { createWorkspaces } from './workspaces.ts'

/**
 * Display 1 is the internal and primary one. The work area starts 25 lower than the bounds: a
 * height of 900 gives y 25 and height 875. `more` comes last and overrides any of it.
 */
export const testDisplay = (
  id: number,
  bounds: Frame,
  more: Partial<DisplayIdentity> = {},
): DisplayIdentity => ({
  ...{ id, key: `uuid:${id}`, uuid: `${id}`, vendor: 0, model: 0, serial: 0, label: `Display ${id}` },
  ...{ internal: id === 1, bounds, primary: id === 1, mirrorOf: 0, scaleFactor: 2 },
  workArea: { ...bounds, y: bounds.y + 25, h: bounds.h - 25 },
  ...more,
})

export const laptop = testDisplay(1, { x: 0, y: 0, w: 1400, h: 900 })
/**
 * Starts at x 1400, where the laptop ends, so the two lie side by side without overlap.
 */
export const monitor = testDisplay(2, { x: 1400, y: 0, w: 2500, h: 1400 })

type Window = Partial<WindowFrame> & { app: string }

/** A desktop with these windows, whose applications all run, and workspaces over it. */
export function workspacesForTests(...windows: Window[]) {
  // An application keeps its pid for the life of the desktop: the first gets 101, the second 102.
  // Several windows of one application share it.
  const pids = new Map<string, number>()
  const pidOf = (app: string) => {
    if (!pids.has(app)) pids.set(app, pids.size + 101)
    return pids.get(app)!
  }
  // Ids count from 1 in the order given. Fields in `window` win over these defaults.
  const frameOf = (window: Window, at: number): WindowFrame => ({
    ...{ pid: pidOf(window.app), index: at, id: at + 1, x: 0, y: 25, w: 600, h: 400, display: 0 },
    ...window,
  })

  let stored: string | undefined
  const disk = { full: false, broken: false }
  const store = {
    get(): unknown {
      // Throws as an unreadable store would. `readAll` turns this into an empty list, while the
      // other store operations let it through.
      if (disk.broken) throw new Error('No such luck')
      return stored === undefined ? undefined : JSON.parse(stored)
    },
    set(_key: string, value: unknown): WriteResult {
      // The value is kept even when the disk is full, so a test can tell whether the caller put
      // the earlier one back.
      stored = JSON.stringify(value)
      return disk.full ? { ok: false, diskFull: true } : { ok: true }
    },
  }

  const desktop = {
    frames: windows.map(frameOf),
    running: [] as { name: string; pid: number; bundle?: string }[],
    displays: [laptop, monitor],
    tabs: [] as { browser: string; url: string }[],
    terminals: [] as OpenTerminal[],
    canMove: true,
    disk,
    // Replaces the windows but not the applications: those shown earlier go on running, now
    // without windows.
    show(...next: Window[]) {
      desktop.frames = next.map(frameOf)
      desktop.running = [...pids].map(([name, pid]) => ({ name, pid }))
    },
  }
  desktop.show(...windows)

  const applyWindowFrame = vi.fn(async (target: FrameTarget, frame: Frame): Promise<FrameResult> => {
    // Changes the frame in place. An id that is not on the desktop makes the call reject.
    Object.assign(desktop.frames.find(({ id }) => id === target.id)!, frame)
    return { ok: true, exact: true }
  })
  const leaveFullscreen = vi.fn(async (apps: readonly string[]) => ({ left: apps.length }))
  const workspaces = createWorkspaces({
    store,
    runningAppsDetailed: async () => desktop.running,
    listWindowFrames: async () => desktop.frames,
    currentDisplayIdentities: async () => desktop.displays,
    openBrowserTabs: async () => desktop.tabs,
    getActiveWorkContext: async () => ({ terminals: desktop.terminals }),
    isJarnApp: (name) => name === 'Jarn',
    windowGeometryAvailable: () => desktop.canMove,
    applyWindowFrame,
    unminimizeWindowFrame: async () => ({ ok: true }),
    leaveFullscreen,
    folderExists: async (path) => !path.includes('gone'),
    // Waits end at once, so tests don't depend on real time.
    sleep: async () => {},
  })
  // Throws when saving is refused, so a failed setup stops the test with the reason.
  async function save(name: string, apps?: string[]) {
    const reply = await workspaces.saveWorkspace(name, apps)
    if (!reply.ok) throw new Error(reply.error)
    return reply.workspace
  }
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...workspaces, desktop, store, save, applyWindowFrame, leaveFullscreen }
}
