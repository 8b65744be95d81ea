/*
 * Lets the user choose which notices Jarn gives and during which hours it holds them back. Both
 * live in one settings object that is read and written as a whole, so each control passes on the
 * part that it doesn't change. The heads-up for meetings keeps its own setting in its own row.
 */
import type { NotifySettings } from '../../../../shared/daily/notifications.ts'
import { NOTIFY_KINDS } from '../../../../shared/daily/notifications.ts'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { SettingsRow } from '../rows/row.tsx'
import { SwitchRow } from '../rows/switch-row.tsx'
import { TimeSelect } from '../rows/time-select.tsx'
import { useSetting } from '../rows/use-setting.ts'
import { MeetingRow } from './meeting-row.tsx'
import styles from './profile.module.css'

/**
 * Each button takes its text from here, so a kind that is added to `NOTIFY_KINDS` needs a label
 * too.
 */
const KIND_LABELS = { timer: 'Timers', reminder: 'Reminders', job: 'Tasks', meeting: 'Meetings' }

/**
 * Stands in until the stored settings are read: nothing is muted, and the quiet hours are off.
 * Their end is earlier in the day than their start, so the span runs past midnight.
 */
const INITIAL: NotifySettings = { quietHours: { enabled: false, start: '22:00', end: '07:00' }, muted: [] }

export function NoticeRows() {
  const [{ quietHours, muted }, change] = useSetting(INITIAL, {
    read: window.jarnDaily.notifySettings,
    write: window.jarnDaily.setNotifySettings,
  })
  // Merges a part into the current hours. With the initial values, `{ start: '23:00' }` gives
  // 23:00 to 07:00, still off.
  const changeHours = (hours: Partial<NotifySettings['quietHours']>) =>
    change({ muted, quietHours: { ...quietHours, ...hours } })

  // The list names what is muted, so a button is pressed when its kind is absent. With `['job']`
  // muted, a press on Timers gives `['job', 'timer']`, and another press gives `['job']` again.
  return (
    <>
      <SettingsRow icon="bell" tint="red" title="Notices" about="Jarn tells you of these by itself.">
        <fieldset className={styles.kinds} aria-label="Notices">
          {NOTIFY_KINDS.map((kind) => (
            <Button
              key={kind}
              small
              aria-pressed={!muted.includes(kind)}
              onClick={() =>
                change({
                  quietHours,
                  muted: muted.includes(kind) ? muted.filter((other) => other !== kind) : [...muted, kind],
                })
              }
            >
              {KIND_LABELS[kind]}
            </Button>
          ))}
        </fieldset>
      </SettingsRow>
      {!IS_WIN && <MeetingRow />}
      <SwitchRow
        icon="moon"
        tint="purple"
        title="Quiet hours"
        about="Jarn holds its notices until they end."
        checked={quietHours.enabled}
        onChange={(enabled) => changeHours({ enabled })}
      >
        {quietHours.enabled && (
          <div className={styles.hours}>
            From
            <TimeSelect
              label="Quiet from"
              value={quietHours.start}
              onChange={(start) => changeHours({ start })}
            />
            to
            <TimeSelect label="Quiet until" value={quietHours.end} onChange={(end) => changeHours({ end })} />
          </div>
        )}
      </SwitchRow>
    </>
  )
}
