/*
 * Runs the macOS back end against a desk held in memory, so that no test touches real apps,
 * windows or the clipboard. Most tests build plain objects with createApps, change them, pass them
 * to setUp and send command lines through run, which checks the replies as a caller gets them; a
 * few call functions of the back end directly. The desk keeps working on the same objects, so a
 * test can alter an element between two commands, and can read effects from the objects or from
 * state. Many tests end by expecting memory.faults to be empty, which also checks how the back end
 * handled the desk's memory on that path.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { HelperReplies } from '../../shared/desktop/helper/commands.ts'
import { testBack } from '../contract/back-contract.testing.ts'
import { createSession } from '../program/session.ts'
import { createMacBack } from './back.ts'
import { KEY_CODES } from './input/keys.ts'
import { createDesk, type StandInApp, type StandInElement } from './stand-in/desk.testing.ts'

/**
 * The process id of the app that starts in front. Chat has 502, and tests that add an app give it
 * 503.
 */
const NOTES = 501
/**
 * Maps a key code to the character that the key types in this layout. Only the two swapped keys
 * are given: to type "z" the helper must press the key that KEY_CODES calls y.
 */
const GERMAN = { [KEY_CODES.y]: 'z', [KEY_CODES.z]: 'y' }
/**
 * An empty rectangle, for elements that have no place on the screen, such as the items of a closed
 * menu. As a region it contains nothing.
 */
const NOWHERE = { x: 0, y: 0, w: 0, h: 0 }

/**
 * Makes new objects at each call, because tests and commands change them. The note is also
 * returned by itself: it is the same object as in the window's tree, so a text that a command
 * writes there shows in note.value.
 */
function createApps(): { apps: StandInApp[]; note: StandInElement } {
  const note: StandInElement = {
    role: 'AXTextArea',
    title: 'Note',
    value: 'Bread',
    frame: { x: 120, y: 100, w: 400, h: 200 },
  }
  // The window covers y 60 to 460, but its scroll area only 360 to 410. "Above the fold" lies
  // inside that area. "Scrolled away" begins at 430, which is inside the window and outside the
  // area, so it counts as hidden only if the reader also clips to the area.
  const window = {
    id: 41,
    role: 'AXWindow',
    title: 'Notes',
    frame: { x: 100, y: 60, w: 500, h: 400 },
    children: [
      {
        role: 'AXGroup',
        frame: { x: 100, y: 90, w: 500, h: 370 },
        children: [
          note,
          { role: 'AXButton', title: 'Save', frame: { x: 120, y: 320, w: 80, h: 24 } },
          {
            role: 'AXTextField',
            subrole: 'AXSecureTextField',
            title: 'Password',
            value: '••••',
            frame: { x: 220, y: 320, w: 80, h: 24 },
          },
          { role: 'AXCheckBox', title: 'Shared', value: 1, frame: { x: 320, y: 320, w: 80, h: 24 } },
        ],
      },
      {
        role: 'AXScrollArea',
        frame: { x: 120, y: 360, w: 400, h: 50 },
        children: [
          { role: 'AXStaticText', value: 'Above the fold', frame: { x: 120, y: 360, w: 300, h: 20 } },
          { role: 'AXStaticText', value: 'Scrolled away', frame: { x: 120, y: 430, w: 300, h: 20 } },
        ],
      },
    ],
  }
  // It begins at x 700, and the window of Notes ends at 600, so a point belongs to one app at
  // most.
  const other = { id: 42, role: 'AXWindow', title: 'Chat', frame: { x: 700, y: 60, w: 300, h: 300 } }
  // The order counts: the first app is the one in front, and the desk reorders this same array
  // when another app is raised.
  return {
    note,
    apps: [
      { pid: NOTES, name: 'Notes', bundle: 'com.example.notes', windows: [window] },
      { pid: 502, name: 'Chat', bundle: 'com.example.chat', windows: [other] },
    ],
  }
}

/**
 * Joins a session to a desk with the given apps. A test that needs other apps or elements passes
 * its changed setting; state and memory come from the desk and show what commands did.
 */
function setUp(apps = createApps()) {
  const desk = createDesk(apps.apps)
  const { run } = createSession(createMacBack(desk.system))
  return { ...desk, ...apps, run }
}

// Runs the contract that is shared by the back ends, with the note as the field and Chat's window
// as the place for the link and for the dialog.
testBack(async () => {
  const { run, note, apps, state } = setUp()
  const frame = { x: 720, y: 100, w: 90, h: 20 }
  const caption = { role: 'AXStaticText', value: 'Place order', frame }
  const link = { role: 'AXLink', title: 'Place order', frame, children: [caption] }
  const [window] = apps[1]!.windows
  // The caption fills its link exactly, so a point on the text is also a point on the link. The
  // contract looks for the caption, and the press has to reach the link.
  window!.children = [{ role: 'AXWebArea', frame: window!.frame, children: [link] }]
  return {
    run,
    app: 'Notes',
    field: 'textarea',
    selectAll: 'cmd+a',
    // Read at the time of the call, since commands change the value after this object was made.
    typed: () => String(note.value),
    showLink: async () => ({
      pid: apps[1]!.pid,
      caption: 'Place order',
      // The desk notes each action as its name followed by the title of the element, so this is
      // true once the link was pressed.
      isPressed: () => state.actions.includes('AXPress Place order'),
    }),
    async openDialog() {
      const save = { role: 'AXButton', title: 'Save', frame }
      // Both buttons have the same frame, so place can't tell them apart, only the title or the
      // window's default button. That default button must be the very object among the children,
      // not a copy. The dialog takes the place of the link's page.
      Object.assign(window!, { children: [{ ...save, title: 'Cancel' }, save], defaultButton: save })
      return { pid: apps[1]!.pid, button: 'Save' }
    },
  }
})

