/*
 * Checks the classification of made-up snapshots, the wait line, the note for the model, and how
 * these facts are merged into an observation. The helpers at the top build a snapshot from small
 * parts, and each case overrides just the facts it is about. Kinds compete in several cases, so
 * the tables also fix which one wins.
 */
import { expect, test } from 'vitest'
import { mergeSystemObservation, systemScreenNote } from './screen-notes.ts'
import { classifySystemDialog, systemDialogWaitLine } from './system-dialogs.ts'
import type { SystemModalSnapshot } from './system-modal.ts'

const frame = { x: 100, y: 100, w: 400, h: 200 }
/**
 * The pid is the length of the owner's name, so a window and an element built for the same owner
 * belong together: both get 5 for "Notes". Owners that must stay apart need names of different
 * lengths.
 */
const window = (owner: string, bundle: string, more = {}) => {
  return { owner, bundle, pid: owner.length, layer: 0, ...frame, ...more }
}
/**
 * It has the same frame as every window here, which is what makes a screenshot element count as an
 * open selection.
 */
const dialogOf = (owner: string, title = '') => {
  return { pid: owner.length, subrole: 'AXSystemDialog', title, ...frame }
}
const notes = window('Notes', 'com.apple.Notes')
const forceQuit = window('loginwindow', 'com.apple.loginwindow')
const screenshot = window('Screenshot', 'com.apple.screencaptureui')
const prompt = window('UserNotificationCenter', 'com.apple.UserNotificationCenter')

/**
 * By default Notes is in front with normal memory pressure and no accessibility elements, which
 * classifies as null.
 */
const screen = (facts: Partial<SystemModalSnapshot> = {}): SystemModalSnapshot => {
  return {
    windows: [notes],
    ax: [],
    pressure: 1,
    front: { name: 'Notes', bundle: 'com.apple.Notes' },
    ...facts,
  }
}
const vault = { name: 'Bitwarden', bundle: 'com.bitwarden.desktop' }
const desktop = (facts = {}, front = {}) => {
  return {
    locked: false,
    secure: false,
    front: { name: 'Setup', blocksInput: false, hung: false, ...front },
    ...facts,
  }
}
/**
 * Kept in a constant because the test of the notes recognises this case by identity.
 */
const elevated = desktop({}, { blocksInput: true })

// The expected object is matched in part, so a case names only the fields it is about; null means
// that nothing takes the input. In the last case the prompt wins although the screenshot window
// comes first in the list.
test.each<[string, Partial<SystemModalSnapshot>, object | null]>([
  ['nothing', {}, null],
  [
    'a locked screen before all else',
    { front: vault, desktop: desktop({ locked: true }, { blocksInput: true }) },
    { kind: 'locked', owner: 'Windows', bundle: 'winlogon' },
  ],
  ['the secure desktop', { desktop: desktop({ locked: true, secure: true }) }, { kind: 'secure-desktop' }],
  ['an elevated window', { desktop: elevated }, { kind: 'elevated', owner: 'Setup' }],
  [
    'a password manager before every window',
    { front: vault, windows: [prompt] },
    { kind: 'credential', owner: 'Bitwarden' },
  ],
  [
    'an alert with its title',
    { windows: [notes], ax: [{ ...dialogOf('Notes', 'x'), subrole: '' }, dialogOf('Notes', 'Delete?')] },
    { kind: 'alert', title: 'Delete?' },
  ],
  [
    'an alert that asks for a permission',
    { ax: [dialogOf('Notes', '“Notes” would like to use the camera')] },
    { kind: 'permission' },
  ],
  [
    'an alert that only asks what the user wants',
    { ax: [dialogOf('Notes', 'Do you want to save the changes?')] },
    { kind: 'alert' },
  ],
  ['the system’s own prompt in any language', { windows: [prompt] }, { kind: 'permission', title: '' }],
  [
    'an alert of Jarn',
    { windows: [window('Jarn', 'com.jarn.desktop')], ax: [dialogOf('Jarn', 'Hello')] },
    null,
  ],
  ['an alert below the windows', { windows: [{ ...notes, layer: -1 }], ax: [dialogOf('Notes')] }, null],
  ['the force-quit window', { windows: [forceQuit] }, { kind: 'force-quit' }],
  ['the same, short of memory', { windows: [forceQuit], pressure: 2 }, { kind: 'low-memory' }],
  [
    'a shutdown, short of memory',
    { windows: [forceQuit], pressure: 4, ax: [dialogOf('loginwindow', 'Shut down now?')] },
    { kind: 'session' },
  ],
  ['the screenshot tool', { windows: [screenshot] }, null],
  [
    'a selection',
    { windows: [screenshot, notes], ax: [dialogOf('Screenshot', 'x')] },
    { kind: 'screenshot', title: '' },
  ],
  [
    'a prompt below a selection',
    { windows: [screenshot, prompt], ax: [dialogOf('Screenshot')] },
    { kind: 'permission' },
  ],
])('detects what takes the input: %s', (_, facts, expected) => {
  // With input set to false, the elevated window would not be reported.
  const dialog = classifySystemDialog(screen(facts), { input: true })
  if (expected) expect(dialog).toMatchObject(expected)
  else expect(dialog).toBeNull()
})

