import { createContext, type ReactElement, type ReactNode, use, useMemo, useState } from 'react'
import { usePart } from '../framework/use-part.tsx'
import { usePrimitive } from '../framework/use-primitive.tsx'
import type { ValuesOf } from '../kernel/kinds.ts'
import type { Side } from '../placement/compute-placement.ts'
import { createHoverGroup, type HoverGroup } from './hover.ts'
import styles from './tooltip.module.css'
import { tooltipPrimitive } from './tooltip-primitive.ts'

interface Group {
  hover: HoverGroup
  side: Side | undefined
}

export const TooltipGroupContext = createContext<Group | undefined>(undefined)

/** After the first tooltip of a group has opened, the others open at once. Every `IconButton` in it has one. */
export function TooltipGroup({ side, children }: { side?: Side; children: ReactNode }) {
  const [hover] = useState(createHoverGroup)
  const group = useMemo(() => ({ hover, side }), [hover, side])
  return <TooltipGroupContext value={group}>{children}</TooltipGroupContext>
}

interface TooltipProps extends Omit<ValuesOf<typeof tooltipPrimitive.options>, 'group'> {
  text: ReactNode
  /** The text is the control's name, which screen readers say anyway. */
  isName?: boolean
  /** The control that it explains. */
  children: ReactElement
}

/** Explains a control while the pointer rests on it, or when Tab reaches it. */
export function Tooltip({ text, isName, children, ...options }: TooltipProps) {
  const group = use(TooltipGroupContext)
  const handle = usePrimitive(tooltipPrimitive, { side: group?.side, ...options, group: group?.hover })
  const trigger = usePart(handle, 'trigger', { isName, render: children }, 'button')
  const content = usePart(handle, 'content', { className: styles.tooltip, children: text })
  return (
    <>
      {trigger}
      {content}
    </>
  )
}