test('reads what is visible, and never a password', async () => {
  const { run, memory } = setUp()
  const reply = (await run(['dump', `--pid=${NOTES}`])) as HelperReplies['dump']
  // A row has a value or a checked state, and the last column takes whichever there is. The
  // password field keeps its row and label but has neither. The group gives no row, while the
  // scroll area gives one with an empty label.
  expect(reply.elements.map(({ tag, label, value, checked }) => [tag, label, value ?? checked])).toEqual([
    ['textarea', 'Note', 'Bread'],
    ['button', 'Save', undefined],
    ['textfield', 'Password', undefined],
    ['checkbox', 'Shared', true],
    ['scrollarea', '', undefined],
    ['text', 'Above the fold', 'Above the fold'],
  ])
  // With this flag, the text that was left out for being scrolled away is read too, and comes last
  // as in the tree.
  const whole = (await run(['dump', `--pid=${NOTES}`, '--scrolled'])) as HelperReplies['dump']
  expect(whole.elements.at(-1)).toMatchObject({ label: 'Scrolled away' })
  // The one element left out is "Scrolled away", at y 430 below the area's end at 410. Leaving it
  // out on purpose doesn't make the reading partial.
  expect(reply).toMatchObject({
    partial: false,
    omitted: { offscreen: 1 },
    windows: [{ id: 41, pid: NOTES }],
  })
  // Searches the whole reply, so that the dots can't come back through some other property. Even
  // dots would tell the length of the password.
  expect(JSON.stringify(reply)).not.toContain('•')
  expect(memory.faults).toEqual([])
})

test('lists an app and its window as soon as it has its place in the Dock', async () => {
  const { run, apps } = setUp()
  // Asks for windows and for apps together, because both lists must agree on whether an app is
  // there yet.
  const listed = async () => {
    const { windows } = (await run(['listwindows'])) as HelperReplies['listwindows']
    const running = (await run(['runningapps'])) as HelperReplies['runningapps']
    return [windows.map(({ app }) => app), running.apps.map(({ name }) => name)]
  }
  apps[1]!.isStarting = true
  expect(await listed()).toEqual([['Notes'], ['Notes']])
  apps[1]!.isStarting = false
  expect(await listed()).toEqual(Array(2).fill(['Notes', 'Chat']))
})

// The name comes from the file, and shownName is added where the shown name really differs. A
// difference only in spaces (VoiceMemos) or an invisible mark at the front (U+200E) adds none; the
// spaced form is then the name, and the mark stays only if the file has it too. For an app inside
// another the inner file counts, but inside a "Wrapper" folder the outer one does. Without a file,
// the shown name is all there is.
test.each([
  ['Notizen', '/System/Applications/Notes.app', { name: 'Notes', shownName: 'Notizen' }],
  ['Code', '/Applications/Visual Studio Code.app', { name: 'Visual Studio Code', shownName: 'Code' }],
  ['Chat', '/Applications/Chat.app', { name: 'Chat' }],
  ['\u200eWhatsApp', '/Applications/WhatsApp.app', { name: 'WhatsApp' }],
  ['\u200eWhatsApp', '/Applications/\u200eWhatsApp.app', { name: '\u200eWhatsApp' }],
  ['Voice Memos', '/System/Applications/VoiceMemos.app', { name: 'Voice Memos' }],
  [
    'Simulator',
    '/Applications/Xcode.app/Contents/Developer/Applications/Simulator.app',
    { name: 'Simulator' },
  ],
  ['Labor', '/Applications/Photo Lab.app/Wrapper/PhotoLab.app', { name: 'Photo Lab', shownName: 'Labor' }],
  ['java', undefined, { name: 'java' }],
])('names the app that shows as "%s" by its file, %s', async (shown, file, names) => {
  const setting = createApps()
  Object.assign(setting.apps[0]!, { name: shown, file })
  const { run, memory } = setUp(setting)
  // The flag ok is taken off so that toEqual can compare the rest as a whole. It fails on a
  // shownName that should not be there, which toMatchObject would let pass.
  const { ok, ...front } = (await run(['frontapp'])) as HelperReplies['frontapp']
  expect(front).toEqual({ ...names, bundle: 'com.example.notes', pid: NOTES })
  // Windows must carry the same name as the front app, or a caller could not match one reply with
  // the other.
  expect(((await run(['listwindows'])) as HelperReplies['listwindows']).windows[0]!.app).toBe(names.name)
  expect(memory.faults).toEqual([])
})

test('marks the private windows of a browser, by the title that it gives to accessibility', async () => {
  const setting = createApps()
  const { frame } = setting.apps[0]!.windows[0]!
  // A window has two titles here: the one that accessibility gives, with the browser's name, and
  // the shorter one of the window list.
  const window = (id: number, title: string, listedTitle: string) => ({
    ...{ id, title, listedTitle, frame },
    role: 'AXWindow',
  })
  const file = '/Applications/Google Chrome.app'
  // Only the second window is private: its "(anonym)" follows the browser's name. In the first,
  // the same word belongs to the title of the page and stands before that name.
  const windows = [
    window(61, 'Umfrage (anonym) - Google Chrome', 'Umfrage (anonym)'),
    window(62, 'Gezeiten - Google Chrome (anonym)', 'Gezeiten'),
  ]
  setting.apps.push({ pid: 503, name: 'Google Chrome', file, bundle: 'com.google.Chrome', windows })
  // Notes gets the title of a private window too. It is no browser, so its title must come back
  // unchanged.
  setting.apps[0]!.windows[0]!.title = 'Gezeiten - Google Chrome (anonym)'
  const { run, state, memory } = setUp(setting)
  const titles = async (...flags: string[]) =>
    ((await run(['listwindows', ...flags])) as HelperReplies['listwindows']).windows.map(({ title }) => title)
  // Without the permission the longer title can't be read, so the private window goes unmarked and
  // both keep their listed titles.
  state.trusted = false
  expect((await titles()).slice(-2)).toEqual(['Umfrage (anonym)', 'Gezeiten'])
  state.trusted = true
  const marked = [
    'Gezeiten - Google Chrome (anonym)',
    'Chat',
    'Umfrage (anonym)',
    'Gezeiten (Private Browsing)',
  ]
  expect(await titles()).toEqual(marked)
  // Without asking accessibility again, the marks are the same as in the reading just before.
  expect(await titles('--no-ax-probe')).toEqual(marked)
  // It loads another page.
  windows[1]!.listedTitle = 'Ebbe'
  // Only the listed title has changed, and the two titles no longer begin alike. The mark must
  // stay, so it can't depend on comparing them again.
  expect((await titles('--no-ax-probe')).at(-1)).toBe('Ebbe (Private Browsing)')
  // In the ordinary window, a page about private windows is followed by another one.
  for (const title of ['What is Incognito mode?', 'Flut']) {
    // Both titles change together, as when a page loads. Neither "Incognito" in the title of a
    // page nor the page after it may mark this window, and the private one beside it keeps its
    // mark.
    Object.assign(windows[0]!, { title: `${title} - Google Chrome`, listedTitle: title })
    expect((await titles()).slice(-2)).toEqual([title, 'Ebbe (Private Browsing)'])
  }
  expect(memory.faults).toEqual([])
})

