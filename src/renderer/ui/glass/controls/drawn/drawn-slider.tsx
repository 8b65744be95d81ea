import { type ComponentProps, useState } from 'react'
import { clamp } from '../../../../../shared/util/clamp.ts'
import { Slider } from '../../../kit/choices/slider.tsx'
import { classNames } from '../../../kit/class-names.ts'
import { type SpringState, stepSpring } from '../../../motion/spring.ts'
import styles from './drawn-slider.module.css'
import { pressedLens } from './pressed-lens.ts'
import { drawTrack } from './track.ts'
import { useGlassCanvas } from './use-glass-canvas.ts'

const THUMB = { w: 18, h: 18 }
const PRESSED_THUMB = { w: 38, h: 26 }
const TRACK_PX = 4
/** The track reaches this far beyond the middle of the thumb at either end. */
const OVERHANG = THUMB.w / 2
const TRAVEL = { omega: 30, zeta: 1 }
const PRESS = { omega: 22, zeta: 0.65 }
/** How much longer the thumb gets while it travels, for each width of the track per second. */
const STRETCH = 0.03
const STRETCH_MAX = 0.12

function createMotion(share: number) {
  const place: SpringState = { x: share, v: 0 }
  const press: SpringState = { x: 0, v: 0 }
  return { place, press, isPressed: false }
}

/** A slider with one thumb that glides to its value. While it is pressed, it is a large lens over the track. */
export function DrawnSlider(props: Omit<ComponentProps<typeof Slider<number>>, 'children' | 'ref'>) {
  const { value, min = 0, max = 100, disabled, className } = props
  const share = clamp((value - min) / Math.max(max - min, Number.EPSILON), 0, 1)
  const [motion] = useState(() => createMotion(share))
  const { place, press } = motion

  /** Where the middle of the thumb is. */
  const thumbAt = (root: HTMLElement) => {
    const isRtl = getComputedStyle(root).direction === 'rtl'
    return (isRtl ? 1 - place.x : place.x) * root.offsetWidth
  }
  const { canvasRef, invalidate } = useGlassCanvas({
    step(dt, still) {
      const isPressed = motion.isPressed ? 1 : 0
      if (still) {
        Object.assign(place, { x: share, v: 0 })
        Object.assign(press, { x: isPressed, v: 0 })
        return false
      }
      const isTravelling = stepSpring(place, share, TRAVEL, dt)
      return stepSpring(press, isPressed, PRESS, dt) || isTravelling
    },
    paint(ctx, root) {
      const colors = getComputedStyle(root)
      const length = root.offsetWidth + 2 * OVERHANG
      const track = { x: -OVERHANG, y: root.offsetHeight / 2, length, height: TRACK_PX }
      const isRtl = colors.direction === 'rtl'
      ctx.save()
      if (isRtl) {
        ctx.translate(root.offsetWidth, 0)
        ctx.scale(-1, 1)
      }
      const fillEnd = place.x * root.offsetWidth
      drawTrack(ctx, { ...track, fillEnd, track: colors.outlineColor, accent: colors.color })
      ctx.restore()
    },
    glass(root) {
      const { shape, optics } = pressedLens(press.x, THUMB, PRESSED_THUMB)
      const stretch = Math.min(Math.abs(place.v) * STRETCH, STRETCH_MAX)
      const hy = shape.hy * (1 - 0.45 * stretch)
      return {
        body: { x: thumbAt(root), y: root.offsetHeight / 2, hx: shape.hx * (1 + stretch), hy, radius: hy },
        optics,
      }
    },
  })
  const setPressed = (isPressed: boolean) => {
    motion.isPressed = isPressed && !disabled
    invalidate()
  }
  return (
    <Slider
      {...props}
      className={classNames(styles.slider, className)}
      onPointerDownCapture={({ button }) => setPressed(button === 0)}
      onPointerUpCapture={() => setPressed(false)}
      onPointerCancelCapture={() => setPressed(false)}
    >
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus */}
      <canvas ref={canvasRef} className={styles.canvas} data-glass-skip="" aria-hidden="true" />
    </Slider>
  )
}
