/*
 * Shows how each system permission stands and opens the matching pane of the system's settings on
 * a press. A table gives the wording and ties each row to its pane and to its field in the
 * permission state. The state is read at first and again whenever the island opens, since the user
 * changes it outside Jarn.
 */
import { useEffect, useEffectEvent } from 'react'
import type { PermissionPane, PermissionState } from '../../../../../shared/ipc/permissions.ts'
import { BareButton } from '../../../../ui/kit/controls/button.tsx'
import { ChevronRightIcon, type SettingsIconName, type SettingsTint } from '../../rows/icons.tsx'
import { SettingsRow } from '../../rows/row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import styles from './privacy.module.css'

/**
 * `pane` is what gets opened, `field` is where the state is read. The two use different names for
 * the same permission, such as `ax` and `accessibility`.
 */
interface PermissionText {
  title: string
  icon: SettingsIconName
  tint: SettingsTint
  about: string
  pane: PermissionPane
  field: 'screenRecording' | 'microphone' | 'accessibility' | 'inputMonitoring' | 'automation'
}

const PERMISSIONS: PermissionText[] = [
  {
    title: 'Screen Recording',
    icon: 'monitor',
    tint: 'blue',
    about: 'Jarn sees your screen. Off, it works blind.',
    pane: 'screen',
    field: 'screenRecording',
  },
  {
    title: 'Microphone',
    icon: 'mic',
    tint: 'orange',
    about: 'Jarn hears you. Off, voice and push to talk stop.',
    pane: 'mic',
    field: 'microphone',
  },
  {
    title: 'Accessibility',
    icon: 'accessibility',
    tint: 'blue',
    about: 'Jarn clicks and types. Off, it only talks.',
    pane: 'ax',
    field: 'accessibility',
  },
  {
    title: 'Input Monitoring',
    icon: 'keyboard',
    tint: 'gray',
    about: 'Jarn notices your trigger key. Off, holding it does nothing.',
    pane: 'input',
    field: 'inputMonitoring',
  },
  {
    title: 'Automation',
    icon: 'workflow',
    tint: 'purple',
    about: 'Jarn works in your apps by script. Off, it only uses the mouse and keyboard there.',
    pane: 'automation',
    field: 'automation',
  },
]

/**
 * Any state other than these two reads "Not set".
 */
const STATUS_WORDS: Record<string, string> = { granted: 'On', denied: 'Off' }

/**
 * Asks the system for the permission first. The pane is opened only when that request is not
 * available.
 */
async function openInputPane(): Promise<void> {
  const { available } = await window.jarnOnboarding.requestInput()
  if (!available) await window.jarnOnboarding.openPane('input')
}

/** The state of each system permission. A press opens its pane of the system's settings. */
export function PermissionRows() {
  const { value: permissions, reload } = useFetched<PermissionState | null>(
    () => window.jarnIsland.getPermissions(),
    null,
  )
  // The user comes back from System Settings to the page that they left.
  const onOpened = useEffectEvent(reload)
  // What `onOpened` returns becomes the effect's cleanup. The effect event lets this one
  // subscription call the newest `reload`.
  useEffect(() => window.jarnIsland.onOpened(() => onOpened()), [])

  // For input monitoring the state is read again once the request ends, whether it worked or not.
  // For the others nothing is read here; the next opening of the island does that.
  function open(pane: PermissionPane): void {
    if (pane === 'input') void openInputPane().then(reload, reload)
    else window.jarnIsland.openPermission(pane).catch(() => {})
  }

  return PERMISSIONS.map(({ field, pane, ...row }) => {
    // Null while the state is being read, so the button then shows only its arrow and its label
    // names no state. After that there is always a word.
    const status = permissions && (STATUS_WORDS[permissions[field]] ?? 'Not set')
    return (
      <SettingsRow
        key={field}
        {...row}
        control={
          <BareButton
            className={styles.status}
            title="Open System Settings"
            aria-label={`${row.title}${status ? `: ${status}` : ''}. Open System Settings`}
            onClick={() => open(pane)}
          >
            {status && <span data-status={status}>{status}</span>}
            <ChevronRightIcon />
          </BareButton>
        }
      />
    )
  })
}