// The columns are the case, the bundle, whether the window says that it is modal, and the number
// of dialogs expected. The first two rows differ only in the modal flag. The last two are not
// modal and count because of their bundle, which is empty for a process that is no app.
test.each([
  ['a panel that a menu bar app always shows', 'com.example.monitor', false, 0],
  ['an alert of a menu bar app', 'com.example.monitor', true, 1],
  ['a dialog of the system', 'com.apple.SecurityAgent', false, 1],
  ['a dialog of a process that is no app', '', false, 1],
])('reads %s as a dialog only where it waits for an answer', async (_name, bundle, modal, dialogs) => {
  const setting = createApps()
  const frame = { x: 900, y: 24, w: 200, h: 80 }
  const panel = { id: 45, layer: 8, role: 'AXWindow', subrole: 'AXSystemDialog', title: 'Panel', frame }
  const windows = [{ ...panel, more: { AXModal: modal }, children: [{ role: 'AXButton', frame }] }]
  setting.apps.push({ pid: 503, name: 'Monitor', bundle, inMenuBar: true, windows })
  const { windows: listed, ax } = (await setUp(setting).run(['sysmodal'])) as HelperReplies['sysmodal']
  // The window is listed in all four cases. Only ax tells whether it waits for an answer.
  expect(listed).toContainEqual({ owner: 'Monitor', bundle, pid: 503, layer: 8, ...frame })
  expect(ax).toHaveLength(dialogs)
})

test('reads on after an element that has gone or fails, and ends with what it has when the app hangs', async () => {
  const { run, apps } = setUp()
  const [group] = apps[0]!.windows[0]!.children!
  // The second of these rows is the button "Save", which gets the faults below.
  const rows = group!.children!
  const labels = async () => {
    const { elements, partial } = (await run(['dump'])) as HelperReplies['dump']
    return [partial, ...elements.map(({ label }) => label)]
  }
  for (const fault of ['gone', 'not described'] as const) {
    // One bad element costs only its own row: those after it are still read, and the reading isn't
    // called partial. The empty label is that of the scroll area.
    rows[1]!.fault = fault
    expect(await labels()).toEqual([false, 'Note', 'Password', 'Shared', '', 'Above the fold'])
  }
  rows[1]!.fault = 'hangs'
  // A hanging app would make each further question wait too, so the reading stops at "Save". What
  // came before it is kept, and partial tells the caller that more may be there.
  expect(await labels()).toEqual([true, 'Note'])
  group!.fault = 'not described'
  // The point lies in the note, which is found although the group around it can't be described.
  // The reply only lacks the surroundings.
  expect(await run(['hittest', '130', '110'])).toMatchObject({ ok: true, label: 'Note', around: [] })
})

test('finds elements by their names, and reads the whole text of a page with its address', async () => {
  const { run, apps } = setUp()
  const ask = (word: string, request: object) => run([word], JSON.stringify({ pid: NOTES, ...request }))
  // "sav" finds "Save": a part of the name is enough, and case doesn't count.
  expect(await ask('axfind', { role: 'AXButton', text: 'sav' })).toMatchObject({
    elements: [{ tag: 'button', label: 'Save' }],
  })
  const page = apps[0]!.windows[0]!.children![1]!
  // Turns the scroll area into a web page and keeps its frame, which ends at y 410. The controls
  // added below lie at 450, so the text has to include what is scrolled out of sight.
  Object.assign(page, { role: 'AXWebArea', url: 'https://example.com/plan' })
  const frame = { x: 120, y: 450, w: 300, h: 20 }
  page.children!.push(
    { role: 'AXCheckBox', title: 'Send me the newsletter', value: 1, frame },
    { role: 'AXCheckBox', subrole: 'AXSwitch', title: 'Insurance', value: 0, frame },
    { role: 'AXRadioButton', title: 'By post', value: 1, frame },
    { role: 'AXRadioButton', title: 'By courier', value: 0, frame },
  )
  // A check box or switch gets its state in both cases, since an unchecked one matters as well. Of
  // radio buttons only the selected one is marked, so "By courier" stands alone.
  const lines = [
    ...['Above the fold', 'Scrolled away', 'Send me the newsletter (checked)', 'Insurance (unchecked)'],
    ...['By post (selected)', 'By courier'],
  ]
  expect(await ask('textmarkers', {})).toMatchObject({
    text: lines.join('\n'),
    truncated: false,
  })
  expect(await run(['url'])).toEqual({ ok: true, url: 'https://example.com/plan' })
})

test('acts on elements without the pointer, and refuses a password field', async () => {
  const { run, state, note } = setUp()
  // The point lies in the button "Save", which covers x 120 to 200 and y 320 to 344. The beginning
  // of the label, "Sa", is enough to confirm the target.
  expect(await run(['pressat', '130', '330', '--row-tag=button', '--row-label=Sa'])).toMatchObject({
    ok: true,
    hit: { role: 'AXButton', label: 'Save' },
  })
  // Another element than expected is at this place, so the command must refuse before it presses.
  // The list of actions below proves that it did.
  expect(await run(['pressat', '130', '330', '--row-label=Send'])).toMatchObject({ error: 'target-mismatch' })
  expect(await run(['axsemantic', '130', '110', 'set-value', 'Tea'])).toMatchObject({ ok: true })
  expect(note.value).toBe('Tea')
  expect(await run(['axsemantic', '230', '330', 'set-value', 'x'])).toMatchObject({ error: 'secure-field' })
  // Exactly two actions for four commands: neither the wrong label nor the password field led to
  // one.
  expect(state.actions).toEqual(['AXPress Save', 'AXValue'])
  expect(state.pointer).toEqual({ x: 0, y: 0 })
})

test('reads the window that is named, not the front one, and goes on when another has closed', async () => {
  const setting = createApps()
  const { windows } = setting.apps[0]!
  const frame = { x: 0, y: 0, w: 300, h: 200 }
  const second = { id: 43, role: 'AXWindow', frame, children: [{ role: 'AXButton', title: 'Second', frame }] }
  const closed: StandInElement & { id: number } = { id: 44, role: 'AXWindow', frame: { ...frame, x: 9 } }
  // This window is still listed but can no longer be read. It stands before the second one, so the
  // reading has to get past it.
  closed.fault = 'gone'
  windows.push(closed, second)
  const { run } = setUp(setting)
  // The window named by its number wins over the flag for the focused one, which would give window
  // 41.
  expect(await run(['dump', '--hwnd=43', '--focused-window'])).toMatchObject({
    elements: [{ label: 'Second' }],
    windows: [{ id: 43 }],
  })
  expect(await run(['dump'])).toMatchObject({ windows: [{ id: 41 }, { id: 43 }] })
})

