/*
 * Runs the character's context menu and the tray menu against fakes and checks their rows and what
 * a click does. The setup function joins a page to the menu code over an in-memory message link,
 * so a context menu opens the way the page would ask for it. Both kinds of menu write their rows
 * into one shared variable, which the helpers read to list labels or click a row. Tests change the
 * returned state between steps, and the fakes read it at call time, so one menu can be tried under
 * several conditions. The order matters: a menu must have been shown before one of its rows can be
 * chosen.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { images } from '../../platform/chromium/images.ts'
import type { MenuRow } from '../../platform/menus.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import { noteSignedIn } from '../ipc/boot-snapshot.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createKeyValueStores, type KeyValueStore } from '../storage/key-value-store.ts'
import { createCharacterChoice } from '../surfaces/character/choice.ts'
import { type CharacterMenuDeps, createCharacterMenu } from './character-menu.ts'
import { createTray } from './tray.ts'

/**
 * Shared by all setups within one test, so a second setup sees what the first one stored.
 */
let settings: KeyValueStore
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  // A new temporary directory for each test leaves characterId unset at the start.
  settings = createKeyValueStores(mkdtempSync(join(tmpdir(), 'jarn-menu-'))).open('jarn-desktop')
})
afterEach(() => vi.restoreAllMocks())

/**
 * Reduces rows to comparable text: an item followed by a separator becomes its label and then "-".
 */
const labels = (rows: MenuRow[]) => rows.map((row) => (row.kind === 'separator' ? '-' : row.label))

function setUp(changes: Partial<CharacterMenuDeps> = {}) {
  const link = createMessageLink()
  const character = fakeWindow({ link })
  // This client sits on the same endpoint as the fake window, so what it sends arrives as a
  // message from the character.
  const page = createJarn(createIpcClient(character.endpoint), 'darwin')
  const state = {
    signedIn: true,
    armed: undefined as string | undefined,
    clipboard: ' tidy this up ',
    onCharacterChange() {},
  }
  // The latest menu wins, whether it was popped up or set on the tray.
  let shown: MenuRow[] = []
  const paths = { application: '/app', resources: '/res' }
  const platform = {
    application: { quit: vi.fn(), paths },
    clipboard: {
      // Reads the state at call time, so a test can change the clipboard while a request is
      // running.
      readText: async () => state.clipboard,
      async writeText(text: string) {
        state.clipboard = text
      },
    },
    images: { ...images, fromFile: () => null },
    menus: {
      popUp(rows: MenuRow[]) {
        shown = rows
      },
      createTray: () => ({
        setMenu(rows: MenuRow[]) {
          shown = rows
        },
        setToolTip() {},
        destroy() {},
      }),
    },
    messages: link.messages,
    os: { name: 'darwin', path: posix },
  } as never
  // Succeeds by default. Tests queue a different result for one call, after which this one applies
  // again.
  const runEnhance = vi.fn<CharacterMenuDeps['runEnhance']>(async () => ({
    success: true,
    text: 'Tidy the desktop.',
  }))
  const deps = {
    platform,
    character: createCharacterChoice({
      windows: { all: () => [character.window] },
      settings,
      // The indirection lets a test install its listener after the choice was created.
      onChange: () => state.onCharacterChange(),
    }),
    openNotch: vi.fn(),
    auth: { getCurrentSession: async () => (state.signedIn ? ({} as never) : null), signOut: vi.fn() },
    shutdown: { noteQuitPath: vi.fn() },
    triggers: { getArmedTrigger: () => state.armed, labelOf: (trigger: string) => `the ${trigger} key` },
    getCharacterWindow: () => character.window,
    openSignIn: vi.fn(),
    enableMicrophone: vi.fn(async () => {}),
    runEnhance,
    pasteText: vi.fn(async () => ({ ok: false, error: 'input-unavailable' })),
    isTaskRecentlyActive: () => false,
    tell: vi.fn(),
    ...changes,
  }
  // Creating the menu also registers the handler for the page's request, so this has to come
  // before popUp.
  const menu = createCharacterMenu(deps)
  // Promise callbacks that are already queued, and those they queue in turn, run before
  // setImmediate fires. Waiting once therefore covers a chain of fakes that resolve at once.
  const settle = () => new Promise(setImmediate)
  return {
    ...deps,
    runEnhance,
    platform: platform as { application: { quit: ReturnType<typeof vi.fn> } },
    menu,
    state,
    shownCharacter: character,
    page,
    settle,
    shown: () => shown,
    async popUp() {
      page.openCharacterMenu()
      await settle()
      return labels(shown)
    },
    // Clicks a row of the menu shown last. A label that is missing, or that belongs to a checkbox,
    // throws, so a test can't pass by clicking nothing.
    async choose(label: string) {
      const row = shown.find((candidate) => candidate.kind === 'item' && candidate.label === label)
      if (row?.kind !== 'item') throw new Error(`no "${label}"`)
      row.click?.()
      await settle()
    },
  }
}

it('lists the currently available actions in the character’s menu', async () => {
  const { popUp, state, isTaskRecentlyActive } = setUp()
  // Builds the expected list; the extra labels land between the last separator and the quit row.
  const rows = (first: string, account: string, ...more: string[]) => [
    first,
    'Enhance from clipboard',
    'Enable microphone…',
    '-',
    account,
    '-',
    ...more,
    'Quit Jarn',
  ]
  expect(await popUp()).toEqual(rows('Hey Jarn', 'Sign out', 'Hide Jarn'))
  Object.assign(state, { signedIn: false, armed: 'fn' })
  settings.set('characterId', 'none')
  expect(await popUp()).toEqual(rows('Hey Jarn (hold the fn key)', 'Sign in with Jarn'))
  // No task is active here, so the hide row is missing because of the stored "none" alone.
  expect(isTaskRecentlyActive()).toBe(false)

  const busy = setUp({ isTaskRecentlyActive: () => true })
  // Clears the stored "none", which leaves the active task as the reason why the hide row is
  // missing.
  settings.delete('characterId')
  expect(await busy.popUp()).toEqual(rows('Hey Jarn', 'Sign out'))
})

