/*
 * Sends commands to the practice Mac's helper and compares its JSON replies with what the screen
 * should hold. Most go through `ask`, which uses one daemon started before the tests; a few use a
 * run of their own, where the exit code, the environment or the whole output matters. What the
 * person does goes through `mac.person`. The tests share one Mac and depend on their order: the
 * one about scripts expects the journal page that an earlier test opened, and a Notes window that
 * an earlier one closed.
 */
import { join } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { BRING_TO_FRONT_SCRIPT } from '../../../src/main/desktop/accessibility/selected-text.ts'
import { browserAddressScript } from '../../../src/main/desktop/apps/browser-url.ts'
import { OSA_SCRIPT } from '../../../src/main/desktop/focus/frontmost.ts'
import { OSA_RUNNING_DETAIL } from '../../../src/main/desktop/focus/running-apps.ts'
import { CG_WINDOWS_JXA } from '../../../src/main/desktop/guards/system-modal.ts'
import type { PermissionId } from '../../../src/platform/chromium/protocol.ts'
import { soon } from '../../../tests/soon.testing.ts'
import type { BrowserCalls } from '../apps/browser/calls.ts'
import { macForTests } from '../mac.testing.ts'
import { type Line, startDaemon } from './stream.testing.ts'

const mac = macForTests()
/**
 * The process ids of the practice apps. The browser gets another one once it has been quit, so
 * BROWSER is of no use after the test that quits it.
 */
const [BROWSER, NOTES, CHAT, TERMINAL] = [4194306, 4194307, 4194308, 4194310]
const allow = (permission: PermissionId, word: 'granted' | 'denied') =>
  mac.person.call('setPermission', { permission, word })

/** Asks through a daemon, which is fast. */
let ask: (args: string[], input?: object) => Promise<Line>

beforeAll(async () => {
  const daemon = await startDaemon(mac)
  // Turns an error of the daemon into the flat form that a single run prints, so tests can check
  // `error` alike for both. The fields of `data`, such as `missing`, end up beside it.
  ask = async (args, input) => {
    const { result, error } = await daemon.ask(1, args, input)
    return result ?? { ok: false, error: error.message, ...error.data }
  }
  await allow('accessibility', 'granted')
  // The order counts: Terminal is opened last and is therefore the app in front when the first
  // test starts.
  for (const name of ['Notes', 'Terminal']) await mac.person.call('openApp', { name })
})

/** Finds an element as Jarn does, by reading its app's window. Waits until it stands still: a page moves while it loads. */
function find(pid: number, role: string, text: string): Promise<Line> {
  // Reads the elements twice and accepts them only if both readings are equal and not empty. The
  // first match is returned with its middle in place of its corner: x 100 and w 40 give "120". The
  // numbers are strings because they are passed on as arguments.
  const look = async () => (await ask(['axfind'], { pid, role, text })).elements
  return soon.passes(async () => {
    const elements = await look()
    expect(elements).not.toEqual([])
    expect(await look()).toEqual(elements)
    const [{ x, y, w, h, ...row }] = elements
    return { ...row, x: String(x + w / 2), y: String(y + h / 2) }
  })
}

/**
 * Repeats a command until its answer passes. On a busy machine, a web page may answer too late and is then left out of
 * what the helper sees.
 */
const askUntil = (args: string[], expected: object, input?: object): Promise<Line> =>
  soon.passes(async () => {
    // Each try runs the command again, so one that changes something may do so several times
    // before its answer passes.
    const reply = await ask(args, input)
    expect(reply).toMatchObject(expected)
    return reply
  })