test('clicks and scrolls without the pointer where the element tells how, and refuses elsewhere', async () => {
  const setting = createApps()
  // The names don't say it, but the first is the group with the note and the buttons, and the
  // second is the scroll area.
  const [field, list] = setting.apps[0]!.windows[0]!.children!
  field!.children!.push({
    role: 'AXTextField',
    title: 'Tag',
    value: '',
    frame: { x: 420, y: 320, w: 80, h: 24 },
  })
  const bar: StandInElement = { role: 'AXScrollBar', value: 0.25, frame: NOWHERE }
  list!.scrollBar = bar
  // The content is 450 high in an area of 50, so the bar's range from 0 to 1 stands for 400. The
  // step from 0.25 to 0.5 below is then 100.
  list!.children = [{ role: 'AXGroup', frame: { ...list!.frame, h: 450 }, children: list!.children! }, bar]
  const { run, state, memory } = setUp(setting)
  // A text field has nothing to press, so a left click on it gives it the focus. On a button, the
  // same click becomes a press.
  expect(await run(['pidclick', '430', '330', 'left'])).toMatchObject({ ok: true, method: 'ax-focus' })
  expect(state.focused?.title).toBe('Tag')
  expect(await run(['pidclick', '130', '330', 'left'])).toMatchObject({ ok: true, method: 'ax-press' })
  // Accessibility has no action for a double click. An error lets the caller choose another way,
  // where a single press would pass for success.
  expect(await run(['pidclick', '130', '330', 'double'])).toMatchObject({ error: 'pid-click-unsupported' })
  expect(await run(['pidclick', '130', '330', 'right'])).toMatchObject({ ok: true, method: 'ax-show-menu' })
  expect(state.actions.at(-1)).toBe('AXShowMenu Save')
  const scroll = (dir: string, amount: number) =>
    run(['pidscroll', '130', '370', `--dir=${dir}`, `--amount=${amount}`])
  expect(await scroll('down', 1)).toMatchObject({ changed: true, atEdge: false, scroll: { after: 0.5 } })
  // Nine steps would go far beyond the end, so the bar stops at 1 and the reply tells that the
  // edge is reached.
  expect(await scroll('down', 9)).toMatchObject({ changed: true, atEdge: true })
  expect(bar.value).toBe(1)
  // The area has no horizontal bar, so there is nothing to set.
  expect(await scroll('left', 1)).toMatchObject({ error: 'pid-scroll-unsupported' })
  expect(await run(['scrollto', String(NOTES), 'scrolled'])).toMatchObject({ ok: true, exact: false })
  expect(state.actions.at(-1)).toMatch('AXScrollToVisible')
  // The pointer is where the desk put it at first, after all these clicks and scrolls.
  expect(state.pointer).toEqual({ x: 0, y: 0 })
  expect(memory.faults).toEqual([])
})

test("scrolls to a form's field, not to the browser's own field of the same name", async () => {
  const setting = createApps()
  const [bar, page] = setting.apps[0]!.windows[0]!.children!
  const field = { role: 'AXTextField', frame: { x: 120, y: 430, w: 300, h: 20 } }
  // This field is called exactly "Address" and comes first in the tree, so it would win if only
  // the name or the order counted.
  bar!.children!.unshift({ ...field, title: 'Address' })
  Object.assign(page!, { role: 'AXWebArea', url: 'https://example.com/order' })
  page!.children!.push({ ...field, title: 'Address line 1' })
  const { run, state } = setUp(setting)
  // The field of the page wins although only a part of its name matches, which is why exact is
  // false.
  expect(await run(['scrollto', String(NOTES), 'Address'])).toMatchObject({ ok: true, exact: false })
  expect(state.actions).toEqual(['AXScrollToVisible Address line 1'])
  // A toolbar has no address.
  expect(await run(['scrollto', String(NOTES), 'Save'])).toMatchObject({ ok: true, exact: true })
})

test('scrolls only to a control that is called so where the caller names kinds', async () => {
  const setting = createApps()
  const page = setting.apps[0]!.windows[0]!.children![1]!
  const frame = { x: 120, y: 430, w: 300, h: 20 }
  // Each row misses or meets one condition. The text "Basket" has the right name but is no
  // control, the button only mentions the basket within a longer name, and the link begins with
  // the word.
  page.children!.push(
    { role: 'AXStaticText', value: 'Basket', frame },
    { role: 'AXButton', title: 'Add a mug to the basket', frame },
    { role: 'AXLink', title: 'Basket (3)', frame },
  )
  const { run, state } = setUp(setting)
  const scroll = (kinds: string) => run(['scrollto', String(NOTES), 'Basket', `--kinds=${kinds}`])
  expect(await scroll('button,link')).toMatchObject({ ok: true })
  expect(state.actions).toEqual(['AXScrollToVisible Basket (3)'])
  // With buttons alone nothing fits. The button that mentions the basket is not taken in place of
  // the link, since pressing it would do something else.
  expect(await scroll('button')).toMatchObject({ ok: false, error: 'text-not-found' })
})

test('tells a press that opens a dialog from one that failed', async () => {
  const setting = createApps()
  const frame = { x: 120, y: 320, w: 80, h: 24 }
  const open = { role: 'AXMenuItem', title: 'Open…', frame, opensDialog: true }
  const file = {
    role: 'AXMenuItem',
    title: 'File',
    frame,
    children: [{ role: 'AXMenu', frame, children: [open] }],
  }
  // The first place in a menu bar belongs to the Apple menu, so the File menu stands in the second
  // place as well.
  setting.apps[0]!.menuBar = { role: 'AXMenuBar', frame, children: [file, file] }
  setting.apps[0]!.windows[0]!.children![0]!.children![1]!.opensDialog = true
  const { run } = setUp(setting)
  // The press may have worked, since a dialog can keep the app from answering. The reply differs
  // from a plain failure, after which a caller might press again and act twice.
  expect(await run(['pressat', '130', '330'])).toMatchObject({ ok: false, error: 'maybe-acted' })
  const request = { op: 'press', pid: NOTES, path: ['File', 'Open…'] }
  expect(await run(['menu'], JSON.stringify(request))).toMatchObject({ pressed: false, maybeLanded: true })
})

