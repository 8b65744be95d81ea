import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { clamp } from '../../../../shared/util/clamp.ts'
import { on, releaseAll } from '../../kit/kernel/events.ts'
import type { Rgb, Shape } from '../engine/lens.ts'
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
    const inElement = ({ clientX, clientY }: PointerEvent): Point => {
      const { left, top } = element.getBoundingClientRect()
      return { x: clientX - left, y: clientY - top }
    }
    function release() {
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
      isHeld: () => held !== undefined,
      front: () => ({
        parts: findChoices(element),
        ink: getComputedStyle(findPart(element) ?? element).color,
      }),
    })
    lens.current?.wake()
    const stop = releaseAll([
      on(element, 'pointerdown', (event) => {
        const isPart = findPart(element)?.contains(event.target as Node)
        if (!isPart || event.button !== 0 || element.matches(':disabled, [data-disabled]')) return
        held = { from: inElement(event) }
        lens.current?.wake()
      }),
      on(document, 'pointermove', (event) => {
        if (!held) return
        const at = inElement(event)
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
    follow: () => lens.current?.wake(),
  }
}
