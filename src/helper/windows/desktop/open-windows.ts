import type { Frame } from '../../../shared/desktop/frame.ts'
import type { WindowsApi } from '../system/api.ts'
import { RECT_SIZE, type Rect, readRect } from '../system/places.ts'
import { readText } from '../system/text.ts'
import { frameInPoints, placeMonitors, readMonitors } from './displays.ts'
import type { Processes, Program } from './processes.ts'

const CLASS_ROOM = 256
const EXTENDED_STYLE = -20
const TOPMOST = 0x8
const TRANSPARENT = 0x20
const TOOL_WINDOW = 0x80
const APP_WINDOW = 0x40000
const NO_ACTIVATE = 0x8000000
const ROOT = 2
const VISIBLE_FRAME = 9
const CLOAKED = 14

/** The desktop itself and the taskbars. */
const SHELL_CLASSES = ['Progman', 'WorkerW', 'Shell_TrayWnd', 'Shell_SecondaryTrayWnd']
/** Its windows show the apps from the store, which run in processes of their own. */
const FRAME_HOST = 'applicationframehost.exe'

export interface OpenWindow {
  id: number
  pid: number
  title: string
  className: string
  bounds: Frame
  minimized: boolean
  maximized: boolean
  /** It stays above the others. */
  topmost: boolean
  /** It lies over other windows without taking their input. */
  overlay: boolean
  /** A person sees it as a window, unlike the taskbar and tooltips. */
  ordinary: boolean
}

export type OpenWindows = ReturnType<typeof createOpenWindows>

/** Reads the windows without asking their programs, which may hang. */
export function createOpenWindows(api: WindowsApi, processes: Pick<Processes, 'programOf'>) {
  const classOf = (window: number) =>
    readText((text, room) => api.GetClassNameW(window, text, room), CLASS_ROOM)
  const titleOf = (window: number) => readText((text, room) => api.GetWindowTextW(window, text, room))

  function ownerOf(window: number): number {
    const pid: [number | null] = [null]
    api.GetWindowThreadProcessId(window, pid)
    return pid[0] ?? 0
  }

  function attributeOf(window: number, attribute: number, size: number): Buffer | undefined {
    const value = Buffer.alloc(size)
    return api.DwmGetWindowAttribute(window, attribute, value, size) === 0 ? value : undefined
  }

  /** Of a hidden store app, or of a window on another virtual desktop. */
  const isCloaked = (window: number) => (attributeOf(window, CLOAKED, 4)?.readUInt32LE() ?? 0) !== 0

  /** With the invisible edge by which the window is resized. */
  function outerBoundsOf(window: number): Rect {
    const rect = Buffer.alloc(RECT_SIZE)
    api.GetWindowRect(window, rect)
    return readRect(rect)
  }

  function boundsOf(window: number): Rect {
    const visible = attributeOf(window, VISIBLE_FRAME, RECT_SIZE)
    return visible ? readRect(visible) : outerBoundsOf(window)
  }

  /** The process that a person would name: a store app's own, not that of its frame. */
  function pidOf(window: number): number {
    const pid = ownerOf(window)
    if (processes.programOf(pid).exe.toLowerCase() !== FRAME_HOST) return pid
    let inner = pid
    api.EnumChildWindows(
      window,
      (child) => {
        inner = ownerOf(child)
        return Number(inner === pid)
      },
      0,
    )
    return inner
  }

  function list(): OpenWindow[] {
    const monitors = placeMonitors(readMonitors(api))
    const ids: number[] = []
    api.EnumWindows((window) => {
      ids.push(window)
      return 1
    }, 0)
    return ids.flatMap((id) => {
      const rect = boundsOf(id)
      const hasArea = rect.right > rect.left && rect.bottom > rect.top
      if (!api.IsWindowVisible(id) || !hasArea || isCloaked(id)) return []
      const style = api.GetWindowLongPtrW(id, EXTENDED_STYLE)
      const has = (flag: number) => (style & flag) !== 0
      const className = classOf(id)
      return {
        id,
        pid: pidOf(id),
        title: titleOf(id),
        className,
        bounds: frameInPoints(monitors, rect),
        minimized: api.IsIconic(id) !== 0,
        maximized: api.IsZoomed(id) !== 0,
        topmost: has(TOPMOST),
        overlay: has(TOPMOST) && (has(TRANSPARENT) || has(NO_ACTIVATE)),
        ordinary: !SHELL_CLASSES.includes(className) && (!has(TOOL_WINDOW) || has(APP_WINDOW)),
      }
    })
  }

  return {
    /** From front to back. */
    list,
    classOf,
    titleOf,
    boundsOf,
    outerBoundsOf,
    pidOf,
    programOf: (window: number): Program & { pid: number } => {
      const pid = pidOf(window)
      return { ...processes.programOf(pid), pid }
    },
    /** The top window that holds the keyboard; 0 while Windows passes it on. */
    front: () => {
      const window = api.GetForegroundWindow()
      return window && api.GetAncestor(window, ROOT)
    },
    isHung: (window: number) => api.IsHungAppWindow(window) !== 0,
  }
}
