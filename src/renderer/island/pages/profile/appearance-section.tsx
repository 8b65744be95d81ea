/*
 * Lets the user choose between dark and light. The selection starts from the theme that the
 * document root carries and then follows both the user's pick and changes reported by the bridge,
 * where an unknown value counts as dark.
 */
import { useEffect, useState } from 'react'
import { isTheme, type Theme } from '../../../../shared/ipc/settings.ts'
import { SettingsSelect } from '../rows/menu.tsx'
import { SettingsRow } from '../rows/row.tsx'

const THEMES = [
  { value: 'dark', label: 'Dark' },
  { value: 'light', label: 'Light' },
] as const

const shownTheme = (): Theme => (document.documentElement.dataset.theme === 'light' ? 'light' : 'dark')

export function AppearanceSection() {
  const [theme, setTheme] = useState(shownTheme)
  useEffect(() => window.jarn.onThemeChanged((next) => setTheme(isTheme(next) ? next : 'dark')), [])

  function pick(next: Theme): void {
    // Set first, so the control shows the pick without waiting for the call to finish.
    setTheme(next)
    window.jarn.setTheme(next).catch(() => {})
  }
  return (
    <SettingsRow
      icon="theme"
      tint="gray"
      title="Appearance"
      control={<SettingsSelect label="Appearance" value={theme} options={THEMES} onChange={pick} />}
    />
  )
}
