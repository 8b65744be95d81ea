/*
 * Builds the rows of the character's context menu and carries out what they do. Creating the menu
 * registers a handler for the page's request, which reads the session, assembles the rows and pops
 * them up over the character's window. The tray has no such handler here; it takes the returned
 * row builders and assembles its own menu from them. Labels are fixed when a row is built, while
 * the actions look up the session and the window again when they run, since both may have changed
 * since then.
 */
import type { MenuRow } from '../../platform/menus.ts'
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { SupabaseAuth } from '../account/auth-client.ts'
import { registerDomainOn } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import type { CharacterChoice } from '../surfaces/character/choice.ts'
import { HOTKEY } from './character-keys.ts'
import type { PttTriggers } from './shortcut-query.ts'

/**
 * What goes to the enhancer: the trimmed clipboard text, with the one set of options that this
 * menu uses.
 */
interface PromptRequest {
  idea: string
  options: { style: 'detailed'; includeUI: boolean; includeSteps: boolean; includeTech: boolean }
}

export interface CharacterMenuDeps {
  platform: Pick<Platform, 'application' | 'clipboard' | 'menus' | 'messages' | 'os'>
  character: Pick<CharacterChoice, 'isHidden' | 'isShown' | 'hide' | 'show'>
  /** Opens the island with the keyboard in its field. */
  openNotch(): unknown
  auth: Pick<SupabaseAuth, 'getCurrentSession' | 'signOut'>
  shutdown: Pick<Shutdown, 'noteQuitPath'>
  triggers: Pick<PttTriggers, 'getArmedTrigger' | 'labelOf'>
  /**
   * Null when there is no window; the callers then skip whatever needs one.
   */
  getCharacterWindow(): AppWindow | null
  openSignIn(why: string): unknown
  enableMicrophone(): Promise<void>
  runEnhance(request: PromptRequest): Promise<{ success: boolean; text?: string; error?: string }>
  /** Pastes into the application in front. A chat would send typed text at its first line break. */
  pasteText(text: string): Promise<{ ok: boolean; error?: string }>
  isTaskRecentlyActive(): boolean
  /** Tells the user one line, for which a closed island opens. */
  tell(line: string): void
}

export type CharacterMenu = ReturnType<typeof createCharacterMenu>

