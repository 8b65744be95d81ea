import type { ReactNode } from 'react'
import { Switch } from '../../../ui/glass/controls/switch.tsx'
import { type RowText, SettingsRow } from './row.tsx'

interface SwitchRowProps extends RowText {
  checked: boolean
  /** True while a change is under way, and where the feature is unavailable. */
  disabled?: boolean | undefined
  /** By default "On" or "Off". */
  tooltip?: string | undefined
  onChange(checked: boolean): void
  children?: ReactNode
}

export const SwitchRow = ({ checked, disabled, tooltip, onChange, ...row }: SwitchRowProps) => (
  <SettingsRow
    {...row}
    control={
      <span title={tooltip ?? (checked ? 'On' : 'Off')}>
        <Switch label={row.title} size="sm" checked={checked} disabled={disabled} onChange={onChange} />
      </span>
    }
  />
)
