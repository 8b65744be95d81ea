import { type CSSProperties, useState } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { ignoreHeldEnter, isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import styles from './panel.module.css'
import {
  nextTabPeek,
  type PanelTab,
  type TabPeekEvent,
  type TabPeekState,
  tabLabelWidth,
  tabRowWidth,
} from './tabs.ts'

interface TabRowProps {
  tabs: PanelTab[]
  /** The room for the tabs, in pixels. */
  width: number
  tour: string | null
  isOn(id: string): boolean
  onPress(id: string): void
}

/** All tabs carry their labels when those fit; otherwise only the open one and the one pointed at. */
export function TabRow({ tabs, width, tour, isOn, onPress }: TabRowProps) {
  const [peek, setPeek] = useState<TabPeekState>({ hover: null, focus: null })
  const peekOn = (id: string, event: TabPeekEvent) => setPeek((state) => nextTabPeek(state, id, event))
  const labels = tabs.map(({ label }) => label)
  const allLabelled = tabRowWidth(labels, () => true) <= width

  return (
    <div className={styles.tabs} role="tablist" aria-label="Pages" onKeyDown={ignoreHeldEnter}>
      {tabs.map(({ id, label, Icon }) => {
        const labelled = allLabelled || isOn(id)
        return (
          <Button
            key={id}
            tone="plain"
            role="tab"
            className={classNames(styles.tab, tour === id && 'notch-tour-hot')}
            aria-selected={isOn(id)}
            aria-label={labelled ? undefined : label}
            data-tour={id}
            onPointerEnter={() => peekOn(id, 'enter')}
            onPointerLeave={() => peekOn(id, 'leave')}
            onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && peekOn(id, 'focus')}
            onBlur={() => peekOn(id, 'blur')}
            onClick={(event) => !isFurtherClick(event) && onPress(id)}
          >
            <Icon width={16} height={16} strokeWidth={1.75} />
            <span
              aria-hidden={!labelled}
              data-out={labelled || (peek.hover ?? peek.focus) === id}
              style={{ '--tab-label-w': `${tabLabelWidth(label)}px` } as CSSProperties}
            >
              {label}
            </span>
          </Button>
        )
      })}
    </div>
  )
}
