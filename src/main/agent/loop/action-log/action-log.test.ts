import { appendFileSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import * as nodeFs from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { threadEntryOfLog } from '../history/thread-entry.ts'
import { createAccountLog } from './account-log.ts'
import { type ActionLogOptions, createActionLog, WRITTEN_TRACK_MAX } from './action-log.ts'
import { INDEX_ASKS } from './ask-index.ts'
import { CAPSULES_KEPT, SHOT_MAX_BYTES, SHOTS_PER_ASK } from './capsules.ts'
import { artifactEntry, askEntry, stepEntry } from './entries.testing.ts'
import { CAPSULE_MAX_BYTES, capsuleLine, MAX_LINE_BYTES } from './lines.ts'
import { isLocalDir } from './local-dir.ts'

const KEY = `sk-${'a'.repeat(24)}`
const JPEG = new Uint8Array([1])
const noonOf = (day: number) => new Date(2026, 2, day, 12).getTime()
const logIn = (dir: string, given: Partial<ActionLogOptions> = {}) =>
  createActionLog({ dir, toThread: threadEntryOfLog, now: () => noonOf(10), ...given })

test('after a restart an ask that spans midnight is read in order, masked and once', async () => {
  const dir = tempFolder()
  let day = 9
  const first = logIn(dir, { now: () => noonOf(day) })
  first.append(askEntry('one', `use ${KEY}`))
  day = 10
  first.append(stepEntry('one', 'look'))
  await first.flush()
  expect(await first.entries('one')).toMatchObject([{ said: `use ${KEY}` }, { t: 'step' }])
  expect(statSync(join(dir, '2026-03-09.jsonl')).mode & 0o777).toBe(0o600)

  const second = logIn(dir)
  second.append(stepEntry('one', 'look'))
  await second.flush()
  const entries = await second.entries('one')
  expect(entries.map(({ t }) => t)).toEqual(['ask', 'step', 'step'])
  expect(JSON.stringify(entries)).not.toContain(KEY)
})

test.each([
  ['an ask told', [askEntry('one', 'log in with password hunter2')]],
  ['an earlier ask told', [askEntry('old', 'log in with password hunter2'), askEntry('one', 'try again')]],
  ['is the whole reply', [{ ...askEntry('one', 'Hunter2.'), secret: true as const }]],
  ['is in the reply', [{ ...askEntry('one', "it's hunter2"), secret: true as const }]],
  ['is in the reply beside a name', [{ ...askEntry('one', 'ada, hunter2'), secret: true as const }]],
])('stores no password that %s, not even where it was typed', async (_name, asks) => {
  const dir = tempFolder()
  const log = logIn(dir)
  for (const ask of asks) log.append(ask)
  log.append({ ...stepEntry('one', 'computer'), sent: asks[0]!.said.split(' ').at(-1)!.replace('.', '') })
  log.capsule({ ask_id: 'one', log: await log.entries('one') })
  await log.flush()
  const files = readdirSync(dir, { recursive: true, withFileTypes: true }).filter((file) => file.isFile())
  expect(files).toHaveLength(2)
  for (const { parentPath, name } of files)
    expect(readFileSync(join(parentPath, name), 'utf8')).not.toMatch(/hunter2/i)
})

test('masks a told password only as a whole word, and in no field that the log is read by', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  log.append(askEntry('one', 'log in with password step at the shop'))
  log.append({ ...stepEntry('one', 'computer'), sent: 'step', target: 'stepwise.shop' })
  await log.flush()
  const [, step] = await logIn(dir).entries('one')
  expect(step).toMatchObject({ t: 'step', sent: '[hidden-secret]', target: 'stepwise.shop' })
})

