/*
 * Answers the menu's microphone item with a message box that suits the system and the current
 * permission. Windows only reports the status and offers the settings. On a Mac the system's
 * prompt comes up when the status is neither granted nor turned off, and a second box reports the
 * outcome. Both paths end in one helper, which shows the box and opens the settings if the
 * matching button was pressed.
 */
import type { Dialogs, MessageBox } from '../../platform/dialogs.ts'
import type { Platform } from '../../platform/platform.ts'
import { launchPermissionPane } from '../permissions/permission-panes.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import type { PttTriggers } from './shortcut-query.ts'

interface EnableMicrophoneDeps {
  platform: Pick<Platform, 'os' | 'permissions'>
  dialogs: Dialogs
  triggers: Pick<PttTriggers, 'getArmedTrigger' | 'getPttTrigger' | 'labelOf'>
  permissions: Pick<PermissionServices, 'askMicOnUserGesture' | 'micStatusToken'>
}

/** Returns the handler of "enable microphone": it shows the permission's status and offers the system's settings. */
export function createEnableMicrophone({ platform, dialogs, triggers, permissions }: EnableMicrophoneDeps) {
  const { os } = platform
  // Both values lead to the settings; on a Mac they also keep the prompt from being tried.
  const isOff = (status: string) => status === 'denied' || status === 'restricted'

  /** `settings` is the button that leads to the system's settings. */
  async function tell(box: MessageBox, settings?: number): Promise<void> {
    const pressed = await dialogs.showMessage(box)
    // The pressed button is an index into the box's buttons. Without a settings index nothing
    // matches, so the box only informs.
    if (pressed === settings) await launchPermissionPane(os, 'mic')
  }

  async function onWindows(): Promise<void> {
    const status = permissions.micStatusToken()
    console.log('[jarn-desktop] tray Enable microphone (win32) — consent status:', status)
    if (isOff(status)) {
      const box: MessageBox = {
        type: 'info',
        message: 'Microphone access is turned off for Jarn.',
        detail:
          'Open Settings → Privacy & security → Microphone, make sure "Let desktop apps access your microphone" is on and Jarn is allowed.',
        buttons: ['Open Settings', 'Later'],
        defaultButton: 0,
        cancelButton: 1,
      }
      // Index 0 is "Open Settings" here. It must move along if the buttons are reordered.
      return tell(box, 0)
    }
    const armed = triggers.getArmedTrigger()
    // Names a key only once it is armed; until then the wording stays general.
    const keys = armed ? triggers.labelOf(armed) : 'your Hey Jarn key'
    const box: MessageBox = {
      type: 'info',
      message: 'Microphone is already enabled for Jarn.',
      detail: `Hey Jarn can hear you — hold ${keys} and speak.\n\n(status: ${status})`,
      buttons: ['OK', 'Open Settings'],
      defaultButton: 0,
      cancelButton: 0,
    }
    // In this box the settings button is second, so that "OK" is the default: index 1, not 0.
    return tell(box, 1)
  }

  async function onMac(): Promise<void> {
    // Takes the chosen trigger, armed or not, unlike the Windows text.
    const keys = triggers.labelOf(triggers.getPttTrigger())
    const before = permissions.micStatusToken()
    // The order of the checks matters: granted and turned-off statuses return early, so only the
    // remaining ones reach the prompt.
    if (before === 'granted') {
      return tell({
        type: 'info',
        message: 'Microphone is already enabled for Jarn.',
        detail: `Hey Jarn can hear you — hold ${keys} and speak.`,
        buttons: ['OK'],
      })
    }
    if (isOff(before)) {
      const box: MessageBox = {
        type: 'info',
        message: 'Microphone access is turned off for Jarn.',
        detail:
          'macOS won’t re-ask once it’s off. Open System Settings → Privacy & Security → Microphone, turn on Jarn, then relaunch.',
        buttons: ['Open System Settings', 'Later'],
        defaultButton: 0,
        cancelButton: 1,
      }
      return tell(box, 0)
    }
    // The shared prompt is skipped for an unreadable status, but here the user asked explicitly.
    const answer = permissions.askMicOnUserGesture('menu choice') ?? platform.permissions.askForMicrophone()
    // A prompt that fails counts as a refusal, so the user still gets an answer.
    const granted = await answer.catch(() => false)
    // Read again because the prompt may have changed it. The text shows this status only after a
    // refusal; the answer itself decides which box appears.
    const status = permissions.micStatusToken()
    console.log('[jarn-desktop] mic askForMediaAccess →', granted, '| status:', status)
    return tell({
      type: granted ? 'info' : 'warning',
      message: granted ? 'Microphone enabled — Hey Jarn can hear you now.' : 'Microphone was not enabled.',
      detail: granted
        ? `Hold ${keys} and speak, then let go to send.`
        : `You can turn it on later in System Settings → Privacy & Security → Microphone.\n\n(status: ${status})`,
      buttons: ['OK'],
    })
  }

  return async function enableMicrophone(): Promise<void> {
    // Awaited, so the promise settles only after the box is closed and any settings were launched.
    // On other systems it does nothing.
    if (os.name === 'win32') await onWindows()
    else if (os.name === 'darwin') await onMac()
  }
}
