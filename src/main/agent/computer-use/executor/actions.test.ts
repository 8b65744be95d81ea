/*
 * Checks the act table from outside, against a fake desktop. A typical test takes guard fields
 * from `begin()`, changes `screen`, spreads the guard into a request and compares both the result
 * and `sent`, the log of input lines. `screen.onInput` sees an input line and may answer it with a
 * failure or change the screen at that moment; returning undefined lets the input succeed. The
 * order matters: a change made after `begin()` is one that the observation does not know about,
 * which is what many refusals here depend on.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { ExecActionInput } from '../../../../shared/ipc/computer-acts.ts'
import { FRONT_CHANGED } from '../../../desktop/focus/front-change.ts'
import type { SystemModalSnapshot } from '../../../desktop/guards/system-modal.ts'
import { CHAT, fakeDesktop, MESSAGE_FIELD, NOTES, PASSWORD_FIELD } from './desktop.testing.ts'

type World = ReturnType<typeof fakeDesktop>

/** In screenshot pixels. */
const MESSAGE: [number, number] = [200, 110]
/**
 * On the desktop this is -1600,420: the expected points give y 320, 420 and 520 for pixels 110,
 * 160 and 210, which is twice the pixel plus 100.
 */
const SEND: [number, number] = [200, 160]
const EMOJI: [number, number] = [200, 210]
/**
 * Longer than one piece of typing: its 64 characters are sent in parts, the first of which is the
 * 24 characters "The train leaves at eigh". Tests of interruption need that second part still to
 * come.
 */
const LONG_TEXT = 'The train leaves at eight, from the second platform on the left.'

/**
 * The window and the accessibility entry share pid 9, so they describe one dialog. Owner and
 * bundle are what the tests vary, and they decide whether it counts as authentication, a
 * permission or a plain alert of the app.
 */
const dialogOf = (owner: string, bundle: string): SystemModalSnapshot => ({
  windows: [{ owner, bundle, pid: 9, layer: 8, x: 0, y: 0, w: 9, h: 9 }],
  ax: [{ pid: 9, subrole: 'AXSystemDialog', title: 'Something happened', x: 0, y: 0, w: 9, h: 9 }],
  pressure: 1,
  front: CHAT,
})

// Some tests move the clock with `vi.setSystemTime`; without this reset the shifted time would
// leak into the tests that follow.
afterEach(() => vi.useRealTimers())

describe('a click by pixel', () => {
  // The negative x shows that the offset of the display is applied as well as the scale: pixel
  // 200,210 becomes -1600,520, left of the main display's origin.
  it('lands at the scaled point of the second display', async () => {
    const { act, begin, sent } = fakeDesktop()
    const result = await act.execAction({ ...(await begin()), action: 'left_click', coordinate: EMOJI })
    expect(result).toMatchObject({ ok: true, route: 'pid' })
    expect(sent).toEqual(['pidclick -1600,520'])
  })

  // The last row also puts another app in front, and still expects `input-unavailable`: the lack
  // of permission is reported ahead of the changed focus, which the agent could try in vain to
  // repair.
  it.each<[string, (world: World) => unknown, object]>([
    [
      'another app is in front',
      ({ screen }) => Object.assign(screen, { front: NOTES }),
      { focusChanged: true },
    ],
    ['the display was rearranged', ({ screen }) => screen.display.bounds.x++, { captureRequired: true }],
    [
      'another control is at the point',
      ({ screen }) => Object.assign(screen, { rows: screen.rows.map((row) => ({ ...row, label: 'Block' })) }),
      { captureRequired: true },
    ],
    [
      'Jarn’s own window lies over the point',
      ({ screen }) => Object.assign(screen, { hitPid: process.pid }),
      { error: expect.stringMatching(/^own-window/) },
    ],
    ['the screenshot is 30 s old', () => vi.setSystemTime(Date.now() + 30_000), { error: 'no-capture' }],
    ['a newer observation exists', ({ observe }) => observe(), { refusal: 'stale' }],
    [
      'a system dialog is up',
      ({ screen }) => Object.assign(screen, { modal: dialogOf('SecurityAgent', 'com.apple.SecurityAgent') }),
      { systemDialog: { kind: 'authentication' } },
    ],
    [
      'macOS does not let Jarn click',
      ({ screen }) => Object.assign(screen, { accessibility: false, front: NOTES }),
      { error: expect.stringMatching(/^input-unavailable: /) },
    ],
  ])('is not sent when %s', async (_name, change, refusal) => {
    const world = fakeDesktop()
    const guard = await world.begin()
    // The guard was taken before this change, so the click carries an observation that no longer
    // fits. The await matters for the row that makes a newer observation.
    await change(world)
    const result = await world.act.execAction({ ...guard, action: 'left_click', coordinate: EMOJI })
    expect(result).toMatchObject({ ok: false, ...refusal })
    expect(world.sent).toEqual([])
  })

  it.each([
    ['unsupported', ['pidclick -1600,520', 'pressat -1600,520']],
    ['ax pidclick timed out', ['pidclick -1600,520']],
  ])('tries another route after "%s" only if the first cannot have arrived', async (error, inputs) => {
    // "unsupported" means that the click was not delivered, so `pressat` may follow. After a
    // timeout it may have landed, and a second route could click twice.
    const { act, begin, sent, screen } = fakeDesktop()
    screen.onInput = (line) => (line.startsWith('pidclick') ? { ok: false, error } : undefined)
    await act.execAction({ ...(await begin()), action: 'left_click', coordinate: EMOJI })
    expect(sent).toEqual(inputs)
  })

  it('borrows the real cursor for a second click on a spot that did not react, and puts it back', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    // Reports success without a visible effect. The log covers both calls: the first sends
    // `pidclick`, the second goes straight to the real cursor and then moves it back to 5,5.
    screen.onInput = () => ({ changed: false })
    const click = { ...(await begin()), action: 'left_click', coordinate: EMOJI }
    await act.execAction(click)
    await act.execAction(click)
    expect(sent).toEqual(['pidclick -1600,520', 'click -1600,520', 'move 5,5'])
  })
})