test('after a restart neither the thread nor a search shows a forgotten fact', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  const answered = (id: string, said: string, out: string, at: number) => [
    askEntry(id, said, at),
    stepEntry(id, 'answer', { out }),
    { t: 'end', ask_id: id, at, status: 'done', done_basis: 'answer', turns: 1, ms: 1 } as const,
  ]
  for (const entry of [
    ...answered('size', 'what size are my shoes', 'Your shoes are size 44.', 1),
    ...answered('boots', 'find boots in 44', 'The Trail boots come in 44.', 2),
    ...answered('flights', 'flights to Rome', 'The first one leaves at nine.', 3),
    askEntry('forgets', 'delete my size', 4),
  ])
    log.append(entry)
  await log.forget(['My shoe size is 44'])
  const [, ...ending] = answered('forgets', '', 'I no longer know that your size is 44.', 5)
  for (const entry of ending) log.append(entry)
  await log.flush()
  for (const reader of [log, logIn(dir)]) {
    expect((await reader.thread(9)).map(({ ask_id }) => ask_id)).toEqual(['flights'])
    expect((await reader.earlier(['boots', 'flights', 'unknown'])).map(({ ask_id }) => ask_id)).toEqual([
      'flights',
    ])
    expect((await reader.search('size shoes boots')).map(({ ask_id }) => ask_id)).toEqual(['boots'])
    expect(await reader.search('size')).toEqual([])
  }
})

test('keeps nothing of the asks before an erase, also after a restart', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  log.append(askEntry('size', 'my shoe size is 44', 1))
  await log.erase()
  log.append(askEntry('flights', 'flights to Rome', 2))
  await log.flush()
  for (const reader of [log, logIn(dir)])
    expect([await reader.entries('size'), await reader.entries('flights')]).toEqual([
      [],
      [expect.objectContaining({ ask_id: 'flights' })],
    ])
})

test('deletes single asks with their pictures, also from the files', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  for (const id of ['size', 'flights']) {
    log.append(askEntry(id, `about ${id}`, 1))
    await log.shot(id, 'a.jpg', Buffer.from('picture'))
  }
  await log.erase(['size'])
  expect(await log.entries('size')).toEqual([])
  expect(await log.readShot('size/a.jpg')).toBeUndefined()
  expect(await log.readShot('flights/a.jpg')).toBeDefined()
  expect(await logIn(dir).entries('flights')).toHaveLength(1)
  const files = readdirSync(dir).filter((name) => name.endsWith('.jsonl'))
  expect(files.map((name) => readFileSync(join(dir, name), 'utf8')).join('')).not.toContain('about size')
})

test('drops an answer of the page that tells a fact which was forgotten since', async () => {
  const log = logIn(tempFolder())
  await log.forget(['My dentist is Dr. Lind'])
  const said = 'remember that my dentist is Dr. Lind'
  const answers = [
    { askId: 'old', said, answer: 'Saved in memory.', at: 0 },
    { askId: 'timer', said: 'set a timer', answer: 'Timer set.', at: 0 },
    { askId: 'again', said, answer: 'Saved in memory.', at: noonOf(11) },
  ]
  expect(log.keptAnswers(answers).map(({ askId }) => askId)).toEqual(['timer', 'again'])
})

test('keeps an ask that has a fact forgotten and does not repeat it', async () => {
  const log = logIn(tempFolder())
  log.append(askEntry('jokes', 'forget my dentist and tell me a joke'))
  log.append(stepEntry('jokes', 'memory_write', { out: 'forgot: My dentist is Dr. Lind' }))
  await log.forget(['My dentist is Dr. Lind'])
  log.append({ t: 'end', ask_id: 'jokes', at: 2, status: 'done', done_basis: 'answer', turns: 1, ms: 1 })
  expect(await log.thread(9)).toHaveLength(1)
  expect(JSON.stringify(await log.search('dentist'))).not.toContain('Lind')
})

test('hides no ask for a field or a tool that has the name of a forgotten word', async () => {
  const log = logIn(tempFolder())
  log.append(askEntry('flights', 'flights to Rome'))
  log.append(stepEntry('flights', 'answer', { out: 'The first one leaves at nine.' }))
  log.append({ t: 'end', ask_id: 'flights', at: 2, status: 'done', done_basis: 'answer', turns: 1, ms: 1 })
  await log.forget(['I prefer a short answer'])
  expect(await log.thread(9)).toHaveLength(1)
})