test('moves the window that the caller means, and leaves the app’s others', async () => {
  const setting = createApps()
  const [window] = setting.apps[0]!.windows
  const second = { ...window!, id: 43, title: 'Second', frame: { x: 0, y: 0, w: 300, h: 200 } }
  setting.apps[0]!.windows.push(second)
  const { run, memory } = setUp(setting)
  // The first four numbers are the new place and size, and the next four are those that the window
  // has now, by which it is found.
  const move = (...numbers: number[]) => run(['movewindow', String(NOTES), ...numbers.map(String)])
  expect(await move(40, 50, 310, 210, 0, 0, 300, 200)).toMatchObject({ ok: true, exact: true })
  expect(second.frame).toEqual({ x: 40, y: 50, w: 310, h: 210 })
  expect(window!.frame).toMatchObject({ x: 100, y: 60 })
  // No window is at 9, 9 with this size, so nothing is moved. Taking the nearest one would move a
  // window that the caller didn't mean.
  expect(await move(0, 0, 300, 200, 9, 9, 9, 9)).toMatchObject({ error: 'window-not-found' })
  // Two maximized windows have the same place.
  window!.frame = { ...second.frame }
  // Both windows are at 40, 50 now, so the numbers fit either and only the id can decide. The
  // second moves to 0 and the first stays.
  const numbers = [0, 0, 300, 200, ...Object.values(second.frame)].map(String)
  expect(await run(['movewindow', String(NOTES), ...numbers, '--id=43'])).toMatchObject({ ok: true })
  expect([window!.frame.x, second.frame.x]).toEqual([40, 0])
  expect(memory.faults).toEqual([])
})

test.each([0, 150, 300])(
  'raises the chosen window of an app that follows each request after %s ms',
  async (followsMs) => {
    const setting = createApps()
    const chat = setting.apps[1]!
    // The desk lets this app carry out a request only after this time, so the command can't count
    // on an immediate change.
    Object.assign(chat, { followsMs })
    const [first] = chat.windows
    const elsewhere = { ...first!, id: 44, title: 'Calls', isElsewhere: true }
    chat.windows.push({ ...first!, id: 43, title: 'Archive' }, elsewhere)
    const { run, apps, memory } = setUp(setting)
    const raise = (id: number) => run(['raisewindow', `--id=${id}`, '--pid=502'])
    expect(await raise(43)).toMatchObject({ ok: true })
    // Polls, because the app may follow later than the reply. The front app and its front window
    // are each the first in their list.
    await soon(async () => {
      await run(['frontapp'])
      return [apps[0]!.name, apps[0]!.windows[0]!.title]
    }).toEqual(['Chat', 'Archive'])

    expect(await run(['raisewindow', '--id=41', `--pid=${NOTES}`])).toMatchObject({ ok: true })
    // The app has other windows on this desktop, so raising it would show one of those and not the
    // one meant. The command refuses, and Notes stays in front.
    expect(await raise(44)).toMatchObject({ error: 'on-another-desktop' })
    expect(apps[0]!.name).toBe('Notes')
    // Takes away all three windows, in whatever order raising has left them, and puts back only
    // the one elsewhere. Now that the app has no window here, the same request succeeds.
    chat.windows.splice(0, 3, elsewhere)
    expect(await raise(44)).toMatchObject({ ok: true })
    expect([apps[0]!.name, elsewhere.isElsewhere]).toEqual(['Chat', false])
    expect(await raise(45)).toMatchObject({ error: 'window-not-found' })
    expect(memory.faults).toEqual([])
  },
)

// Gives each app the accessibility attribute that makes it build the elements of its pages. The
// two attributes differ in what happens after a move.
test.each([
  ['Google Chrome', 'AXEnhancedUserInterface'],
  ['Opera', 'AXEnhancedUserInterface'],
  ['Firefox', 'AXEnhancedUserInterface'],
  ['Editor', 'AXManualAccessibility'],
] as const)(
  'tells while %s is still building its pages, also after its window was moved',
  async (name, pagesSwitch) => {
    // The clock is replaced before the desk and the session are made, so that both count the same
    // time.
    vi.useFakeTimers()
    const setting = createApps()
    const [window] = setting.apps[1]!.windows
    const { frame } = window!
    const page = { role: 'AXWebArea', frame, children: [{ role: 'AXLink', title: 'Plan', frame }] }
    window!.children = [{ role: 'AXButton', title: 'Back', frame }, page]
    Object.assign(setting.apps[1]!, { name, pagesSwitch })
    const { run, memory } = setUp(setting)
    // Gives the last label and then the reasons why the reading is incomplete. "Back" as the last
    // label means that the page's link isn't there yet.
    const look = async (pid = 502) => {
      const { elements, incomplete } = (await run(['dump', `--pid=${pid}`])) as HelperReplies['dump']
      return [elements.at(-1)?.label, ...incomplete!]
    }
    expect(await look()).toEqual(['Back', 'tree-unhealthy'])
    // The page is still missing after 1900 ms and there after 2100. Both sides are checked, so
    // that the warning neither ends early nor stays.
    vi.advanceTimersByTime(1900)
    expect(await look()).toEqual(['Back', 'tree-unhealthy'])
    vi.advanceTimersByTime(200)
    expect(await look()).toEqual(['Plan'])
    // Any other app has all its elements at once.
    expect(await look(NOTES)).toEqual(['Above the fold'])

    const { x, y, w, h } = frame
    await run(['movewindow', '502', ...[x, y, w - 50, h, x, y, w, h].map(String)])
    // With this attribute, a move makes the app build its pages again, so the warning must come
    // back until they are ready. With the other one the page stays readable, and no time has to
    // pass.
    if (pagesSwitch === 'AXEnhancedUserInterface') {
      expect(await look()).toEqual(['Back', 'tree-unhealthy'])
      vi.advanceTimersByTime(2100)
    }
    expect(await look()).toEqual(['Plan'])
    // A dialog has no page.
    window!.children = [{ role: 'AXButton', title: 'Leave', frame }]
    // A new id makes it another window, about which nothing is known from before. Once the waiting
    // time is over, the lack of a page is no reason to call it incomplete.
    Object.assign(window!, { id: 60 })
    vi.advanceTimersByTime(2100)
    expect(await look()).toEqual(['Leave'])
    expect(memory.faults).toEqual([])
    vi.useRealTimers()
  },
)

