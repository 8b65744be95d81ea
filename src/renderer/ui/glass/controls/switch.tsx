import { BareSwitch } from '../../kit/choices/switch.tsx'
import styles from './switch.module.css'

interface SwitchProps {
  /** The accessible name: the title of the row that the switch is in. */
  label: string
  size?: 'sm' | 'md'
  checked: boolean
  /** A disabled switch keeps the focus, because rows disable it while they save. */
  disabled?: boolean
  /** Asks for a new state. The switch shows `checked` until the page passes another one. */
  onChange(checked: boolean): void
}

export function Switch({ label, size = 'md', checked, disabled, onChange }: SwitchProps) {
  return (
    <BareSwitch
      className={styles.switch}
      data-size={size}
      aria-label={label}
      checked={checked}
      disabled={disabled}
      focusableWhenDisabled
      onCheckedChange={onChange}
    >
      <span className={styles.thumb} />
    </BareSwitch>
  )
}
