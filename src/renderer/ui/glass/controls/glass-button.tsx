import { Children, cloneElement, type ReactElement, type ReactNode } from 'react'
import { withClass } from '../../kit/class-names.ts'
import { BareButton, type BareButtonProps } from '../../kit/controls/button.tsx'
import { mergeProps, type Props } from '../../kit/framework/props.ts'
import { GlassLayer } from '../surfaces/glass-layer.tsx'
import { GlassSwap } from '../surfaces/glass-swap.tsx'
import { INK_GLASS } from '../surfaces/materials.ts'
import styles from './glass-button.module.css'

interface GlassButtonProps extends Omit<BareButtonProps, 'children'> {
  children?: ReactNode
  icon?: ReactNode
  iconPosition?: 'start' | 'end'
  /** "ink" marks the main action. */
  material?: 'clear' | 'ink'
  size?: 'sm' | 'md' | 'lg'
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number
  /** Lets the button follow a pointer that holds it, as on a rubber band. */
  pull?: boolean
  /** What lies on a drop of glass that comes out of the end of the button while `isDropletOut`. */
  droplet?: ReactNode
  isDropletOut?: boolean
  /** The button and its surroundings light up briefly when this changes, such as for a result that has arrived. */
  flash?: string | number
  /** How fast a new label appears. */
  tempo?: 'quick' | 'calm'
  /** Makes the one child a button of glass, such as a link. */
  asChild?: boolean
}

/** A button of glass. It swells for a new label, which appears letter by letter. */
export function GlassButton({
  children,
  icon,
  iconPosition = 'end',
  material = 'clear',
  size = 'md',
  tint,
  pull = true,
  droplet,
  isDropletOut = false,
  flash,
  tempo,
  asChild = false,
  className,
  ...props
}: GlassButtonProps) {
  const dropletState = isDropletOut ? 'apart' : 'home'
  const content = (label: ReactNode) => (
    <>
      <GlassLayer
        isPressable
        canPull={pull}
        tint={tint}
        greeting={typeof label === 'string' ? label : undefined}
        flash={flash}
        droplet={droplet === undefined ? undefined : dropletState}
        optics={material === 'ink' ? INK_GLASS : undefined}
      />
      {iconPosition === 'start' && <GlassSwap>{icon}</GlassSwap>}
      <span>
        <GlassSwap>{label}</GlassSwap>
      </span>
      {iconPosition === 'end' && <GlassSwap>{icon}</GlassSwap>}
      {droplet !== undefined && (
        <span data-glass-drop={dropletState} aria-hidden={!isDropletOut}>
          {droplet}
        </span>
      )}
    </>
  )
  const host = {
    'data-glass-host': '',
    'data-glass-tempo': tempo,
    'data-material': material,
    'data-size': size,
    ...props,
  }
  if (asChild) {
    const child = Children.only(children) as ReactElement<Props>
    const own = mergeProps({ ...host, className: styles.button }, { className }, child.props)
    return cloneElement(child, own, content(child.props.children as ReactNode))
  }
  return (
    <BareButton {...host} className={withClass(styles.button, className)}>
      {content(children)}
    </BareButton>
  )
}