test('maps the controls around the content of a window, and reads their tooltips', async () => {
  const setting = createApps()
  const frame = { x: 100, y: 60, w: 40, h: 20 }
  // It has no title, so its label has to come from the description. The help text is a separate
  // attribute and becomes the tooltip.
  const bold = { role: 'AXButton', frame, more: { AXDescription: 'Bold', AXHelp: 'Make the text bold' } }
  const toolbar = { role: 'AXToolbar', title: 'Format', frame, children: [bold] }
  const below = { ...frame, y: 200 }
  const table = {
    role: 'AXTable',
    frame: below,
    children: [{ role: 'AXButton', title: 'In a row', frame: below }],
  }
  // The button in the table belongs to the content, so the map must leave it out and give one row
  // only.
  setting.apps[0]!.windows[0]!.children = [toolbar, table]
  const { run, memory } = setUp(setting)
  const uimap = (request: object) => run(['uimap'], JSON.stringify({ pid: NOTES, ...request }))
  expect(await uimap({ op: 'scan' })).toMatchObject({
    window: { role: 'AXWindow', title: 'Notes' },
    rows: [{ label: 'Bold', labelSource: 'description', group: { label: 'Format' }, inToolbar: true, frame }],
    partial: false,
  })
  expect(await uimap({ op: 'tooltip', points: [{ x: 110, y: 70 }] })).toMatchObject({
    results: [{ i: 0, text: 'Make the text bold' }],
  })
  expect(memory.faults).toEqual([])
})

test('tells whether another program than Jarn records', async () => {
  const { run, state, memory } = setUp()
  // Tells two things apart: whether another program records, and whether the microphone is in use
  // at all.
  const mic = async () => ((await run(['meeting', '--exclude-pids=71,72'])) as HelperReplies['meeting']).mic
  expect(await mic()).toEqual({ other: false, device: false })
  // None of these counts as another recorder, each for its own reason: the first is among the
  // excluded process ids, the second is part of the system, and the third only plays sound.
  state.recorders = [
    { pid: 72, bundle: 'com.example.jarn' },
    { pid: 73, bundle: 'com.apple.CoreSpeech' },
    { pid: 74, bundle: 'com.example.music', onlyPlays: true },
  ]
  expect(await mic()).toEqual({ other: false, device: true })
  // A program that records from a microphone other than the usual one still counts.
  state.recorders.push({ pid: 80, bundle: 'com.example.calls', usesOtherMicrophone: true })
  expect(await mic()).toEqual({ other: true, device: true })
  expect(memory.faults).toEqual([])
})

test('finds where a text is shown, in a longer one or as a whole', async () => {
  const { run, memory } = setUp()
  const find = (text: string, more = {}) =>
    run(['textbounds'], JSON.stringify({ pid: NOTES, text, ax: true, ...more }))
  // The note begins at x 120, and each character is 10 wide on this desk. "ead" starts after two
  // characters, so its box begins at 120 + 20 = 140 and is 30 wide. Case doesn't count, and
  // matchedText repeats the text as it was asked for.
  expect(await find('EAD')).toEqual({
    status: 'matched',
    matches: [
      { bbox: { x: 140, y: 100, w: 30, h: 20 }, provenance: 'ax-range', pid: NOTES, matchedText: 'EAD' },
    ],
  })
  // A button's title has no range of characters to measure, so the box is that of the whole
  // button.
  expect(await find('Save')).toMatchObject({
    matches: [{ provenance: 'ax-static', bbox: { x: 120, w: 80 } }],
  })
  // The same text is found without a region, so here it is the empty region alone that rules it
  // out.
  expect(await find('Save', { region: NOWHERE })).toEqual({ status: 'not_found', matches: [] })
  expect(memory.faults).toEqual([])
})

test('recognises a file dialog by its own buttons, not by those of a web page', async () => {
  const setting = createApps()
  const frame = { x: 120, y: 320, w: 80, h: 24 }
  const buttons = ['Cancel', 'Open'].map((title) => ({ role: 'AXButton', title, frame }))
  const [window] = setting.apps[0]!.windows
  const { run, memory } = setUp(setting)
  const inspect = () => run(['dialogfile'], JSON.stringify({ op: 'inspect', pid: NOTES }))
  // The same two buttons are used twice, and only the element around them changes. Any page can
  // show "Cancel" and "Open", so inside a web area they prove nothing.
  window!.children = [{ role: 'AXWebArea', frame, children: buttons }]
  expect(await inspect()).toEqual({ ok: true, present: false })
  window!.children = [{ role: 'AXGroup', frame, children: buttons }]
  expect(await inspect()).toEqual({ ok: true, present: true, hasSaveField: false })
  expect(memory.faults).toEqual([])
})

test('finds a text in a picture of the display', async () => {
  // A real file is needed: the region is turned into pixels before the picture is read, so its
  // size has to come from the file itself.
  const folder = mkdtempSync(join(tmpdir(), 'jarn-text-bounds-'))
  const imagePath = join(folder, 'screen.jpg')
  // The beginning of a JPEG of 720 by 450 pixels.
  writeFileSync(imagePath, Buffer.from('ffd8ffc0001108' + '01c2' + '02d0' + '0300', 'hex'))
  const words = [
    { text: 'Save', x: 60, y: 40, w: 20, h: 10 },
    { text: 'all', x: 85, y: 40, w: 15, h: 10 },
  ]
  // Takes the place of the text recognition. The positions are in pixels of the picture, for the
  // line and also for each word.
  const readPicture = vi.fn(async () => ({
    width: 720,
    height: 450,
    lines: [{ text: 'Save all', x: 60, y: 40, w: 40, h: 10, words }],
  }))
  const { run } = createSession(createMacBack(createDesk(createApps().apps).system, readPicture))
  // The picture is half as large as the display, which begins at x 1440. A pixel is therefore two
  // points, and 1440 is added to x.
  const picture = { imagePath, imageBounds: { x: 1440, y: 0, width: 1440, height: 900 } }
  const region = { x: 1500, y: 40, w: 300, h: 100 }
  const request = { pid: NOTES, text: 'save', region, ax: false, ...picture }
  // The word at 60, 40 with size 20 by 10 becomes x 1440 + 60 × 2 = 1560, y 80 and size 40 by 20.
  // The box is that of the word; the whole line would be 80 wide.
  expect(await run(['textbounds'], JSON.stringify(request))).toEqual({
    status: 'matched',
    matches: [{ bbox: { x: 1560, y: 80, w: 40, h: 20 }, provenance: 'ocr', pid: NOTES, matchedText: 'save' }],
  })
  // The region goes the other way: x (1500 − 1440) / 2 = 30, y 20, and half the size. Only this
  // part of the picture is searched.
  expect(readPicture).toHaveBeenCalledWith(expect.anything(), { x: 30, y: 20, w: 150, h: 50 })
  rmSync(folder, { recursive: true })
})