// An object in this table may leave out fields of the answer, but an array must have the same
// length. The row for `runningapps` therefore also says that no third app runs. With `--total-ms`,
// dump answers with an object that has `partial` instead of a plain list.
test.each<[string, unknown]>([
  [
    'permcheck',
    { ok: true, mic: 'not-determined', screen: 'not-determined', ax: 'granted', input: 'not-determined' },
  ],
  ['frontapp', { ok: true, name: 'Terminal', bundle: 'practice.terminal', pid: TERMINAL }],
  ['runningapps', [{ name: 'Terminal' }, { name: 'Notes', bundle: 'practice.notes', pid: NOTES }]],
  ['frontwindow', { w: 600, h: 380 }],
  ['focused', { ok: true, role: 'AXTextField', label: 'Command line', editable: true }],
  [
    `dump --pid=${NOTES}`,
    expect.arrayContaining([expect.objectContaining({ tag: 'textarea', label: 'Note' })]),
  ],
  [
    `dump --pid=${NOTES} --total-ms=300`,
    { partial: false, windows: [{ pid: NOTES, id: expect.any(Number) }] },
  ],
  ['displays', { displays: [{ builtin: true, x: 0, y: 0, w: 1440, h: 900, visible: { y: 38 } }] }],
  ['raisewindow --pid=1', { ok: false, error: 'window-not-found' }],
  ['terminaltext 1', { ok: false, error: 'no-window' }],
])('one run of %s', async (line, answer) => {
  const { code, stdout } = await mac.run(line.split(' '))
  expect(code).toBe(0)
  expect(JSON.parse(stdout)).toMatchObject(answer as object)
})

// Covers an unknown command as well as missing or malformed arguments. `toString` is there because
// every plain object inherits it, so a lookup that doesn't check for own names would accept it.
test.each([['dance'], ['clickat 1'], ['windowstate x y'], ['permrequest toString']])(
  '%s ends with 2, as what the helper does not know',
  async (line) => {
    expect(await mac.run(line.split(' '))).toMatchObject({
      code: 2,
      stdout: expect.stringContaining('"ok":false'),
    })
  },
)

test('reads and does nothing without the permission, and needs a second one for titles', async () => {
  // Without the permission, an action is refused with an error, while a reading comes back empty
  // in its usual form.
  await allow('accessibility', 'denied')
  expect(await mac.ask(['typeraw', 'x'])).toEqual({ ok: false, error: 'not-trusted' })
  expect([await mac.ask(['dump']), await mac.ask(['dump', '--total-ms=9'])]).toEqual([
    [],
    { elements: [], partial: false },
  ])
  const titles = async () => (await mac.ask(['listwindows'])).windows.map(({ title }: Line) => title)
  // Two empty titles and not an empty list: the windows themselves are reported without the
  // permission for the screen.
  expect(await titles()).toEqual(['', ''])
  await allow('screen', 'granted')
  await soon(titles).toEqual(['robin — -zsh — 80×24', 'Notes'])
  // Given back because the tests that follow read and control windows.
  await allow('accessibility', 'granted')
})

test('types, selects, scrolls and reads back in the app in front', async () => {
  // The line break at the end runs the command. Its output appears a little later, so the text is
  // read until the prompt is back.
  await ask(['typeraw', 'echo $USER\n'])
  await soon(async () => (await ask(['terminaltext', String(TERMINAL)])).text).toMatch(
    /USER\nrobin\nrobin ~ % $/,
  )
  // Left without a line break, so that the words stay in the command line, where they can be
  // selected and then replaced.
  await ask(['typeraw', '--delay-ms=1', 'one two'])
  await ask(['keys', 'cmd+a'])
  expect((await ask(['selection'])).text).toBe('one two')
  expect(await ask(['typefocus', 'three'])).toMatchObject({ verified: true, focused: true })

  const notes = await find(NOTES, 'row', 'Shopping')
  // The search was for a row, but the element hit at its middle is the cell inside it.
  expect(await ask(['clickat', notes.x, notes.y, 'left'])).toMatchObject({ hit: { role: 'AXCell' } })
  expect((await ask(['frontapp'])).name).toBe('Notes')
})

