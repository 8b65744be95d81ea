import { useState } from 'react'
import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { SwitchRow } from '../rows/switch-row.tsx'

const { at: MUTED_KEY } = PAGE_KEYS.speechMuted

/** Lets the user silence Jarn's voice on this computer. The character's page obeys the stored choice at once. */
export function SpeaksRow() {
  const [speaks, setSpeaks] = useState(() => localStorage.getItem(MUTED_KEY) !== '1')
  function change(next: boolean): void {
    if (next) localStorage.removeItem(MUTED_KEY)
    else localStorage.setItem(MUTED_KEY, '1')
    setSpeaks(next)
  }
  return (
    <SwitchRow
      icon="speaker"
      tint="blue"
      title="Speak aloud"
      about="When off, Jarn shows everything and says nothing."
      checked={speaks}
      onChange={change}
    />
  )
}