test('reads no entry twice when the load starts between writes, and forgets the oldest asks', async () => {
  const log = logIn(tempFolder())
  const count = Math.max(INDEX_ASKS, WRITTEN_TRACK_MAX) + 5
  for (let index = 0; index < count; index++) log.append(askEntry(`ask${index}`, 'hi', index))
  await log.flush()
  expect(await log.entries('ask0')).toEqual([])
  expect(await log.entries(`ask${WRITTEN_TRACK_MAX - 1}`)).toHaveLength(1)
  expect((await log.thread(2)).map(({ ask_id }) => ask_id)).toEqual([`ask${count - 2}`, `ask${count - 1}`])
})

test('skips damaged lines and removes only the day files before the cutoff', async () => {
  const dir = tempFolder()
  const lines = [askEntry('kept', 'hi'), askEntry('bad', 'hi'), { t: 'step', ask_id: 'bad' }].map((entry) =>
    JSON.stringify(entry),
  )
  for (const name of ['2026-03-07.jsonl', '2026-03-08.jsonl', '2020.txt'])
    writeFileSync(join(dir, name), `{"cut\n${lines.join('\n')}\n`)
  const log = logIn(dir, { keepDays: 2 })
  expect(await log.thread(5)).toMatchObject([{ ask_id: 'kept' }])
  expect(await log.search('hi')).toHaveLength(2)
  log.append(askEntry('new', 'hi'))
  await log.flush()
  expect(readdirSync(dir).sort()).toEqual(['2020.txt', '2026-03-08.jsonl', '2026-03-10.jsonl'])
})

test('cuts an oversized artifact or step output, and drops other oversized entries with one warning', async () => {
  const warn = vi.fn()
  const log = logIn('memory', { warn })
  const huge = '語'.repeat(MAX_LINE_BYTES)
  const read = stepEntry('one', 'files', { out: huge })
  for (const entry of [askEntry('one', huge), askEntry('one', huge), artifactEntry('one', huge), read])
    log.append(entry)
  const entries = await log.entries('one')
  expect(entries).toMatchObject([{ t: 'artifact', chars: huge.length }, { result: { tool: 'files' } }])
  for (const entry of entries)
    expect(Buffer.byteLength(JSON.stringify(entry))).toBeLessThanOrEqual(MAX_LINE_BYTES)
  expect(warn.mock.calls).toEqual([['[loop-log] an entry of type ask was too large to keep and was dropped']])
})

test('works from memory with one warning when the disk fails', async () => {
  const file = join(tempFolder(), 'file')
  writeFileSync(file, '')
  const warn = vi.fn()
  const log = logIn(join(file, 'log'), { warn })
  log.append(askEntry('one', 'hi'))
  log.capsule({ ask_id: 'one', log: [] })
  await log.flush()
  expect(await log.shot('one', 'a.jpg', JPEG)).toBeUndefined()
  expect(await log.entries('one')).toHaveLength(1)
  expect(warn.mock.calls).toEqual([['[loop-log] write failed (ENOTDIR); the log keeps working from memory']])
})

test('keeps the entry that follows a line cut off by a full disk or a crash', async () => {
  const dir = tempFolder()
  let isFull = false
  const appendFile: typeof nodeFs.appendFile = async (path, text, options) => {
    await nodeFs.appendFile(path, isFull ? String(text).slice(0, 20) : text, options)
    if (isFull) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' })
  }
  const log = logIn(dir, { fs: { ...nodeFs, appendFile } })
  for (const id of ['before', 'cut', 'after']) {
    isFull = id === 'cut'
    log.append(askEntry(id, 'hi'))
    await log.flush()
  }
  const [day = ''] = readdirSync(dir).filter((name) => name.endsWith('.jsonl'))
  appendFileSync(join(dir, day), '{"t":"ask","ask_')
  const nextRun = logIn(dir)
  nextRun.append(askEntry('next run', 'hi'))
  await nextRun.flush()
  expect((await logIn(dir).thread(5)).map(({ ask_id }) => ask_id)).toEqual(['before', 'after', 'next run'])
})

