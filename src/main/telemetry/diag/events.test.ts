/*
 * Follows log lines through events.ts: a tagged line is cut out, reduced to its schema fields,
 * kept in memory and used to track the open ask. That module holds its salt, events and open ask
 * in module variables, so tests import it anew to start clean. The settings folder outlives such
 * an import, so two fresh runs in one test act as two runs of one install.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import { SCHEMA } from '../../../shared/diag/schema.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'

let folder: string

/** Imports a fresh copy of the module. */
async function freshRun() {
  // Without the reset, the import would return the cached module with its old salt and events.
  vi.resetModules()
  const settings = createKeyValueStores(folder).open('jarn-desktop')
  const events = await import('./events.ts')
  // Must come before the first scrubbed event, because the salt is read once and then reused.
  events.configureDiagSalt(settings)
  return { ...events, settings }
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-diag-'))
  // Vitest runs the returned function as cleanup after each test.
  return () => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  }
})

const line = (event: object) => `${DIAG_TAG} ${JSON.stringify(event)}`
/**
 * The slice leaves a leading space, which JSON.parse accepts. A dropped line stays undefined.
 */
const eventOf = (text: string | undefined) => text && JSON.parse(text.slice(DIAG_TAG.length))

test('logs only the fields that the schema allows, without surrounding text', async () => {
  const { scrubDiagLine } = await freshRun()
  // Nearly each field breaks a rule: null and '12' are not numbers, 7 is not a string, and "he
  // said that" has three words where two are allowed. The quote and brace inside the note check
  // that the extraction skips string contents.
  const raw = {
    e: 'ask.end',
    outcome: 'done',
    id: 'a1b2c3d4',
    turns: null,
    wallMs: '12',
    flags: ['slow', 7, 'x'.repeat(49), 'he said that'],
    note: 'my password is in "here}',
  }
  const written = scrubDiagLine(`page says ${line(raw)} (app.js:12)`)
  expect(written?.startsWith(`${DIAG_TAG} {"e":"ask.end","t":"`)).toBe(true)
  expect(eventOf(written)).toEqual({
    e: 'ask.end',
    t: expect.stringMatching(/^\d{4}-.*Z$/),
    id: 'a1b2c3d4',
    outcome: 'done',
    flags: ['slow'],
  })
})

// The first line's closing brace is inside an unclosed string, so the depth never returns to 0. An
// inherited name fails because the schema is asked with Object.hasOwn.
test.each([
  ['an object that never ends', `${DIAG_TAG} {"e":"note","kind":"a}`],
  ['what is not JSON', `${DIAG_TAG} {e:note}`],
  ['no object', DIAG_TAG],
  ['an unknown kind', line({ e: 'secret.kind' })],
  ['an inherited name', line({ e: 'toString' })],
])('a tagged line with %s is dropped', async (_, text) => {
  expect((await freshRun()).scrubDiagLine(text)).toBeUndefined()
})

// An array left empty is dropped for shapes but kept for fallbacks, since their field kinds
// differ. Of 30 actions the first 24 remain.
test.each([
  ['speech', { viaRealtime: 'true', chars: 3 }, { chars: 3 }],
  ['ask.start', { shapes: ['', 5] }, {}],
  ['ia.end', { fallbacks: ['', 5] }, { fallbacks: [] }],
  ['ask.turn', { actions: Array(30).fill('type') }, { actions: Array(24).fill('type') }],
  [
    'app.launch',
    { os: 'darwin 15.2', build: 'me@mail.test', version: 'x'.repeat(49) },
    { os: 'darwin 15.2' },
  ],
])('%s keeps the valid fields of %j', async (e, fields, kept) => {
  const { scrubDiagLine } = await freshRun()
  expect(eventOf(scrubDiagLine(line({ e, ...fields })))).toEqual({ e, t: expect.any(String), ...kept })
})

