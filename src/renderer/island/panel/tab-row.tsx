/*
 * Renders the tabs as buttons in a grid and moves the focus between them by key. The parent owns
 * which tab is on and what a press does; the row itself remembers just the last focused tab, to
 * know where the Tab key should land.
 */
import { type KeyboardEvent, useState } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { moveFocus } from '../../ui/kit/choices/move-focus.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { ignoreHeldEnter, isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import styles from './panel.module.css'
import type { PanelTab } from './tabs.ts'

/**
 * The length of a row for the arrow keys: below index 1 lies index 5.
 */
const COLUMNS = 4

interface TabRowProps {
  tabs: PanelTab[]
  tour: string | null
  isOn(id: string): boolean
  onPress(id: string): void
}

/** The names of the pages. They are one stop for Tab; the arrow keys move between them. */
export function TabRow({ tabs, tour, isOn, onPress }: TabRowProps) {
  const [focused, setFocused] = useState<string>()
  // Before any focus this is the first tab that is on, or else the first of the list. Exactly one
  // button gets tabIndex 0 from it.
  const stop = focused ?? (tabs.find(({ id }) => isOn(id)) ?? tabs[0])?.id

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    ignoreHeldEnter(event)
    moveFocus(event, '[role="tab"]', { orientation: 'both', columns: COLUMNS, loop: true })
  }

  return (
    <div className={styles.tabs} role="tablist" aria-label="Pages" onKeyDown={onKeyDown}>
      {tabs.map(({ id, label, Icon }) => (
        <Button
          key={id}
          tone="plain"
          role="tab"
          className={classNames(styles.tab, tour === id && 'notch-tour-hot')}
          tabIndex={id === stop ? 0 : -1}
          aria-selected={isOn(id)}
          data-tour={id}
          onFocus={() => setFocused(id)}
          onClick={(event) => !isFurtherClick(event) && onPress(id)}
        >
          <Icon width={16} height={16} strokeWidth={1.75} />
          {label}
        </Button>
      ))}
    </div>
  )
}
