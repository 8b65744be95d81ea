import { signedOutOwnsPress } from '../account/sign-in-prompt.ts'
import type { Jarn } from '../jarn.ts'
import { toggleCharacter } from '../surfaces/character-window.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createCharacterKeys } from './character-keys.ts'
import { createCharacterMenu } from './character-menu.ts'
import { createEnableMicrophone } from './enable-microphone.ts'
import { registerMicrophoneFailures } from './microphone-failures.ts'
import { createOpenNotch } from './notch.ts'
import { registerShortcutQuery } from './shortcut-query.ts'
import { createTray } from './tray.ts'

/** The ways to summon Jarn that are always there: its keys, the tray and the character's menu. */
export function installMenus(jarn: Jarn): void {
  const { platform, shutdown, surfaces, account, permissions, ptt, setup, apps, input, enhance, character } =
    jarn
  const { triggers } = ptt
  const keys = createCharacterKeys({
    ...surfaces,
    platform,
    toggleCharacter,
    toggleDeveloperTools: (window) => window.page.toggleDeveloperTools(),
    track,
  })
  keys.registerCharacterHotkey('launch')
  keys.registerDeveloperToolsKeys()
  registerShortcutQuery({ ...ptt, platform, characterHotkeyRegistered: keys.characterHotkeyRegistered })
  registerMicrophoneFailures({ platform, permissions })

  const menu = createCharacterMenu({
    ...surfaces,
    ...input,
    ...enhance,
    ...character,
    platform,
    shutdown,
    triggers,
    auth: account.auth,
    openSignIn: account.openSignIn,
    enableMicrophone: createEnableMicrophone({ platform, triggers, permissions }),
  })
  jarn.redrawTray = createTray({
    platform,
    menu,
    loginItem: jarn.loginItem,
    openNotch: createOpenNotch({
      ...surfaces,
      ...apps,
      track,
      signedOutOwnsPress,
      setupActive: () => setup.state().active,
      resumePermissionCardAfterSettings: permissions.resumePermissionCardAfterSettings,
    }),
  })
}
