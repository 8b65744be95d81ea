/*
 * Builds a segmented control whose highlight is drawn as a lens while it moves or is held. The
 * caller owns the value: a click, a key or the end of a drag only asks for another one through
 * `onValueChange`. After each render a layout effect calls `follow`, which sends the lens to the
 * tab that is now chosen.
 */
import { type ReactNode, useLayoutEffect } from 'react'
import {
  SegmentedControl,
  SegmentedControlIndicator,
  SegmentedControlItem,
} from '../../kit/choices/segmented-control.tsx'
import { classNames } from '../../kit/class-names.ts'
import styles from './glass-tabs.module.css'
import { useMovingLens } from './use-moving-lens.tsx'

interface GlassTab<Value extends string> {
  value: Value
  label?: ReactNode
  icon?: ReactNode
  'aria-label'?: string
}

interface GlassTabsProps<Value extends string> {
  options: readonly GlassTab<Value>[]
  value: Value
  /**
   * `NoInfer` lets only `options` and `value` settle the type, so a handler can't widen it.
   */
  onValueChange(value: NoInfer<Value>): void
  orientation?: 'horizontal' | 'vertical'
  size?: 'sm' | 'md'
  /** The name under which a form sends the choice. */
  name?: string
  disabled?: boolean
  className?: string
  highlightClassName?: string
  'aria-label'?: string
}

const HIGHLIGHT = { light: [1, 1, 1], dark: [0.34, 0.35, 0.38] } as const

const tabsIn = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('[role="radio"]')]
/**
 * Null when no option has the value, and the lens then has nowhere to go.
 */
const chosenIn = (root: HTMLElement) => root.querySelector<HTMLElement>('[aria-checked="true"]')

/** A row of choices, one of which is chosen. The highlight moves to a new choice as a lens of glass. */
export function GlassTabs<Value extends string>({
  options,
  value,
  onValueChange,
  orientation = 'horizontal',
  size = 'md',
  className,
  highlightClassName,
  ...props
}: GlassTabsProps<Value>) {
  // Passing `tabsIn` is what allows dragging: on release the hook clicks the nearest tab. On the
  // first render `follow` runs before the lens is attached, and the hook wakes the lens itself
  // afterwards.
  const lens = useMovingLens(chosenIn, HIGHLIGHT, tabsIn)
  // Any render may have moved the chosen tab.
  useLayoutEffect(() => lens.follow())

  // A null from the control is dropped. The canvas has to be a direct child, because the hook
  // takes the parent of the canvas as the root in which it looks for tabs.
  return (
    <SegmentedControl
      className={classNames(styles.tabs, className)}
      data-orientation={orientation}
      data-size={size}
      orientation={orientation}
      value={value}
      onValueChange={(next) => next !== null && onValueChange(next as Value)}
      {...props}
    >
      <SegmentedControlIndicator
        className={classNames(styles.highlight, highlightClassName)}
        aria-hidden="true"
      />
      {options.map(({ value: each, label, icon, 'aria-label': ariaLabel }) => (
        <SegmentedControlItem key={each} value={each} className={styles.tab} aria-label={ariaLabel}>
          {icon}
          {label}
        </SegmentedControlItem>
      ))}
      {lens.canvas}
    </SegmentedControl>
  )
}
