/*
 * Turns a scroll into arrow or page keys and reports success only if the content under the point
 * is seen to change. The focus is checked first, then the content is read as a baseline, then the
 * keys are pressed and the content is polled against it. Null tells the caller to go on with
 * another route.
 */
import type { Point } from '../../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../../shared/ipc/computer-acts.ts'
import { clamp } from '../../../../../../shared/util/clamp.ts'
import type { FocusedElement } from '../../../../../desktop/accessibility/focused-element.ts'
import { type ScrollDirection, wheelClicks } from '../../../../../desktop/input/pointer.ts'

const KEY_SCROLL_PAGE_CLICKS = 8
const ARROWS_PER_CLICK = 2
const MAX_KEY_PRESSES = 14
const KEY_SCROLL_SETTLE_MS = 500
const KEY_SCROLL_POLL_MS = 50
/**
 * Roles that leave arrow and page keys to the page. The whole role has to match.
 */
const PAGE_FOCUS_ROLES = /^(?:ax)?(?:webarea|document|scrollarea|group|link|statictext|heading)$/i

export interface ScrollRequest {
  point: Point
  direction: ScrollDirection
  /** In clicks of the wheel. */
  amount: number
  /**
   * Not read by the key route, so a scroll with modifiers has to be kept away from it.
   */
  modifiers: string
  /** A text to bring into view. */
  toText?: string
}

interface KeyScrollDeps {
  focused(): Promise<FocusedElement | null>
  /** Describes what lies under the point; null when that can't be read. */
  probe(point: Point): Promise<string | null>
  press(key: string): Promise<ExecActionResult>
  sleep(ms: number): Promise<unknown>
}

const log = (line: string) => console.log(`[jarn-pointer] scroll ${line}`)

/**
 * Ten clicks down give one page key, 25 give three, and 100 are capped at five. Three clicks give
 * six arrows. Sideways there are no page keys, so 20 clicks stop at 14 arrows.
 */
function scrollKeysFor(direction: ScrollDirection, amount: number): string[] {
  const clicks = wheelClicks(amount)
  const byPage = (direction === 'up' || direction === 'down') && clicks >= KEY_SCROLL_PAGE_CLICKS
  const length = byPage
    ? clamp(Math.round(clicks / 10), 1, 5)
    : Math.min(MAX_KEY_PRESSES, clicks * ARROWS_PER_CLICK)
  return Array.from({ length }, () => (byPage ? `page${direction}` : direction))
}

/** Returns why the keys would not scroll the page, or null when they would. */
function keyScrollObstacle(focus: FocusedElement | null): string | null {
  if (!focus) return 'the focused element is unreadable'
  if (focus.none) return 'nothing has keyboard focus'
  // A missing role becomes "?", which matches no page role and so counts as an obstacle.
  const role = focus.role || '?'
  // Tested before the page roles, so an editable element is refused even if its role is that of a
  // page.
  if (focus.editable || /text(?:field|area)|combobox/i.test(role))
    return `the focused element is editable (${role})`
  return PAGE_FOCUS_ROLES.test(role) ? null : `the focused element (${role}) takes those keys itself`
}

/** Scrolls a browser's page with keys. Returns null unless the content was seen to move, or all input is refused. */
export async function scrollWithKeys(
  { point, direction, amount }: ScrollRequest,
  app: string,
  deps: KeyScrollDeps,
): Promise<ExecActionResult | null> {
  const obstacle = keyScrollObstacle(await deps.focused().catch(() => null))
  // Has to be read before the first key, or there would be nothing to compare with.
  const before = obstacle ? null : await deps.probe(point)
  if (!before) {
    log(
      obstacle
        ? `keys skipped in ${app}: ${obstacle}`
        : 'keys skipped: nothing under the point can be read back',
    )
    return null
  }
  const keys = scrollKeysFor(direction, amount)
  for (const key of keys) {
    const { ok, error = 'unknown' } = await deps.press(key)
    if (ok) continue
    log(`key ${key} failed: ${error}`)
    // Keys pressed before the failure aren't taken back. Only unavailable input is returned as a
    // result, because it would stop the other routes too.
    return error === 'input-unavailable' ? { ok, error, route: 'keys' } : null
  }
  const pressed = `${keys[0]} x${keys.length}`
  const deadline = Date.now() + KEY_SCROLL_SETTLE_MS
  do {
    await deps.sleep(KEY_SCROLL_POLL_MS)
    // An unreadable probe counts as unchanged. In this loop `continue` jumps to the deadline test,
    // so the polling still ends.
    if (((await deps.probe(point)) ?? before) === before) continue
    log(`keys ${pressed} in ${app}; no pointer moved`)
    return {
      ok: true,
      route: 'keys',
      method: 'keys',
      evidence: `pressed ${pressed}; the content under the point moved`,
    }
  } while (Date.now() < deadline)
  log(`keys ${pressed} unseen (nothing under the point moved)`)
  // The keys were sent, but without a visible change they don't count as a scroll.
  return null
}
