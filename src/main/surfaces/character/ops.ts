/*
 * Connects the settings channels to the stored choice and to the character's window. Pages of the
 * user may read and set the choice, while adopting one and changing the window are left to the
 * character page. The window is looked up anew for each request, since it can be missing or
 * replaced between two of them.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { isCharacterId } from '../../../shared/character/catalog.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { USER_PAGES } from '../../ipc/own-pages.ts'
import type { CharacterChoice } from './choice.ts'
import type { CharacterWindows } from './windows.ts'

const fromUser = { callers: USER_PAGES }

interface CharacterOpsDeps {
  platform: Pick<Platform, 'messages'>
  choice: Pick<CharacterChoice, 'current' | 'choose' | 'adopt'>
  getCharacterWindow(): AppWindow | null
  controls: Pick<CharacterWindows, 'exitTextInputMode' | 'setCharacterEngaged'>
}

/** Registers the user's pick of a character and the character page's requests about its own window. */
export function registerCharacterOps(deps: CharacterOpsDeps): void {
  const { platform, choice, getCharacterWindow, controls } = deps
  const ipc = createDomainIpcShim(platform.messages, IPC_DOMAIN.settings)

  ipc.handle('jarn:character:get', fromUser, choice.current)
  ipc.handle('jarn:character:set', fromUser, (_event, id) => {
    // The id comes from a page, so an unknown one is refused before it can be stored or announced.
    if (!isCharacterId(id)) return { ok: false }
    choice.choose(id)
    return { ok: true }
  })
  ipc.handle('jarn:character:adopt', { callers: ['character'] }, (_event, id) => {
    if (isCharacterId(id)) choice.adopt(id)
  })
  ipc.handle('jarn:character:isVisible', fromUser, () => getCharacterWindow()?.isVisible() ?? false)
  // Hides just the window; the stored choice stays as it is.
  ipc.on('jarn:character:hide', { callers: ['character'] }, () => getCharacterWindow()?.hide())
  ipc.on('jarn:character:exitTextInput', { callers: ['character'] }, () =>
    controls.exitTextInputMode(getCharacterWindow()),
  )
  // Anything but a literal `true`, even a missing argument, counts as disengaging.
  ipc.on('jarn:character:setEngaged', { callers: ['character'] }, (_event, engaged) =>
    controls.setCharacterEngaged(getCharacterWindow(), engaged === true),
  )
}
