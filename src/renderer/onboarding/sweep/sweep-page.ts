import { clamp } from '../../../shared/util/clamp.ts'
import { pause } from '../../../shared/util/pause.ts'
import { leanPage } from '../../ui/glass/page-lean/lean-page.ts'
import { on, type Release } from '../../ui/kit/kernel/events.ts'
import { perDocument } from '../../ui/kit/kernel/per-document.ts'
import { startBand } from './band/start-band.ts'
import { fadeKept } from './cut-old-page.ts'
import type { SweepDrawing } from './drawing.ts'
import { rename, unname } from './layer-names.ts'
import { handOn, onInput } from './released-press.ts'
import { SWEEP, type SweepOptions, type SweepSettings } from './settings.ts'
import { sinking } from './sinking.ts'
import './sweep.css'
import { smooth } from './wave/easing.ts'
import { startWave } from './wave/start-wave.ts'

/** The longest time for which the window stays frozen while the page changes. */
const FREEZE_MS = 200
/** How long the drawing takes to fade when an input ends the sweep. */
const FADE_MS = 220

/** How far the front is beyond a kept element that has left the page when it begins to fade. */
const KEPT_GAP_PX = 24

interface Lean {
  gather: number
  haze: number
}
const FLAT: Lean = { gather: 0, haze: 0 }

interface Sweep {
  finish: Release
  /** How the page leans now. */
  lean(): Lean
}

/** The sweep that runs on the page. */
const pages = perDocument(() => ({ sweep: undefined as Sweep | undefined }))

/** The snap is quick at first and settles, so that the page seems to be held. */
const land = (t: number) => 1 - (1 - t) ** 3

type Phase = 'waiting' | 'snap' | 'turn' | 'run'

/** The distance of an element's farthest corner from a point. */
function farthestFrom({ x, y }: { x: number; y: number }, element: Element): number {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return Math.hypot(Math.max(x - left, right - x), Math.max(y - top, bottom - y))
}

/** `from` is how the page already leans. */
function play(
  settings: SweepSettings & Pick<SweepOptions, 'at' | 'work' | 'change' | 'keep'>,
  drawing: SweepDrawing,
  from: Lean,
): Sweep {
  const root = document.documentElement
  const { at, keep } = settings
  const lean = leanPage(at, { keep })
  const kept = sinking(keep, at, settings.sink, from.gather)
  const keptEnd = keep ? farthestFrom(at, keep) + KEPT_GAP_PX : 0
  const unnamed = new Set<Element>()
  const began = performance.now()
  let phase: Phase = 'waiting'
  let phaseBegan = began
  let isPlaying = true
  let { gather, haze } = from
  /** The gather with which the phase began. */
  let gatherFrom = gather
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
    keep?.removeAttribute('data-sweep-kept')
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
    kept.end()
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
    if (keep?.isConnected) keep.setAttribute('data-sweep-kept', '')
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
    const { hold, strike, snap } = settings
    const pull = clamp((now - began) / (settings.gather + settings.beat), 0, 1)
    let k = 0
    if (phase === 'waiting')
      gather = from.gather + Math.max(0, hold - from.gather) * smooth(0, 1, pull) * pull
    else {
      const top = Math.max(strike, gatherFrom)
      const length = snap * (1 - gatherFrom / top)
      k = length > 0 ? clamp((now - phaseBegan) / length, 0, 1) : 1
      gather = gatherFrom + (top - gatherFrom) * land(k)
      haze = from.haze + (1 - from.haze) * smooth(0, 1, k)
    }
    drawing.gather?.(pull, k, gather)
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
    const { hasCrossed, reach, isOver, ripple } = drawing.run(since, transition !== undefined, lean?.canvas)
    if (ripple) lean?.ripple(...ripple)
    if (keep) fadeKept(1 - smooth(keptEnd, keptEnd + 0.3 * innerHeight, reach))
    drawing.canvas.style.opacity = String(1 - faded)
    if (hasCrossed) leaveTransition()
    if (isOver || faded === 1) finish()
  }

  function step(now: number): void {
    if (!isPlaying) return
    if (phase === 'run') runStep(now)
    else if (phase !== 'turn') gatherStep(now)
    if (!isPlaying) return
    lean?.lean(gather, haze)
    kept.to(gather)
    requestAnimationFrame(step)
  }

  const ready = () => phase === 'waiting' && enter('snap')
  settings.work.then(ready, ready)
  requestAnimationFrame(step)
  return { finish, lean: () => (isPlaying ? { gather, haze } : FLAT) }
}

/**
 * Changes the page behind a sweep: the page gathers towards a point, then the sweep carries the old page away. Returns
 * false when it can't play, and the caller then changes the page itself. A sweep that still runs is cut short.
 */
export function sweepPage(options: SweepOptions): boolean {
  const page = pages()
  // The page goes on leaning from where the earlier sweep has left it.
  const from = page.sweep?.lean() ?? FLAT
  page.sweep?.finish()
  page.sweep = undefined
  if (document.hidden) return false
  const settings = { ...SWEEP, ...options }
  // The band also plays where the wave can't be drawn.
  const drawing = (settings.look === 'wave' && startWave(settings)) || startBand(settings)
  if (!drawing) return false
  page.sweep = play(settings, drawing, from)
  return true
}
