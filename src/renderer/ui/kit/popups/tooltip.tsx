import type { ReactElement, ReactNode } from 'react'
import { usePart } from '../framework/use-part.tsx'
import { usePrimitive } from '../framework/use-primitive.tsx'
import type { ValuesOf } from '../kernel/kinds.ts'
import styles from './tooltip.module.css'
import { tooltipPrimitive } from './tooltip-primitive.ts'

interface TooltipProps extends ValuesOf<typeof tooltipPrimitive.options> {
  text: ReactNode
  /** The control that it explains. */
  children: ReactElement
}

/** Explains a control while the pointer rests on it, or when Tab reaches it. */
export function Tooltip({ text, children, ...options }: TooltipProps) {
  const handle = usePrimitive(tooltipPrimitive, options)
  const trigger = usePart(handle, 'trigger', { render: children }, 'button')
  const content = usePart(handle, 'content', { className: styles.tooltip, children: text })
  return (
    <>
      {trigger}
      {content}
    </>
  )
}
