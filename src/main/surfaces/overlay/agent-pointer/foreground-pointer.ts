import type { Point, Screen } from '../../../../platform/screen.ts'
import { type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import { OVERLAY_AGENT_CURSOR_CHANNEL } from '../../../../shared/ipc/overlay.ts'
import { contains } from '../../rectangles.ts'
import type { OverlayCanvas } from '../canvas.ts'
import { AgentCursorTracker } from './tracker.ts'

const FOREGROUND_POINTER_TASK = 'foreground'
export const FOCUS_TARGET_TTL_MS = 30_000

interface ForegroundPointerDeps {
  screen: Pick<Screen, 'displayNearest'>
  canvas: OverlayCanvas
  workspacePickerActive(): boolean
}

export type ForegroundPointer = ReturnType<typeof createForegroundPointer>

/** The pointer that Jarn draws where it acts on the user's desktop. The user's own cursor stays where it is. */
export function createForegroundPointer({ screen, canvas, workspacePickerActive }: ForegroundPointerDeps) {
  let last: { at: number; dip: Point; frame?: Frame } | undefined
  const tracker = new AgentCursorTracker((cursor) => {
    canvas.send(OVERLAY_AGENT_CURSOR_CHANNEL, cursor)
    if (!cursor) canvas.hideIfUnused()
  })
  canvas.addLayer({
    isInUse: () => tracker.get() !== null,
    // The pointer's place is a fraction of the overlay, so it would move along to another display.
    repaint() {
      const bounds = canvas.bounds()
      if (last && bounds && !contains(bounds, last.dip)) tracker.clear()
    },
  })

  const freshLast = () => (last && Date.now() - last.at <= FOCUS_TARGET_TTL_MS ? last : undefined)
  const logAct = (verb: string, { x, y }: Point) =>
    console.log(`[jarn-pointer] ${verb} → (${Math.round(x)},${Math.round(y)})`)

  /** Flies to the point, or to the centre of the element's frame when that is given. */
  function point(dip: Point, frame?: Frame, pid = 0): void {
    last = { at: Date.now(), dip, frame }
    const bounds = !workspacePickerActive() && canvas.showBesideOutlines(screen.displayNearest(dip).bounds)
    const target = validFrame(frame) ?? { x: dip.x - 0.5, y: dip.y - 0.5, w: 1, h: 1 }
    if (bounds)
      tracker.point({ task: FOREGROUND_POINTER_TASK, pid, windowId: 0, generation: 0, frame: target, bounds })
    else tracker.clear()
    if (!tracker.get()) canvas.hideIfUnused()
  }

  return {
    point,
    clear: () => tracker.clear(),

    pointAx(verb: string, centre: Point, frame: Frame): void {
      logAct(`ax ${verb}`, centre)
      point(centre, frame)
    },

    /** For typing: returns to the element that was acted on last, which has the keyboard. */
    pointFocused(verb: string): void {
      const recent = freshLast()
      if (!recent) return
      logAct(verb, recent.dip)
      point(recent.dip, recent.frame)
    },

    lastPoint: (): Point | null => freshLast()?.dip ?? null,
  }
}
