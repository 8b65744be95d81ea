import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { anchorOfElement } from '../../../../shared/overlay/highlight/anchors.ts'
import { isMenuChromeTag, resolveElementByText } from '../../../../shared/overlay/highlight/find-by-text.ts'
import { highlightBounds, visibleBounds } from '../../../../shared/overlay/highlight/rects.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { ringRect, ringText } from '../ring.ts'
import { type CoachEnding, type CoachRun, STOPPED } from '../run.ts'
import { observeScreen } from '../screen.ts'
import { fetchTour, parseNumberedStops, type TourBeat, tourBeatsFromStops } from './beats.ts'
import { buildFallbackTourStops } from './fallback.ts'

const STOP_IDLE_MS = 180_000
/** The click is reported before the app has reacted to it. */
const AFTER_CLICK_MS = 450

/** The box around the window's elements, which stands in for the window itself. */
function windowRectOf(elements: readonly GuideElement[]): Frame | undefined {
  const boxes = elements.flatMap((element) =>
    isMenuChromeTag(element.tag) ? [] : (visibleBounds(element) ?? []),
  )
  if (boxes.length === 0) return undefined
  const [x, y] = [Math.min(...boxes.map((box) => box.x)), Math.min(...boxes.map((box) => box.y))]
  return {
    x,
    y,
    w: Math.max(...boxes.map((box) => box.x + box.w)) - x,
    h: Math.max(...boxes.map((box) => box.y + box.h)) - y,
  }
}

async function gatherBeats(run: CoachRun, { stops, text: ask }: GuideEvent): Promise<TourBeat[]> {
  const given = tourBeatsFromStops(stops?.length ? stops : parseNumberedStops(ask))
  if (given.length > 0) return given
  run.stage.showThinking('Looking for what to show you…')
  const screen = await observeScreen(run)
  if (!screen || run.stale()) return []
  const { elements = [], screenshot, frontApp: site, url } = screen
  const fetched = await fetchTour(run.jarn, { ask, elements, screenshot, site, url })
  if (fetched.length > 0) return fetched
  return tourBeatsFromStops(buildFallbackTourStops({ ask, elements, ownerRect: windowRectOf(elements) }))
}

/** The search inside the window tells namesakes apart by their area, but skips a control that fills most of it. */
function elementOf(beat: TourBeat, elements: readonly GuideElement[]): GuideElement | undefined {
  const best = resolveElementByText(beat, elements)?.element
  const inWindow = resolveElementByText(beat, elements, windowRectOf(elements))?.element
  return !best || best.label === inWindow?.label ? inWindow : best
}

/** Reads the window again for each stop, because a click on the one before may have changed it. */
async function ringStop(run: CoachRun, beat: TourBeat): Promise<boolean> {
  const elements = (await run.jarn.axDigest().catch(() => null))?.elements ?? []
  const element = elementOf(beat, elements)
  if (element && (await ringRect(run, highlightBounds(element)!, anchorOfElement(element)))) return true
  return ringText(run, beat.text)
}

function awaitTourStep(run: CoachRun): Promise<'clicked' | 'next' | 'back' | 'timeout' | 'stop'> {
  return new Promise((resolve) => {
    const settle: typeof resolve = (outcome) => {
      release()
      resolve(outcome)
    }
    const timer = setTimeout(() => settle('timeout'), STOP_IDLE_MS)
    const release = releaseAll(
      () => clearTimeout(timer),
      run.waiters.tour.arm(settle),
      run.jarn.onRingSignal(({ kind }) => kind === 'clicked' && settle('clicked')),
    )
  })
}

/** Rings and explains the parts of the front window one by one. A stop that cannot be ringed still gets its card. */
export async function runTourMode(run: CoachRun, guide: GuideEvent): Promise<CoachEnding> {
  const { stage } = run
  if (guide.app) stage.noteApp(guide.app)
  const beats = await gatherBeats(run, guide)
  if (beats.length === 0)
    return { outcome: 'gave_up', line: "I couldn't find anything to show you in this window." }

  for (let at = 0; at < beats.length; ) {
    const beat = beats[at]!
    const ring = await ringStop(run, beat)
    if (run.stale()) return STOPPED
    const text = beat.explanation || beat.speech
    const title = beat.title ?? beat.text
    stage.presentCoachStep(
      { mode: 'tour', step: at + 1, total: beats.length, title, text, ring, canBack: true },
      text,
      beat.speech,
    )

    const outcome = await awaitTourStep(run)
    if (outcome === 'stop' || run.stale()) return STOPPED
    if (outcome === 'timeout') return { outcome: 'aborted', line: "I'll end the tour here." }
    if (outcome === 'clicked') await pause(AFTER_CLICK_MS)
    if (run.stale()) return STOPPED
    stage.clear()
    at = outcome === 'back' ? Math.max(0, at - 1) : at + 1
  }
  return { outcome: 'done', line: guide.app ? `That's the tour of ${guide.app}.` : "That's the tour." }
}