test('recognises a password field and never returns its content', async () => {
  await mac.person.call('openAddress', { address: 'http://account.localhost/' })
  const field = await find(BROWSER, 'textfield', 'Password')
  expect(field).toMatchObject({ tag: 'textfield', subrole: 'AXSecureTextField' })
  await ask(['clickat', field.x, field.y])
  await ask(['typeraw', 'sesame'])
  // The focus follows the click only after the page has answered, so this is asked until the field
  // is reported.
  const focused = await askUntil(['focused'], { subrole: 'AXSecureTextField', label: 'Password' })
  const all = [
    focused,
    await ask(['dump']),
    await ask(['hittest', field.x, field.y]),
    await ask(['selection']),
  ]
  // Neither the password nor the dots drawn in its place may appear in the replies of these four
  // commands, since dots would still give away its length.
  expect(JSON.stringify(all)).not.toMatch(/sesame|••/)
  await askUntil(['axsemantic', field.x, field.y, 'set-value', 'x'], { error: 'secure-field' })
  expect(await ask(['browsertabs'])).toMatchObject([{ frontmost: true, tabs: [{ selected: true }] }])
})

test('controls another app without moving the person’s pointer or front app', async () => {
  await mac.person.call('openApp', { name: 'Notes' })
  await mac.person.call('movePointer', { x: 20, y: 600 })
  const { x, y, label } = await find(NOTES, 'row', 'Books to read')
  await mac.person.call('openApp', { name: 'Terminal' })
  // Terminal stays in front while it is moved to the right part of the screen, so the click below
  // has to reach an app in the background.
  await ask(['movewindow', String(TERMINAL), '900', '100', '500', '300'])
  expect(await ask(['pidclick', x, y, 'left'])).toMatchObject({ ok: true, cursorMoved: false })
  expect(await ask(['frontapp'])).toMatchObject({ name: 'Terminal' })
  const { elements } = await ask(['dump', `--pid=${NOTES}`])
  expect(elements).toContainEqual(expect.objectContaining({ label, selected: true }))
  // The pointer's place is taken from the screen's own state, so the check doesn't rest on what
  // the helper says about itself.
  const { state } = await mac.person.call('join', { pid: process.pid })
  expect(state.pointer).toEqual({ x: 20, y: 600 })
})

test('scrolls what lies at a point, and brings a text into view', async () => {
  await mac.person.call('openAddress', { address: 'http://journal.localhost/' })
  const { x, y } = await find(BROWSER, 'webarea', 'The village')
  // How far the page is scrolled from its top; undefined as long as the element reports no
  // scrolling.
  const scrolled = async () => (await find(BROWSER, 'webarea', 'The village')).scroll?.v
  await soon.passes(async () => expect(await scrolled()).toBe(0))
  // A negative number scrolls down, so the value rises. The positive 900 further below goes up
  // again and stops at 0.
  await ask(['scrollat', x, y, '-3'])
  await soon.passes(async () => expect(await scrolled()).toBeGreaterThan(0))
  await ask(['scrollby', x, y, '0', '900', 'none'])
  await soon.passes(async () => expect(await scrolled()).toBe(0))
  const scrollDown = ['pidscroll', x, y, '--dir=down', '--amount=30']
  await askUntil(scrollDown, { changed: true, verifiable: true, cursorMoved: false })
  // Each try scrolls down once more, so repeating it leads to the end of the page, where nothing
  // changes any longer.
  await askUntil(scrollDown, { changed: false, atEdge: true })
  const before = await scrolled()
  await askUntil(['scrollto', String(BROWSER), 'a clock with ONE hand'], { changed: true })
  // The page was at its end, so bringing the text into view must have scrolled it up, to a smaller
  // value.
  await soon(scrolled).toBeLessThan(before)
})

test('moves, minimizes and fills the screen with windows', async () => {
  const listed = async () => (await ask(['listwindows'])).windows.find(({ pid }: Line) => pid === TERMINAL)
  const { id } = await listed()
  const frame = { x: 40, y: 60, w: 500, h: 320 }
  // Relies on the order in which `frame` lists its fields: the arguments become 40, 60, 500 and
  // 320.
  const move = ['movewindow', String(TERMINAL), ...Object.values(frame).map(String)]
  expect(await ask(move)).toMatchObject({ exact: true, applied: frame })
  // The four further numbers describe a window at 1, 1. Terminal's is at 40, 60 by now, so none
  // fits and nothing is moved.
  expect(await ask([...move, '1', '1', '500', '320'])).toMatchObject({ error: 'window-not-found' })

  await ask(['menu'], { op: 'press', pid: TERMINAL, path: ['Window', 'Full Screen'] })
  expect(await listed()).toMatchObject({ x: 0, y: 0, w: 1440, h: 900 })
  // A window that fills the screen refuses to be moved. Once it has left that state, it must have
  // its earlier frame again.
  expect(await ask(move)).toMatchObject({ error: 'fullscreen' })
  expect(await ask(['leavefullscreen', `--pid=${TERMINAL}`])).toMatchObject({ left: 1 })
  expect(await listed()).toMatchObject(frame)

  await ask(['windowstate', String(id), String(TERMINAL), 'minimize'])
  expect(await listed()).toMatchObject({ minimized: true, onScreen: false })
  // Minimizing its window also takes Terminal out of the front, though the app goes on running.
  expect(await ask(['frontapp'])).not.toMatchObject({ name: 'Terminal' })
  await ask(['unminimize', `--pid=${TERMINAL}`, `--id=${id}`])
  expect(await listed()).toMatchObject({ minimized: false })
})

