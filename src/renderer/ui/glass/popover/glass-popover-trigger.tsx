import { Children, type ReactNode } from 'react'
import { PopoverTrigger } from '../../kit/popups/popover.tsx'
import type { PopupTriggerProps } from '../../kit/popups/popup-trigger.tsx'
import { Letters } from '../surfaces/glass-swap.tsx'

/** Lets the texts of a label appear letter by letter. */
const spellLabel = (label: ReactNode) =>
  Children.map(label, (child) =>
    typeof child === 'string' && child.trim() ? (
      <span data-glass-spelled="">
        <Letters text={child} />
      </span>
    ) : (
      child
    ),
  )

/** The trigger of a glass popover. Its label appears anew when the glass has gone back into it. */
export const GlassPopoverTrigger = ({
  children,
  ...props
}: Omit<PopupTriggerProps, 'children'> & { children?: ReactNode }) => (
  <PopoverTrigger {...props}>{spellLabel(children)}</PopoverTrigger>
)
