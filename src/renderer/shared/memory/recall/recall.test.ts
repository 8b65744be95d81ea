/*
 * Checks recall from stored items to the finished prompt text, and the helpers for labels and
 * project keys directly. Most cases build a page memory over a fake storage and compare the lines
 * of `memoryForAsk`. The items are dated relative to the clock, since recency affects both the
 * ranking and the labels.
 */
import { expect, it } from 'vitest'
import { memoryItem } from '../../../../shared/memory/item.testing.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { testPageMemory, testStorage } from '../page-memory.testing.ts'
import { EMPTY_PROFILE } from '../profile/profile.ts'
import type { ProfileProject } from '../profile/project-lines.ts'
import { MEMORY_KEY } from '../store/backing.ts'
import { agoLabel } from './blocks.ts'
import type { RecallSources } from './memory-for-ask.ts'
import { relativeMemoryProject, resolveProject } from './project-keys.ts'

const MINUTE_MS = 60_000
/**
 * `minutesAgo` sets the creation time, and a negative value puts it in the future. `fields` comes
 * last and can override it.
 */
const saved = (text: string, fields: Partial<MemoryItem> = {}, minutesAgo = 0) =>
  memoryItem(text, { createdAt: Date.now() - minutesAgo * MINUTE_MS, ...fields })
const asked = (prompt: string, threadId: string, minutesAgo: number) =>
  saved(`Asked "${prompt}", done`, { kind: 'outcome', source: 'task', threadId }, minutesAgo)
/**
 * The items go in as JSON under the storage key, so they are read and parsed like those of a real
 * page.
 */
const memoryOf = (items: MemoryItem[], sources: Partial<RecallSources> = {}) =>
  testPageMemory({ storage: testStorage(new Map([[MEMORY_KEY, JSON.stringify(items)]])), sources })

it('finds the one old memory that fits among 2,000 that rank higher', () => {
  const filler = Array.from({ length: 1999 }, (_, at) => saved(`note ${at}`))
  // The notes are newer but share no word with the ask, so scoring drops them. The old item is
  // found only because the limit applies after scoring. Its far `staleAt` keeps it from going
  // stale despite its age.
  const memory = memoryOf([
    saved('Installs with pnpm', { source: 'task', staleAt: 8e15 }, 90 * 24 * 60),
    ...filler,
  ])
  expect(memory.memoryForAsk({ ask: 'add zod with pnpm' })).toBe('- fact: Installs with pnpm')
})

it('prefers shared words to a shared place, keeps pinned items and leaves other projects out', () => {
  const memory = memoryOf([
    saved('Uses Postgres', { entities: { project: 'Shop' } }),
    saved('Deploys from main', { entities: { project: 'Shop' } }),
    saved('Deploys by hand', { entities: { project: 'Blog' } }),
    saved('Be brief', { kind: 'preference', pinned: true }),
  ])
  // Sorting the lines leaves rank out of this test, which is about which items are chosen.
  const lines = (ask: string) => memory.memoryForAsk({ ask, project: 'shop' }).split('\n').sort()
  // "deploy" and "Deploys" share a root, so the item that matches only by project falls away. The
  // pinned one stays without any shared word.
  expect(lines('deploy it')).toEqual(['- fact: Deploys from main (Shop)', '- prefers: Be brief'])
  // No item shares a word with this ask, so a match by project is enough.
  expect(lines('and then')).toContain('- fact: Uses Postgres (Shop)')
})

it('recalls what fits the ask while another project is open, after what is known of that one', () => {
  const garden = { entities: { project: 'Garden' } }
  const items = [
    saved('The garden demo is on Friday', garden),
    saved('The shop demo was moved', { entities: { project: 'Shop' } }),
    saved('Waters the beds by hand', garden),
  ]
  // The open project only raises the score. Both demo items share a word with the ask, and the
  // Shop one gains the entity part. The third has neither a shared word nor a matching place.
  const memory = memoryOf(items, { resolveProjectName: () => 'shop' })
  expect(memory.memoryForAsk({ ask: 'when is the demo?' }).split('\n')).toEqual([
    '- fact: The shop demo was moved (Shop)',
    '- fact: The garden demo is on Friday (Garden)',
  ])
})

