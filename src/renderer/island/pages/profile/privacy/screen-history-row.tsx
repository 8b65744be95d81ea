/*
 * Renders the switch for the screen history and, while it is on, the list of apps that are left
 * out and a menu to add more. The flag and the list live in one setting, so each store call passes
 * both: the switch carries the present list along, and the edits of the list carry the present
 * flag. Names go into the list in lower case, which is why the menu compares in lower case and may
 * offer “Mail” where the list says “mail”.
 */
import type { TimelineSettings } from '../../../../../shared/desktop/screen-timeline.ts'
import { Menu } from '../../../../ui/glass/popover/menu.tsx'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../../ui/kit/controls/rest-of-press.ts'
import text from '../../../controls/text.module.css'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import { useSetting } from '../../rows/use-setting.ts'
import styles from './privacy.module.css'

/**
 * The start value for useSetting. With enabled false, neither the list nor the menu is rendered.
 */
const OFF: TimelineSettings = { enabled: false, denylist: [] }

/** Whether Jarn keeps what the screen showed, and the apps that it leaves out. */
export function ScreenHistoryRow() {
  const { configure } = window.jarn.screenTimeline
  const [{ enabled, denylist }, store] = useSetting<TimelineSettings>(OFF, {
    // An empty change alters nothing and still answers with the whole setting, so one call serves
    // for reading and writing.
    read: () => configure({}),
    write: configure,
  })
  // Starts empty, which keeps the trigger of the menu disabled until there are apps to pick from.
  const { value: apps } = useFetched<string[]>(window.jarn.installedApps, [])

  return (
    <SwitchRow
      icon="timer"
      tint="orange"
      title="Screen history"
      about={
        enabled
          ? 'Jarn keeps on this computer what your screen showed at each ask, and sends what an answer needs of it. Turning this off deletes it.'
          : 'Off. Turned on, Jarn can answer what you saw earlier. It keeps that on this computer, and sends what an answer needs of it.'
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
                    // The second click of a double click finds the next app in this place.
                    onClick={(event) =>
                      isFurtherClick(event) ||
                      store({ enabled, denylist: denylist.filter((each) => each !== name) })
                    }
                  >
                    Remove
                  </Button>
                </li>
              ))}
            </ul>
          )}
          <Menu
            label="App to leave out"
            items={apps
              .filter((app) => !denylist.includes(app.toLowerCase()))
              .map((app) => ({
                key: app,
                label: app,
                // Picking “Mail” stores “mail”. The filter above then drops that app from the
                // menu, so it is not offered twice.
                onPick: () => store({ enabled, denylist: [...denylist, app.toLowerCase()] }),
              }))}
            trigger={
              <Button small disabled={apps.length === 0}>
                Leave out an app
              </Button>
            }
          />
        </>
      )}
    </SwitchRow>
  )
}
