import type { Display, Screen } from '../../../platform/screen.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../../lifecycle/poll.ts'

export const HOVER_POLL_MS = 100
export const HOVER_SUMMON_DWELL_MS = 180
const HOVER_SUMMON_HALF_W = 110
const HOVER_SUMMON_BAND_H = 24
/** At a bare screen edge the apps' own tabs and title bars reach the top, so only the edge itself counts. */
const HOVER_SUMMON_EDGE_BAND_H = 3
const MENU_BAR_MIN_H = 20

interface HoverSummonDeps {
  power: IdleTime
  screen: Pick<Screen, 'pointer' | 'displayNearest' | 'displays'>
  guideActive(): boolean
  islandOnScreen(): boolean
  islandLeaving(): boolean
  summon(): void
}

export function hoverSummonBandHeight({ bounds, workArea }: Display, displays: Display[]): number {
  const center = bounds.x + bounds.width / 2
  const hasMenuBar = workArea.y - bounds.y >= MENU_BAR_MIN_H
  const hasDisplayAbove = displays.some(
    ({ bounds: other }) =>
      Math.abs(other.y + other.height - bounds.y) <= 2 && other.x <= center && center < other.x + other.width,
  )
  return hasMenuBar || hasDisplayAbove ? HOVER_SUMMON_BAND_H : HOVER_SUMMON_EDGE_BAND_H
}

/** Summons the island once each time that the pointer rests at the top centre of a display. */
export function createHoverSummon(deps: HoverSummonDeps) {
  const { screen } = deps
  let enteredAt: number | null = null
  let fired = false

  function pointerInBand(): boolean {
    const pointer = screen.pointer()
    const display = screen.displayNearest(pointer)
    const { x, y, width } = display.bounds
    return (
      Math.abs(pointer.x - Math.round(x + width / 2)) <= HOVER_SUMMON_HALF_W &&
      pointer.y >= y &&
      pointer.y < y + hoverSummonBandHeight(display, screen.displays())
    )
  }

  return createPoll(slowerWhileAway(deps.power, HOVER_POLL_MS), function pollHoverSummon() {
    if (deps.guideActive()) {
      enteredAt = null
      return
    }
    if (!pointerInBand()) {
      enteredAt = null
      fired = false
      return
    }
    if (fired) return
    enteredAt ??= Date.now()
    // A summons during the exit animation would bring back what the user has just closed, so it waits for the end.
    if (Date.now() - enteredAt < HOVER_SUMMON_DWELL_MS || deps.islandLeaving()) return
    enteredAt = null
    fired = true
    if (!deps.islandOnScreen()) deps.summon()
  })
}