it("puts the user's name and newest safe details in front", () => {
  const texts = [
    'My phone number is 555 0100',
    'My phone is 555 0199',
    'My passport number is X12',
    'Call me Addie',
  ]
  // `-at` makes each text a minute newer than the one before it, so the second phone number wins
  // over the first. The pattern leaves no room for the passport number between the phone and the
  // end of the sentence.
  const block = memoryOf(texts.map((text, at) => saved(text, {}, -at))).memoryForAsk({ ask: 'fill the form' })
  expect(block).toMatch(/^fact: The user's name is Addie\.\n.*Jarn: name Addie; phone 555 0199\. A form/)
})

it("answers an ask about the last task with this session's asks first", () => {
  // "send it" is newer than "open Notes" but belongs to another thread, so it comes second. The
  // third item is itself an ask about memory and is left out.
  const memory = memoryOf([
    asked('open Notes', 'now', 5),
    asked('send it', 'old', 3),
    asked('what did you just do', 'now', 1),
  ])
  expect(memory.memoryForAsk({ ask: 'What did we just do?', threadId: 'now' }).split('\n')).toEqual([
    'this sitting, newest first:',
    '- earlier reply, unverified: Asked "open Notes", done, 5 minutes ago',
    'earlier sitting, newest first:',
    '- earlier reply, unverified: Asked "send it", done, 3 minutes ago',
  ])
})

it('answers a broad ask with a profile that fits its cap', () => {
  const roadmap = (name: string, freshness: ProfileProject['freshness']): ProfileProject => ({
    name,
    freshness,
    stage: 'building',
    framework: 'Vite',
    hosting: '',
    summary: '',
    liveHost: '',
    done: ['Login'],
    missing: [],
    ageDays: 3,
    ahead: 1,
  })
  // The expected text covers each freshness: the drifted project keeps its details with a warning,
  // and the stale Shop is reduced to its stage. The stale project "Old", which no memory mentions,
  // does not appear.
  const projects = [roadmap('Blog', 'drifted'), roadmap('Old', 'stale'), roadmap('Shop', 'stale')]
  // The third ask is the oldest and is missing from "Worked on". `validTo: 1` lies far in the
  // past, which puts the MySQL item under "No longer true".
  const memory = memoryOf(
    [
      ...['a', 'b', 'c'].map((prompt, at) => asked(prompt, 'one', at)),
      saved('Uses Postgres', { entities: { project: 'Shop' } }),
      saved('Used MySQL', { validTo: 1 }),
    ],
    {
      userModelLines: () => ['Goals: launch; hire'],
      roadmapProjects: () => projects,
      matchRoadmapProject: (name) => projects.find((project) => project.name === name) ?? null,
    },
  )
  const ask = { ask: 'What do you know about me?' }
  expect(memory.memoryForAsk(ask).split('\n')).toEqual([
    'Projects: Shop',
    'Goals: launch; hire',
    'Blog: being built. Vite. Assessed 3 days and 1 commit ago, so it may have changed.',
    'Out of date, stage only: Shop was being built 3 days and 1 commit ago',
    'Worked on: a: done; b: done',
    'About them: Uses Postgres (Shop)',
    'No longer true: Used MySQL',
  ])
  // Under the small cap the lines on single projects and the facts give way, while the project
  // names, goals and latest work stay.
  expect(memory.memoryForAsk(ask, { cap: 50 })).toBe(
    'Projects: Shop\nGoals: launch; hire\nWorked on: a: done; b: done',
  )
  // An empty memory gives the fixed empty profile unless the caller asks for silence.
  expect([memoryOf([]).memoryForAsk(ask), memoryOf([]).memoryForAsk(ask, { whenEmpty: 'silent' })]).toEqual([
    EMPTY_PROFILE,
    '',
  ])
})

it.each([
  [-5, 'just now'],
  [89, 'about an hour ago'],
  [36 * 60, '2 days ago'],
  [14 * 24 * 60, '2 weeks ago'],
])('calls %i minutes ago "%s"', (minutes, label) => {
  // The first argument is the moment described and the second is now. A moment in the future reads
  // "just now". 89 minutes is under an hour and a half and counts as one hour, while 36 hours is a
  // day and a half and counts as two days.
  expect(agoLabel(0, minutes * MINUTE_MS)).toBe(label)
})

it.each([
  [{ url: 'www.example.com/a', app: 'Safari' }, 'example.com'],
  [{ url: 'http://127.0.0.1:3000', app: 'Safari' }, 'localhost:3000'],
  [{ url: 'http://', app: ' Notes ' }, 'Notes'],
])('files %j under "%s"', (hint, key) => {
  expect(resolveProject(hint, () => null)).toBe(key)
})

it("resolves yesterday's project only when there was exactly one", () => {
  // The fixed clock stands at nine in the morning on the second day of a month, so day 1 is
  // yesterday and day 2 is today.
  const now = new Date(2026, 0, 2, 9).getTime()
  const on = (day: number, project: string) =>
    memoryItem(project, { createdAt: new Date(2026, 0, day, 8).getTime(), entities: { project } })
  const resolve = (...items: MemoryItem[]) => relativeMemoryProject("open yesterday's project", items, now)
  // The Blog item is from today and falls outside the window, which leaves one project.
  expect(resolve(on(1, 'Shop'), on(2, 'Blog'))).toEqual({ project: 'Shop', projectId: 'name:shop' })
  expect(resolve(on(1, 'Shop'), on(1, 'Blog'))).toEqual({ ambiguous: true, referenceMissing: false })
  expect(resolve()).toEqual({ ambiguous: true, referenceMissing: true })
})
