import { clamp } from '../../../shared/util/clamp.ts'
import { pause } from '../../../shared/util/pause.ts'
import { leanPage } from '../../ui/glass/page-lean/lean-page.ts'
import { on, type Release } from '../../ui/kit/kernel/events.ts'
import { perDocument } from '../../ui/kit/kernel/per-document.ts'
import { startBand } from './band/start-band.ts'
import type { SweepDrawing } from './drawing.ts'
import { rename, unname } from './layer-names.ts'
import { handOn, onInput } from './released-press.ts'
import { SWEEP, type SweepOptions, type SweepSettings } from './settings.ts'
import './sweep.css'
import { smooth } from './wave/easing.ts'
import { startWave } from './wave/start-wave.ts'

/** The longest time for which the window stays frozen while the page changes. */
export const FREEZE_MS = 200
/** How long the drawing takes to fade when an input ends the sweep. */
const FADE_MS = 220

/** The sweep that runs on the page. */
const pages = perDocument(() => ({ finish: undefined as Release | undefined }))

/** The snap is quick at first and settles, so that the page seems to be held. */
const land = (t: number) => 1 - (1 - t) ** 3

type Phase = 'waiting' | 'snap' | 'turn' | 'run'

function play(
  settings: SweepSettings & Pick<SweepOptions, 'at' | 'work' | 'change'>,
  drawing: SweepDrawing,
): Release {
  const root = document.documentElement
  const lean = leanPage(settings.at)
  const unnamed = new Set<Element>()
  const began = performance.now()
  let phase: Phase = 'waiting'
  let phaseBegan = began
  let isPlaying = true
  let gather = 0
  let haze = 0
  /** The gather with which the phase began. */
  let gatherFrom = 0
  let transition: ViewTransition | undefined
  let changed: Promise<void> | undefined
  let releasedAt: number | undefined
  let stopListening: Release | undefined

  function enter(next: Phase): void {
    phase = next
    phaseBegan = performance.now()
    gatherFrom = gather
  }

  /** Calls `change` at once. A change that fails counts as done. */
  function change(): Promise<void> {
    changed ??= (async () => settings.change())().then(() => {}, reportError)
    return changed
  }

  function leaveTransition(): void {
    transition?.skipTransition()
    transition = undefined
  }

  function settle(): void {
    delete root.dataset.sweep
    rename(unnamed)
  }

  function finish(): void {
    if (!isPlaying) return
    isPlaying = false
    void change()
    stopListening?.()
    stopHiding()
    leaveTransition()
    lean?.end()
    drawing.end()
    drawing.canvas.style.opacity = ''
    settle()
  }

  // A hidden page draws no frames, so its change could never come.
  const stopHiding = on(document, 'visibilitychange', finish)

  function release(event: Event): void {
    stopListening?.()
    releasedAt = performance.now()
    if (!transition) return
    leaveTransition()
    if (event instanceof PointerEvent) handOn(event)
  }

  async function runAlone(): Promise<void> {
    await change()
    if (!isPlaying) return
    // It still shows the old page.
    lean?.end()
    drawing.withoutOldPage?.()
    enter('run')
  }

  async function turn(): Promise<void> {
    enter('turn')
    lean?.still()
    drawing.beforeChange?.()
    unname(unnamed)
    root.dataset.sweep = ''
    let isLate = false
    const turning = document.startViewTransition(async () => {
      isLate = await Promise.race([change().then(() => false), pause(FREEZE_MS).then(() => true)])
      if (isLate || !isPlaying) return
      drawing.afterChange?.()
      unname(unnamed)
    })
    transition = turning
    turning.finished.then(() => isPlaying && settle(), reportError)
    try {
      await turning.ready
    } catch {
      // The web view gave the transition up, for instance because the window changed its size.
      transition = undefined
      return runAlone()
    }
    if (!isPlaying) return
    if (isLate) {
      leaveTransition()
      return runAlone()
    }
    stopListening = onInput(release)
    enter('run')
  }

  function gatherStep(now: number): void {
    const { gather: ms, hold, strike, snap } = settings
    const pull = clamp((now - began) / ms, 0, 1)
    let k = 0
    if (phase === 'waiting') gather = hold * smooth(0, 1, pull) * pull
    else {
      const top = Math.max(strike, gatherFrom)
      const length = snap * (1 - gatherFrom / top)
      k = length > 0 ? clamp((now - phaseBegan) / length, 0, 1) : 1
      gather = gatherFrom + (top - gatherFrom) * land(k)
      haze = smooth(0, 1, k)
    }
    drawing.gather?.(pull, k)
    if (k < 1) return
    turn().catch((error) => {
      reportError(error)
      finish()
    })
  }

  function runStep(now: number): void {
    const since = now - phaseBegan
    const faded = releasedAt === undefined ? 0 : clamp((now - releasedAt) / FADE_MS, 0, 1)
    const left = Math.max(0, 1 - since / drawing.letGoMs) ** 2
    gather = gatherFrom * left
    haze = Math.min(1, gatherFrom) * left
    const { hasCrossed, isOver, ripple } = drawing.run(since, transition !== undefined, lean?.canvas)
    if (ripple) lean?.ripple(...ripple)
    drawing.canvas.style.opacity = String(1 - faded)
    if (hasCrossed) leaveTransition()
    if (isOver || faded === 1) finish()
  }

  function step(now: number): void {
    if (!isPlaying) return
    if (phase === 'run') runStep(now)
    else if (phase !== 'turn') gatherStep(now)
    lean?.lean(gather, haze)
    requestAnimationFrame(step)
  }

  const ready = () => phase === 'waiting' && enter('snap')
  settings.work.then(ready, ready)
  requestAnimationFrame(step)
  return finish
}

/**
 * Changes the page behind a sweep: the page gathers towards a point, then the sweep carries the old page away. Returns
 * false when it can't play, and the caller then changes the page itself. A sweep that still runs is cut short.
 */
export function sweepPage(options: SweepOptions): boolean {
  const page = pages()
  page.finish?.()
  page.finish = undefined
  if (document.hidden) return false
  const settings = { ...SWEEP, ...options }
  // The band also plays where the wave can't be drawn.
  const drawing = (settings.look === 'wave' && startWave(settings)) || startBand(settings)
  if (!drawing) return false
  page.finish = play(settings, drawing)
  return true
}
