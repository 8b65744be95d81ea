import { expect, test } from 'vitest'
import type {
  ControlMutation,
  ControlRequest,
  ControlResults,
} from '../../../shared/desktop/helper/streams.ts'
import { createSession } from '../../program/session.ts'
import { createMacBack } from '../back.ts'
import { KEY_CODES } from '../input/keys.ts'
import { createDesk, type StandInApp, type StandInElement } from '../stand-in/desk.testing.ts'

const EDITOR = 502
const LETTER = 41
const NOWHERE = { x: 0, y: 0, w: 0, h: 0 }

/** An editor behind the front app, which has used another of its windows last. */
function setUp() {
  const frame = { x: 100, y: 60, w: 500, h: 400 }
  const part = (role: string, title: string, more: Partial<StandInElement> = {}): StandInElement => ({
    role,
    title,
    frame: { ...frame, h: 20 },
    ...more,
  })
  const text = part('AXTextArea', 'Text', { value: 'Dear Ada' })
  const state = part('AXStaticText', 'State', { value: 'Saved' })
  const bold = part('AXCheckBox', 'Bold', { value: 0 })
  const password = part('AXTextField', 'Password', { value: '••', subrole: 'AXSecureTextField' })
  const clock = part('AXStaticText', 'Clock', { value: '0' })
  const children = [text, state, bold, password, clock]
  const save: StandInElement = { role: 'AXMenuItem', title: 'Save', frame: NOWHERE }
  save.more = { AXMenuItemCmdChar: 'S', AXMenuItemCmdModifiers: 0 }
  const menu = (title: string, items: StandInElement[]): StandInElement => ({
    role: 'AXMenuBarItem',
    title,
    frame: NOWHERE,
    children: [{ role: 'AXMenu', frame: NOWHERE, children: items }],
  })
  // Letter comes second, so code that took the app's first window would act on List and fail the
  // tests.
  const editor: StandInApp = {
    pid: EDITOR,
    name: 'Editor',
    bundle: 'com.example.editor',
    menuBar: { role: 'AXMenuBar', frame: NOWHERE, children: [menu('Apple', []), menu('File', [save])] },
    windows: [
      { id: 42, role: 'AXWindow', title: 'List', frame },
      { id: LETTER, role: 'AXWindow', title: 'Letter', frame, children },
    ],
  }
  const terminal = { pid: 501, name: 'Terminal', bundle: 'com.example.terminal' }
  const front = { ...terminal, windows: [{ id: 1, role: 'AXWindow', frame }] }
  const apps: StandInApp[] = [front, editor]
  const desk = createDesk(apps)
  const { run } = createSession(createMacBack(desk.system))

  async function ask<Kind extends ControlRequest['kind']>(kind: Kind, more: object = {}) {
    const request = { kind, pid: EDITOR, windowId: LETTER, ...more }
    return (await run(['control'], JSON.stringify(request))) as ControlResults[Kind] & { error?: string }
  }
  // Returns the error word, or else how the change was delivered. What meanwhile does falls
  // between the inspection and the mutation.
  async function change(label: string, mutation: Partial<ControlMutation>, meanwhile = () => {}) {
    const { sequence, rows } = await ask('window-inspect')
    meanwhile()
    const target = rows.find((row) => row.label === label)!.index
    const { receipt, error } = await ask('mutate', { sequence, target, ...mutation })
    return error ?? receipt.delivery
  }
  return { ...desk, apps, editor, save, text, state, bold, clock, ask, change, states: desk.state }
}

const insert = { action: 'insert-text', text: '!' } as const

