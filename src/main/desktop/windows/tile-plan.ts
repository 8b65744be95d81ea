import type { DesktopWindow, Frame } from '../../../shared/ipc/windows.ts'
import { isId } from '../helper/system-id.ts'
import { isVisible } from './app-windows.ts'

/** Shorter names match too many others. */
const NAME_PART_MIN = 3
const SIDE_MIN = 40

const WINDOW_PLACEMENTS = ['left', 'right', 'top', 'bottom', 'maximize', 'center'] as const
export type WindowPlacement = (typeof WINDOW_PLACEMENTS)[number]

export const isPlacement = (word: unknown): word is WindowPlacement =>
  WINDOW_PLACEMENTS.includes(word as WindowPlacement)

/** Returns the application meant among those with windows; empty when none or several match. */
export function pickTiledApp(query: string, windows: readonly Pick<DesktopWindow, 'app'>[]): string {
  const names = [...new Set(windows.map(({ app }) => app).filter(Boolean))]
  const asked = query.trim().toLowerCase()
  if (!asked) return windows[0]?.app ?? ''
  const exact = names.find((name) => name.toLowerCase() === asked)
  if (exact || asked.length < NAME_PART_MIN) return exact ?? ''
  const named = (edge: string) =>
    names.filter((name) => {
      const [known, said] = [name.toLowerCase(), asked].map((each) => edge + each + edge) as [string, string]
      return known.includes(said) || (name.length >= NAME_PART_MIN && said.includes(known))
    })
  // "Word" is a word of "Microsoft Word" and only a part of "1Password".
  const words = named(' ')
  const hits = words.length > 0 ? words : named('')
  return hits.length === 1 ? hits[0]! : ''
}

/** Overlays, such as a floating video, keep their place. */
export const isTileable = (window: DesktopWindow): boolean => isVisible(window) && !window.overlay

export interface TileTarget {
  windowId?: number
  pid?: number
  app?: string
}

/** The window that the target names best: by its id, its process, its application, or else the front-most. */
export function resolveTileTargetWindow(
  windows: readonly DesktopWindow[],
  { windowId, pid, app }: TileTarget,
): DesktopWindow | null {
  const front = (of: readonly DesktopWindow[]) => of.find(isTileable) ?? of.find(isVisible) ?? of[0] ?? null
  const named =
    isId(windowId) &&
    windows.find((window) => window.id === windowId && (pid === undefined || window.pid === pid))
  if (named) return named
  const own = isId(pid) ? front(windows.filter((window) => window.pid === pid)) : null
  if (own) return own
  if (!app) return front(windows)
  const name = pickTiledApp(app, windows)
  return name ? front(windows.filter((window) => window.app === name)) : null
}

/** The frame of a placement within a display's work area. */
export function computeTileRect(area: Frame, placement: WindowPlacement): Frame {
  const [width, height] = [Math.round(area.w), Math.round(area.h)]
  const halfW = Math.floor(width / 2)
  const halfH = Math.floor(height / 2)
  const tile = (left: number, top: number, w: number, h: number): Frame => ({
    x: Math.round(area.x + left),
    y: Math.round(area.y + top),
    w: Math.max(SIDE_MIN, w),
    h: Math.max(SIDE_MIN, h),
  })
  switch (placement) {
    case 'left':
      return tile(0, 0, halfW, height)
    case 'right':
      return tile(halfW, 0, width - halfW, height)
    case 'top':
      return tile(0, 0, width, halfH)
    case 'bottom':
      return tile(0, halfH, width, height - halfH)
    case 'maximize':
      return tile(0, 0, width, height)
    case 'center': {
      const w = Math.max(SIDE_MIN, Math.round(width * 0.7))
      const h = Math.max(SIDE_MIN, Math.round(height * 0.78))
      return tile((width - w) / 2, (height - h) / 2, w, h)
    }
  }
}
