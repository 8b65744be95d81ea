/*
 * Runs the whole building of a situation against small fake readers and checks what reaches the
 * planner. The cases cover failed and late readings, the choice of what the ask is about, the
 * order in which things are cut when space is short, and the fallback for malformed data. Most go
 * through `build`, which fixes the clock and the time zone so that expected texts can be exact. A
 * few check a helper directly.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { tailBytes } from '../loop/fitting/byte-cuts.ts'
import { Handles } from '../names/handles.ts'
import { buildSituation } from './build-situation.ts'
import { BUDGETS_MS, LIMITS } from './limits.ts'
import type { LoopInventory, SituationReaders } from './readers.ts'
import { executeWinWindowState } from './screen/window-state.ts'

afterEach(() => vi.useRealTimers())

/**
 * The zone used by `build` is three and a half hours behind UTC on this date, so 23:07:09.600
 * becomes 19:37:09 local time and the fraction is dropped. The half hour would expose code that
 * handles whole hours only.
 */
const NOW = Date.parse('2025-03-04T23:07:09.600Z')
const HOUR = 3_600_000
const frame = { x: 0, y: 0, w: 800, h: 600, display: 1, onScreen: true }

/**
 * The first title becomes the selected tab, which matters where tabs are dropped.
 */
const inventoryWith = (titles: string[]): LoopInventory => ({
  windows: [{ ...frame, id: 7, pid: 1, app: 'Safari', title: 'Top', z: 0 }],
  browsers: [
    {
      app: 'Safari',
      pid: 1,
      window: 0,
      tabs: titles.map((title, index) => ({ index, title, selected: !index })),
    },
  ],
  apps: [{ name: 'Safari' }],
})

/**
 * `options` is spread last, so a test can replace the tools, the clock or the zone.
 */
async function build(said: string, readers: SituationReaders, options = {}) {
  const given = { tools: ['answer'], now: () => NOW, meta: { tz: 'America/St_Johns' }, ...options }
  return (await buildSituation({ ask_id: 'ask-01', said, via: 'typed' }, readers, given)).situation
}

it('reports each failed part, keeps the others, and keeps the ids of the last ask usable', async () => {
  vi.useFakeTimers()
  const handles = new Handles()
  handles.beginAsk()
  // This first ask gives the tab the id `t1`, which the second ask must still resolve although its
  // own inventory never arrives.
  await build('hi', { inventory: () => inventoryWith(['One']) }, { handles })
  handles.beginAsk()
  const readers = {
    front: () => ({ app: 'Notes' }),
    // Never settles, so the deadline alone can end this reading.
    inventory: () => new Promise<never>(() => {}),
    memory: () => Promise.reject(new Error('down')),
    services: () => null,
  }
  const building = build('hi', readers, { handles })
  // Moves the fake clock to the deadline of the core readings. Awaiting `building` before this
  // would hang, because nothing else advances the time.
  await vi.advanceTimersByTimeAsync(BUDGETS_MS.core)
  const { front, manifest } = await building
  expect(front).toEqual({ app: 'Notes' })
  expect(Object.fromEntries(manifest.map(({ part, why }) => [part, why]))).toMatchObject({
    front: undefined,
    inventory: 'timeout',
    memory: 'error',
    services: 'unavailable',
  })
  expect(handles.get('t1')).toMatchObject({ title: 'One' })
})

it('gives the time, the events, and the apps and links that the ask names', async () => {
  const video = { provider: 'meet', url: 'https://meet.example/a' }
  const situation = await build('open figma and safari with the roadmap', {
    inventory: () => inventoryWith([]),
    front: () => ({ app: 'Safari', pid: 1, windowId: 7, url: 'https://a.example/p?token=1' }),
    installedApps: () => ['Figma.app', 'Safari', 'Notes'],
    recentLinks: () => [
      { url: 'https://a.example/roadmap', lastMs: NOW - 36 * HOUR },
      { url: 'https://b.example/and' },
    ],
    // Both `later` and `call` are running at `NOW`, and the one with a video link is expected as
    // the current event. `far` begins one millisecond more than twelve hours ahead, so no next
    // event is expected.
    events: () => [
      { id: 'later', title: '', start: NOW - HOUR, end: NOW + HOUR },
      { id: 'call', title: '', start: NOW - 2 * HOUR, end: NOW + HOUR, video },
      { id: 'far', title: '', start: NOW + 12 * HOUR + 1, end: NOW + 13 * HOUR },
    ],
  })
  // Safari is running and so is missing from the installed applications, while `Figma.app` loses
  // its ending. The link is 36 hours old, which is told as two days. The second link shares just
  // the word "and" with the ask and is not expected.
  expect(situation).toMatchObject({
    now: '2025-03-04T19:37:09-03:30',
    today: 'Tue Mar 4 2025, 7:37 PM; tomorrow is Wed Mar 5',
    front: { window: 'w1', url: 'a.example/p' },
    windows: [{ id: 'w1', front: true }],
    installed_apps: ['Figma', 'Notes'],
    recent_links: [{ url: 'https://a.example/roadmap', age: '2d ago' }],
  })
  expect(situation.calendar).toEqual({ now: expect.objectContaining({ id: 'call' }) })
})

