import { type ComponentProps, useMemo } from 'react'
import { classNames } from '../../kit/class-names.ts'
import type { Optics } from '../engine/lens.ts'
import styles from './glass-card.module.css'
import { GlassLayer } from './glass-layer.tsx'
import type { Tone } from './materials.ts'

const CARD_OPTICS = { rim: 20, refract: 30, gather: 0.06, shadowAlpha: 0 }
interface GlassCardProps extends ComponentProps<'div'> {
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number
  /** The frost, in CSS pixels. */
  blur?: number
  /** What lies behind moves all the time, such as a video. */
  live?: boolean
  /** What differs from the glass of other cards. */
  optics?: Partial<Record<Tone, Partial<Optics>>> | undefined
}

/** A panel of frosted glass. */
export function GlassCard({
  tint = 0.78,
  blur = 16,
  live = false,
  optics,
  className,
  children,
  ...props
}: GlassCardProps) {
  const look = useMemo(
    () => ({ light: { ...CARD_OPTICS, ...optics?.light }, dark: { ...CARD_OPTICS, ...optics?.dark } }),
    [optics],
  )
  return (
    <div data-glass-host="" className={classNames(styles.card, className)} {...props}>
      <GlassLayer tint={tint} blur={blur} isLive={live} optics={look} />
      <div className={styles.shadow} aria-hidden="true" />
      {children}
    </div>
  )
}
