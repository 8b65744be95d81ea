/*
 * Builds one `Back` for a named system, out of parts that share the practice Mac and one view of
 * its screen. Commands reach those parts through the named groups, or by their word through
 * `more`. The two systems differ in some commands and in what the input, window and clipboard
 * parts are told. State of the Mac is asked for when a command runs, so one `Back` can serve many
 * commands.
 */
import { createQuietClick } from '../../../src/helper/macos/elements/quiet-click.ts'
import { createPictureTextCommand } from '../../../src/helper/media/picture-text.ts'
import type { Back } from '../../../src/helper/program/back.ts'
import { createFirefoxCommand } from '../../../src/helper/program/commands/firefox.ts'
import { createQuietScroll } from '../../../src/helper/program/commands/quiet-scroll.ts'
import { createBackgroundWindows } from './back/background-windows.ts'
import { createClipboardBack } from './back/clipboard.ts'
import { createElementBack } from './back/elements.ts'
import { createFirefoxBack } from './back/firefox.ts'
import { createInputBack } from './back/input.ts'
import { createMenuBack } from './back/menus.ts'
import { createPermissionBack } from './back/permissions.ts'
import { createScrollView } from './back/scrolling.ts'
import { createSystemDialogBack } from './back/system-dialogs.ts'
import { createTextBack } from './back/texts.ts'
import { createWindowBack } from './back/windows.ts'
import { hasWord } from './beyond.ts'
import type { BrowserPages } from './browser-pages.ts'
import { createSoundCapture, createVolumeCommands } from './commands/audio.ts'
import { createBrowserCommands } from './commands/browsers.ts'
import { createDesktopState, createFileDialogCommand, createSavePrompt } from './commands/dialogs.ts'
import { createLocalSourceCommands } from './commands/local-sources.ts'
import { createScrollToText } from './commands/scroll-to-text.ts'
import { createUiMapCommands } from './commands/ui-map.ts'
import type { MacForHelper } from './deps.ts'
import { readPicture } from './read-picture.ts'
import type { Sight } from './sight.ts'

/** The person's calls have no app here. */
const CALL_PID = 1

/**
 * The practice Mac, as the helper's commands use it. It has what the helper of the named system has, and of the rest
 * what `mac.beyond` names.
 */
export function createPracticeBack(
  mac: MacForHelper,
  whole: Sight,
  system: Back['system'],
  pages?: BrowserPages,
): Back {
  // From here on `whole` serves the background windows alone. Every other part that takes a sight
  // gets this one, so elements and windows come from the same view.
  const sight = pages?.sight ?? whole
  // Kept in a variable because `pidclick` below must work on the same elements and actions that
  // the returned object offers.
  const elementGroups = createElementBack(mac.devtools, sight, pages)
  const windowGroups = createWindowBack(mac, sight, system, pages)
  // Keyed by command word. This is only the full supply: the words that `hasWord` turns down for
  // `mac.beyond` are dropped at the end.
  const more = {
    ...createBrowserCommands(mac, sight, pages),
    ...createVolumeCommands(mac),
    ...createLocalSourceCommands(mac, sight),
    dialogfile: createFileDialogCommand(mac, sight),
    ocr: createPictureTextCommand(readPicture),
    scrollto: createScrollToText(mac, sight),
    ...createUiMapCommands(sight),
    ...(system === 'win32'
      ? { desktopstate: createDesktopState(mac, sight), saveprompt: createSavePrompt(mac, sight) }
      : {
          // Counted anew at each call: a last press at 5000 and a clock at 6500 give an `idleMs`
          // of 1500.
          lastinput: () => ({ ok: true, idleMs: Date.now() - mac.state().lastPressAt }),
          audiocap: createSoundCapture(mac),
          ffwin: createFirefoxCommand({
            firefox: createFirefoxBack(mac.firefox),
            ...windowGroups,
            isTrusted: sight.isTrusted,
          }),
          pidclick: createQuietClick(elementGroups.elements, elementGroups.elementActions),
          pidscroll: createQuietScroll(createScrollView(mac.devtools, sight)),
        }),
  }
  // Spreading `false` adds nothing, so on win32 the key `backgroundWindows` is absent rather than
  // undefined.
  return {
    system,
    isTrusted: sight.isTrusted,
    permissions: createPermissionBack(mac),
    ...windowGroups,
    ...elementGroups,
    ...(system === 'darwin' && { backgroundWindows: createBackgroundWindows(mac, whole) }),
    ...createInputBack(mac, system),
    texts: createTextBack(mac, sight),
    menus: createMenuBack(mac, sight),
    clipboard: createClipboardBack(mac, system),
    systemDialogs: createSystemDialogBack(sight),
    // A call is the one thing that counts as recording: during it the device is in use by process
    // 1 with no ancestors, otherwise the list is empty.
    async microphoneUse() {
      const { inCall } = mac.hardware.state
      return { device: inCall, recorders: inCall ? [{ pid: CALL_PID, ancestors: [] }] : [] }
    },
    more: Object.fromEntries(Object.entries(more).filter(([word]) => hasWord(mac.beyond, word))),
  }
}
