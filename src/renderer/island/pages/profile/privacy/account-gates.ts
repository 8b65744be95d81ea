import { useEffect, useEffectEvent } from 'react'
import type { PrivacyGateSettings } from '../../../../../shared/ipc/settings.ts'
import { asObject, parseJson } from '../../../../../shared/util/json.ts'
import type { UserSettings } from '../../../../shared/user-settings/user-settings.ts'

/** The account's values that this computer took over last. */
const TAKEN_KEY = 'jarn.privacy.accountGates'
const GATES = ['screenCapture', 'axControl'] as const

/**
 * Applies the account's gates here when they change there. The user may have set this computer's own since.
 * `onApplied` receives the gates that are then in force.
 */
export function useAccountGates(
  settings: UserSettings | null,
  onApplied: (gates: PrivacyGateSettings) => void,
): void {
  const applied = useEffectEvent(onApplied)
  useEffect(() => {
    const taken = asObject(parseJson(localStorage.getItem(TAKEN_KEY) ?? '')) ?? {}
    const changes: Partial<PrivacyGateSettings> = {}
    for (const gate of GATES) {
      const value = settings?.[gate]
      if (value !== undefined && value !== taken[gate]) changes[gate] = value
    }
    if (Object.keys(changes).length === 0) return
    window.jarnPrivacy.set(changes).then(
      (gates) => {
        localStorage.setItem(TAKEN_KEY, JSON.stringify({ ...taken, ...changes }))
        applied(gates)
      },
      () => {},
    )
  }, [settings])
}
