/*
 * Animates a pill in when it mounts and out once `leaving` turns true, with the Web Animations
 * API. The element stays mounted during its exit, and `onGone` tells the owner when to remove it.
 * The two effects share the arrival animation through a ref, because the exit has to take over
 * from it. With reduced motion both are plain fades.
 */
import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { classNames } from '../../kit/class-names.ts'
import { springCurve } from '../../motion/spring-curve.ts'
import styles from './input-error.module.css'

/**
 * The pose out of place: the arrival starts from one and the exit ends in another.
 */
const away = (y: number, scale: number, blur: number): Keyframe => ({
  opacity: 0,
  transform: `translateY(${y}px) scale(${scale})`,
  filter: `blur(${blur}px)`,
})
const PLACED: Keyframe = { opacity: 1, transform: 'none', filter: 'none' }
const ARRIVAL = springCurve({ bounce: 0.2, visualDuration: 0.3 })
const FADE = { duration: 150, easing: 'ease-out' }

const isStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

interface ErrorPillProps {
  content: ReactNode
  leaving: boolean
  className: string | undefined
  /** Called when the pill has left. */
  onGone(): void
}

export function ErrorPill({ content, leaving, className, onGone }: ErrorPillProps) {
  const pill = useRef<HTMLDivElement>(null)
  const arrival = useRef<Animation>(undefined)
  const gone = useEffectEvent(onGone)

  useLayoutEffect(() => {
    const timing = isStill() ? FADE : { duration: ARRIVAL.ms, easing: ARRIVAL.easing }
    const from = isStill() ? { opacity: 0 } : away(-8, 0.9, 4)
    arrival.current = pill.current!.animate([from, isStill() ? { opacity: 1 } : PLACED], timing)
    return () => arrival.current!.cancel()
  }, [])

  useLayoutEffect(() => {
    if (!leaving) return
    // A pill that still arrives leaves from where it is.
    if (arrival.current!.playState === 'running') arrival.current!.commitStyles()
    // The pose so far is already in the inline style, so the pill doesn't jump when the arrival is
    // cancelled.
    arrival.current!.cancel()
    const timing = isStill() ? FADE : { duration: 180, easing: 'ease-in' }
    // With a single keyframe the exit starts from the current style. `fill` holds the end pose, or
    // the pill would flash up again before it is removed.
    const exit = pill.current!.animate([isStill() ? { opacity: 0 } : away(-4, 0.96, 3)], {
      ...timing,
      fill: 'forwards',
    })
    exit.onfinish = gone
    // Cancelling doesn't fire `onfinish`, so a pill that unmounts midway doesn't call `onGone`.
    return () => exit.cancel()
  }, [leaving])

  return (
    <div ref={pill} className={classNames(styles.pill, className)}>
      {content}
    </div>
  )
}
