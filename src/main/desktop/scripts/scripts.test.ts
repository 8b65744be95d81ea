/*
 * Tests the batch compiler, the batch runner and the script templates on made-up output, so no
 * real script runs. `macThatPrints` plays a Mac whose command prints a given text, and `run`
 * drives a template while recording the arguments handed to `osascript`. The tables pair inputs
 * with the refusal or the reading expected of them.
 */
import { expect, it, vi } from 'vitest'
import { compileNativeBatch, parseNativeBatch, runNativeBatch } from './native-batch.ts'
import { runScriptTemplate } from './templates.ts'

const macThatPrints = (stdout: string, code = 0) => ({
  name: 'darwin' as const,
  run: async () => ({ code, stdout, stderr: '' }),
})

/**
 * The same output and exit code feed both routes, so a table row need not say whether its template
 * uses `osascript` or a native batch. `argv` is undefined if `osascript` was not called.
 */
async function run(id: string, args: unknown, out = '', code = 0) {
  const osascript = vi.fn(async (_script: string, _argv: string[]) => ({ ok: code === 0, out }))
  const result = await runScriptTemplate(id, args, {
    osascript,
    nativeBatch: (batch) => runNativeBatch(macThatPrints(out, code), batch),
    env: { home: '/Users/ada/' },
  })
  return { ...result, argv: osascript.mock.calls[0]?.[1] }
}

const item = (title = 'Milk', body = '') => ({ title, body })

// Each row breaks one rule. The last stays within the limit for each text, but its two titles and
// bodies add up to 14,001 characters, one too many.
it.each([
  [[]],
  [Array(11).fill(item())],
  [[{ title: 'Milk' }]],
  [[{ ...item(), list: 'Work' }]],
  [[item(' ')]],
  [[item('x'.repeat(201))]],
  [[item('a', 'b\0')]],
  [[item('a', 'x'.repeat(7000)), item('a', 'x'.repeat(6999))]],
])('refuses batch %#', (items) => {
  expect(parseNativeBatch({ app: 'Notes', items })).toBeUndefined()
})

it.each(['Notes', 'Reminders'] as const)(
  'puts texts into the script for %s only inside string literals',
  (app) => {
    // Emptying all string literals leaves only the bare code. If any part of a text got out of its
    // literal, the code would differ from that for `plain`.
    const code = (text: string) =>
      compileNativeBatch({ app, items: [item(text, text)] }).replace(/"(?:[^"\\\n]|\\.)*"/g, '""')
    expect(code('\\" & (do shell script "id") & "\nend tell\r\\')).toBe(code('plain'))
  },
)

it('returns the receipts of a batch that stopped, and says when items may exist without one', async () => {
  const batch = { app: 'Reminders', items: [item(), item('Tea')] }
  expect(await runNativeBatch(macThatPrints('error:1001\nid1\n'), batch)).toEqual({
    ok: false,
    completed: 1,
    ids: ['id1'],
    error: 'error:1001',
  })
  // Two items were asked for but one id came back, so even the status `ok` is not a success.
  expect((await runNativeBatch(macThatPrints('ok\nid1\n'), batch)).ok).toBe(false)
  expect(await runNativeBatch(macThatPrints('', 1), batch)).toMatchObject({ ok: false, partialUnknown: true })
  expect((await runNativeBatch(macThatPrints('ok\nid1\nid2\n'), batch)).script?.params).toEqual({
    title1: 'Milk',
    title2: 'Tea',
  })
})

it.each([
  ['finder.open', { 'pa th!': '/' }, 'unknown-arg:path'],
  ['finder.open', { path: 7 }, 'bad-args'],
  ['finder.open', {}, 'missing-arg:path'],
  ['finder.open', { path: '-e' }, 'path-not-absolute'],
  ['finder.open', { path: '~/../bob' }, 'path-not-plain'],
  ['finder.open', { path: '/a\nb' }, 'control-character'],
  ['finder.new_folder', { parent: '/', name: '..' }, 'bad-name'],
  ['finder.new_folder', { parent: '/', name: 'a:b' }, 'bad-name'],
  ['notes.create', { title: ' ' }, 'missing-arg:title'],
  ['spotify.play_uri', { uri: 'file:///a.mp3' }, 'bad-uri'],
])('%s refuses %j without running a script', async (id, args, reason) => {
  // `toEqual` ignores an undefined `argv` but not an array, so this also proves that `osascript`
  // was not called.
  expect(await run(id, args)).toEqual({ ok: false, verified: false, error: `refused:${reason}` })
})

// Here `ok` says that the script ran, `verified` that its output confirms the wish. A folder that
// came out as `Tax 2` or music still playing after a pause is therefore ok but not verified. The
// first row also shows the trailing slash of the home folder being trimmed.
it.each([
  [
    'finder.new_folder',
    { parent: '~/', name: 'Tax' },
    'ok:/Users/ada/Tax/\n',
    { verified: true, argv: ['/Users/ada', 'Tax'] },
  ],
  ['finder.new_folder', { parent: '/', name: 'Tax' }, 'ok:/Tax/\n', { verified: true }],
  ['finder.new_folder', { parent: '/', name: 'Tax' }, 'ok:/Tax 2/\n', { verified: false }],
  ['music.pause', undefined, 'ok:playing\tBlue\tJoni\n', { verified: false }],
  ['music.next_track', undefined, 'not-running\n', { verified: false }],
  ['spotify.now_playing', undefined, 'ok:paused\tBlue\t\n', { verified: true, out: 'paused\tBlue\t' }],
  ['notes.create', { title: 'Milk', body: 'a\nb' }, 'ok\nid1\n', { verified: true }],
])('%s with %j reads the output %j back', async (id, args, out, expected) => {
  expect(await run(id, args, out)).toMatchObject({ ok: true, ...expected })
})