test('presses menus by their path, and answers the question that keeps a window open', async () => {
  const menu = (request: object) => ask(['menu'], { pid: NOTES, ...request })
  expect((await menu({ op: 'list' })).items).toContainEqual(
    expect.objectContaining({ path: ['Notes', 'Quit Notes'], keys: 'cmd+q' }),
  )
  // The reply names the step of the path at which the search ended, here "Open", as the menu File
  // does exist.
  expect(await menu({ op: 'press', path: ['File', 'Open'] })).toMatchObject({
    error: 'not-found',
    missing: 'Open',
  })
  expect(await menu({ op: 'press', path: ['File', 'New Note'] })).toMatchObject({ pressed: true })
  await ask(['typeraw', 'Draft'])
  const { id } = (await ask(['listwindows'])).windows.find(({ pid }: Line) => pid === NOTES)
  // The command itself succeeds, but the unsaved draft brings up a question and the window stays
  // open until it is answered.
  expect(await ask(['closewindow', String(id), String(NOTES)])).toEqual({ ok: true, closed: false })
  const answer = ['saveprompt', String(id), String(NOTES), 'save']
  // On macOS the helper doesn't know this command. The same question is then answered by a run
  // that JARN_SYSTEM makes behave as on Windows, which needs an environment of its own and so
  // can't go through the daemon.
  expect(await ask(answer)).toMatchObject({ error: 'unknown-command' })
  const onWindows = { environment: { JARN_SYSTEM: 'win32' } }
  expect(await mac.ask(answer, onWindows)).toEqual({ ok: true, closed: true })
})

test('keeps the keyboard in a field of a web page when its window is brought forward again', async () => {
  await mac.person.call('openAddress', { address: 'http://account.localhost/' })
  const { x, y } = await find(BROWSER, 'textfield', 'Password')
  await ask(['axsemantic', x, y, 'focus'])
  await soon(() => ask(['focused'])).toMatchObject({ label: 'Password' })
  // Leaves the browser and comes back to it; the field must have the keyboard again without
  // another click.
  for (const name of ['Browser', 'Terminal', 'Browser']) await mac.person.call('openApp', { name })
  await soon(() => ask(['focused'])).toMatchObject({ label: 'Password' })
  // Chromium may give the focus to the screen's page by itself.
  const loseFocus = `new Promise((back) => {
    addEventListener('blur', () => back(), { once: true })
    document.activeElement.blur()
  })`
  // A blur event doesn't bubble, so the listener on the window isn't called for the field that
  // loses the focus. The promise resolves only when the screen's page itself has lost it.
  await mac.person.call('run', { script: loseFocus })
  await soon(() => ask(['focused'])).toMatchObject({ label: 'Password' })
  await ask(['typeraw', 'a'])
  const { windows } = (await mac.person.call('run', {
    script: 'practiceScreen.browserState()',
  })) as ReturnType<BrowserCalls['browserState']>
  // Read inside the page, because the helper doesn't return what a password field holds. It proves
  // that the key really arrived there.
  const script = `document.querySelector('[type=password]').value`
  expect(await mac.person.call('runInTab', { tab: windows[0]!.activeTab, script })).toBe('a')
})

