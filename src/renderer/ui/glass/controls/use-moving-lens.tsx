import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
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

/**
 * Draws the chosen part of a control as a lens of glass while it moves or is held. `partOf` returns the part, whose
 * offset parent is the control.
 */
export function useMovingLens(
  partOf: (root: HTMLElement) => HTMLElement | null,
  colors: Record<Tone, Rgb>,
): MovingLens {
  const canvas = useRef<HTMLCanvasElement>(null)
  const lens = useRef<ReturnType<typeof attachMovingLens>>(undefined)
  const findPart = useEffectEvent(partOf)
  const colorFor = useEffectEvent((element: Element) => colors[toneOf(element)])

  useEffect(() => {
    const element = canvas.current!.parentElement!
    let isHeld = false
    const hold = (next: boolean) => {
      isHeld = next
      lens.current?.wake()
    }
    lens.current = attachMovingLens(canvas.current!, element, {
      target() {
        const part = findPart(element)
        return part ? boxOf(part) : undefined
      },
      color: () => colorFor(element),
      isHeld: () => isHeld,
    })
    lens.current?.wake()
    const release = releaseAll([
      on(element, 'pointerdown', ({ target }) => {
        if (!element.matches(':disabled, [data-disabled]'))
          hold(findPart(element)?.contains(target as Node) ?? false)
      }),
      on(document, 'pointerup', () => hold(false)),
      on(document, 'pointercancel', () => hold(false)),
      lens.current?.release,
    ])
    return () => {
      release()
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
