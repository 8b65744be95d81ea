/*
 * Checks the path of official steps from the seed list over page parsing to the store. The parsing
 * cases share one seed whose only anchor is "connect", and the store runs on a clock that the test
 * moves by hand and a mocked page reader.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { officialDocSeeds, parseOfficialSeed } from '../../../shared/coding/official-docs.ts'
import { openOfficialDocs } from './docs-store.ts'
import { pickOfficialSteps } from './official-steps.ts'

/**
 * With three known steps, a list on a page needs at least two: half of three, rounded up.
 */
const ENTRY = {
  builderId: 'sitebox',
  title: 'Sitebox',
  url: 'https://example.com/setup',
  steps: ['Open Settings → Git', 'Choose Connect', 'Pick the repository'],
  anchors: ['connect'],
}
const [SEED] = parseOfficialSeed({ entries: [ENTRY] }) as [ReturnType<typeof parseOfficialSeed>[0]]

it('reads each builder of the list once, and leaves out those without an https address or steps', () => {
  const http = { ...ENTRY, builderId: 'b', url: 'http://example.com' }
  // "Again" repeats the id of the first entry, which wins. The others fail by their http address,
  // their blank step and by being no object.
  const entries = [ENTRY, { ...ENTRY, title: 'Again' }, http, { ...ENTRY, builderId: 'c', steps: [' '] }, 7]
  expect(parseOfficialSeed({ entries })).toEqual([SEED])
  expect(SEED.steps[0]).toBe('Open Settings, then Git')
  expect(parseOfficialSeed([])).toEqual([])
})

const list = (...items: string[]) => `<ol>${items.map((item) => `<li>${item}</li>`).join('')}</ol>`

it.each([
  [
    'an HTML list without its nested one',
    `<ol><li>Open <b>Settings</b> &rarr; Git<ul><li>On the left</li></ul></li><li>Choose Connect .</li></ol>`,
    ['Open Settings, then Git', 'Choose Connect.'],
  ],
  [
    'a Markdown list with a picture between its items',
    '1. Sign in\n2. Read\n\nThen:\n\n1. Open **Settings**\n![menu](a.png)\n   Like this.\n2. Choose `Connect`\n',
    ['Open Settings', 'Choose Connect'],
  ],
  ['a list without the anchor', list('Open Settings', 'Choose Link'), null],
  ['a list that also disconnects', list('Choose Connect', 'Disconnect the old one'), null],
  ['too many steps', list(...Array.from({ length: 13 }, () => 'Choose Connect')), null],
  ['a template', list('Choose Connect', 'Open {{name}}'), null],
])('reads the steps of a page with %s', (_what, body, steps) => {
  // The 13 steps in one case are just above the limit of 12.
  expect(pickOfficialSteps(body, SEED)).toEqual(steps)
})

it('recognises the shipped steps of each builder on a page that has not changed', () => {
  const renewed = officialDocSeeds.filter(({ anchors }) => anchors.length > 0)
  // Without this check the loop below would also pass if no builder had anchors.
  expect(renewed.map(({ builderId }) => builderId)).toContain('bolt')
  for (const seed of renewed) expect(pickOfficialSteps(list(...seed.steps), seed)).toEqual(seed.steps)
})

it('never replaces steps that have no anchors', () => {
  // Both steps would pass with the anchor "connect", so the refusal comes from the empty anchors
  // alone.
  expect(pickOfficialSteps(list('Choose Connect', 'Done now'), { ...SEED, anchors: [] })).toBeNull()
})

it('reads a page once a week, tries again after an hour, and keeps the steps over a restart', async () => {
  let time = 1e12
  // The first read fails, and later ones give the list set below.
  const fetchPage = vi.fn().mockRejectedValueOnce(new Error('offline'))
  fetchPage.mockResolvedValue(list('Open Git', 'Choose Connect'))
  const path = join(tempFolder(), 'official-docs.json')
  const open = () => openOfficialDocs({ path, seeds: [SEED], fetchPage, now: () => time })
  const docs = open()
  await docs.refreshDue()
  // No time has passed since the failure, so this call must not fetch.
  await docs.refreshDue()
  expect(fetchPage).toHaveBeenCalledTimes(1)
  expect(docs.get('sitebox')).toMatchObject({ steps: SEED.steps, fetchedAt: 0 })
  expect(docs.get('other')).toBeNull()

  // Exactly one hour is enough, as the store compares with >=.
  time += 60 * 60_000
  await docs.refreshDue()
  const entry = { builderId: 'sitebox', title: 'Sitebox', url: ENTRY.url, fetchedAt: time }
  // A second store on the same path can know these steps only from the file.
  expect(open().get('sitebox')).toEqual({ ...entry, steps: ['Open Git', 'Choose Connect'] })
  // Six days are short of the week, so the count stays at two.
  time += 6 * 24 * 60 * 60_000
  await docs.refreshDue()
  expect(fetchPage).toHaveBeenCalledTimes(2)
})
