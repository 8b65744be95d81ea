import { useState } from 'react'
import type { TimelineSettings } from '../../../../../shared/desktop/screen-timeline.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import text from '../../../controls/text.module.css'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useSetting } from '../../rows/use-setting.ts'
import styles from './privacy.module.css'

const OFF: TimelineSettings = { enabled: false, denylist: [] }

/** Whether Jarn keeps what the screen showed, and the apps that it leaves out. */
export function ScreenHistoryRow() {
  const { configure } = window.jarn.screenTimeline
  const [{ enabled, denylist }, store] = useSetting<TimelineSettings>(OFF, {
    read: () => configure({}),
    write: configure,
  })
  const [app, setApp] = useState('')

  return (
    <SwitchRow
      icon="timer"
      tint="orange"
      title="Screen history"
      about={
        enabled
          ? 'Jarn keeps the last hours of your screen on this computer. Turning this off deletes them.'
          : 'Off. Turned on, Jarn can answer what you saw earlier. It stays on this computer.'
      }
      checked={enabled}
      onChange={(on) => store({ enabled: on, denylist })}
    >
      {enabled && (
        <>
          {denylist.length > 0 && (
            <ul className={styles.folders} aria-label="Apps left out of the screen history">
              {denylist.map((name) => (
                <li key={name}>
                  <span className={text.oneLine}>Leaves out {name}</span>
                  <Button
                    small
                    tone="plain"
                    aria-label={`Remove ${name}`}
                    onClick={() => store({ enabled, denylist: denylist.filter((each) => each !== name) })}
                  >
                    Remove
                  </Button>
                </li>
              ))}
            </ul>
          )}
          <form
            className={styles.leaveOut}
            onSubmit={(event) => {
              event.preventDefault()
              store({ enabled, denylist: [...denylist, app.trim().toLowerCase()] })
              setApp('')
            }}
          >
            <Input
              aria-label="App to leave out"
              placeholder="An app to leave out"
              spellCheck={false}
              value={app}
              onValueChange={setApp}
            />
            <Button small type="submit" disabled={!app.trim()}>
              Leave out
            </Button>
          </form>
        </>
      )}
    </SwitchRow>
  )
}
