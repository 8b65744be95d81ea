import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import { CheckIcon } from '../../../shared/icons/line-icons.tsx'
import { GlassPopoverContent } from '../../../ui/glass/popover/glass-popover-content.tsx'
import { GlassSwap } from '../../../ui/glass/surfaces/glass-swap.tsx'
import { BareButton, Button } from '../../../ui/kit/controls/button.tsx'
import { ignoreHeldEnter, isFurtherClick } from '../../../ui/kit/controls/rest-of-press.ts'
import { Popover, PopoverTrigger } from '../../../ui/kit/popups/popover.tsx'
import { SettingsGlyph, type SettingsIconName } from './icons.tsx'
import styles from './rows.module.css'

interface MenuItem {
  key: string
  label: string
  icon?: SettingsIconName | undefined
  danger?: boolean | undefined
  /** Makes the item a choice among the others. */
  checked?: boolean
  onPick(): void
}

interface MenuProps {
  label: string
  items: MenuItem[]
  trigger(): ReactNode
}

/** Moves the focus among the items, also by their first letter. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('[role^="menuitem"]')]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const startsWithKey = ({ textContent }: HTMLElement) =>
    textContent?.toLowerCase().startsWith(event.key.toLowerCase())
  const next = {
    ArrowDown: items[(at + 1) % items.length],
    ArrowUp: items.at(at <= 0 ? -1 : at - 1),
    Home: items[0],
    End: items.at(-1),
  }[event.key]
  const target = next ?? (/^\S$/.test(event.key) && [...items.slice(at + 1), ...items].find(startsWithKey))
  if (!target) return
  event.preventDefault()
  target.focus()
}

function Menu({ label, items, trigger }: MenuProps) {
  const [open, setOpen] = useState(false)
  const first = Math.max(
    0,
    items.findIndex(({ checked }) => checked),
  )

  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger
        aria-haspopup="menu"
        render={trigger() as never}
        onKeyDown={(event: KeyboardEvent) => {
          ignoreHeldEnter(event)
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
          event.preventDefault()
          setOpen(true)
        }}
      />
      <GlassPopoverContent
        role="menu"
        aria-label={label}
        over="edge"
        align="end"
        className={styles.menu}
        initialFocus="[data-autofocus]"
        onKeyDown={(event: KeyboardEvent<HTMLElement>) => {
          ignoreHeldEnter(event)
          moveFocus(event)
        }}
      >
        {items.map(({ key, label: text, icon, danger, checked, onPick }, index) => (
          <BareButton
            key={key}
            role={checked === undefined ? 'menuitem' : 'menuitemradio'}
            aria-checked={checked}
            tabIndex={-1}
            className={classNames(styles.menuItem, danger && styles.danger)}
            data-autofocus={index === first ? '' : undefined}
            onPointerMove={({ currentTarget }) => currentTarget.focus()}
            onClick={(event) => {
              // The menu lies over its button, so the double click that opened it ends here.
              if (isFurtherClick(event)) return
              setOpen(false)
              onPick()
            }}
          >
            {checked !== undefined && <span className={styles.check}>{checked && <CheckIcon />}</span>}
            {icon && <SettingsGlyph name={icon} />}
            {text}
          </BareButton>
        ))}
      </GlassPopoverContent>
    </Popover>
  )
}

interface SelectOption<Value> {
  value: Value
  label: string
}

interface SettingsSelectProps<Value> {
  label: string
  value: Value
  options: readonly SelectOption<Value>[]
  disabled?: boolean
  onChange(value: Value): void
}

/** A pop-up button that shows the current option and opens a menu of all. */
export function SettingsSelect<Value extends string | number>(props: SettingsSelectProps<Value>) {
  const { label, value, options, disabled, onChange } = props
  const current = options.find((option) => option.value === value)?.label ?? ''
  return (
    <Menu
      label={label}
      items={options.map((option) => ({
        key: String(option.value),
        label: option.label,
        checked: option.value === value,
        onPick: () => option.value !== value && onChange(option.value),
      }))}
      trigger={() => (
        <Button small className={styles.select} disabled={disabled} aria-label={`${label}: ${current}`}>
          <GlassSwap>{current}</GlassSwap>
          <SettingsGlyph name="chevrons-up-down" />
        </Button>
      )}
    />
  )
}

export interface MenuAction {
  key: string
  label: string
  icon?: SettingsIconName
  danger?: boolean
  run(): void
}

/** A round button that opens a menu of actions. */
export const SettingsMenu = ({ label, actions }: { label: string; actions: readonly MenuAction[] }) => (
  <Menu
    label={label}
    items={actions.map(({ run, ...action }) => ({ ...action, onPick: run }))}
    trigger={() => (
      <Button tone="plain" small className={styles.round} aria-label={label} title={label}>
        <SettingsGlyph name="ellipsis" />
      </Button>
    )}
  />
)
