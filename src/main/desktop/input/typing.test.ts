/*
 * Runs the typing code on a fake helper and an in-memory clipboard, and checks which commands were
 * sent, in which order, and what reply came back. Each test builds its own setup with `typingOn`,
 * whose `asked` list records the helper's command lines. Clicks go through the same helper, so one
 * list shows the order of click, select and paste. The system name picks the route and the chords,
 * such as ctrl+v on Windows. Only the console spy is shared, and it is cleared before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Clips } from '../../../platform/clipboard.ts'
import { FRONT_CHANGED } from '../focus/front-change.ts'
import { createChordGuard } from './chord-guard.ts'
import { inputForTests } from './input.testing.ts'
import { createKeyPresses } from './key-presses.ts'
import { createTyping, keyDelayFor } from './typing.ts'

const log = vi.spyOn(console, 'log').mockReturnValue()
beforeEach(() => void log.mockClear())

type Setup = Parameters<typeof inputForTests>

/**
 * `answer` decides the helper's reply to each command. `changes` is spread last, so it replaces
 * the dependencies set up here.
 */
function typingOn(
  name: Setup[0],
  answer?: Setup[1],
  frontApp = 'Notes',
  changes: Partial<Parameters<typeof createTyping>[0]> = {},
) {
  const input = inputForTests(name, answer)
  const os = { name, run: vi.fn() }
  const keys = createKeyPresses({
    ...input,
    os,
    guardChord: createChordGuard(name),
    snapFrontWindow: async () => ({ ok: true }),
  })
  let clips: Clips = { text: 'old' }
  let changeCount = 1
  // Each write raises the count, as a system clipboard does, so the paste code can see from
  // `state` that the content has changed.
  const write = async (next: Clips) => {
    clips = next
    changeCount++
  }
  const clipboard = {
    readText: async () => clips.text ?? '',
    read: async () => clips,
    writeText: (text: string) => write({ text }),
    write,
  }
  /** The field takes what is pasted at once. */
  const state = async () => {
    // The field counts as holding the text only if the last command ended in "+v", as "keys
    // ctrl+v" does. Before that, or when nothing was sent, it is absent.
    const field = /\+v$/.test(input.asked.at(-1) ?? '') ? ('contains' as const) : ('absent' as const)
    return { changeCount, field }
  }
  const typing = createTyping({
    ...input,
    clipboard,
    keys,
    bridge: { state },
    clickAt: ({ x, y }) => input.routes.runAx(['clickat', String(x), String(y), 'left']),
    getLastUserFrontmostApp: () => ({ name: frontApp, bundle: '' }),
    isTerminalTarget: (app) => app === 'Ghostty',
    ...changes,
  })
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...input, ...typing, clips: () => clips }
}

// Zero, negative and infinite delays all mean no delay, so the flag is left out. Infinity is not
// capped to 250, but 400 is.
test.each([
  [undefined, 'typeraw hi'],
  [0, 'typeraw hi'],
  [-5, 'typeraw hi'],
  [Number.POSITIVE_INFINITY, 'typeraw hi'],
  [45, 'typeraw --delay-ms=45 hi'],
  [400, 'typeraw --delay-ms=250 hi'],
])('types with a delay of %s as "%s"', async (keyDelayMs, line) => {
  const { typeText, asked } = typingOn('darwin')
  expect(await typeText('hi', keyDelayMs === undefined ? {} : { keyDelayMs })).toMatchObject({ ok: true })
  expect(asked).toEqual([line])
})

test('types slower where the field completes what is typed', () => {
  const field = { role: 'AXTextField', subrole: '', autocomplete: false }
  const plain = keyDelayFor(null)
  expect(keyDelayFor(field)).toBe(plain)
  // Each change alone must be enough to slow the typing down. The mixed case of the roles also
  // shows that they are compared without regard to case.
  for (const other of [{ autocomplete: true }, { role: 'AXComboBox' }, { subrole: 'AXSearchField' }])
    expect(keyDelayFor({ ...field, ...other })).toBeGreaterThan(plain)
})

// Line breaks at the ends are dropped, those inside become a space, and a backslash continuation
// is joined. Text that consists only of a line break ends up empty and is refused with nothing
// sent, while plain spaces stay.
test.each([
  ['ls -l', 'ls -l'],
  [' ls ', ' ls '],
  ['\nls -l \\\r\n  --all\n\n', 'ls -l --all'],
  ['two\nlines', 'two lines'],
  ['\n', undefined],
])('types %j into a terminal without running it', async (text, typed) => {
  const { typeText, asked } = typingOn('darwin', undefined, 'Ghostty')
  expect(await typeText(text)).toMatchObject(typed ? { ok: true } : { ok: false, error: 'empty' })
  expect(asked).toEqual(typed ? [`typeraw ${typed}`] : [])
  const note =
    '[jarn-input] typeText: collapsed newline(s) for the terminal target "Ghostty" — a line break there would have run the command'
  // The note appears only if the text was changed. That includes the lone line break, because it
  // is logged before the empty result is refused.
  expect(log.mock.calls).toEqual(text === typed ? [] : [[note]])
})

