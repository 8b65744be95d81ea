import { NOTCH_CENTER_Y } from '../../shared/setup/notch-centre.ts'
import { pause } from '../../shared/util/pause.ts'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { prefersReducedMotion } from '../shared/reduced-motion.ts'

const FLY_MS = 1500
/** The character's scale where the overlay takes it over. */
const HANDOFF_SCALE = 0.6
/** The notch opens while the character is on its way. */
const NOTCH_REVEAL_AT_MS = 900

export type Flight = 'inside' | 'handoff'

function setFlight(hero: HTMLElement, distance: number, durationMs: number, endScale?: number): void {
  hero.style.setProperty('--onb-fly-dist', `${Math.max(0, distance)}px`)
  hero.style.setProperty('--onb-fly-dur', `${durationMs}ms`)
  if (endScale) hero.style.setProperty('--onb-fly-end-scale', String(endScale))
}

const middleOf = ({ top, height }: DOMRect) => top + height / 2

/**
 * Prepares the character's flight to the notch. The overlay flies the second leg if it can; otherwise the window grows
 * to the top of its display, and the whole flight stays inside it.
 */
export async function planFlight(hero: HTMLElement): Promise<Flight> {
  const { jarnOnboarding } = window
  const box = hero.getBoundingClientRect()
  const size = Math.round(Math.max(box.width, box.height))
  if (size > 0 && !prefersReducedMotion()) {
    const reply = await jarnOnboarding
      .flyToNotch({
        x: Math.round(box.left + box.width / 2),
        y: Math.round(middleOf(box)),
        size,
        scale: HANDOFF_SCALE,
        totalMs: FLY_MS,
      })
      .catch(() => null)
    if (reply?.ok) {
      setFlight(hero, middleOf(box), reply.leg1Ms || FLY_MS, HANDOFF_SCALE)
      return 'handoff'
    }
  }
  const { lift } = await jarnOnboarding.liftForExit().catch(() => ({ lift: 0 }))
  // The page may not have learnt its new height yet.
  setFlight(hero, middleOf(box) + lift - NOTCH_CENTER_Y, FLY_MS)
  return 'inside'
}

/** Ends the setup, opens the notch while the character flies there, and closes the window. */
export async function startExit(): Promise<void> {
  const { jarn, jarnOnboarding } = window
  await Promise.all([jarnOnboarding.complete().catch(() => {}), pause(NOTCH_REVEAL_AT_MS)])
  withoutWaiting(() => jarn.islandShow())
  await pause(FLY_MS - NOTCH_REVEAL_AT_MS)
  withoutWaiting(() => jarnOnboarding.walkthrough())
  withoutWaiting(() => jarnOnboarding.close())
}
