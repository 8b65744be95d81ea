/*
 * Holds the profile rows for starting at login, the character's keys, the setup and the tour. Each
 * row stands alone and shares no state with the others. The first two read their value over the
 * bridge and may show nothing, while the last two only start something.
 */
import type { LoginItemState } from '../../../../shared/ipc/settings.ts'
import { ownLine } from '../../../shared/platform-wording.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Shortcut } from '../../../ui/kit/controls/shortcut.tsx'
import { SettingsRow } from '../rows/row.tsx'
import { SwitchRow } from '../rows/switch-row.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { useSetting } from '../rows/use-setting.ts'

export function LoginItemRow() {
  // Counts as available until the read says otherwise. Only `openAtLogin` is written; `available`
  // is carried along in each change so that the row doesn't lose it.
  const [{ openAtLogin, available }, change] = useSetting<LoginItemState>(
    { openAtLogin: false, available: true },
    { read: window.jarn.getLoginItem, write: (next) => window.jarn.setLoginItem(next.openAtLogin) },
  )
  if (!available) return null
  return (
    <SwitchRow
      icon="login"
      tint="green"
      title="Start at login"
      about={ownLine('Jarn is there when you have signed in to your Mac.')}
      checked={openAtLogin}
      onChange={(on) => change({ openAtLogin: on, available })}
    />
  )
}

/** The keys that show and hide the character. */
export function CharacterKeysRow() {
  // Takes one entry out of the reply. While it is null, or its keys are not registered, there is
  // no row.
  const { value: keys } = useFetched(async () => (await window.jarn.getShortcut()).characterHotkey, null)
  if (!keys?.registered) return null
  return (
    <SettingsRow
      icon="keyboard"
      tint="gray"
      title="Show or hide the character"
      control={<Shortcut keys={keys.accelerator} />}
    />
  )
}

/**
 * A failed opening is swallowed here, and the row shows nothing of it.
 */
export const SetupRow = () => (
  <SettingsRow
    icon="sparkles"
    tint="blue"
    title="Setup"
    about="Go through the account, the permissions and the keys again."
    control={
      <Button small onClick={() => void window.jarn.openOnboarding().catch(() => {})}>
        Open setup
      </Button>
    }
  />
)

export const ReplayTourRow = () => (
  <SettingsRow
    icon="play"
    tint="teal"
    title="Tour"
    about="Jarn shows you again what it can do."
    control={
      <Button small onClick={() => void window.jarnSetup.replayTour().catch(() => {})}>
        Play tour
      </Button>
    }
  />
)