// `unknown-command` is the sign of an older helper. Letters and spaces are then pressed one by
// one, with "H" as shift+h, while text with "!" or of 65 characters goes to `typefocus` in one
// piece.
test.each([
  ['Hi you', ['typeraw Hi you', 'keys shift+h', 'keys i', 'keys space', 'keys y', 'keys o', 'keys u']],
  ['Hi!', ['typeraw Hi!', 'typefocus Hi!']],
  ['x'.repeat(65), [`typeraw ${'x'.repeat(65)}`, `typefocus ${'x'.repeat(65)}`]],
])('types %s with an older helper on Windows', async (text, lines) => {
  const { typeText, asked } = typingOn('win32', ([word]) => ({
    ok: word !== 'typeraw',
    error: 'unknown-command',
  }))
  expect(await typeText(text)).toMatchObject({ ok: true })
  expect(asked).toEqual(lines)
})

test('does not fall back when a newer helper refuses', async () => {
  const { typeText, asked } = typingOn('win32', () => ({ ok: false, error: 'input-blocked' }))
  expect(await typeText('hi')).toEqual({ ok: false, error: 'input-blocked' })
  // A single line shows that the refusal was final: a fallback would have sent the text again by
  // other means.
  expect(asked).toEqual(['typeraw hi'])
})

test('checks before each step, and sends nothing after a refusal or a stop', async () => {
  const refusal = { ok: false, error: 'a dialog is open' }
  const at = { x: 1, y: 2 }
  // There are three checks: before the click, before selecting and before pasting. With `allowed`
  // at 1 the click goes out and the second check refuses, so only the first command is in the
  // list.
  for (const allowed of [0, 1, 2, 3]) {
    let left = allowed
    const { focusAndPaste, asked, clips } = typingOn('win32')
    const beforeInput = () => (left-- > 0 ? null : refusal)
    const reply = await focusAndPaste(at, 'new', { replace: true, beforeInput })
    expect(reply).toMatchObject(allowed === 3 ? { ok: true } : refusal)
    expect(asked).toEqual(['clickat 1 2 left', 'keys ctrl+a', 'keys ctrl+v'].slice(0, allowed))
    // The clipboard holds the old text either way: after a refusal because nothing was written,
    // after the paste because it was restored.
    expect(clips()).toEqual({ text: 'old' })
  }
  const { typeText, pasteText, asked, cancel } = typingOn('darwin')
  for (const insert of [typeText, pasteText]) {
    // A stop that is rearmed during the check must still count. An aborted signal stays aborted,
    // and `insert` holds the one it took before calling this.
    const beforeInput = () => {
      cancel.cancelSynthInput()
      cancel.rearmSynthInput()
      return null
    }
    expect(await insert('new', { beforeInput })).toEqual({ ok: false, error: 'aborted' })
  }
  expect(asked).toEqual([])
})

test('doesn’t paste into the old text when that can’t be selected', async () => {
  // Only the select-all chord fails. The click passes, since its second word is "1".
  const { focusAndPaste, asked } = typingOn('win32', ([, chord]) =>
    chord === 'ctrl+a' ? { ok: false, error: 'no keys' } : { ok: true },
  )
  const reply = await focusAndPaste({ x: 1, y: 2 }, 'new', { replace: true })
  // The chord's own error is kept and the evidence says what it meant for the text. No ctrl+v
  // follows.
  expect(reply).toEqual({
    ok: false,
    error: 'no keys',
    evidence: expect.stringContaining('nothing was pasted'),
  })
  expect(asked).toEqual(['clickat 1 2 left', 'keys ctrl+a'])
})

test('reports the outcome of a paste', async () => {
  const { pasteText, clips } = typingOn('win32')
  expect(await pasteText('new')).toMatchObject({
    ok: true,
    insertion: { clipboardRestore: 'restored' },
    evidence:
      'paste delivered; the field shows the text; clipboard restored. Nothing was sent or submitted by the paste itself.',
  })
  expect(clips()).toEqual({ text: 'old' })
  // Every command fails here, and still the clipboard must be put back.
  const { pasteText: pasteInVain } = typingOn('win32', () => ({ ok: false, error: 'locked' }))
  expect(await pasteInVain('new')).toMatchObject({
    ok: false,
    error: 'locked',
    evidence: expect.stringMatching(/^paste may be partly delivered; .*clipboard restored/),
  })
})

test('does not paste into an app that comes to the front while the clipboard is read', async () => {
  const change = new AbortController()
  const end = vi.fn()
  const { pasteText, asked, clips } = typingOn('darwin', undefined, 'Notes', {
    watchFront: () => ({ changed: change.signal, end }),
    bridge: {
      async state() {
        // The front changes while the state is being read, which is after the watch began and
        // before the chord. The paste must notice it at that point.
        change.abort()
        return null
      },
    },
  })
  const pasted = await pasteText('new')
  expect(pasted).toMatchObject({ ok: false, error: FRONT_CHANGED, insertion: { inputDispatched: 'no' } })
  expect(asked).toEqual([])
  expect(clips()).toEqual({ text: 'old' })
  // The watch has to be ended on failure too, and only once.
  expect(end).toHaveBeenCalledOnce()
})

test('leaves the clipboard alone when there is no helper to paste with', async () => {
  const { pasteText, settings } = typingOn('darwin')
  settings.helper = null
  // The reply has no `insertion`, so the paste transaction never began and the clipboard was not
  // touched.
  expect(await pasteText('new')).toEqual({ ok: false, error: 'input-unavailable' })
})
