import type { Display, Point, Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { centreOf } from '../../../../shared/desktop/frame.ts'
import type { DisplaySide } from '../../../../shared/ipc/setup.ts'
import { CANVAS, CARD } from '../../../../shared/setup/canvas.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { contains } from '../../../surfaces/rectangles.ts'

/** The display with the notch, which the setup explains, or else the primary one. */
export function pickOnboardingDisplay(displays: readonly Display[], primary: Display): Display {
  return displays.find(({ builtIn }) => builtIn) ?? primary
}

/** Where the setup card is while the stage covers the display. */
export function stageCardRect({ x, y, width, height }: Rectangle): Rectangle {
  const scale = Math.min(width / CANVAS.width, height / CANVAS.height)
  return {
    x: Math.round(x + (width - CANVAS.width * scale) / 2 + CARD.left * scale),
    y: Math.round(y + (height - CANVAS.height * scale) / 2 + CARD.top * scale),
    width: Math.round(CARD.width * scale),
    height: Math.round(CARD.height * scale),
  }
}

/** Returns null while System Settings is on the display of the setup. */
export function settingsDisplaySide(settings: Frame | null, setup: Rectangle): DisplaySide | null {
  if (!settings) return null
  const centre = centreOf(settings)
  if (contains(setup, centre)) return null
  if (centre.x < setup.x) return 'left'
  if (centre.x >= setup.x + setup.width) return 'right'
  return centre.y < setup.y ? 'above' : 'below'
}

/** Keeps a window wholly on the work area; its title bar wins when it is too large. */
export function clampToWorkArea(
  to: Point,
  { width, height }: { width: number; height: number },
  area: Rectangle,
): Point {
  return {
    x: Math.round(clamp(to.x, area.x, Math.max(area.x, area.x + area.width - width))),
    y: Math.round(clamp(to.y, area.y, Math.max(area.y, area.y + area.height - height))),
  }
}
