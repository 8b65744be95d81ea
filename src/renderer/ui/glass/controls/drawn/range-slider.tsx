import { type ComponentProps, useState } from 'react'
import { clamp } from '../../../../../shared/util/clamp.ts'
import { Slider } from '../../../kit/choices/slider.tsx'
import { withClass } from '../../../kit/class-names.ts'
import { type SpringState, stepSpring } from '../../../motion/spring.ts'
import { pressedLens } from './pressed-lens.ts'
import styles from './range-slider.module.css'
import { drawTrack } from './track.ts'
import { useElementSize } from './use-element-size.ts'
import { useGlassCanvas } from './use-glass-canvas.ts'

const THUMB = { w: 18, h: 18 }
const PRESSED_THUMB = { w: 38, h: 26 }
const TRACK_PX = 4
/** The track reaches this far beyond the middle of the thumb at either end. */
const OVERHANG = THUMB.w / 2
const TRAVEL = { omega: 30, zeta: 1 }
const PRESS = { omega: 22, zeta: 0.65 }
/** How much longer the thumb gets while it travels, for each pixel per second. */
const STRETCH = 0.00003
const STRETCH_MAX = 0.04
/** How quickly the length follows the speed, for each second. */
const STRETCH_RATE = 18
/** How far the longest thumb lies behind its place, in pixels, as a multiple of its stretch. */
const LAG = 60

function createMotion(share: number) {
  const place: SpringState = { x: share, v: 0 }
  const press: SpringState = { x: 0, v: 0 }
  return { place, press, stretch: 0 }
}

interface DrawnTrackProps {
  /** The place of the thumb, from 0 to 1. */
  share: number
  isPressed: boolean
  /** How far the thumb can move, in pixels. */
  length: number
}

/** The canvas with the track and the thumb. */
function DrawnTrack({ share, isPressed, length }: DrawnTrackProps) {
  const [motion] = useState(() => createMotion(share))
  const { place, press } = motion
  const pressTarget = isPressed ? 1 : 0
  const isRtl = (root: HTMLElement) => getComputedStyle(root).direction === 'rtl'
  const { canvasRef } = useGlassCanvas({
    step(dt, still) {
      if (still) {
        Object.assign(place, { x: share, v: 0 })
        Object.assign(press, { x: pressTarget, v: 0 })
        motion.stretch = 0
        return false
      }
      const isTravelling = stepSpring(place, share, TRAVEL, dt)
      const stretch = clamp(place.v * length * STRETCH, -STRETCH_MAX, STRETCH_MAX)
      motion.stretch += (stretch - motion.stretch) * Math.min(1, dt * STRETCH_RATE)
      const isSwelling = stepSpring(press, pressTarget, PRESS, dt)
      return isTravelling || isSwelling || Math.abs(motion.stretch) > 0.0001
    },
    paint(ctx, root) {
      const colors = getComputedStyle(root)
      const track = {
        x: -OVERHANG,
        y: root.offsetHeight / 2,
        length: length + 2 * OVERHANG,
        height: TRACK_PX,
        fillEnd: place.x * length,
        track: colors.outlineColor,
        accent: colors.color,
      }
      ctx.save()
      if (isRtl(root)) {
        ctx.translate(length, 0)
        ctx.scale(-1, 1)
      }
      drawTrack(ctx, track)
      ctx.restore()
    },
    glass(root) {
      const { shape, optics } = pressedLens(press.x, THUMB, PRESSED_THUMB)
      const stretch = Math.abs(motion.stretch)
      const hy = shape.hy * (1 - 0.45 * stretch)
      const at = place.x * length - LAG * motion.stretch
      const x = isRtl(root) ? length - at : at
      return { body: { x, y: root.offsetHeight / 2, hx: shape.hx * (1 + stretch), hy, radius: hy }, optics }
    },
  })
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus
  return <canvas ref={canvasRef} className={styles.canvas} data-glass-skip="" aria-hidden="true" />
}

/** A slider with one thumb that glides to its value. While it is pressed, it is a large lens over the track. */
export function RangeSlider({
  className,
  ...props
}: Omit<ComponentProps<typeof Slider<number>>, 'children' | 'orientation' | 'ref'>) {
  const [ref, { width }] = useElementSize<HTMLDivElement>()
  return (
    <Slider {...props} ref={ref} className={withClass(styles.slider, className)}>
      {({ shares, dragging }) => <DrawnTrack share={shares[0]!} isPressed={dragging} length={width} />}
    </Slider>
  )
}
