import { sameFrame } from '../../../../shared/desktop/frame.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { overlapArea } from '../../windows/frame.ts'

const MIN_WIDTH = 120
const MIN_HEIGHT = 80

export const isShown = ({ onScreen, w, h }: DesktopWindow): boolean =>
  onScreen && w >= MIN_WIDTH && h >= MIN_HEIGHT

/** The window that the user works in. `preferApp` is the app that was in front before Jarn's own window. */
export function pickUserWindow(
  all: readonly DesktopWindow[],
  preferApp: string | undefined,
  isOwn: (window: DesktopWindow) => boolean,
): DesktopWindow | undefined {
  const others = all
    .filter((window) => window.onScreen && !window.overlay && !isOwn(window))
    .sort((a, b) => a.z - b.z)
  const shown = others.filter(isShown)
  const isCovered = (window: DesktopWindow) =>
    others.some((other) => other.z < window.z && other.app !== window.app && overlapArea(other, window) > 0)

  /** An untitled window is usually a toolbar or a popup of the titled one. */
  function titled(window: DesktopWindow | undefined) {
    if (!window || window.title.trim()) return window
    const sameApp = ({ app, pid }: DesktopWindow) =>
      app === window.app && (!pid || !window.pid || pid === window.pid)
    return shown.find((other) => sameApp(other) && other.title.trim() && !isCovered(other)) ?? window
  }

  const wanted = titled(shown.find(({ app }) => app === preferApp))
  return wanted && !isCovered(wanted) ? wanted : titled(shown[0])
}

/** Rows are matched to a window by process and place, so a twin at the same place makes them ambiguous. */
export const windowIsDistinct = (window: DesktopWindow, all: readonly DesktopWindow[]): boolean =>
  !all.some(
    (other) => other.z < window.z && other.onScreen && other.pid === window.pid && sameFrame(other, window),
  )