it.each([
  { action: 'left_click' },
  { action: 'left_mouse_down' },
  { action: 'left_click_drag', start_coordinate: EMOJI },
])('does not press by %j when the target changed while the real cursor moved', async (input) => {
  const { act, begin, sent, screen, desktop } = fakeDesktop()
  // Makes the routes that need no cursor fail as undelivered, which forces the press onto the real
  // cursor.
  screen.onInput = () => ({ ok: false, error: 'unsupported' })
  // The label changes during the glide, after the earlier checks have passed. The target therefore
  // has to be checked again between the arrival of the cursor and the press.
  vi.mocked(desktop.input.glideMouseTo).mockImplementation(async () => {
    screen.rows = screen.rows.map((row) => ({ ...row, label: 'Block' }))
    return { ok: true }
  })
  const result = await act.execAction({ ...(await begin()), coordinate: EMOJI, ...input })
  expect(result).toMatchObject({ ok: false, captureRequired: true })
  // The anchored pattern ignores `pidclick` and `move` lines, which are allowed here; what must be
  // absent is a press, a button down or a drag by the real cursor.
  expect(sent.filter((line) => /^(?:click|down|drag)/.test(line))).toEqual([])
})

describe('a deletion', () => {
  // An outline is a list of items and not a text field, so a delete key there removes a file where
  // in a field it would remove characters.
  const FILES = { ...MESSAGE_FIELD, role: 'AXOutline', label: 'Files' }
  it.each<[ExecActionInput, string]>([
    [{ action: 'key', text: 'cmd+backspace' }, 'key cmd+backspace'],
    [{ action: 'key', text: 'Delete' }, 'key Delete'],
    [{ action: 'left_click_drag', start_coordinate: EMOJI, coordinate: SEND }, 'drag -1600,520 -1600,420'],
  ])('by %j waits for a yes', async (input, line) => {
    const { act, begin, sent, screen } = fakeDesktop()
    Object.assign(screen, { focus: FILES })
    // Turns the row at `SEND` into the trash, so that the drag from 520 up to 420 ends on it. The
    // key rows of the table depend on the focus instead.
    screen.rows = screen.rows.map((row) => (row.label === 'Send' ? { ...row, label: 'Trash, 3 items' } : row))
    const request = { ...(await begin()), ...input }
    const held = await act.execAction(request)
    // Cursor moves are left out of the comparison, because a drag may already have moved the
    // cursor when it is held; nothing may have been pressed.
    expect([held.danger, sent.filter((each) => !each.startsWith('move'))]).toEqual(['destructive', []])
    act.dangerConsent(held.label!)
    expect(await act.execAction(request)).toMatchObject({ ok: true })
    expect(sent).toContain(line)
  })

  // The counterpart of the table above: the same chord passes at once when the focus is a text
  // field, so the key alone does not make a deletion.
  it('of text in a field needs none', async () => {
    const { act, begin, sent } = fakeDesktop()
    const guard = await begin()
    for (const text of ['cmd+backspace', 'backspace']) await act.execAction({ ...guard, action: 'key', text })
    expect(sent).toEqual(['key cmd+backspace', 'key backspace'])
  })
})