test('says what a run waits for', () => {
  // "$&" stands for the matched text in a replacement string, so this title would come out changed
  // if it were inserted with replace().
  expect(systemDialogWaitLine('alert', 'Delete $& all?')).toBe(
    'An alert waits for an answer: “Delete $& all?”. I go on once you have answered.',
  )
})

// The pattern /^$/ expects an empty note: a selection and a locked screen are already reported as
// dialogs.
test.each<[string, Partial<SystemModalSnapshot>, RegExp]>([
  [
    'an elevated window',
    { desktop: elevated },
    /^\[The front window \(Setup\) belongs .* means "elevated", not "empty"\./,
  ],
  ['a window that hangs', { desktop: desktop({}, { hung: true }) }, /does not respond/],
  ['the screenshot tool', { windows: [screenshot] }, /screenshot tool/],
  ['a selection', { windows: [screenshot], ax: [dialogOf('Screenshot')] }, /^$/],
  ['a locked screen', { desktop: desktop({ locked: true }, { blocksInput: true }) }, /^$/],
])('adds a note for the model about what is not a dialog: %s', (_, facts, expected) => {
  expect(systemScreenNote(screen(facts))).toMatch(expected)
  // The same elevated window is no dialog when the run merely looks, so the note is what tells the
  // model about it.
  if (facts.desktop === elevated) expect(classifySystemDialog(screen(facts), { input: false })).toBeNull()
})

const seen = {
  ok: true,
  screenshot: 'pixels',
  axText: '[0] Send',
  elements: [{}],
  url: 'x',
}
const dialog = (kind: 'credential' | 'alert') => {
  return { kind, owner: 'A', bundle: 'a', title: '', line: 'Line.', waitLine: 'Wait.' }
}

test('shows the model nothing of a password manager', () => {
  const systemDialog = dialog('credential')
  // Strict equality also fails on extra keys. The picture, the text and the elements are emptied,
  // while the URL stays.
  expect(mergeSystemObservation(seen, { systemDialog })).toStrictEqual({
    ok: true,
    screenshot: '',
    axText: '',
    elements: [],
    url: 'x',
    systemDialog,
  })
})

test('adds the known facts to an observation', () => {
  expect(mergeSystemObservation(seen, { systemDialog: dialog('alert'), systemNote: 'Note' })).toMatchObject({
    axText: '[0] Send',
    systemDialog: { kind: 'alert' },
  })
  // The note ends with a line break even when no text follows it.
  expect(mergeSystemObservation({ ...seen, axText: '' }, { systemNote: 'Note' }).axText).toBe('Note\n')
  // An element that doesn't come from pixels shows that the screen could be read, so the very same
  // object comes back.
  expect(mergeSystemObservation(seen, { lowMemoryBlind: true })).toBe(seen)
  // Here the sole element comes from pixels. The text then gets a line about memory in front, and
  // the observation is flagged.
  const unread = { ...seen, elements: [{ source: 'pixel' }] }
  expect(mergeSystemObservation(unread, { lowMemoryBlind: true })).toMatchObject({
    axText: expect.stringMatching(/memory.*\n\[0\] Send$/),
    lowMemoryPixelsOnly: true,
  })
  // Without a screenshot there are no pixels to rely on either, so a different flag is set and the
  // text stays as it was.
  const blind = mergeSystemObservation({ ...unread, screenshot: '' }, { lowMemoryBlind: true })
  expect(blind).toMatchObject({ axText: '[0] Send', lowMemoryBlind: true })
  const failed = { ok: false }
  // A failed observation is passed through untouched, by identity.
  expect(mergeSystemObservation(failed, { lowMemoryBlind: true })).toBe(failed)
})
