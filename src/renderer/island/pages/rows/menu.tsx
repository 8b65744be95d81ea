/*
 * Builds two controls on the shared `Menu`: a select that marks the current option, and a round
 * button with a list of actions. Both map their own data to the `items` of `Menu` and put the work
 * into `onPick`. Neither keeps state, so the select shows a new choice only once its owner passes
 * a new `value`.
 */
import { Menu } from '../../../ui/glass/popover/menu.tsx'
import { GlassSwap } from '../../../ui/glass/surfaces/glass-swap.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { SettingsGlyph, type SettingsIconName } from './icons.tsx'
import styles from './rows.module.css'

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
  // A value that no option has gives an empty text, and the button's name then ends after the
  // colon.
  const current = options.find((option) => option.value === value)?.label ?? ''
  return (
    <Menu
      label={label}
      items={options.map((option) => ({
        key: String(option.value),
        label: option.label,
        checked: option.value === value,
        // Picking the option that is already chosen calls nothing, so an owner that stores each
        // change does not store the same value twice.
        onPick: () => option.value !== value && onChange(option.value),
      }))}
      trigger={
        <Button small className={styles.select} disabled={disabled} aria-label={`${label}: ${current}`}>
          <GlassSwap>{current}</GlassSwap>
          <SettingsGlyph name="chevrons-up-down" />
        </Button>
      }
    />
  )
}

/**
 * `run` becomes `onPick` and `icon` becomes an element; the other fields are spread into the item
 * under their own names.
 */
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
    items={actions.map(({ run, icon, ...action }) => ({
      ...action,
      icon: icon && <SettingsGlyph name={icon} />,
      onPick: run,
    }))}
    trigger={
      <Button tone="plain" small className={styles.round} aria-label={label} title={label}>
        <SettingsGlyph name="ellipsis" />
      </Button>
    }
  />
)
