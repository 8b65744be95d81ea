import type { TourTarget } from '../../../shared/setup/tour.ts'
import { TOUR_HANDOFF_LINE, TOUR_LINES } from '../../../shared/setup/tour-lines.ts'
import { pause } from '../../../shared/util/pause.ts'
import { TOUR_REVEAL_SETTLE_MS, type Tour } from './tour.ts'

const ISLAND_OPENS_MS = 900
/** How long a stop stays at least, so that its line can be read where no voice says it. */
const holdMs = (line: string) => 1500 + 45 * line.length
const BETWEEN_STOPS_MS = 350

interface TourStop {
  target: TourTarget
  clip: string
}

const WALKTHROUGH_STOPS: readonly TourStop[] = [
  { target: 'input', clip: TOUR_LINES['t-input'] },
  { target: 'live', clip: TOUR_LINES['t-live'] },
  { target: 'skills', clip: TOUR_LINES['t-skills'] },
  { target: 'roadmap', clip: TOUR_LINES['t-roadmap'] },
  { target: 'workspaces', clip: TOUR_LINES['t-workspaces'] },
  { target: 'connections', clip: TOUR_LINES['t-connections'] },
  { target: 'history', clip: TOUR_LINES['t-history'] },
  { target: 'profile', clip: TOUR_LINES['t-profile'] },
]

interface TourDeps {
  tourTo: Tour['tourTo']
  /** Says a line. Resolves when it is over. */
  speak(clip: string): Promise<void>
  /** False once another tour has the island, or the user has turned to something else. */
  isWanted(): boolean
}

/** Shows the controls in turn, and says a line at each. Returns those that were on screen. */
async function runTourStops(stops: readonly TourStop[], deps: TourDeps): Promise<TourTarget[]> {
  const narrated: TourTarget[] = []

  async function isOnScreen(target: TourTarget): Promise<boolean> {
    if (await deps.tourTo(target)) return true
    await pause(TOUR_REVEAL_SETTLE_MS)
    return deps.isWanted() && deps.tourTo(target)
  }
  for (const { target, clip } of stops) {
    if (!deps.isWanted()) break
    const isShown = await isOnScreen(target)
    if (!deps.isWanted()) break
    if (!isShown) {
      const isRow = target === 'input'
      console.warn(
        `[jarn-desktop] tour: "${target}" is not on the notch after a second look; skipping it${isRow ? ' and what is behind it' : ''}`,
      )
      // The panel itself is missing, so the controls in it can't be there.
      if (isRow) return narrated
      continue
    }
    await Promise.all([deps.speak(clip), pause(holdMs(clip))])
    await pause(BETWEEN_STOPS_MS)
    narrated.push(target)
  }
  return narrated
}

/** Points out the island's controls after the end of the setup. Never throws. */
export async function runClosingWalkthrough({
  clearScreen,
  ...deps
}: TourDeps & {
  /** Takes down what an earlier task still shows, and opens the island. */
  clearScreen(): void
}): Promise<void> {
  try {
    clearScreen()
    await pause(ISLAND_OPENS_MS)
    const narrated = await runTourStops(WALKTHROUGH_STOPS, deps)
    if (!deps.isWanted()) return
    await deps.tourTo(null)
    if (narrated.length > 0) await deps.speak(TOUR_HANDOFF_LINE)
  } catch (error) {
    console.warn('[jarn-desktop] onboarding: walkthrough failed —', error)
    await deps.tourTo(null).catch(() => {})
  }
}