describe('a send', () => {
  // Has the focus, not the pointer: space or Return would press this button, so even `space` has
  // to be treated as a send.
  const SEND_BUTTON = { ...MESSAGE_FIELD, role: 'AXButton', label: 'Send' }
  // The optional third entry is the focused element, otherwise the message field. The rows spell
  // one act in several ways: a keypad Enter, a chord with spaces, a held key whose 1 second
  // becomes 1000 ms, and a final line break that is split from "hello" and sent as Return.
  it.each<[ExecActionInput, string[], typeof MESSAGE_FIELD?]>([
    [{ action: 'key', text: 'KP_Enter' }, ['key KP_Enter']],
    [{ action: 'key', text: 'Cmd + Return' }, ['key Cmd + Return']],
    [{ action: 'hold_key', text: 'Return', duration: 1 }, ['hold_key enter,1000']],
    [{ action: 'type', text: 'hello\n' }, ['type hello', 'key Return']],
    [{ action: 'left_click', coordinate: SEND }, ['pidclick -1600,420']],
    [{ action: 'left_mouse_down', coordinate: SEND }, ['down -1600,420']],
    [{ action: 'key', text: 'space' }, ['key space'], SEND_BUTTON],
    [{ action: 'key', text: 'shift+space' }, ['key shift+space'], SEND_BUTTON],
    [{ action: 'key', text: 'shift+Return' }, ['key shift+Return'], SEND_BUTTON],
  ])(
    'by %j waits for a yes and runs once, though planned as a read',
    async (input, inputs, focus = MESSAGE_FIELD) => {
      const { act, begin, sent, screen } = fakeDesktop()
      screen.focus = focus
      const request = { ...(await begin({ plan_effect: 'read' })), ...input }
      const held = await act.execAction(request)
      expect([held.danger, sent]).toEqual(['publish', []])

      // The yes is given for the label that the refusal returned, and it covers one run. The third
      // call fails, and comparing `sent` after it proves that it added no input.
      act.dangerConsent(held.label!)
      expect(await act.execAction(request)).toMatchObject({ ok: true })
      expect(await act.execAction(request)).toMatchObject({ ok: false })
      expect(sent).toEqual(inputs)
    },
  )

  // The third entry is merged into the screen while the judge is still thinking, so the state that
  // the earlier checks saw is out of date when the verdict arrives.
  it.each<[string, ExecActionInput, Partial<World['screen']>, string]>([
    [
      'another app covers the button',
      { action: 'left_click', coordinate: SEND },
      { hitPid: NOTES.pid },
      'pidclick -1600,420',
    ],
    ['another app comes forward', { action: 'key', text: 'Return' }, { front: NOTES }, 'key Return'],
    ['the focus moves', { action: 'key', text: 'Return' }, { focus: SEND_BUTTON }, 'key Return'],
  ])('is withheld, and keeps its yes, when %s during a slow verdict', async (_name, input, change, line) => {
    const { act, begin, sent, screen, judge } = fakeDesktop()
    const request = { ...(await begin({ plan_effect: 'read' })), ...input }
    act.dangerConsent((await act.execAction(request)).label!)
    // A shallow copy is enough to undo the change, because the rows of the table replace whole
    // fields of the screen and do not alter the objects in them.
    const before = { ...screen }
    // Makes a judge that takes 2 seconds by the clock, applies the change and then objects to
    // nothing. A refusal afterwards can therefore come only from a check made after the verdict.
    const slowly = (meanwhile: object) => async () => {
      vi.setSystemTime(Date.now() + 2000)
      Object.assign(screen, meanwhile)
      return null
    }

    judge.mockImplementation(slowly(change))
    expect([(await act.execAction(request)).captureRequired, sent]).toEqual([true, []])

    Object.assign(screen, before)
    // The same delay without a change goes through on the earlier yes, so the wait alone was not
    // the cause, and the withheld attempt did not use up the consent.
    judge.mockImplementation(slowly({}))
    await act.execAction(request)
    expect(sent).toEqual([line])
  })

  it('keeps the yes when the press is withheld, and records nothing as sent', async () => {
    const { act, begin, sent, screen, observe } = fakeDesktop()
    const click = { action: 'left_click', coordinate: SEND }
    const guard = await begin({ plan_effect: 'send' })
    act.dangerConsent((await act.execAction({ ...guard, ...click })).label!)
    // Moving the display by one point is enough to void the capture. It is moved back below, and a
    // new observation then lets the click go out without a second yes; the single line in `sent`
    // is that click.
    screen.display.bounds.x++
    expect(await act.execAction({ ...guard, ...click })).toMatchObject({ captureRequired: true })
    screen.display.bounds.x--
    expect(await act.execAction({ ...(await observe()), ...click })).toMatchObject({ ok: true })
    expect(sent).toHaveLength(1)
  })

  it.each([
    [' ', SEND_BUTTON, []],
    ['hello\t ', MESSAGE_FIELD, ['type hello', 'key tab']],
    ['hello\t\n', { ...MESSAGE_FIELD, role: 'AXSearchField', label: 'Search' }, ['type hello', 'key tab']],
  ])('cannot hide in the text %j, which would press the focused button', async (text, focus, inputs) => {
    const { act, begin, sent, screen } = fakeDesktop()
    screen.focus = focus
    // A tab moves the focus onto the button, so the character after it would press Send. The
    // expected log ends at `key tab`: the rest of the text is judged against the new focus and not
    // the one at the start.
    screen.onInput = (line) => void (line === 'key tab' && Object.assign(screen, { focus: SEND_BUTTON }))
    const result = await act.execAction({ ...(await begin({ plan_effect: 'read' })), action: 'type', text })
    expect([result.ok, sent]).toEqual([false, inputs])
  })

  // An undefined danger means that the key goes through. The app name decides about `cmd+shift+d`,
  // while `shift+Return` is free in a text field although it is held on a focused button above.
  it.each([
    ['Mail', 'cmd+shift+d', 'publish'],
    ['Chat', 'cmd+shift+d', undefined],
    ['Chat', 'shift+Return', undefined],
  ])('in a text field of %s, %s is held as: %s', async (name, text, danger) => {
    const { act, begin, screen } = fakeDesktop()
    screen.front = { ...CHAT, name }
    const result = await act.execAction({ ...(await begin()), action: 'key', text })
    expect([result.ok, result.danger]).toEqual([!danger, danger])
  })

  it.each([
    ['unsupported', { danger: 'publish' }],
    ['ax pressat timed out', { error: expect.stringContaining('already_done') }],
  ])('may be tried again after "%s" only if the press cannot have arrived', async (error, again) => {
    const { act, begin, screen } = fakeDesktop()
    screen.onInput = () => ({ ok: false, error })
    // One request is run three times: held, then let through by the yes but failed, then repeated.
    // After "unsupported" the repeat asks for a new yes; after a timeout it is refused as already
    // done, since a second press could send twice.
    const press = { ...(await begin({ plan_effect: 'send' })), action: 'left_click', coordinate: SEND }
    expect(await act.execAction(press)).toMatchObject({ danger: 'publish' })
    act.dangerConsent('Send')
    expect(await act.execAction(press)).toMatchObject({ error })
    expect(await act.execAction(press)).toMatchObject({ ok: false, ...again })
  })

  it('cannot hide in a line break inside the text', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    // The paste of a text with a line break fails. Falling back to keys would type the break as
    // Return and could send "one" by itself, so the single paste must remain the only input.
    screen.onInput = () => ({ ok: false, error: 'paste-failed' })
    const result = await act.execAction({ ...(await begin()), action: 'type', text: 'one\ntwo' })
    expect([result.ok, sent]).toEqual([false, ['paste one\ntwo']])
  })
})

