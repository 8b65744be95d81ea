/*
 * Draws three settings rows: the talk keys, the knock and the headset microphone. The first two
 * read and write through bridge objects on window, so their values arrive asynchronously. The
 * microphone choice sits in localStorage and is read at the first render. The rows share no state
 * with one another.
 */
import { useState } from 'react'
import type { KnockState } from '../../../../shared/ipc/ptt.ts'
import { PTT_TRIGGER_LABEL, type PttTrigger, pttTriggersOn } from '../../../../shared/voice/ptt-trigger.ts'
import { ALLOW_BLUETOOTH_MIC_KEY } from '../../../shared/microphone/choice/mic-chooser.ts'
import { IS_WIN, ownLine } from '../../../shared/platform-wording.ts'
import { SettingsSelect } from '../rows/menu.tsx'
import { SettingsRow } from '../rows/row.tsx'
import { SwitchRow } from '../rows/switch-row.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { useSetting } from '../rows/use-setting.ts'

/**
 * Built once, when the module loads. Its first entry is the starting value that TalkKeysRow hands
 * to useSetting, so the list must not be empty.
 */
const TRIGGERS = pttTriggersOn(IS_WIN).map((value) => ({ value, label: PTT_TRIGGER_LABEL[value] }))

export function TalkKeysRow() {
  const [trigger, setTrigger] = useSetting<PttTrigger>(TRIGGERS[0]!.value, {
    read: async () => (await window.jarn.getShortcut()).trigger as PttTrigger,
    write: async (next) => (await window.jarn.setShortcut(next)).trigger,
  })
  // A tap of this key switches the capitals.
  const opensByTap = trigger !== 'capslock'
  return (
    <SettingsRow
      icon="keyboard"
      tint="gray"
      title="Talk keys"
      about={`Hold them and speak. ${opensByTap ? 'A quick tap opens the field for typing.' : 'Jarn hears you until you let go.'}`}
      control={<SettingsSelect label="Talk keys" value={trigger} options={TRIGGERS} onChange={setTrigger} />}
    />
  )
}

/** Shown only where a sensor answers. */
export function KnockRow() {
  const { knock } = window.jarnIsland
  const { value: state, set } = useFetched<KnockState | null>(knock.state, null)
  const [isSaving, setIsSaving] = useState(false)

  async function change(on: boolean): Promise<void> {
    setIsSaving(true)
    // setEnabled resolves to the new state, which replaces the old one. A failure is swallowed, so
    // the switch keeps showing the earlier state, and the row is released in both cases.
    await knock.setEnabled(on).then(set, () => {})
    setIsSaving(false)
  }
  // The state starts as null, so the row stays hidden until an answer says that knocking is
  // available.
  if (!state?.available) return null
  return (
    <SwitchRow
      icon="vibrate"
      tint="pink"
      title="Knock to talk"
      about={ownLine('Knock twice on your Mac to talk, three times to open your first workspace.')}
      checked={state.enabled}
      disabled={isSaving}
      onChange={(on) => void change(on)}
    />
  )
}

export function BluetoothMicRow() {
  // With nothing stored the comparison gives false, so the headset microphone starts as not
  // allowed.
  const [isAllowed, setIsAllowed] = useState(() => localStorage.getItem(ALLOW_BLUETOOTH_MIC_KEY) === '1')
  return (
    <SwitchRow
      icon="headphones"
      tint="blue"
      title="Headset microphone"
      about={
        isAllowed
          ? 'Jarn listens through your wireless headset. Music in it sounds worse meanwhile.'
          : ownLine(
              'With a wireless headset, Jarn listens through your Mac, so that music keeps its quality.',
            )
      }
      checked={isAllowed}
      onChange={(on) => {
        // Each capture reads it anew.
        localStorage.setItem(ALLOW_BLUETOOTH_MIC_KEY, on ? '1' : '0')
        setIsAllowed(on)
      }}
    />
  )
}