test('logs an ask’s text only as a hash that is stable for this install', async () => {
  const asked = (run: Awaited<ReturnType<typeof freshRun>>, text: string) =>
    eventOf(run.scrubDiagLine(line({ e: 'ask.start', _t: text })))
  const first = await freshRun()
  const { ask } = asked(first, 'book a table')
  expect(ask).toMatch(/^[\da-f]{16}$/)
  expect(asked(first, '')).not.toHaveProperty('ask')

  // The second run reads the salt that the first one stored, so equal text gives an equal hash.
  const second = await freshRun()
  expect(asked(second, 'book a table')).toEqual({ e: 'ask.start', t: expect.any(String), ask })
  expect(asked(second, 'book a seat').ask).not.toBe(ask)

  // This salt has 15 characters, one below the minimum, so it is replaced by 16 random bytes
  // written as 32 hex digits.
  second.settings.set('diag.salt', 'short-salt-of15')
  const third = await freshRun()
  expect(asked(third, 'book a table').ask).not.toBe(ask)
  expect(third.settings.get('diag.salt')).toMatch(/^[\da-f]{32}$/)

  // Puts the settings folder beneath a regular file, where it can't be created. An ask must still
  // get a hash, from a salt that lasts for this run.
  writeFileSync(join(folder, 'file'), '')
  folder = join(folder, 'file', 'no-folder')
  expect(asked(await freshRun(), 'book a table').ask).toMatch(/^[\da-f]{16}$/)
  // Steps back over the two added segments, so that the cleanup deletes the temporary folder.
  folder = join(folder, '../..')
})

test('keeps the text when that is enabled, and never truncates it', async () => {
  vi.stubEnv('JARN_DIAG_TEXT', '1')
  const { scrubDiagLine } = await freshRun()
  const textOf = (_t: string) => eventOf(scrubDiagLine(line({ e: 'note', _t }))).text
  expect(textOf('write to me@mail.test')).toBe('write to [email-redacted]')
  // The 600 characters exceed the cap of 400, so the whole text gives way to a note of its length.
  expect(textOf('so '.repeat(200))).toBe('[redacted-600-chars]')
})

test('tracks the open ask, also after another ask ends', async () => {
  const { scrubDiagLine, currentDiagAskId, onDiagAsk } = await freshRun()
  const edges: unknown[] = []
  const stop = onDiagAsk((edge) => edges.push(edge))
  const after = (event: object) => {
    scrubDiagLine(line(event))
    return currentDiagAskId()
  }
  expect(after({ e: 'ask.start', id: 'one', source: 'voice' })).toBe('one')
  // An end with another id leaves the open ask alone but still reaches the listeners. An end
  // without an id, as in the last call, closes whichever ask is open.
  expect(after({ e: 'ask.end', id: 'other' })).toBe('one')
  expect(after({ e: 'ask.end', id: 'one', outcome: 'done' })).toBeUndefined()
  after({ e: 'ask.start', id: 'two' })
  stop()
  expect(after({ e: 'ask.end' })).toBeUndefined()
  expect(edges).toEqual([
    { phase: 'start', id: 'one', source: 'voice' },
    { phase: 'end', id: 'other', source: '' },
    { phase: 'end', id: 'one', source: '', outcome: 'done' },
    { phase: 'start', id: 'two', source: '' },
  ])
})

test('holds the newest events for a limited time', async () => {
  const { scrubDiagLine, recentDiagEvents } = await freshRun()
  // A line without the tag passes unchanged and is not kept, so it doesn't disturb the counts
  // below.
  expect(scrubDiagLine('nothing {"e":"note"}')).toBe('nothing {"e":"note"}')
  // Writes 4001 events, one more than the ring holds, so the event with n 0 is pushed out.
  for (let n = 0; n <= 4000; n++) scrubDiagLine(line({ e: 'note', n }))
  const all = recentDiagEvents(Number.POSITIVE_INFINITY)
  expect([all.length, all[0]?.n, all.at(-1)?.n]).toEqual([4000, 1, 4000])
  expect(recentDiagEvents(60_000)).toHaveLength(4000)
  // Seen from two minutes ahead, a one-minute window starts after the newest event.
  expect(recentDiagEvents(60_000, Date.now() + 120_000)).toEqual([])
})

test('logs all 44 timing fields of a run', () => {
  expect(Object.keys(SCHEMA['run.ledger'])).toHaveLength(1 + 2 + 44)
})
