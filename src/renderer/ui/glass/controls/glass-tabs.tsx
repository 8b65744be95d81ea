import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { Radio, RadioGroup } from '../../kit/choices/radio-group.tsx'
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
  onValueChange(value: NoInfer<Value>): void
  orientation?: 'horizontal' | 'vertical'
  size?: 'sm' | 'md'
  /** The name under which a form sends the choice. */
  name?: string
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

const HIGHLIGHT = { light: [1, 1, 1], dark: [0.34, 0.35, 0.38] } as const

const tabsIn = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('[role="radio"]')]
const chosenIn = (root: HTMLElement) => root.querySelector<HTMLElement>('[aria-checked="true"]')

/** A row of choices, one of which is chosen. The highlight moves to a new choice as a lens of glass. */
export function GlassTabs<Value extends string>({
  options,
  value,
  onValueChange,
  orientation = 'horizontal',
  size = 'md',
  className,
  ...props
}: GlassTabsProps<Value>) {
  const root = useRef<HTMLDivElement>(null)
  const lens = useMovingLens(chosenIn, HIGHLIGHT, tabsIn)

  /** Puts the highlight under the chosen tab. */
  const place = useEffectEvent(() => {
    const tab = chosenIn(root.current!)
    if (!tab) return
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = tab
    for (const [side, pixels] of Object.entries({ left, top, width, height }))
      root.current!.style.setProperty(`--${side}`, `${pixels}px`)
    lens.follow()
  })
  const order = options.map((option) => option.value).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tabs and their places depend on it
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => place())
    for (const each of [root.current!, ...tabsIn(root.current!)]) observer.observe(each)
    return () => observer.disconnect()
  }, [order])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen tab depends on it
  useLayoutEffect(() => place(), [value])

  return (
    <RadioGroup
      ref={root}
      className={classNames(styles.tabs, className)}
      data-orientation={orientation}
      data-size={size}
      orientation={orientation}
      value={value}
      onValueChange={(next) => next !== null && onValueChange(next as Value)}
      {...props}
    >
      <span className={styles.highlight} aria-hidden="true" />
      {options.map(({ value: each, label, icon, 'aria-label': ariaLabel }) => (
        <Radio key={each} value={each} className={styles.tab} aria-label={ariaLabel}>
          {icon}
          {label}
        </Radio>
      ))}
      {lens.canvas}
    </RadioGroup>
  )
}