it('starts an ask on the character, or the sign-in', async () => {
  const { popUp, choose, state, shownCharacter, openSignIn, openNotch } = setUp()
  const heard: string[] = []
  // Listens as the character's page would, to see whether the guide event reaches it.
  createIpcClient(shownCharacter.endpoint).onDomainEvent('jarn:domain:island', 'guide:start', () =>
    heard.push('start'),
  )
  await popUp()
  // The menu was built while signed in. The click must read the session again to notice the
  // change.
  state.signedIn = false
  await choose('Hey Jarn')
  expect(openSignIn).toHaveBeenCalledWith('hey jarn')
  expect([heard, shownCharacter.window.isVisible()]).toEqual([[], false])
  state.signedIn = true
  await choose('Hey Jarn')
  expect([heard, shownCharacter.window.isVisible()]).toEqual([['start'], true])
  // One call after two clicks: the signed-out attempt didn't open the island.
  expect(openNotch).toHaveBeenCalledOnce()
})

it('leaves an improved prompt on the clipboard when it can’t be pasted', async () => {
  const { popUp, choose, state, runEnhance, pasteText, tell } = setUp()
  await popUp()
  // Applies to the first request only; the second click below gets the default success.
  runEnhance.mockResolvedValueOnce({ success: false, text: '' })
  await choose('Enhance from clipboard')
  expect(state.clipboard).toBe(' tidy this up ')
  await choose('Enhance from clipboard')
  expect(runEnhance).toHaveBeenLastCalledWith(expect.objectContaining({ idea: 'tidy this up' }))
  expect(pasteText).toHaveBeenCalledWith('Tidy the desktop.')
  expect(state.clipboard).toBe('Tidy the desktop.')
  // Trims to nothing, so the count of requests below stays at two.
  state.clipboard = ' \n'
  await choose('Enhance from clipboard')
  expect(runEnhance).toHaveBeenCalledTimes(2)
  expect(tell).toHaveBeenLastCalledWith('The clipboard holds no text. Copy your idea first.')
})

it('keeps what the user copies while a prompt is improved, and asks a signed-out user to sign in', async () => {
  const { popUp, choose, state, runEnhance, pasteText, openSignIn } = setUp()
  await popUp()
  // Changes the clipboard between the menu's two reads of it, as a user copying something during
  // the request would.
  runEnhance.mockImplementationOnce(async () => {
    state.clipboard = 'a phone number'
    return { success: true, text: 'Tidy the desktop.' }
  })
  await choose('Enhance from clipboard')
  expect(pasteText).toHaveBeenCalledWith('Tidy the desktop.')
  runEnhance.mockResolvedValueOnce({ success: false, error: 'signed-out' })
  await choose('Enhance from clipboard')
  expect(openSignIn).toHaveBeenCalledOnce()
  expect(state.clipboard).toBe('a phone number')
})

it('hides the character and explains how to bring it back', async () => {
  const { popUp, choose, page, tell } = setUp()
  const hide = vi.fn()
  page.onHideCharacter(hide)
  await popUp()
  await choose('Hide Jarn')
  expect(hide).toHaveBeenCalledOnce()
  // The fake system is darwin, so the key is spelled with Option.
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Control+Option+J'))
  expect(settings.get('characterId')).toBe('none')
})

it('keeps the tray’s menu up to date, and quits from it', async () => {
  const { platform, menu, shown, choose, shutdown, state, shownCharacter } = setUp()
  let wish = true
  const loginItem = {
    loginItemRow: (rebuild: () => void): MenuRow[] => [
      {
        kind: 'checkbox',
        label: 'At login',
        checked: wish,
        click(checked) {
          wish = checked
          rebuild()
        },
      },
    ],
  }
  const openNotch = vi.fn()
  // The session in the state still says signed in, yet the tray is expected to offer the sign-in:
  // its account row follows this note.
  noteSignedIn(false)
  // The tray offers "Hide Jarn" only for a character that is shown.
  shownCharacter.window.showInactive()
  const rebuild = createTray({ platform: platform as never, menu, loginItem, openNotch })
  // Can only be set now, because createTray returns the function. Hiding or showing the character
  // then rebuilds the tray's rows.
  state.onCharacterChange = rebuild
  expect(labels(shown())).toContain('Sign in with Jarn')
  noteSignedIn(true)
  state.armed = 'fn'
  rebuild()
  expect(labels(shown())).toEqual(expect.arrayContaining(['Hey Jarn (hold the fn key)', 'Sign out']))
  const box = shown().find((row) => row.kind === 'checkbox')
  // The click stores false in wish and rebuilds, so the next line has to look the row up again in
  // the new menu.
  box?.click(false)
  expect(shown().find((row) => row.kind === 'checkbox')?.checked).toBe(false)
  await choose('Hide Jarn')
  expect(labels(shown())).toContain('Show Jarn')
  await choose('Show Jarn')
  expect(settings.get('characterId')).toBe('talking')
  expect(labels(shown())).toContain('Hide Jarn')
  await choose('Open Jarn')
  expect(openNotch).toHaveBeenCalledOnce()
  await choose('Quit Jarn')
  expect(shutdown.noteQuitPath).toHaveBeenCalledWith('tray_quit')
  expect(platform.application.quit).toHaveBeenCalledOnce()
})
