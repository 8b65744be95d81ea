import { useEffect, useEffectEvent, useRef } from 'react'
import type { PrivacyGateSettings } from '../../../../../shared/ipc/settings.ts'
import { PAGE_KEYS } from '../../../../../shared/kept/page-keys.ts'
import { asObject, parseJson } from '../../../../../shared/util/json.ts'
import type { UserSettings } from '../../../../shared/user-settings/user-settings.ts'

/** The account's values that this computer took over last. */
const TAKEN_KEY = PAGE_KEYS.accountGates.at
const GATES = ['screenCapture', 'axControl'] as const

/**
 * Applies the account's gates here when they change there. The user may have set this computer's own since.
 * `onApplied` receives the gates that are then in force. Call the returned function with each gate that the user sets:
 * the account's values may arrive later, and must not undo that.
 */
export function useAccountGates(
  settings: UserSettings | null,
  onApplied: (gates: PrivacyGateSettings) => void,
): (gate: keyof PrivacyGateSettings) => void {
  const setByUser = useRef(new Set<keyof PrivacyGateSettings>())
  const applied = useEffectEvent(onApplied)
  useEffect(() => {
    const taken = asObject(parseJson(localStorage.getItem(TAKEN_KEY) ?? '')) ?? {}
    const news: Partial<PrivacyGateSettings> = {}
    for (const gate of GATES) {
      const value = settings?.[gate]
      if (value !== undefined && value !== taken[gate]) news[gate] = value
    }
    if (Object.keys(news).length === 0) return
    const changes = { ...news }
    for (const gate of setByUser.current) delete changes[gate]
    window.jarnPrivacy.set(changes).then(
      (gates) => {
        localStorage.setItem(TAKEN_KEY, JSON.stringify({ ...taken, ...news }))
        applied(gates)
      },
      () => {},
    )
  }, [settings])
  return (gate) => void setByUser.current.add(gate)
}
