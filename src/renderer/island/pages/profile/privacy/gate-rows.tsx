/*
 * Shows two switches for what Jarn may do here: see the screen and use the apps. A press shows at
 * once and is then confirmed by the gates that the bridge returns. Values from the user's account
 * can arrive through `useAccountGates` and land in the same state.
 */
import { useRef } from 'react'
import type { PrivacyGateSettings } from '../../../../../shared/ipc/settings.ts'
import type { UserSettings } from '../../../../shared/user-settings/user-settings.ts'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import { useAccountGates } from './account-gates.ts'

/** What Jarn may do on this computer, whatever the system allows it. */
export function GateRows({ settings }: { settings: UserSettings | null }) {
  // A change of nothing returns what is in force.
  const {
    value: gates,
    set,
    reload,
  } = useFetched<PrivacyGateSettings>(() => window.jarnPrivacy.set({}), {
    screenCapture: true,
    axControl: true,
  })
  // Counts the presses of both switches together, because each answer holds both gates.
  const presses = useRef(0)
  const noteSetByUser = useAccountGates(settings, set)

  // The press is noted first, so that account values that arrive later don't undo it. If the call
  // fails, the gates are read again, which takes back the early change.
  function change(gate: keyof PrivacyGateSettings, allowed: boolean): void {
    // Only the answer to the latest press counts. If press 2 comes before answer 1, then 1 is not
    // 2 and that answer is dropped; it would turn the second switch back for a moment.
    const press = ++presses.current
    noteSetByUser(gate)
    set((current) => ({ ...current, [gate]: allowed }))
    window.jarnPrivacy
      .set({ [gate]: allowed })
      .then((inForce) => press === presses.current && set(inForce), reload)
  }
  return (
    <>
      <SwitchRow
        icon="eye"
        tint="blue"
        title="See your screen"
        about={
          gates.screenCapture
            ? 'Jarn looks at your screen when an ask needs it.'
            : 'Paused. Jarn takes no pictures, and reads the text of an app only when you ask for it.'
        }
        checked={gates.screenCapture}
        onChange={(allowed) => change('screenCapture', allowed)}
      />
      <SwitchRow
        icon="pointer"
        tint="blue"
        title="Use your apps"
        about={
          gates.axControl
            ? 'Jarn reads your apps, clicks and types in them.'
            : 'Off. Jarn opens and closes apps, but neither clicks nor types in them.'
        }
        checked={gates.axControl}
        onChange={(allowed) => change('axControl', allowed)}
      />
    </>
  )
}