describe('typing', () => {
  // Single keys count as well: "a" enters a character and `cmd+v` enters the clipboard, so
  // checking only the `type` action would leave two ways into the field.
  it.each([
    ['darwin', 'type', 'secret'],
    ['win32', 'type', 'secret'],
    ['darwin', 'key', 'a'],
    ['darwin', 'key', 'cmd+v'],
  ] as const)('on %s by %s "%s" is refused in a password field', async (system, action, text) => {
    const { act, begin, sent, screen } = fakeDesktop(system)
    screen.focus = PASSWORD_FIELD
    const result = await act.execAction({ ...(await begin()), action, text })
    expect([result.error, sent]).toEqual([expect.stringMatching(/^secure-field/), []])
  })

  it('tells how much arrived when the helper ran out of time', async () => {
    const { act, begin, desktop, screen } = fakeDesktop()
    const guard = await begin()
    screen.focus = { ...MESSAGE_FIELD, value: '' }
    desktop.input.typeText = async () => {
      screen.focus = { ...MESSAGE_FIELD, value: 'I am busy on' }
      return { ok: false, error: 'typeraw timed out after 4460ms' }
    }
    const { error } = await act.execAction({ ...guard, action: 'type', text: 'I am busy on Monday' })
    expect(error).toMatch(/^partly-typed: only the first 12 characters/)
  })

  it.each([
    ['the user has gone to another app', NOTES, /unknown part.*not: focus-changed/],
    ['the user came right back', undefined, /only the first 4 characters.*not: front-changed/],
  ])('tells that typing broke off in mid-text when %s', async (_name, front, told) => {
    const { act, begin, desktop, screen } = fakeDesktop()
    const guard = await begin()
    screen.focus = { ...MESSAGE_FIELD, value: '' }
    desktop.input.typeText = async () => {
      Object.assign(screen, { focus: { ...MESSAGE_FIELD, value: 'I am' }, ...(front && { front }) })
      return { ok: false, error: FRONT_CHANGED }
    }
    const { error } = await act.execAction({ ...guard, action: 'type', text: 'I am busy on Monday' })
    expect(error).toMatch(told)
  })

  it('does not follow a tab into a password field', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    // `void` discards the result of the assignment, so the fake treats the tab as an ordinary
    // success. The text is cut at the tab, and the focus is checked again before "secret".
    screen.onInput = (line) => void (line === 'key tab' && Object.assign(screen, { focus: PASSWORD_FIELD }))
    const result = await act.execAction({ ...(await begin()), action: 'type', text: 'ada\tsecret' })
    expect([result.error, sent]).toEqual([expect.stringContaining('secure-field'), ['type ada', 'key tab']])
  })

  it.each<[string, (world: World) => unknown]>([
    ['the user switches apps', ({ screen }) => Object.assign(screen, { front: NOTES })],
    [
      'a system dialog comes up',
      ({ screen }) => Object.assign(screen, { modal: dialogOf('SecurityAgent', 'com.apple.SecurityAgent') }),
    ],
    ['the run is stopped', (world) => world.stop()],
    ['the run ends', ({ act }) => act.taskFocusPin({ end: true })],
  ])('ends when %s', async (_name, interrupt) => {
    const world = fakeDesktop()
    // Fires when the first piece is already in the log, and lets that piece succeed. The
    // conditions must hence be checked between pieces: 24 of the 64 characters arrive and the rest
    // do not.
    world.screen.onInput = () => void interrupt(world)
    const result = await world.act.execAction({ ...(await world.begin()), action: 'type', text: LONG_TEXT })
    expect([result.ok, world.sent]).toEqual([false, ['type The train leaves at eigh']])
  })

  it.each([
    ['before it begins', NOTES, 0],
    ['before it begins', { ...NOTES, name: 'Jarn' }, 0],
    ['after its first piece', NOTES, 1],
  ])('on Windows does not follow a switch %s to %o', async (_name, front, pieces) => {
    const { act, begin, sent, screen } = fakeDesktop('win32')
    const guard = await begin()
    const switchApps = () => void Object.assign(screen, { front })
    // With 0 pieces the switch happens before the call, but after the guard was taken. With 1 it
    // happens through `onInput`, while the first piece is being sent.
    if (pieces === 0) switchApps()
    screen.onInput = switchApps
    expect(await act.execAction({ ...guard, action: 'type', text: LONG_TEXT })).toMatchObject({
      ok: false,
      focusChanged: true,
    })
    expect(sent).toHaveLength(pieces)
  })

  it('stays out of an app that the run observed but did not choose', async () => {
    const { act, begin, sent, screen, observe } = fakeDesktop()
    await begin()
    screen.front = NOTES
    // The new observation is fresh and matches the app in front, so neither staleness nor a focus
    // change explains the refusal. What counts is the app that the run began with.
    const result = await act.execAction({ ...(await observe()), action: 'type', text: 'hello' })
    expect([result.error, sent]).toEqual([expect.stringMatching(/^task-focus:/), []])
  })

  it.each([
    ['no-text-field', ['typefocus hi', 'type hi']],
    ['ax typefocus timed out', ['typefocus hi']],
  ])('on Windows falls back to keys after "%s" only if nothing can have arrived', async (error, inputs) => {
    const { act, begin, sent, screen } = fakeDesktop('win32')
    // Only `typefocus` fails, so the fallback can succeed. "no-text-field" says that nothing was
    // entered; after a timeout, typing "hi" by keys might enter it twice.
    screen.onInput = (line) => (line.startsWith('typefocus') ? { ok: false, error } : undefined)
    await act.execAction({ ...(await begin()), action: 'type', text: 'hi' })
    expect(sent).toEqual(inputs)
  })
})