test('maps an app’s own buttons and reads their tooltips', async () => {
  const uimap = (request: object) => ask(['uimap'], { pid: BROWSER, ...request })
  await mac.person.call('openAddress', { address: 'http://journal.localhost/' })
  await find(BROWSER, 'link', 'The clock')
  // A scan may come before the page has answered, so it is repeated until a link of the page is
  // among the rows.
  const { rows } = await askUntil(
    ['uimap'],
    {
      window: { role: 'AXWindow', frame: { w: 860, h: 580 } },
      rows: expect.arrayContaining([expect.objectContaining({ label: 'The clock' })]),
    },
    { pid: BROWSER, op: 'scan' },
  )
  const row = (label: string) => rows.find((each: Line) => each.label === label)
  // Reload belongs to the browser's own window and the link to the page that it shows; `inContent`
  // tells the two apart.
  expect(row('Reload')).toMatchObject({ role: 'AXButton', labelSource: 'title', inContent: false })
  expect(row('The clock')).toMatchObject({ role: 'AXLink', inContent: true })
  const { x, y, w, h } = row('Reload').frame
  // The tooltip is asked for at the middle of the button, and `i` in the result is the position in
  // this list.
  const points = [{ x: x + w / 2, y: y + h / 2 }]
  expect(await uimap({ op: 'tooltip', points, perMs: 10, totalMs: 5000 })).toMatchObject({
    results: [{ i: 0, text: 'Reload', window: false }],
    restored: true,
  })
})

test('reads the text in a picture, and in a part of it', async () => {
  const path = join(mac.folder, 'screen.jpg')
  const picture = Buffer.from(await mac.person.call('picture'), 'base64')
  await sharp(picture).jpeg().toFile(path)
  const read = (...args: string[]) => ask(['ocr', path, ...args])
  const clock = ({ text }: Line) => text.includes('The clock')
  const found = (await read()).lines.find(clock)
  expect(found).toMatchObject({ x: expect.any(Number) })
  // The part begins 20 to the left of the text and 20 above it, which leaves room around the
  // words.
  const [x, y] = [Math.round(found.x - 20), Math.round(found.y - 20)]
  // Places must be given for the whole picture, even when only a part is read; counted from the
  // part, x would be about 20. The precision of -1 allows a difference of less than 5.
  expect((await read(`--crop=${x},${y},300,60`)).lines.find(clock).x).toBeCloseTo(found.x, -1)
})

test('runs scripts against apps when the person allows it', async () => {
  const run = (args: string[], input = '') =>
    mac.person.call('runTool', { tool: '/usr/bin/osascript', args, input })
  const bringForward = (pid: number) => run(['-e', BRING_TO_FRONT_SCRIPT, String(pid)])
  await allow('automation', 'denied')
  // The number -1743 is what macOS reports when a script isn't allowed to control an app.
  expect(await bringForward(TERMINAL)).toMatchObject({ code: 1, stderr: expect.stringContaining('(-1743)') })
  await allow('automation', 'granted')
  expect(await bringForward(TERMINAL)).toMatchObject({ code: 0 })
  expect(await ask(['frontapp'])).toMatchObject({ name: 'Terminal' })
  // No practice app has the process id 1, so the script itself fails although the permission is
  // there.
  expect(await bringForward(1)).toMatchObject({ code: 1, stderr: expect.stringContaining('execution error') })

  const said = async (...args: string[]) => (await run(args)).stdout.trim()
  expect(await said('-e', OSA_SCRIPT)).toBe('Terminal, practice.terminal')
  expect(await said('-e', OSA_RUNNING_DETAIL)).toContain(`${TERMINAL}:Terminal\n${BROWSER}:Browser`)
  expect(await said('-e', browserAddressScript('Browser', 'active'))).toMatch(/^http:.*journal/)
  // The dash makes osascript read the script from its input. With the browser gone and the note's
  // window closed before, only Terminal's window is left for the list below.
  await run(['-l', 'AppleScript', '-'], 'tell application "Browser" to quit')
  expect(JSON.parse(await said('-l', 'JavaScript', '-e', CG_WINDOWS_JXA))).toEqual([
    { app: 'Terminal', pid: TERMINAL, layer: 0 },
  ])
})

