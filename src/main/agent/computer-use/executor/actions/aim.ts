import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { captureDisplayGone } from '../../../../desktop/perception/capture/displays.ts'
import type { PointHit } from '../../../../desktop/perception/elements/point-hit.ts'
import { inspectPoint, type PointInspection } from '../../../../safety/gate/acts/inspect-point.ts'
import { labelHold } from '../../../../safety/gate/acts/label-hold.ts'
import { layoutShiftReason } from '../../../../safety/gate/acts/layout-check.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'

export const NO_CAPTURE: ExecActionResult = { ok: false, error: 'no-capture' }
export const layoutShifted = (reason: string): ExecActionResult => ({
  ok: false,
  error: `layout-shifted: ${reason}`,
  captureRequired: true,
})
export const TARGET_MOVED = layoutShifted('target moved since observation.')
const DISPLAY_GONE = layoutShifted('the display of the screenshot is gone or was rearranged.')
/** A press there could answer Jarn's own question to the user. */
export const OWN_WINDOW: ExecActionResult = {
  ok: false,
  error:
    'own-window: one of Jarn’s own windows lies over this point, so nothing was pressed. Use a key or a menu instead.',
}

export const isOwnHit = (hit: PointHit | null): boolean =>
  hit?.pid === process.pid || hit?.window?.pid === process.pid

/** Whether the point still shows the element that was found there. True when either cannot be read. */
export async function hitsSameElement(checks: Checks, point: Point, before: PointHit | null) {
  const now = await checks.freshHit(point)
  if (isOwnHit(now)) return false
  return !now || !before || (now.pid === before.pid && now.role === before.role && now.label === before.label)
}

export type Aiming = ReturnType<typeof createAiming>

/** Converts the model's coordinates to the desktop, and checks that they still show what the model saw. */
export function createAiming({ platform, accessibility, perception }: Desktop, checks: Checks) {
  const { memory } = checks.run

  /** Compares the row that the observation had at the point with what is there now. */
  async function inspect(point: Point): Promise<PointInspection | ExecActionResult> {
    if (memory.isStale()) return NO_CAPTURE
    const inspection = inspectPoint(
      memory.computerElementAt(point),
      await checks.freshHit(point),
      memory.freshRows(),
    )
    if (isOwnHit(inspection.hit)) return OWN_WINDOW
    return inspection.shifted ? TARGET_MOVED : inspection
  }

  async function layoutRefusal(point: Point): Promise<ExecActionResult | null> {
    const rows = perception.live.read()?.elements ?? memory.lastElements()
    const window = await accessibility.frontWindowRect()
    const reason = layoutShiftReason(point, memory.current()?.capture?.layout, window, rows)
    return reason ? layoutShifted(reason) : null
  }

  return {
    inspect,
    layoutRefusal,

    toDesktop(pixel: unknown): Point | ExecActionResult {
      const capture = memory.current()?.capture
      if (!capture) return NO_CAPTURE
      if (captureDisplayGone(capture, platform.screen.displays())) {
        console.log('[jarn-desktop] coordinate action held: the captured display is gone or was rearranged')
        return DISPLAY_GONE
      }
      const { width, height, displayBounds: bounds } = capture
      const [x, y] = Array.isArray(pixel) && pixel.every(Number.isFinite) ? pixel : []
      if (!(x >= 0 && x < width && y >= 0 && y < height)) return { ok: false, error: 'bad-coordinate' }
      return { x: bounds.x + (x * bounds.width) / width, y: bounds.y + (y * bounds.height) / height }
    },

    cursorPosition(): ExecActionResult {
      const capture = memory.current()?.capture
      if (!capture) return NO_CAPTURE
      const { width, height, displayBounds: bounds } = capture
      const { x, y } = platform.screen.pointer()
      const across = Math.round(((x - bounds.x) * width) / bounds.width)
      return { ok: true, x: across, y: Math.round(((y - bounds.y) * height) / bounds.height) }
    },

    /** All checks of a point before a press, except the judgement. */
    async beforePress(point: Point): Promise<PointInspection | ExecActionResult> {
      const [inspection, shift] = await Promise.all([inspect(point), layoutRefusal(point)])
      if ('ok' in inspection) return inspection
      if (shift) return shift
      const { at = 0, capture, owner, seen } = memory.current() ?? {}
      const { cached: aimed, hit } = inspection
      const reason = checks.staleGate.check({ point, frameAt: capture?.at ?? at, aimed, hit, owner, seen })
      return reason ? { ok: false, error: `stale-target: ${reason}`, voided: { reason } } : inspection
    },

    /**
     * Null lets the press go. A press that passes may be recorded as a commit, so it must be sent next.
     * `point` is absent for a press by a page's script, which checks its own element.
     */
    async pressHold(target: PointInspection, point?: Point): Promise<ExecActionResult | null> {
      const { control, label, tag, cached, hit } = target
      const isTargetUnchanged = point && (() => hitsSameElement(checks, point, hit))
      const oldHold = labelHold({ ...cached, tag, label }, memory.freshRows())
      const held = await checks.actGate.gatedHold(
        { site: 'click', act: 'click', control, isTargetUnchanged },
        { fallback: '', oldHold },
      )
      if (!held || 'error' in held) return held
      const { danger, label: name } = held
      console.log(`[jarn-danger] receipt blocked ${JSON.stringify({ danger, label: name })}`)
      return { ok: false, ...held, error: `Confirm required (${danger}) on "${name}".` }
    },
  }
}