it('does not type a text again whose paste into a Windows terminal may have arrived', async () => {
  const { act, begin, sent, screen } = fakeDesktop('win32')
  screen.front = { ...CHAT, name: 'Windows Terminal', bundle: 'WindowsTerminal.exe' }
  // The paste is sent as `ctrl+v` and its outcome is unknown. Typing "ls" after it could leave
  // "lsls" in the terminal, so the log must stop at one line.
  screen.onInput = () => ({ ok: false, error: 'ax key timed out' })
  await act.execAction({ ...(await begin()), action: 'type', text: 'ls' })
  expect(sent).toEqual(['key ctrl+v'])
})

describe('an action by row', () => {
  it('presses the row where it is now', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    const guard = await begin()
    // The index comes from the observation, but the position is read again: the row has moved from
    // 520 to 620, and the press follows it. These are desktop points, so the 100 is not scaled.
    screen.rows = screen.rows.map((row) => ({ ...row, bbox: { ...row.bbox, y: row.bbox.y + 100 } }))
    expect(await act.axAction({ ...guard, action: 'press', index: 2 })).toMatchObject({ ok: true })
    expect(sent).toEqual(['pressat -1600,620'])
  })

  it('presses nothing when the row is gone', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    const guard = await begin()
    // Leaves indexes 0 and 1. The press on 2 must ask for a new capture and not settle for a
    // neighbouring row.
    screen.rows = screen.rows.slice(0, 2)
    expect(await act.axAction({ ...guard, action: 'press', index: 2 })).toMatchObject({
      captureRequired: true,
    })
    expect(sent).toEqual([])
  })

  // The last column is the key expected before the text, if one is needed. " Bay" continues
  // "Whitby", so the caret goes to the end, whereas "Scarborough" replaces it after a select-all.
  // An empty field needs neither, and without a document address the text of an app is left
  // unselected.
  it.each([
    ['a new value of a field of a page', 'https://shop.example/', 'Whitby', 'Scarborough', 'key cmd+a'],
    ['an addition to it', 'https://shop.example/', 'Whitby', ' Bay', 'key cmd+right'],
    ['the first value', 'https://shop.example/', '', 'Scarborough', undefined],
    ['a new search', 'https://www.youtube.com/', 'lofi', 'jazz', 'key cmd+a'],
    ['a text of an app', undefined, 'Whitby', 'Scarborough', undefined],
  ])('selects what the field holds, or goes to its end, for %s', async (name, document, value, text, key) => {
    const { act, begin, sent, screen } = fakeDesktop()
    // The role depends on the name of the table row: one ending in "search" becomes a combo box,
    // so renaming that row changes what is tested.
    screen.focus = {
      ...MESSAGE_FIELD,
      value,
      ...(name.endsWith('search') && { role: 'AXComboBox' }),
    }
    screen.rows = screen.rows.map((row) => ({
      ...row,
      target: { ...row.target, ...(document && { document }) },
    }))
    await act.axAction({ ...(await begin()), action: 'type', index: 0, text })
    expect(sent.find((input) => input.startsWith('key '))).toBe(key)
  })

  // The first text is protected without a destination. The second is short and is protected in a
  // step addressed to a person, where it may be an unsent draft that select-all would wipe out.
  it.each([
    ['a letter', 'Dear Tomas, I have been thinking about the house by the sea.', {}, 'Kind regards, Ada'],
    [
      'a short message in a step for Mara',
      'I have been',
      { kind: 'person', display: 'Mara' },
      'Yes, at nine.',
    ],
  ])(
    'types nothing over %s, and names the keys that decide about it',
    async (_, value, destination, text) => {
      const { act, begin, sent, screen } = fakeDesktop()
      screen.focus = { ...MESSAGE_FIELD, role: 'AXComboBox', value }
      screen.rows = screen.rows.map((row) => ({
        ...row,
        target: { ...row.target, document: 'https://a.example/' },
      }))
      const guard = await begin({ destination })
      const { error = '' } = await act.axAction({ ...guard, action: 'type', index: 0, text })
      // Clicking into the field is allowed; keys, typing and pasting are not, because any of them
      // could alter the text that is there.
      expect(sent.filter((input) => /^(?:key|type|paste) /.test(input))).toEqual([])
      // The agent gets no more of it.
      expect(error.slice(0, 200)).toMatch(/^unread-text: .*cmd\+a .*cmd\+down .*type\.$/)
    },
  )

  it('types nothing when another field keeps the focus', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    // The click on row 0 goes out, as the log shows, but the focus stays in another field. Typing
    // on the strength of the click alone would put "hello" into the search.
    screen.focus = { ...MESSAGE_FIELD, label: 'Search' }
    const result = await act.axAction({ ...(await begin()), action: 'type', index: 0, text: 'hello' })
    expect([result.error, sent]).toEqual([expect.stringMatching(/^focus-lost/), ['pidclick -1600,320']])
  })

  it('types nothing when the field that it pressed has lost the focus since', async () => {
    const { act, begin, observe, screen, sent } = fakeDesktop()
    screen.focus = MESSAGE_FIELD
    expect(await act.axAction({ ...(await begin()), action: 'press', index: 0 })).toMatchObject({ ok: true })
    // Empties the array in place, since the fake desktop goes on writing to this same one. The
    // press itself would otherwise appear in the final comparison.
    sent.length = 0
    screen.focus = { none: true, role: '', subrole: '', autocomplete: false }
    const result = await act.execAction({ ...(await observe()), action: 'type', text: 'hello' })
    expect([result.error, sent]).toEqual([expect.stringMatching(/^focus-lost/), []])
  })
})