test('confirms a change only by what else the window shows', async () => {
  const { text, state, bold, clock, change, memory } = setUp()
  // The app gives back what was written, and shows nothing of it.
  expect(await change('Text', insert)).toBe('posted-unverified')
  // From here the app answers new text with a change in another element, which is what confirms
  // it.
  text.taken = () => Object.assign(state, { value: 'Edited' })
  expect(await change('Text', { action: 'set-value', text: 'Dear Bea' })).toBe('exact')
  expect(text.value).toBe('Dear Bea')
  // Back to the first value, so that a new "Edited" would count as a change again.
  state.value = 'Saved'
  text.dropsText = true
  expect(await change('Text', insert)).toBe('posted-unverified')
  // A press writes no value itself, so the box's own step from 0 to 1 can confirm it.
  bold.taken = () => Object.assign(bold, { value: 1 })
  expect(await change('Bold', { action: 'press' })).toBe('exact')
  expect(await change('Password', insert)).toBe('secure-field')
  expect(await change('Bold', insert)).toBe('not-settable')
  // The clock ticks once before the mutation and again when the text is taken. As it also changes
  // by itself, its tick confirms nothing.
  const tick = () => Object.assign(clock, { value: `${Number(clock.value) + 1}` })
  text.taken = tick
  text.dropsText = false
  expect(await change('Text', insert, tick)).toBe('posted-unverified')
  expect(memory.faults).toEqual([])
})

test('presses menu items and keys in the chosen window, and never in one that the user has in front', async () => {
  const { apps, editor, save, states, change, ask, memory } = setUp()
  // No menu item has Cmd+J, so it is left out of the answer. The other comes back both as it was
  // asked and in lower case, the form that menuPaths uses as its key.
  const { items } = await ask('menu-shortcut', { keys: ['Cmd+S', 'cmd+j'] })
  expect(items).toEqual([{ combo: 'Cmd+S', path: ['File', 'Save'], keys: 'cmd+s' }])
  const menuPaths = { 'cmd+s': ['File', 'Save'] }
  const saveNow = () => change('Text', { action: 'keys', keys: ['cmd+s'], menuPaths })

  expect(await saveNow()).toBe('sent-unconfirmed')
  // The window was second before, so it has been raised within its app.
  expect(editor.windows[0]!.id).toBe(LETTER)
  expect(states.actions).toContain('AXPress Save')
  save.enabled = false
  expect(await saveNow()).toBe('disabled')
  expect(await change('Text', { action: 'keys', keys: ['return'] })).toBe('sent-unconfirmed')
  // Return has no menu path, so it goes out as a key, addressed to the window.
  expect(states.sent).toEqual([{ key: KEY_CODES.enter, flags: 0, window: LETTER }])
  // The user's app is still in front after all this.
  expect(apps[0]!.name).toBe('Terminal')

  // Now the editor is the front app, and keys for it are refused, with or without a menu item.
  apps.reverse()
  editor.windows.reverse()
  expect(await change('Text', { action: 'keys', keys: ['return'] })).toBe('unsupported-key')
  expect(await saveNow()).toBe('unsupported-key')
  // This is the return from before; the refused requests sent nothing.
  expect(states.sent).toHaveLength(1)
  expect(memory.faults).toEqual([])
})

test('keeps the elements of a window until its next inspection, and no longer', async () => {
  const { editor, text, ask, memory } = setUp()
  const { sequence, rows } = await ask('window-inspect')
  const before = memory.count()
  const again = await ask('window-inspect')
  // The same count after a second inspection means that the elements of the first were released,
  // not added to.
  expect(memory.count()).toBe(before)
  const { index: target } = rows.find(({ label }) => label === 'Text')!
  const write = { target, action: 'set-value', text: 'Tea' }
  // The row index would still fit, but the sequence belongs to the first inspection.
  expect(await ask('mutate', { ...write, sequence })).toMatchObject({ error: 'stale-sequence' })

  // Scrolled out of view, it is no row any more.
  text.frame = { ...text.frame, y: 900 }
  // The element is kept from the inspection, so the write reaches it without a row.
  await ask('mutate', { ...write, sequence: again.sequence })
  expect(text.value).toBe('Tea')
  text.fault = 'gone'
  expect(await ask('mutate', { ...write, sequence: again.sequence })).toMatchObject({ error: 'target-gone' })
  expect(await ask('background-probe')).toMatchObject({ records: true, window: 'ok' })
  // Takes away Letter, the last window, while the app itself goes on running.
  editor.windows.pop()
  expect(await ask('background-probe')).toMatchObject({ window: 'window-not-found' })
  expect(memory.faults).toEqual([])
})
