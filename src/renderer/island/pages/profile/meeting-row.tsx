/*
 * Lets the user choose how long before a meeting Jarn speaks up, or asks for access to the
 * calendar first. The setting carries both the minutes and the state of the calendar, and these
 * decide which control and which sentence the row shows.
 */
import {
  DEFAULT_HEADS_UP_MINUTES,
  HEADS_UP_MINUTES,
  type HeadsUpSetting,
} from '../../../../shared/daily/meetings.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { SettingsSelect } from '../rows/menu.tsx'
import { SettingsRow } from '../rows/row.tsx'
import { useSetting } from '../rows/use-setting.ts'

/**
 * The value 0 stands for no heads-up at all, which is why it reads "Never" and not "0 minutes
 * before".
 */
const CHOICES = HEADS_UP_MINUTES.map((minutes) => ({
  value: minutes as number,
  label: minutes === 0 ? 'Never' : `${countOf(minutes, 'minute')} before`,
}))

/** When Jarn says that a meeting starts soon. */
export function MeetingRow() {
  const [{ minutes, calendarOff, disconnected }, change] = useSetting<HeadsUpSetting>(
    { minutes: DEFAULT_HEADS_UP_MINUTES, calendarOff: false },
    {
      // One bridge call does both: without an argument it reads, with the minutes it writes.
      read: () => window.jarnDaily.headsUpMinutes(),
      write: (next) => window.jarnDaily.headsUpMinutes(next.minutes),
    },
  )
  // Access matters only while a heads-up is wanted. With 0 minutes, or a disconnected calendar,
  // the select stays, and a disconnected calendar has its own sentence.
  const needsAccess = calendarOff && !disconnected && minutes > 0
  const about = disconnected
    ? 'The calendar is disconnected. Connect it under Connections to hear of meetings.'
    : 'Jarn tells you when one starts soon, but not during a call.'
  return (
    <SettingsRow
      icon="calendar"
      tint="orange"
      title="Meetings"
      about={needsAccess ? 'Jarn may not read your calendar yet.' : about}
      control={
        needsAccess ? (
          <Button
            small
            onClick={async () => {
              // The access is asked for first, and then the same minutes are written again.
              await window.jarn.localAccessAllow('calendar')
              change({ minutes, calendarOff })
            }}
          >
            Allow
          </Button>
        ) : (
          <SettingsSelect
            label="Before a meeting"
            value={minutes}
            options={CHOICES}
            onChange={(next) => change({ minutes: next, calendarOff, disconnected })}
          />
        )
      }
    />
  )
}
