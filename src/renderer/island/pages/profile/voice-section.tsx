/*
 * Shows the voice choice and settles between three sources: the copy on this computer, the
 * account's settings and the user's pick. Before a pick, either stored value may set the row.
 * After it, wasPicked keeps late answers from turning the choice back. A pick is sent to both
 * stores.
 */
import { useEffect, useRef, useState } from 'react'
import { isVoiceStyle, type VoiceStyle } from '../../../../shared/ipc/settings.ts'
import { setUserProps, trackTyped } from '../../../shared/analytics/track.ts'
import type { PanelPageProps } from '../../panel/dashboard-pages.tsx'
import { SettingsSelect } from '../rows/menu.tsx'
import { SettingsRow } from '../rows/row.tsx'

const VOICES = [
  { value: 'chill', label: 'Chill' },
  { value: 'energetic', label: 'Energetic' },
] as const

/** The voice follows the account, and this computer keeps a copy. */
export function VoiceSection({ settings, save }: PanelPageProps) {
  const [voice, setVoice] = useState<VoiceStyle>('energetic')
  // A ref, because the promise callback from the first render has to see a pick made later.
  const wasPicked = useRef(false)

  useEffect(() => {
    window.jarn.getVoice().then(
      (stored) => isVoiceStyle(stored) && !wasPicked.current && setVoice(stored),
      () => {},
    )
  }, [])
  useEffect(() => {
    const style = settings?.voiceStyle
    if (!style || wasPicked.current) return
    setVoice(style)
    // Brings the local copy in line with the account, without the preview that a pick asks for.
    window.jarn.setVoice(style).catch(() => {})
  }, [settings])

  function pick(style: VoiceStyle): void {
    wasPicked.current = true
    setVoice(style)
    trackTyped('voice_picked', { voice: style, surface: 'dashboard' })
    setUserProps({ voice_style: style })
    window.jarn.setVoice(style, { preview: true }).catch(() => {})
    save({ voiceStyle: style })
  }
  return (
    <SettingsRow
      icon="voice"
      tint="purple"
      title="Voice"
      about="How Jarn sounds when it speaks."
      control={<SettingsSelect label="Voice" value={voice} options={VOICES} onChange={pick} />}
    />
  )
}