it('drops the tabs that the ask is not about first, and counts them', async () => {
  const titles = [
    ...Array.from({ length: 400 }, (_, index) => `Unrelated page number ${index}`),
    'Invoice March',
  ]
  const { tabs, more } = await build('find my invoices', { inventory: () => inventoryWith(titles) })
  // The first tab is unrelated but selected, so it stays. "Invoice March" is found by "invoices"
  // although it comes last of 401.
  expect(tabs.slice(0, 2).map(({ title }) => title)).toEqual([titles[0], 'Invoice March'])
  // 401 tabs less the 20 that are kept.
  expect(more).toEqual({ tabs: 381 })
})

it('stays within the byte limit when everything matches, and keeps working paths longest', async () => {
  // Each text has 6000 characters but 9000 bytes, since "é" takes two, so a limit counted in
  // characters would be missed. The four rows come to 36,000 bytes.
  const rows = ['m1', 'm2', 'traj-1', 'm3'].map((id) => ({ id, text: 'é '.repeat(3000) }))
  const situation = await build('é', { memory: () => ({ always: ['Always use pnpm'], rows }) })
  expect(situation.always).toEqual(['Always use pnpm'])
  expect(Buffer.byteLength(JSON.stringify(situation))).toBeLessThanOrEqual(LIMITS.situationBytes)
  // The `traj-` row moves ahead of `m1` though it was given third, and the other two rows are
  // dropped.
  expect(situation.memory.map(({ id }) => id)).toEqual(['traj-1', 'm1'])
})

it('gives the texts of the latest ask whole, and notes that a long window text was cut', async () => {
  const entry = { ask_id: 'a', at: '', said: 'see this '.repeat(99), status: 'done', steps: [], outputs: [] }
  const situation = await build('make it shorter', {
    thread: () => [1, 2].map(() => ({ ...entry, answer: 'word '.repeat(600) })),
    screenText: () => 'line '.repeat(2000),
  })
  // The same entry is given twice. As the earlier ask it is shortened to 300 and 1200 characters;
  // as the latest it keeps its full 9 * 99 = 891 and 5 * 600 = 3000.
  expect(situation.thread.map(({ said, answer }) => [said.length, answer!.length])).toEqual([
    [300, 1200],
    [891, 3000],
  ])
  expect(situation.screen_text).toMatch(/line \n\(cut here: the window holds more text\)$/)
})

// The memory text has 5 * 200 = 1000 bytes for each kilobyte given. At 12 the user's earlier words
// shrink from 6000 characters to 300, while the 20 tabs and the answer stay whole.
it.each([
  [0, 6000],
  [12, 300],
])('keeps the tabs and a long answer, with %i KB of memories', async (kilobytes, saidLength) => {
  const entry = { ask_id: 'a', at: '', said: 'word '.repeat(1200), status: 'done', steps: [], outputs: [] }
  const { tabs, thread } = await build('open the next tab', {
    inventory: () =>
      inventoryWith(Array.from({ length: 20 }, (_, index) => `Unrelated page number ${index}`)),
    thread: () => [{ ...entry, answer: entry.said, visuals: 'row '.repeat(700) }],
    memory: () => ({ always: [], rows: [{ id: 'traj-1', text: 'step '.repeat(kilobytes * 200) }] }),
  })
  expect([tabs.length, thread[0]!.said.length, thread[0]!.answer!.length]).toEqual([20, saidLength, 6000])
})

it('returns a minimal situation when a reading is malformed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The reading succeeds but lacks its lists, so the failure comes while the situation is put
  // together. Every part is then marked as an error, and the tools survive because they come from
  // the options.
  const { manifest, tools } = await build('hi', { inventory: () => ({}) as never })
  expect([new Set(manifest.map(({ why }) => why)), tools]).toEqual([new Set(['error']), ['answer']])
})

it('never cuts inside a character', () => {
  // The emoji takes four bytes. A limit of 3 can't hold it and gives nothing, 4 gives it alone,
  // and 5 adds the "b" before it.
  expect([3, 4, 5].map((limit) => tailBytes('ab😀', limit))).toEqual(['', '😀', 'b😀'])
})

it('says nothing when a full-screen change fails', async () => {
  const failing = async () => ({ ok: false })
  const deps = { windowState: failing, raiseAndF11: failing }
  // `toEqual` also rules out a message, since a further defined field would fail the comparison.
  expect(await executeWinWindowState({ id: 1, pid: 1, app: 'Notes' }, 'fullscreen', deps)).toEqual({
    ok: false,
    verified: false,
  })
})

// Following `second` leads on to `first`, so the text read there is kept. Without `follows` that
// text is removed, but the report of the delegated work stays in both cases.
it.each([
  ['completes', 'second', 'Dear Robin'],
  ['leaves alone', undefined, undefined],
])('tells what was looked at for an earlier ask that this one %s: %s', async (_how, follows, read) => {
  const entry = { at: '', status: 'needs_user', steps: [], outputs: [] }
  const thread = [
    {
      ...entry,
      ask_id: 'first',
      said: 'answer it',
      steps: [
        { tool: 'look', state: 'verified' as const, read: 'Dear Robin' },
        { tool: 'delegate', state: 'verified' as const, did: '"Export" is at work' },
      ],
    },
    { ...entry, ask_id: 'second', said: 'casually', follows: 'first' },
    { ...entry, ask_id: 'third', said: 'what time is it', status: 'done' },
  ]
  const input = { ask_id: 'ask-01', said: 'from Ada', via: 'typed' as const, ...(follows && { follows }) }
  const { situation } = await buildSituation(
    input,
    { thread: () => thread },
    { tools: ['answer'], now: () => NOW },
  )
  const [look, work] = situation.thread[0]!.steps
  expect([look!.read, work!.did]).toEqual([read, '"Export" is at work'])
})