test('follows an element that moves, until it is scrolled away or gone', () => {
  const { system, note, memory } = setUp()
  const { holdElement } = createMacBack(system)
  // The frame serves to find the element once. After that, look follows the element itself,
  // wherever it moves.
  const look = holdElement!(NOTES, note.frame)
  expect(look()).toEqual(note.frame)
  note.frame = { ...note.frame, y: 130 }
  expect(look()).toMatchObject({ y: 130 })
  note.frame = { ...note.frame, y: 900 }
  // At y 900 it is below the window's end at 460. Undefined means that it may come back, while an
  // element that is gone throws below.
  expect(look()).toBeUndefined()
  note.fault = 'gone'
  expect(look).toThrow('stale-target')
  expect(() => holdElement!(NOTES, { x: 1, y: 1, w: 5, h: 5 })).toThrow('nothing-there')
  expect(memory.faults).toEqual([])
})

test('lists the tabs of the browsers with the page that each window shows, and presses one', async () => {
  const setting = createApps()
  const frame = { x: 0, y: 0, w: 800, h: 600 }
  const tab = (title: string, value: number): StandInElement => ({
    role: 'AXRadioButton',
    subrole: 'AXTabButton',
    title,
    value,
    frame,
  })
  // Has the same role and subrole as a tab of the browser, but lies in the page. It must not
  // appear in the lists.
  const pageTab: StandInElement = {
    role: 'AXRadioButton',
    subrole: 'AXTabButton',
    title: 'In the page',
    frame,
  }
  const children: StandInElement[] = [
    // Pages add and remove controls of the browser all the time.
    { role: 'AXButton', title: 'Stop', frame, fault: 'gone' },
    { role: 'AXTabGroup', frame, children: [tab('Inbox', 0), tab('Plan', 1)] },
    { role: 'AXWebArea', url: 'https://example.com/plan', frame, children: [pageTab] },
  ]
  const window = { id: 51, role: 'AXWindow', title: 'Plan', frame, children }
  setting.apps.push({ pid: 503, name: 'Safari', bundle: 'com.example.browser', windows: [window] })
  const { run, state, memory } = setUp(setting)
  const tabs = [
    { index: 0, title: 'Inbox', selected: false },
    { index: 1, title: 'Plan', selected: true },
  ]
  const url = 'https://example.com/plan'
  // The tab list comes from the browser's own tab group, and the address from the web area beside
  // it. The button that has gone, first in the tree, must not end the search.
  expect(await run(['browsertabs'])).toEqual([
    { app: 'Safari', pid: 503, window: 0, ...frame, url, frontmost: false, tabs },
  ])
  expect(await run(['browserurls'])).toEqual([{ app: 'Safari', url }])
  expect(await run(['apptabs', '503'])).toEqual({ ok: true, windows: [{ title: 'Plan', tabs }] })
  expect(await run(['focustab', '503', '0', '0'])).toEqual({ ok: true, pressed: true })
  // The order matters: the tab is chosen first, so that the window already shows it when the app
  // and then the window come to the front.
  expect(state.actions).toEqual(['AXPress Inbox', 'AXFrontmost', 'AXRaise Plan'])
  expect(await run(['focustab', '503', '0', '7'])).toMatchObject({ pressed: false })
  // It fills the screen as the other one does.
  setting.apps.find(({ pid }) => pid === 503)!.windows.push({ ...window, id: 52, title: 'Second' })
  // Both windows have the same frame, so the number in the list has to decide which is raised. The
  // app is looked up by its id above, because focusing it may have changed its place in the array.
  await run(['focustab', '503', '1', '0'])
  expect(state.actions.at(-1)).toBe('AXRaise Second')
  expect(memory.faults).toEqual([])
})

test('lists the items of a closed menu bar with their keys, and presses one by its path', async () => {
  const setting = createApps()
  // Submenus are nested as macOS gives them: the item holds a menu, and that menu holds the items.
  // An item without children has no menu.
  const item = (title: string, more = {}, children: StandInElement[] = []): StandInElement => ({
    role: 'AXMenuItem',
    title,
    more,
    frame: NOWHERE,
    children: children.length > 0 ? [{ role: 'AXMenu', frame: NOWHERE, children }] : [],
  })
  // The modifier value 1 adds shift, and cmd is implied, so the keys read "cmd+shift+s".
  const save = item('Save As…', { AXMenuItemCmdChar: 'S', AXMenuItemCmdModifiers: 1 })
  const gone: StandInElement = { ...item('Open old.txt'), fault: 'gone' }
  const recent = item('Open Recent', {}, [item('plan.txt', { AXMenuItemMarkChar: '✓' })])
  const bar = [item('Apple', {}, [item('Restart…')]), item('File', {}, [gone, save, item(''), recent])]
  setting.apps[0]!.menuBar = { role: 'AXMenuBar', frame: NOWHERE, children: bar }
  const { run, state, memory } = setUp(setting)
  const menu = (request: object) => run(['menu'], JSON.stringify({ pid: NOTES, ...request }))
  // Two items remain. The Apple menu, the item that has gone, the one without a title and "Open
  // Recent", which only opens a submenu, are all left out, and the list still isn't partial.
  expect(await menu({ op: 'list' })).toMatchObject({
    partial: false,
    items: [
      { path: ['File', 'Save As…'], keys: 'cmd+shift+s', enabled: true, checked: false },
      { path: ['File', 'Open Recent', 'plan.txt'], checked: true },
    ],
  })
  // The reply names the first part of the path that isn't there, and nothing is pressed on the
  // way.
  expect(await menu({ op: 'press', path: ['File', 'Print'] })).toEqual({
    ok: false,
    error: 'not-found',
    missing: 'Print',
  })
  expect(await menu({ op: 'press', path: ['File', 'Save As…'] })).toMatchObject({ ok: true, pressed: true })
  expect(state.actions).toEqual(['AXPress Save As…'])
  expect(memory.faults).toEqual([])
})

