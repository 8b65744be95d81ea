import type { ReactNode } from 'react'
import { SettingsIcon, type SettingsIconName, type SettingsTint } from './icons.tsx'
import styles from './rows.module.css'

export interface RowText {
  icon: SettingsIconName
  tint: SettingsTint
  title: string
  /** One sentence under the title. */
  about?: ReactNode
}

interface SettingsRowProps extends RowText {
  /** The control at the row's end. */
  control?: ReactNode
  /** Stands under the row's text, such as a list or an error. */
  children?: ReactNode
}

export const SettingsRow = ({ icon, tint, title, about, control, children }: SettingsRowProps) => (
  <div className={styles.row}>
    <SettingsIcon name={icon} tint={tint} />
    <div className={styles.text}>
      <h3>{title}</h3>
      {about && <p>{about}</p>}
    </div>
    {control && <div className={styles.control}>{control}</div>}
    {children && <div className={styles.below}>{children}</div>}
  </div>
)
