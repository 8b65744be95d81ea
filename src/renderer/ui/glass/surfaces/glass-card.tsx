import type { ComponentProps } from 'react'
import { classNames } from '../../kit/class-names.ts'
import styles from './glass-card.module.css'
import { GlassLayer } from './glass-layer.tsx'

const CARD_OPTICS = { rim: 20, refract: 30, gather: 0.06, shadowAlpha: 0 }
const OPTICS = { light: CARD_OPTICS, dark: CARD_OPTICS }

interface GlassCardProps extends ComponentProps<'div'> {
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number
  /** The frost, in CSS pixels. */
  blur?: number
}

/** A panel of frosted glass. */
export const GlassCard = ({ tint = 0.78, blur = 16, className, children, ...props }: GlassCardProps) => (
  <div data-glass-host="" className={classNames(styles.card, className)} {...props}>
    <GlassLayer tint={tint} blur={blur} optics={OPTICS} />
    <div className={styles.shadow} aria-hidden="true" />
    {children}
  </div>
)
