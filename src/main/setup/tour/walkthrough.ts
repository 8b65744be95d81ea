import type { TourTarget } from '../../../shared/setup/tour.ts'
import { pause } from '../../../shared/util/pause.ts'
import { TOUR_REVEAL_SETTLE_MS, type Tour } from './tour.ts'

const ISLAND_OPENS_MS = 900
const HOLD_MS = 2600
const BETWEEN_STOPS_MS = 350

/** The controls in their order. What lies behind the ask row is there only if the row is. */
const STOPS: readonly { target: TourTarget; behind?: TourTarget }[] = [
  { target: 'input' },
  { target: 'live', behind: 'input' },
  { target: 'skills', behind: 'input' },
  { target: 'workspaces', behind: 'input' },
  { target: 'connections', behind: 'input' },
  { target: 'history', behind: 'input' },
  { target: 'profile', behind: 'input' },
]

interface WalkthroughDeps {
  tourTo: Tour['tourTo']
  /** Takes down what an earlier task still shows, and opens the island. */
  clearScreen(): void
}

/** Shows the island's controls one after the other, after the end of the setup. Never throws. */
export async function walkThrough({ tourTo, clearScreen }: WalkthroughDeps): Promise<void> {
  const dropped = new Set<TourTarget>()

  async function visit(target: TourTarget): Promise<boolean> {
    if (await tourTo(target)) return true
    await pause(TOUR_REVEAL_SETTLE_MS)
    if (await tourTo(target)) return true
    console.warn(`[jarn-desktop] tour: "${target}" is not on the notch after a second look; skipping it`)
    return false
  }
  try {
    clearScreen()
    await pause(ISLAND_OPENS_MS)
    for (const { target, behind } of STOPS) {
      if ((behind && dropped.has(behind)) || !(await visit(target))) {
        dropped.add(target)
        continue
      }
      await pause(HOLD_MS + BETWEEN_STOPS_MS)
    }
  } catch (error) {
    console.warn('[jarn-desktop] onboarding: walkthrough failed —', error)
  }
  await tourTo(null).catch(() => {})
}
