/*
 * Renders a popover whose content is a list of buttons with menu roles, built from an array of
 * items and a trigger element. One `open` state is shared by the popover, the arrow keys on the
 * trigger and the items. The real DOM focus marks the current item: the pointer, the arrow keys
 * and typed letters all move it, so no index is kept in state.
 */
import { Check } from 'lucide-react'
import { type KeyboardEvent, type ReactElement, type ReactNode, useState } from 'react'
import { moveFocus } from '../../kit/choices/move-focus.ts'
import { classNames } from '../../kit/class-names.ts'
import { BareButton } from '../../kit/controls/button.tsx'
import { ignoreHeldEnter, isFurtherClick } from '../../kit/controls/rest-of-press.ts'
import { Popover, PopoverTrigger } from '../../kit/popups/popover.tsx'
import { GlassPopoverContent } from './glass-popover-content.tsx'
import styles from './menu.module.css'

/**
 * Matches by prefix, so that it finds both `menuitem` and `menuitemradio`, the two roles that
 * `Menu` gives to its items.
 */
const ITEMS = '[role^="menuitem"]'

/**
 * Without `checked` an item is a plain action. With `checked: false` it is still a radio item, and
 * gets the span for the check mark without the mark in it.
 */
export interface MenuItem {
  /**
   * Has to be unique within the list, as it becomes the React key.
   */
  key: string
  label: string
  icon?: ReactNode
  danger?: boolean | undefined
  /** Makes the item a choice among the others. */
  checked?: boolean
  onPick(): void
}

interface MenuProps {
  label: string
  items: readonly MenuItem[]
  /** The button that opens it. */
  trigger: ReactElement
}

/** Moves the focus to the next item that begins with the typed letter. */
function findByLetter({ key, currentTarget }: KeyboardEvent<HTMLElement>): void {
  // Named keys such as `Enter` are longer than one character, and the space bar gives whitespace,
  // so neither starts a search.
  if (!/^\S$/.test(key)) return
  const items = [...currentTarget.querySelectorAll<HTMLElement>(ITEMS)]
  const at = items.indexOf(document.activeElement as HTMLElement)
  // The items after the focused one come first and then all of them, so the search wraps around.
  // With Copy, Cut and Paste and the focus on Copy, "c" finds Cut, and "c" again finds Copy. If no
  // item has the focus, `at` is -1 and the search starts at the top.
  const found = [...items.slice(at + 1), ...items].find(({ textContent }) =>
    textContent.toLowerCase().startsWith(key.toLowerCase()),
  )
  found?.focus()
}

/** A list of actions or choices below or above the button that opens it. */
export function Menu({ label, items, trigger }: MenuProps) {
  const [open, setOpen] = useState(false)
  // The first checked item is marked for the initial focus. `findIndex` gives -1 if none is
  // checked, which becomes 0 here, the first item.
  const first = Math.max(
    0,
    items.findIndex(({ checked }) => checked),
  )

  return (
    <Popover
      open={open}
      onOpenChange={(next, { event }) => {
        // A mouse event that `isFurtherClick` recognises leaves the menu as it is. Changes that
        // come from keys pass.
        if (!(event instanceof MouseEvent && isFurtherClick(event))) setOpen(next)
      }}
    >
      <PopoverTrigger
        aria-haspopup="menu"
        render={trigger as never}
        onKeyDown={(event: KeyboardEvent) => {
          ignoreHeldEnter(event)
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
          // Keeps the arrow key from also scrolling the page.
          event.preventDefault()
          setOpen(true)
        }}
      />
      <GlassPopoverContent
        role="menu"
        aria-label={label}
        align="end"
        opening="menu"
        className={styles.menu}
        initialFocus="[data-autofocus]"
        onKeyDown={(event: KeyboardEvent<HTMLElement>) => {
          ignoreHeldEnter(event)
          moveFocus(event, ITEMS, { orientation: 'vertical', loop: true })
          findByLetter(event)
        }}
      >
        {items.map(({ key, label: text, icon, danger, checked, onPick }, index) => (
          <BareButton
            key={key}
            role={checked === undefined ? 'menuitem' : 'menuitemradio'}
            aria-checked={checked}
            tabIndex={-1}
            className={classNames(styles.item, danger && styles.danger)}
            data-autofocus={index === first ? '' : undefined}
            onPointerMove={({ currentTarget }) => currentTarget.focus()}
            onClick={() => {
              // The closing is queued before the callback runs, so the menu closes even if
              // `onPick` throws.
              setOpen(false)
              onPick()
            }}
          >
            {checked !== undefined && (
              <span className={styles.check}>{checked && <Check size={12} aria-hidden="true" />}</span>
            )}
            {icon}
            {text}
          </BareButton>
        ))}
      </GlassPopoverContent>
    </Popover>
  )
}
