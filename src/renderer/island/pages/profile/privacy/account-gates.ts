import { useEffect, useEffectEvent } from 'react'
import type { PrivacyGateSettings } from '../../../../../shared/ipc/settings.ts'
import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { asObject, parseJson } from '../../../../../shared/util/json.ts'
import { listOf } from '../../../../../shared/util/present.ts'
import type { UserSettings } from '../../../../shared/user-settings/user-settings.ts'

/** The account's values that this computer took over last, and the gates that the user has set here since. */
const TAKEN_KEY = PAGE_KEYS.accountGates.at
const GATES = ['screenCapture', 'axControl'] as const

const storedGates = () => asObject(parseJson(localStorage.getItem(TAKEN_KEY) ?? '')) ?? {}

/**
 * Applies the account's gates here when they change there. The user may have set this computer's own since.
 * `onApplied` receives the gates that are then in force. Call the returned function with each gate that the user sets:
 * the account's values may arrive later, and must not undo that.
 */
export function useAccountGates(
  settings: UserSettings | null,
  onApplied: (gates: PrivacyGateSettings) => void,
): (gate: keyof PrivacyGateSettings) => void {
  const applied = useEffectEvent(onApplied)
  useEffect(() => {
    if (!settings) return
    const { setHere, ...taken } = storedGates()
    const news: Partial<PrivacyGateSettings> = {}
    for (const gate of GATES) {
      const value = settings[gate]
      if (value !== undefined && value !== taken[gate]) news[gate] = value
    }
    localStorage.setItem(TAKEN_KEY, JSON.stringify(taken))
    if (Object.keys(news).length === 0) return
    const changes = { ...news }
    for (const gate of GATES) if (listOf(setHere).includes(gate)) delete changes[gate]
    window.jarnPrivacy.set(changes).then(
      (gates) => {
        localStorage.setItem(TAKEN_KEY, JSON.stringify({ ...taken, ...news }))
        applied(gates)
      },
      () => {},
    )
  }, [settings])
  return (gate) => {
    const stored = storedGates()
    const setHere = [...new Set([...listOf(stored.setHere), gate])]
    localStorage.setItem(TAKEN_KEY, JSON.stringify({ ...stored, setHere }))
  }
}