it.each([
  ['reports text that did not reach', '', { ok: false, error: expect.stringMatching(/^focus-lost/) }],
  ['accepts text that reached', 'hello', { ok: true }],
  ['accepts text that was corrected in', 'Hullo', { ok: true }],
])('%s the clicked field when the app reports no focus', async (_name, value, result) => {
  const { act, begin, screen } = fakeDesktop()
  // With no focus reported, the focus cannot prove that the text arrived. The value of the clicked
  // row is used instead, which is why the click comes before the typing.
  screen.focus = { none: true, role: '', subrole: '', autocomplete: false }
  const guard = await begin()
  await act.execAction({ ...guard, action: 'left_click', coordinate: MESSAGE })
  const setValue = (text: string) => {
    screen.rows = screen.rows.map((row) => ({ ...row, value: text }))
  }
  setValue('')
  // Sets the row's value when the input arrives. "Hullo" for "hello" counts as success, so the
  // check must not demand the exact text: an app may correct what is typed.
  screen.onInput = () => void setValue(value)
  expect(await act.execAction({ ...guard, action: 'type', text: 'hello' })).toMatchObject(result)
})

describe('a system dialog after the run’s own input', () => {
  it.each([
    ['Chat', 'test.chat', { selfDismissed: { owner: 'Chat' } }, ['key cmd+p', 'key escape']],
    ['UserNotificationCenter', '', { systemDialog: { kind: 'permission' } }, ['key cmd+p']],
  ])('of %s is closed only when it is a plain alert', async (owner, bundle, refusal, inputs) => {
    const { act, begin, sent, screen } = fakeDesktop()
    // Any input except Escape brings the dialog up, and Escape closes it. The second key, `down`,
    // is missing from both logs: it is withheld whether or not the dialog could be closed.
    screen.onInput = (line) =>
      void Object.assign(screen, { modal: line === 'key escape' ? null : dialogOf(owner, bundle) })
    const guard = await begin()
    await act.execAction({ ...guard, action: 'key', text: 'cmd+p' })
    expect(await act.execAction({ ...guard, action: 'key', text: 'down' })).toMatchObject(refusal)
    expect(sent).toEqual(inputs)
  })
})