/** The character's menu. Most of its items are also in the tray. */
export function createCharacterMenu(deps: CharacterMenuDeps) {
  const { auth, triggers, getCharacterWindow } = deps
  const { application, clipboard, menus, messages, os } = deps.platform
  const { island, settings } = IPC_DOMAIN

  // A session that can't be read counts as signed out, so the user is offered the sign-in instead
  // of an error.
  const readSession = () => auth.getCurrentSession().catch(() => null)
  // Sends each click through runSteps, under a name that contains the label.
  const item = (label: string, choose: () => unknown): MenuRow => ({
    kind: 'item',
    label,
    click: () => runSteps(`the menu's "${label}"`, choose),
  })

  // Checks the session first: signed out, the click leads to the sign-in and neither the character
  // nor the island appears.
  async function startHeyJarn(): Promise<void> {
    if (!(await readSession())) {
      deps.openSignIn('hey jarn')
      return
    }
    const window = getCharacterWindow()
    if (!window) return
    if (!window.isVisible()) window.showInactive()
    await deps.openNotch()
    // Sent only after openNotch has finished, so the guide doesn't start before the island was
    // asked to open.
    emitDomainEvent(window, island, 'guide:start')
  }

  async function enhanceFromClipboard(): Promise<void> {
    // The untrimmed text is kept for the comparison further down. With " tidy this up " on the
    // clipboard, comparing against the trimmed idea would find a difference although nobody copied
    // anything.
    const copied = await clipboard.readText()
    const idea = copied.trim()
    if (!idea) {
      deps.tell('The clipboard holds no text. Copy your idea first.')
      return
    }
    const options = { style: 'detailed', includeUI: true, includeSteps: false, includeTech: false } as const
    const { success, text, error } = await deps.runEnhance({ idea, options })
    // Comes before the general failure, because signing in helps here and the message below would
    // not say so.
    if (error === 'signed-out') {
      deps.openSignIn('enhance')
      return
    }
    if (!success || !text) {
      deps.tell('That prompt could not be improved. Your text is still on the clipboard.')
      return
    }
    // The user may have copied something else during the request.
    const isUnchanged = (await clipboard.readText()) === copied
    // Written before the paste is tried, so that a failed paste still leaves the prompt within
    // reach.
    if (isUnchanged) await clipboard.writeText(text)
    const pasted = await deps.pasteText(text)
    if (pasted.ok) return
    console.log('[jarn-desktop] enhanceFromClipboard: the paste failed:', pasted.error)
    deps.tell(
      isUnchanged
        ? 'The improved prompt is on the clipboard. Paste it where you want it.'
        : 'The improved prompt could not be pasted. Your clipboard holds what you copied meanwhile.',
    )
  }

  function hideCharacter(): void {
    deps.character.hide()
    // Tells the page as well; hide() on the line before changes the stored choice.
    emitDomainEvent(getCharacterWindow(), settings, 'jarn:hideCharacter')
    const keys = os.name === 'darwin' ? HOTKEY.replace('Alt', 'Option') : HOTKEY
    deps.tell(`Jarn’s character is hidden. Press ${keys} to bring it back.`)
  }

  /** The rows that both menus begin with; `menu` names the one that is open. */
  function actionRows(signedIn: boolean, menu: 'context menu' | 'tray'): MenuRow[] {
    // Only a key that the monitor has confirmed is sure to work.
    const armed = triggers.getArmedTrigger()
    // The labels reflect this moment. A menu that stays around, like the tray's, has to be rebuilt
    // when the key or the session changes.
    return [
      item(armed ? `Hey Jarn (hold ${triggers.labelOf(armed)})` : 'Hey Jarn', startHeyJarn),
      item('Enhance from clipboard', enhanceFromClipboard),
      item('Enable microphone…', deps.enableMicrophone),
      { kind: 'separator' },
      signedIn
        ? item('Sign out', () => auth.signOut())
        : item('Sign in with Jarn', () => deps.openSignIn(menu)),
    ]
  }

  function quitRow(path: 'menu_quit' | 'tray_quit'): MenuRow {
    return item('Quit Jarn', () => {
      // The path is noted before quitting starts; the two values tell the context menu and the
      // tray apart.
      deps.shutdown.noteQuitPath(path)
      application.quit()
    })
  }

  async function popCharacterMenu(): Promise<void> {
    const signedIn = (await readSession()) !== null
    // Looked up after the session was read, because the window may have gone during that wait.
    const window = getCharacterWindow()
    if (!window) return
    // Hiding isn't offered during or shortly after a task, nor when the character is already
    // hidden.
    const canHide = !deps.isTaskRecentlyActive() && !deps.character.isHidden()
    menus.popUp(
      [
        ...actionRows(signedIn, 'context menu'),
        { kind: 'separator' },
        ...(canHide ? [item('Hide Jarn', hideCharacter)] : []),
        quitRow('menu_quit'),
      ],
      window,
    )
  }

  // Only the character's page may ask for this menu.
  registerDomainOn(messages, settings, 'jarn:character:menu', { callers: ['character'] }, () =>
    runSteps('the character menu', popCharacterMenu),
  )

  /** Clicks go through the character, so its own menu is hard to reach. */
  function hideRow(): MenuRow {
    // The row is chosen when the menu is built: no window, or one that isn't shown, gives "Show
    // Jarn".
    const shown = getCharacterWindow()
    if (shown && deps.character.isShown(shown)) return item('Hide Jarn', hideCharacter)
    return item('Show Jarn', () => {
      // Fetched again at the click, since the row may be much older than the current window.
      const window = getCharacterWindow()
      if (window) deps.character.show(window)
    })
  }

  // The context menu isn't returned, as it is reached through the message registered above.
  return { actionRows, hideRow, quitRow }
}
