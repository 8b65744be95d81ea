import { nearestDisplay } from '../../src/platform/chromium/screen.ts'
import type { Display, Rectangle } from '../../src/platform/screen.ts'
import type { ScreenNews } from './screen/calls.ts'

export const builtInDisplay = { id: 1, label: 'Built-in Display', builtIn: true }

/** The second display is the part of the screen's page to the right of the built-in one. */
export const SECOND_DISPLAY_WIDTH = 1024

/** The displays, from what the screen's page reports of itself. */
export function displaysOf(news: Extract<ScreenNews, { kind: 'screen' }>): Display[] {
  const { size, secondWidth, workArea, safeArea, scaleFactor } = news
  const first = { ...builtInDisplay, bounds: { x: 0, y: 0, ...size }, workArea, safeArea, scaleFactor }
  if (secondWidth <= 0) return [first]
  const bounds = { x: size.width, y: 0, width: secondWidth, height: size.height }
  const second = { id: 2, label: 'Display 2', builtIn: false, safeArea: { top: 0 } }
  return [first, { ...second, bounds, workArea: bounds, scaleFactor }]
}

/** The display that holds the middle of a window. */
export const displayOf = (displays: Display[], { x, y, width, height }: Rectangle): Display =>
  nearestDisplay(displays, { x: x + width / 2, y: y + height / 2 })