it('closes a panel once when the input that was meant for it is refused', async () => {
  const { act, begin, sent } = fakeDesktop()
  const guard = await begin()
  await act.execAction({ ...guard, action: 'key', text: 'cmd+k' })
  // Typing a name after `cmd+k` needs the switcher to be open, and it is not. The refusal undoes
  // the chord with Escape; the repeated call must not send another, which might close something
  // else.
  const typing = { ...guard, action: 'type', text: 'mara' }
  expect(await act.execAction(typing)).toMatchObject({
    error: expect.stringMatching(/^switcher-not-open/),
    undone: { ok: true },
  })
  await act.execAction(typing)
  expect(sent).toEqual(['key cmd+k', 'key escape'])
})

it('withholds the frame and the rows while a password manager is in front', async () => {
  const { act, screen } = fakeDesktop()
  screen.front = { ...CHAT, name: 'Keychain Access', bundle: 'com.apple.keychainaccess' }
  expect(await act.computerTurn()).toMatchObject({ ok: true, screenshot: '', axText: '', elements: [] })
  // The turn itself succeeds with empty contents, so the remembered rows are checked too: they are
  // a second way by which the window's contents could get out.
  expect(act.getLastElements()).toEqual([])
})

it.each([
  ['an app’s window, which cannot be clicked', 'ax', { ok: false, denied: 'input' }],
  ['a web page, whose controls scripts can press', 'dom', { ok: true }],
] as const)('without Accessibility, observes %s', async (_what, source, result) => {
  const { act, screen } = fakeDesktop()
  screen.accessibility = false
  // The source of the rows makes the difference: `ax` rows need system input, while `dom` rows can
  // be pressed by scripts, so observing them is still useful.
  screen.rows = screen.rows.map((row) => ({ ...row, target: { source } }))
  const guard = { observationId: 'first', requireObservation: true }
  expect(await act.computerTurn(guard)).toMatchObject(result)
})