test('distinguishes another app’s alert from the windows below it', async () => {
  // Not awaited here, because it resolves only once a button is pressed. The answer is the
  // button's position, so "Later" gives 1.
  const answer = mac.person.call('showAlert', {
    app: 'Chat',
    message: 'Mara calls',
    buttons: ['Answer', 'Later'],
  })
  const { windows, ax } = await soon.passes(async () => {
    const reply = await ask(['sysmodal'])
    expect(reply.ax).not.toEqual([])
    return reply
  })
  expect(ax).toMatchObject([{ pid: CHAT, subrole: 'AXSystemDialog', title: 'Mara calls' }])
  // The same place in both lists shows that they mean the same alert. Its layer is 8, while an
  // ordinary window such as Terminal's has 0.
  expect(windows[0]).toMatchObject({
    owner: 'Chat',
    bundle: 'practice.chat',
    layer: 8,
    x: ax[0].x,
    y: ax[0].y,
  })
  const later = await find(CHAT, 'button', 'Later')
  // The tag and the label are sent along with the point, so the press names the button that is
  // expected there.
  await ask(['pressat', later.x, later.y, '--row-tag=button', '--row-label=Later'])
  expect(await answer).toBe(1)
})

test('counts every copy, and reports whether a text has arrived in the focused field', async () => {
  await mac.person.call('openApp', { name: 'Terminal' })
  const state = (text = '') => ask(['pbstate', '--types', '--field'], { text })
  // Starts with a picture alone, so the clipboard holds no text and the clips saved below have
  // something that a plain text would lose.
  await mac.person.call('copy', { image: await mac.person.call('picture') })
  // The app may still be taking the focus.
  await soon(() => state('Tea')).toMatchObject({ types: ['public.png'], field: 'absent', occurrences: 0 })
  const before = await state('Tea')
  const clips = await mac.person.call('readClips')

  await mac.person.call('writeClipboard', { text: 'Tea' })
  expect((await state()).changeCount).toBe(before.changeCount + 1)
  await ask(['keys', 'cmd+v'])
  await ask(['keys', 'cmd+v'])
  // Two pastes leave the count as it was, since only a copy raises it, and they put "Tea" into the
  // field twice.
  expect(await state('Tea')).toMatchObject({
    changeCount: before.changeCount + 1,
    field: 'contains',
    occurrences: 2,
  })
  // Writes back the picture that was saved before the text replaced it; reading it again must give
  // the same clips.
  await mac.person.call('writeClips', clips)
  expect(await mac.person.call('readClips')).toEqual(clips)
  await mac.person.call('copy', { files: ['/Users/robin/plan.txt'], rtf: '{\\rtf1 plan}' })
  expect((await state()).types).toEqual(['public.utf8-plain-text', 'public.rtf', 'public.file-url'])
  await mac.person.call('copy', { text: 'plan' })
  // A new copy replaces everything, so the formatted text and the file of the copy before are
  // gone.
  expect(await mac.person.call('readClips')).toEqual({ text: 'plan' })
})

test('copies the selected text in a run of its own, and says what it does meanwhile', async () => {
  await mac.person.call('openApp', { name: 'Terminal' })
  await mac.person.call('copy', { text: 'plan' })
  await soon(() => ask(['focused'])).toMatchObject({ editable: true })
  // The first selection makes "milk" replace what the command line still holds from the test
  // before; the second one selects "milk" itself.
  for (const args of [
    ['keys', 'cmd+a'],
    ['typeraw', 'milk'],
    ['keys', 'cmd+a'],
  ])
    await ask(args)
  // A run prints one JSON object on each line: first what it is doing, then its result. The
  // daemon's `ask` would give back only the result.
  const { stdout } = await mac.run(['quick-copy-to-self'])
  const lines = stdout.trim().split('\n')
  expect(lines.map((line: string) => JSON.parse(line))).toEqual([
    { event: 'work-activity', value: 'reading' },
    { ok: true, message: expect.any(String) },
  ])
  // The clipboard held "plan" before, so "milk" can only have come from the copy that the command
  // made.
  expect(await mac.person.call('readClips')).toEqual({ text: 'milk' })
})
