import { perDocument } from '../../kernel/per-document.ts'
import type { SheetMotion } from '../drivers/driver.ts'
import { createOutletHolds, type Outlet } from './outlets.ts'
import { type EffectValues, type SnapLayout, valuesAt } from './values.ts'

const VARIABLES = { dim: '--drawer-dim', progress: '--drawer-progress', expand: '--drawer-expand' } as const
const KEYS = ['dim', 'progress', 'expand'] as const
const STACK = '--drawer-stack'
const SAMPLE_MS = 1000 / 60
const TIMELINE_STEPS = 60
const HOLD_MS = 1000

/** Lets animations interpolate the sheet's custom properties as numbers. */
export const registerVariables = perDocument((doc) => {
  for (const name of [...Object.values(VARIABLES), STACK]) {
    try {
      doc.defaultView?.CSS.registerProperty({ name, syntax: '<number>', inherits: false, initialValue: '0' })
    } catch {
      // The page has registered it already.
    }
  }
})

interface EffectTargets {
  sheet: HTMLElement
  /** The element that dims the page. */
  backdrop?(): HTMLElement | null | undefined
  /** The element whose `::backdrop` dims the page. */
  dimmed?: HTMLElement | undefined
  /** The sheets below this one. The nearest comes first. */
  ancestors(): readonly HTMLElement[]
  outlets?(): readonly Outlet[]
  /** Darkens the colours of the system's bars. */
  themeColor?(dim: number): void
}

interface SheetEffects {
  configure(layout: SnapLayout): void
  /** Shows the surroundings for an extent at once. */
  apply(extent: number, options?: { rest?: boolean }): void
  /** Lets the surroundings follow a motion without script. */
  play(motion: SheetMotion): void
  /** Moves the start of the motion that plays. */
  sync(startTime: number): void
  destroy(): void
}

function sample(motion: SheetMotion, layout: SnapLayout): EffectValues[] {
  const isSettle = motion.type === 'settle'
  const count = isSettle ? Math.max(1, Math.ceil(motion.duration / SAMPLE_MS)) : TIMELINE_STEPS
  const end = isSettle ? motion.duration : 1
  return Array.from({ length: count + 1 }, (_, i) => valuesAt(motion.extentAt((i * end) / count), layout))
}

/** Dims the page behind a sheet, and tells style sheets by custom properties how far it is open. */
export function createSheetEffects({
  sheet,
  backdrop = () => undefined,
  dimmed,
  ancestors,
  outlets = () => [],
  themeColor,
}: EffectTargets): SheetEffects {
  registerVariables(sheet.ownerDocument)
  let layout: SnapLayout = { snapExtents: [], undimmedIndex: -1 }
  const running: Animation[] = []
  // A pseudo-element has no inline style, so a paused animation holds its opacity.
  const hold = dimmed?.animate(
    { opacity: [0, 1] },
    { duration: HOLD_MS, fill: 'both', pseudoElement: '::backdrop' },
  )
  hold?.pause()
  const outletHolds = createOutletHolds(outlets)
  /** What has got the custom properties. */
  const followers = new Set([sheet])

  function stop() {
    for (const animation of running.splice(0)) animation.cancel()
  }

  function writeStack(progress: number) {
    for (const [depth, el] of ancestors().entries()) el.style.setProperty(STACK, String(depth + progress))
  }

  function write(values: EffectValues) {
    backdrop()?.style.setProperty('opacity', String(values.dim))
    if (hold) hold.currentTime = values.dim * HOLD_MS
    for (const { element } of outlets()) followers.add(element)
    for (const el of followers)
      for (const key of KEYS) el.style.setProperty(VARIABLES[key], String(values[key]))
    outletHolds.write(values)
    writeStack(values.progress)
  }

  return {
    configure(next) {
      layout = next
    },
    apply(extent, { rest = false } = {}) {
      stop()
      const values = valuesAt(extent, layout)
      write(values)
      if (rest) themeColor?.(values.dim)
    },
    play(motion) {
      stop()
      const samples = sample(motion, layout)
      const end = samples.at(-1)!
      // Written first, it stands below the animations, and stays when they are over.
      if (motion.type === 'settle') write(end)
      function animate(
        el: HTMLElement | null | undefined,
        keyframes: Record<string, (string | number)[]>,
        key: keyof EffectValues,
        pseudoElement?: string,
      ) {
        if (!el) return
        const easing = `linear(${samples.map((values) => values[key]).join(', ')})`
        const clock =
          motion.type === 'settle'
            ? { duration: Math.max(1, motion.duration) }
            : { timeline: motion.timeline }
        const timing = { ...clock, easing, fill: 'both' } as const
        const animation = el.animate(keyframes, pseudoElement ? { ...timing, pseudoElement } : timing)
        if (motion.type === 'settle') animation.startTime = motion.startTime
        running.push(animation)
      }
      const animateVariables = (el: HTMLElement) => {
        for (const key of KEYS) animate(el, { [VARIABLES[key]]: [0, 1] }, key)
      }
      animate(backdrop(), { opacity: [0, 1] }, 'dim')
      animate(dimmed, { opacity: [0, 1] }, 'dim', '::backdrop')
      animateVariables(sheet)
      for (const [depth, el] of ancestors().entries())
        animate(el, { [STACK]: [depth, depth + 1] }, 'progress')
      for (const { element, keyframes } of outlets()) {
        animateVariables(element)
        if (keyframes) animate(element, keyframes, 'expand')
      }
      if (motion.type === 'timeline') return
      themeColor?.(end.dim)
      const [first] = running
      first!.onfinish = () => {
        if (running[0] === first) stop()
      }
    },
    sync(startTime) {
      for (const animation of running) animation.startTime = startTime
    },
    destroy() {
      stop()
      hold?.cancel()
      outletHolds.release()
      backdrop()?.style.removeProperty('opacity')
      for (const el of followers) for (const name of Object.values(VARIABLES)) el.style.removeProperty(name)
      writeStack(0)
    },
  }
}
