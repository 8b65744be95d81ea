import type { ReactNode } from 'react'
import { withClass } from '../../kit/class-names.ts'
import { BareButton, type BareButtonProps } from '../../kit/controls/button.tsx'
import { GlassLayer } from '../surfaces/glass-layer.tsx'
import { GlassSwap } from '../surfaces/glass-swap.tsx'
import styles from './glass-button.module.css'

interface GlassButtonProps extends Omit<BareButtonProps, 'children'> {
  children?: ReactNode
  icon?: ReactNode
  size?: 'sm' | 'md' | 'lg'
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number
}

/** A button of glass. A new label or icon appears letter by letter. */
export const GlassButton = ({ children, icon, size = 'md', tint, className, ...props }: GlassButtonProps) => (
  <BareButton data-glass-host="" data-size={size} className={withClass(styles.button, className)} {...props}>
    <GlassLayer isPressable tint={tint} />
    {icon && <GlassSwap>{icon}</GlassSwap>}
    <span>
      <GlassSwap>{children}</GlassSwap>
    </span>
  </BareButton>
)
