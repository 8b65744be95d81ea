/*
 * Plays a tour stop by stop: ring the control, show its card, wait for an outcome, clear the stage
 * and move on. gatherBeats tries its sources in turn, from stops that came with the request,
 * through a numbered list in its text and the backend, to the controls on the screen. The run can
 * go stale during a wait, so the loop checks for that before it touches the stage again.
 */
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { howToNotes } from '../how-to-notes.ts'
import { windowRectOf } from '../named-control.ts'
import { ringNamed } from '../ring.ts'
import { type CoachEnding, type CoachRun, STOPPED } from '../run.ts'
import { observeScreen } from '../screen.ts'
import { fetchTour, parseNumberedStops, type TourBeat, tourBeatsFromStops } from './beats.ts'
import { buildFallbackTourStops } from './fallback.ts'

const STOP_IDLE_MS = 180_000
/** The click is reported before the app has reacted to it. */
const AFTER_CLICK_MS = 450

async function gatherBeats(run: CoachRun, { stops, text: ask }: GuideEvent): Promise<TourBeat[]> {
  const given = tourBeatsFromStops(stops?.length ? stops : parseNumberedStops(ask))
  if (given.length > 0) return given
  run.stage.showThinking('Looking for what to show you…')
  const screen = await observeScreen(run)
  if (!screen || run.stale()) return []
  const { elements = [], screenshot, frontApp: site, url } = screen
  const notes = await howToNotes(run, ask, site)
  const fetched = await fetchTour(run.jarn, { ask, elements, screenshot, site, url, notes })
  // A stale run returns here even with no beats, so no fallback is built for it.
  if (fetched.length > 0 || run.stale()) return fetched
  const ownerRect = windowRectOf(elements)
  return tourBeatsFromStops(buildFallbackTourStops({ ask, elements, knowledgeBlock: notes, ownerRect }))
}

type StopOutcome = 'clicked' | 'next' | 'back' | 'again' | 'timeout' | 'stop' | 'wait'

function awaitTourStep(run: CoachRun): Promise<StopOutcome> {
  return new Promise((resolve) => {
    // Releasing first removes the timer, the waiter and the ring listener, so nothing from this
    // stop can settle the next one.
    const settle: typeof resolve = (outcome) => {
      release()
      resolve(outcome)
    }
    const timer = setTimeout(() => settle('timeout'), STOP_IDLE_MS)
    // settle calls release, which has no value until all three are set up. None of them may
    // therefore settle while it is being registered.
    const release = releaseAll(
      () => clearTimeout(timer),
      run.waiters.tour.arm(settle),
      run.jarn.onRingSignal(({ kind }) => kind === 'clicked' && settle('clicked')),
    )
  })
}

/** Rings and explains the parts of the front window one by one, from the given stop on. A stop that cannot be ringed still gets its card. */
export async function runTourMode(
  run: CoachRun,
  guide: GuideEvent,
  { from = 0, onStop }: { from?: number; onStop(at: number): void },
): Promise<CoachEnding> {
  const { stage } = run
  if (guide.app) stage.noteApp(guide.app)
  const beats = await gatherBeats(run, guide)
  if (beats.length === 0)
    return { outcome: 'gave_up', line: "I couldn't find anything to show you in this window." }

  // A start beyond the end is moved to the last stop. The loop header has no increment, because
  // the outcome decides where to go.
  for (let at = Math.min(from, beats.length - 1); at < beats.length; ) {
    const beat = beats[at]!
    // Reported as a zero-based index before the ring is sought, in the form that `from` takes.
    onStop(at)
    // A click on the stop before may have changed the window.
    const ring = await ringNamed(run, beat)
    if (run.stale()) return STOPPED
    const text = beat.explanation || beat.speech
    const title = beat.title ?? beat.text
    stage.presentCoachStep(
      { mode: 'tour', step: at + 1, total: beats.length, title, text, ring, canBack: true },
      text,
      beat.speech,
    )

    let outcome = await awaitTourStep(run)
    // "wait" leaves the card up and starts a new full idle period.
    while (outcome === 'wait') outcome = await awaitTourStep(run)
    if (outcome === 'stop' || run.stale()) return STOPPED
    if (outcome === 'timeout') return { outcome: 'aborted', line: "I'll end the tour here." }
    if (outcome === 'clicked') await pause(AFTER_CLICK_MS)
    if (run.stale()) return STOPPED
    stage.clear()
    // "again" replays the same stop with a freshly sought ring, and "back" on the first stop stays
    // there.
    if (outcome !== 'again') at = outcome === 'back' ? Math.max(0, at - 1) : at + 1
  }
  return { outcome: 'done', line: guide.app ? `That's the tour of ${guide.app}.` : "That's the tour." }
}