test('keeps the newest capsules and only the shots of the newest asks', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  await log.shot('old', 'a.jpg', JPEG)
  for (let index = CAPSULES_KEPT; index > 0; index--) log.capsule({ ask_id: `ask${index}`, log: [] })
  await log.flush()
  await log.shot('new', 'a.jpg', JPEG)
  log.capsule({ ask_id: 'new', said: KEY, log: [artifactEntry('new', 'long text')] })
  await log.flush()

  const names = readdirSync(join(dir, 'capsules')).sort()
  expect(names.filter((name) => !name.endsWith('.json'))).toEqual(['new'])
  expect(names[0]).toContain(`-ask${CAPSULES_KEPT - 1}.json`)
  const stored = readFileSync(join(dir, 'capsules', names.at(-2)!), 'utf8')
  expect(stored).toContain('a-new-1')
  expect(stored).not.toMatch(/long text|sk-a/)
})

test('an oversized capsule loses its log', () => {
  const log = [askEntry('one', 'x '.repeat(CAPSULE_MAX_BYTES))]
  expect(capsuleLine({ ask_id: 'one', log })).toBe('{"ask_id":"one","log":[],"log_dropped":1}')
})

test('refuses shots that are too large, too many or named as a path', async () => {
  const log = logIn(tempFolder())
  expect(await log.shot('../one', '../a.jpg', JPEG)).toBeUndefined()
  expect(await log.shot('../one', 'a.jpg', new Uint8Array(SHOT_MAX_BYTES + 1))).toBeUndefined()
  const paths = await Promise.all(
    Array.from({ length: SHOTS_PER_ASK + 1 }, (_, index) => log.shot('../one', `${index}.jpg`, JPEG)),
  )
  expect(paths.slice(-2)).toEqual([`___one/${SHOTS_PER_ASK - 1}.jpg`, undefined])
})

test.each([
  ['/Users/me/Library/Application Support/Jarn', true],
  ['C:\\Users\\me\\AppData\\Jarn', true],
  ['/Users/me/Library/Mobile Documents', false],
  ['/Users/../Volumes/share', false],
  ['C:\\Users\\me\\OneDrive - Acme\\Jarn', false],
  ['\\\\server\\share', false],
  ['signed-out', false],
])('the folder %s is local: %s', (dir, local) => {
  expect(isLocalDir(dir)).toBe(local)
})

test('each account reads only its own asks, and a signed-out user leaves no file', async () => {
  const dir = tempFolder()
  let account: string | null = null
  const onSwitch = vi.fn()
  const log = createAccountLog({ dir, make: logIn, account: async () => account, onSwitch })
  for (account of [null, 'ann', 'bob']) {
    await Promise.all([log.sync(), log.sync()])
    log.append(askEntry(`by-${account}`, 'hi'))
  }
  account = 'ann'
  expect(await log.thread(5)).toMatchObject([{ ask_id: 'by-ann' }])
  expect(onSwitch).toHaveBeenCalledTimes(4)
  expect(readdirSync(dir)).toEqual(Array(2).fill(expect.stringMatching(/^u-[\da-f]{24}$/)))
})

test('stores no one-time code that was read on the screen', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  log.append(askEntry('one', 'what is the code from my bank'))
  log.append(stepEntry('one', 'look', { out: 'Your verification code is 482913' }))
  await log.flush()
  expect(JSON.stringify(await log.entries('one'))).toContain('482913')
  expect(JSON.stringify(await logIn(dir).entries('one'))).not.toContain('482913')
})

test('masks a told password inside an address, and one that the sentence leads up to', async () => {
  const dir = tempFolder()
  const log = logIn(dir)
  log.append(askEntry('one', 'my password was sunshine but now it is moon42'))
  const sent = 'https://a.com/?q=the%20sunshine%20moon42'
  log.append({ ...stepEntry('one', 'computer'), sent })
  await log.flush()
  const [, step] = await logIn(dir).entries('one')
  expect(step).toMatchObject({ sent: 'https://a.com/?q=the%20[hidden-secret]%20[hidden-secret]' })
})