test('reads the selected text and the clipboard, and whether a paste has arrived', async () => {
  const { run, state, note, apps } = setUp()
  note.more = { AXSelectedText: 'Bread' }
  state.focused = note
  expect(await run(['selection'])).toEqual({ ok: true, text: 'Bread' })
  // Sends a text and asks whether the focused field contains it, which tells a caller whether its
  // paste has arrived.
  const field = (text: string) => run(['pbstate', '--types', '--field'], JSON.stringify({ text }))
  expect(await field('rea')).toEqual({
    ok: true,
    changeCount: 7,
    types: ['public.utf8-plain-text'],
    items: 1,
    field: 'contains',
    occurrences: 1,
  })
  expect(await field('Tea')).toMatchObject({ field: 'absent' })
  expect(await run(['terminaltext', String(NOTES)])).toMatchObject({ text: 'Bread', title: 'Notes' })
  // Chat's window has no text element to read, so the command refuses and doesn't answer with an
  // empty text.
  expect(await run(['terminaltext', String(apps[1]!.pid)])).toMatchObject({ error: 'not-a-terminal' })
})

test('copies the selected text, and otherwise leaves the clipboard as it is', async () => {
  const { run, state, note, apps, memory } = setUp()
  const copy = () => run(['quick-copy-to-self'])
  // Nothing is focused yet, so there is no selection to copy.
  expect(await copy()).toEqual({ ok: false, message: 'No text is selected.' })
  note.more = { AXSelectedText: 'Bread' }
  state.focused = note
  expect(await copy()).toMatchObject({ ok: true, message: expect.any(String) })
  expect(state.copied).toBe('Bread')
  // The third child of the group is the password field. A selection there must be refused even
  // though the desk would give its text.
  const password = apps[0]!.windows[0]!.children![0]!.children![2]!
  password.more = { AXSelectedText: 'secret' }
  state.focused = password
  expect(await copy()).toMatchObject({ ok: false })
  state.trusted = false
  expect(await copy()).toMatchObject({ ok: false, message: expect.stringContaining('Accessibility') })
  // The clipboard still has the text of the one copy that succeeded, so the two refusals after it
  // wrote nothing.
  expect(state.copied).toBe('Bread')
  expect(memory.faults).toEqual([])
})

test('answers without the permission instead of waiting for it', async () => {
  const { run, state } = setUp()
  state.trusted = false
  expect(await run(['typeraw', 'x'])).toEqual({ ok: false, error: 'not-trusted' })
  expect(await run(['frontapp'])).toMatchObject({ name: 'Notes', bundle: 'com.example.notes' })
  expect(await run(['lastinput'])).toEqual({ ok: true, idleMs: 10_000 })
  expect(await run(['permcheck'])).toMatchObject({ ax: 'denied', screen: 'granted', input: 'denied' })
  // Windows can be listed without the permission, and axTrusted tells the caller that the titles
  // may say less.
  expect(await run(['listwindows'])).toMatchObject({ axTrusted: false, windows: [{ id: 41 }, { id: 42 }] })
})

// The columns are the keys asked for, the layout, the key code that must be sent and its modifier
// flags. The flags for ctrl+left are the ones that the next test reads as ctrl and fn, because an
// arrow key carries fn.
test.each([
  ['cmd+z', {}, KEY_CODES.z, 0x100000],
  ['cmd+z', GERMAN, KEY_CODES.y, 0x100000],
  ['z', GERMAN, KEY_CODES.y, 0],
  // This layout types "1" only with the shift key.
  ['cmd+1', { [KEY_CODES[1]]: '&' }, KEY_CODES[1], 0x100000],
  ['ctrl+left', GERMAN, KEY_CODES.left, 0x840000],
])('presses %s where the layout %j has it', async (chord, layout, key, flags) => {
  const { run, state, memory } = setUp()
  state.layout = layout
  expect(await run(['keys', chord])).toMatchObject({ ok: true })
  // One entry exactly: the modifiers travel as flags of the key and are not pressed as keys of
  // their own.
  expect(state.sent).toEqual([{ key, flags }])
  expect(memory.faults).toEqual([])
})

test('reports the modifiers that the user holds, and other keys that join them', async () => {
  vi.useFakeTimers()
  const { system, state } = setUp()
  const seen: string[] = []
  const { keyWatch } = createMacBack(system)
  await keyWatch!.start(
    (key, down) => seen.push(`${key} ${down ? 'down' : 'up'}`),
    () => {},
  )
  // Sets ctrl and fn together, with a count of modifier changes that shows a real press of such a
  // key.
  Object.assign(state, { flags: 0x840000, modifierChanges: 1 })
  vi.advanceTimersByTime(20)
  // Another key is pressed without a change of the modifiers. The watch reports it as "other"
  // without saying which key it was.
  state.presses++
  vi.advanceTimersByTime(100)
  state.flags = 0
  vi.advanceTimersByTime(20)
  // The system reports fn for an arrow key too, and after its release.
  Object.assign(state, { flags: 0x840000, held: [KEY_CODES.left], presses: 2 })
  vi.advanceTimersByTime(100)
  state.held = []
  vi.advanceTimersByTime(20)
  // Takes the reports after the sixth out of the list, so the next line compares only the first
  // six. In this second part fn is missing although the flags are the same as before.
  expect(seen.splice(6)).toEqual(['ctrl down', 'other down', 'other up'])
  expect(seen).toEqual(['ctrl down', 'fn down', 'other down', 'other up', 'ctrl up', 'fn up'])
  vi.useRealTimers()
})

test('leaves every reference count as it was, whatever it reads', async () => {
  const { apps } = createApps()
  // With so many rows, one reference forgotten for each element adds up to thousands over the ten
  // rounds. They all lie inside the window, since the lowest ends at 100 + 299 + 20 = 419, so dump
  // has to read them.
  const rows = Array.from({ length: 500 }, (_, at) => ({
    role: 'AXButton',
    title: `Row ${at}`,
    frame: { x: 110, y: 100 + (at % 300), w: 80, h: 20 },
  }))
  apps[0]!.windows[0]!.children!.push({ role: 'AXGroup', frame: apps[0]!.windows[0]!.frame, children: rows })
  const { run, memory } = setUp({ apps, note: rows[0]! })
  const readAll = async () => {
    const lines = [
      ['dump'],
      ['hittest', '130', '110'],
      ['focused'],
      ['listwindows'],
      ['sysmodal'],
      ['frontapp'],
      ['runningapps'],
    ]
    for (const line of lines) expect(await run(line)).toMatchObject({ ok: true })
  }
  // The names of attributes are made once, and kept.
  await readAll()
  const before = memory.count()
  for (let read = 0; read < 10; read++) await readAll()
  // Equality checks both directions: a higher count is memory that was not given back, and a lower
  // one something released too often.
  expect(memory.count()).toBe(before)
  expect(memory.faults).toEqual([])
})