it('types nothing into a password manager that comes up while the focus is read', async () => {
  const { act, begin, desktop, screen, sent } = fakeDesktop()
  const guard = await begin()
  desktop.perception.live.front = () => ({ app: screen.front.name }) as never
  // Switches the front app in the middle of a read that belongs to the checks. A front read before
  // this await is out of date, so the app has to be judged again before the text is sent.
  desktop.accessibility.readFocusedElement = async () => {
    screen.front = { ...CHAT, name: 'Keychain Access', bundle: 'com.apple.keychainaccess' }
    return screen.focus
  }
  expect(await act.execAction({ action: 'type', text: 'hello', ...guard })).toMatchObject({
    error: expect.stringContaining('credential_app'),
  })
  expect(sent).toEqual([])
})

describe('a toolset call', () => {
  const toolUse = {
    type: 'tool_use',
    id: 'call',
    name: 'left_click',
    toolset_name: 'computer',
    input: { coordinate: EMOJI },
  }

  // Each row spoils one field of a valid call: an id of 201 characters, an array as input, or
  // another toolset's name. The guard is fresh, so the shape of the call is the sole reason for
  // the refusal.
  it.each([{ id: 'x'.repeat(201) }, { input: [] }, { toolset_name: 'browser' }])(
    'is malformed with %j',
    async (change) => {
      const { act, begin, sent } = fakeDesktop()
      const { result } = await act.computerToolset({
        toolUse: { ...toolUse, ...change },
        extras: { guard: await begin() },
      })
      expect([result.content, sent]).toEqual(['Not executed: malformed computer call.', []])
    },
  )

  it('carries its observation to the executor', async () => {
    const { act, begin, sent, screen } = fakeDesktop()
    const call = { toolUse, extras: { guard: await begin() } }
    expect((await act.computerToolset(call)).result.is_error).toBeUndefined()
    screen.front = NOTES
    // The same call with the same guard is sent again after the front app changed. The focus
    // refusal shows that the guard in `extras` reached the executor; the one line in `sent` is
    // from the first call.
    expect((await act.computerToolset(call)).exec).toMatchObject({ focusChanged: true })
    expect(sent).toHaveLength(1)
  })

  it('ends its wait at an abort signal', async () => {
    const { act } = fakeDesktop()
    // Deliberately not awaited here: the signal has to come while the wait of 20 is pending. The
    // promise is awaited after the signal and then yields the stop message.
    const call = act.computerToolset({ toolUse: { ...toolUse, name: 'wait', input: { duration: 20 } } })
    expect(act.computerToolsetSignal({ kind: 'abort' })).toBe(true)
    expect((await call).result.content).toBe('Not executed: the user stopped the task.')
  })
})
