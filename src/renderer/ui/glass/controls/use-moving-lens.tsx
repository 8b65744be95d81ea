import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { clamp } from '../../../../shared/util/clamp.ts'
import { on, releaseAll } from '../../kit/kernel/events.ts'
import { sourceOf } from '../../kit/kernel/source.ts'
import type { Rgb, Shape } from '../engine/lens.ts'
import { DISABLED } from '../engine/light-presses.ts'
import { attachMovingLens } from '../engine/moving-lens.ts'
import layer from '../surfaces/glass-layer.module.css'
import { GlassStyles } from '../surfaces/glass-styles.tsx'
import { type Tone, toneOf } from '../surfaces/materials.ts'

interface MovingLens {
  /** A child of the control's root. */
  canvas: ReactNode
  /** Lets the lens follow the chosen part, which may have moved. */
  follow(): void
}

const boxOf = (part: HTMLElement): Shape => {
  const [hx, hy] = [part.offsetWidth / 2, part.offsetHeight / 2]
  return { x: part.offsetLeft + hx, y: part.offsetTop + hy, hx, hy, radius: Math.min(hx, hy) }
}

/** A pointer that moves less has not begun to drag. */
const DRAG_PX = 4
/** After this time on another choice, the lens appears there. */
const HOLD_MS = 350

interface Point {
  x: number
  y: number
}

/** The shape of the choice that is nearest to a point, moved to the point as far as the row or column of choices goes. */
function draggedTo({ x, y }: Point, choices: HTMLElement[]): { choice: HTMLElement; shape: Shape } {
  const all = choices.map((choice) => ({ choice, shape: boxOf(choice) }))
  const [first, last] = [all[0]!.shape, all.at(-1)!.shape]
  const at = { x: clamp(x, first.x, last.x), y: clamp(y, first.y, last.y) }
  const distance = ({ shape }: { shape: Shape }) => Math.hypot(shape.x - at.x, shape.y - at.y)
  const { choice, shape } = all.reduce((a, b) => (distance(b) < distance(a) ? b : a))
  return { choice, shape: { ...shape, ...at } }
}

/**
 * Draws the chosen part of a control as a lens of glass while it moves or is held. `partOf` returns the part, whose
 * offset parent is the control. With `choicesOf` the lens can be dragged to another of these parts, which is then clicked.
 * It also appears on one that is held.
 */
export function useMovingLens(
  partOf: (root: HTMLElement) => HTMLElement | null,
  colors: Record<Tone, Rgb>,
  choicesOf: (root: HTMLElement) => HTMLElement[] = () => [],
): MovingLens {
  const canvas = useRef<HTMLCanvasElement>(null)
  const lens = useRef<ReturnType<typeof attachMovingLens>>(undefined)
  const findPart = useEffectEvent(partOf)
  const findChoices = useEffectEvent(choicesOf)
  const colorFor = useEffectEvent((element: Element) => colors[toneOf(element)])

  useEffect(() => {
    const element = canvas.current!.parentElement!
    let held: { from: Point; at?: Point } | undefined
    /** A press on another choice than the chosen one. */
    let waiting: { from: Point; timer: ReturnType<typeof setTimeout> } | undefined
    const inElement = ({ clientX, clientY }: PointerEvent): Point => {
      const { left, top } = element.getBoundingClientRect()
      return { x: clientX - left, y: clientY - top }
    }
    function stopWaiting() {
      clearTimeout(waiting?.timer)
      waiting = undefined
    }
    /** Lets the lens appear under the pointer. */
    function appear(from: Point, at: Point) {
      stopWaiting()
      held = { from, at }
      lens.current?.place()
    }
    function release() {
      stopWaiting()
      held = undefined
      lens.current?.wake()
    }
    lens.current = attachMovingLens(canvas.current!, element, {
      target() {
        const choices = findChoices(element)
        if (held?.at && choices.length > 0) return draggedTo(held.at, choices).shape
        const part = findPart(element)
        return part ? boxOf(part) : undefined
      },
      color: () => colorFor(element),
      heldAt: () => held?.at ?? held?.from,
      front: () => ({
        parts: findChoices(element),
        ink: getComputedStyle(findPart(element) ?? element).color,
      }),
    })
    lens.current?.wake()
    const stop = releaseAll([
      on(element, 'pointerdown', (event) => {
        const target = event.target as Element
        const isLocked = element.matches(`${DISABLED}, [data-readonly]`)
        if (event.button !== 0 || isLocked || target.closest(DISABLED)) return
        const from = inElement(event)
        if (findPart(element)?.contains(target)) {
          held = { from }
          lens.current?.wake()
        } else if (findChoices(element).some((choice) => choice.contains(target))) {
          stopWaiting()
          waiting = { from, timer: setTimeout(() => appear(from, from), HOLD_MS) }
        }
      }),
      on(document, 'pointermove', (event) => {
        const at = inElement(event)
        if (waiting && Math.hypot(at.x - waiting.from.x, at.y - waiting.from.y) >= DRAG_PX)
          appear(waiting.from, at)
        if (!held) return
        if (!held.at && Math.hypot(at.x - held.from.x, at.y - held.from.y) < DRAG_PX) return
        held.at = at
        lens.current?.wake()
      }),
      on(document, 'pointerup', () => {
        const choices = findChoices(element)
        if (held?.at && choices.length > 0) draggedTo(held.at, choices).choice.click()
        release()
      }),
      on(document, 'pointercancel', release),
      stopWaiting,
      lens.current?.release,
    ])
    return () => {
      stop()
      lens.current = undefined
    }
  }, [])

  return {
    canvas: (
      <>
        <GlassStyles />
        {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus */}
        <canvas ref={canvas} className={layer.lens} data-glass-skip="" aria-hidden="true" hidden />
      </>
    ),
    follow() {
      // After a key the highlight is in its new place at once.
      const isByKey = sourceOf() === 'keyboard'
      canvas.current!.parentElement!.toggleAttribute('data-glass-by-key', isByKey)
      if (isByKey) lens.current?.place()
      else lens.current?.wake()
    },
  }
}
