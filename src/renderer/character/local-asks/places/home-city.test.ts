/*
 * Checks the home city from the wording of an ask to what is kept in memory. The first two tables
 * test the recognisers alone. The later tests send whole sentences through matchHome and resolve
 * with a fixed search reply, then look at the answer, the stored items or both. They cover
 * replacing and clearing a home, storage that keeps nothing, and a wipe during a lookup.
 */
import { expect, it } from 'vitest'
import { isCurrent } from '../../../../shared/memory/item.ts'
import { testPageMemory, testStorage } from '../../../shared/memory/page-memory.testing.ts'
import { MEMORY_ENABLED_KEY } from '../../../shared/memory/store/memory-cache.ts'
import { isNotAHome, matchHome } from './home-asks.ts'
import { createHomeCity } from './home-city.ts'

const place = (name: string, admin1: string, population: number) => ({
  name,
  admin1,
  population,
  country_code: 'US',
  latitude: 1,
  longitude: 1,
})
/**
 * Both rows come back for any search, so the choice between them rests on the name and region
 * asked for. The small population of Marfa matters below.
 */
const results = [place('Austin', 'Texas', 900_000), place('Marfa', 'Texas', 800)]
const context = {
  timeZone: 'America/New_York',
  fetchJson: async () => ({ ok: true as const, json: { results } }),
}

/**
 * The default storage is created anew on each call, so tests share no memory.
 */
function setUp(storage = testStorage()) {
  const memory = testPageMemory({ storage })
  const home = createHomeCity(memory)
  // Gives either the spoken answer or the reason for falling through, so one helper serves both
  // outcomes. The text must be a home ask, because the null of matchHome is asserted away.
  async function reply(text: string) {
    const result = await home.resolve(matchHome(text)!, context)
    return 'say' in result ? result.say : result.fallthrough
  }
  return { memory, home, reply }
}

it.each([
  ['I live in Austin, TX these days.', { op: 'set', place: 'Austin, TX' }],
  ['Set my home city to Oslo, please.', { op: 'set', place: 'Oslo' }],
  ["What's my home city?", { op: 'get' }],
  ['Actually, I live in Munich right now', { op: 'set', place: 'Munich' }],
  ['Please forget my home city', { op: 'clear' }],
  ['Hey Jarn, can you remember that I live in Munich?', { op: 'set', place: 'Munich' }],
  ['my home is /home/ada', null],
  ['I live in a flat that is far too small for us', null],
])('reads "%s" as %j', (text, ask) => {
  expect(matchHome(text)).toEqual(ask)
})

it.each([
  ['VS Code', true],
  ['Linux', true],
  ['the second floor', true],
  ['pain', true],
  ['messy', true],
  ['Friday', true],
  ['the next step', true],
  ['New York City', false],
  ['The Hague', false],
])('takes "%s" for no home: %s', (place, isNone) => {
  expect(isNotAHome(place)).toBe(isNone)
})

it('sets, replaces and clears the home city', async () => {
  const { memory, reply } = setUp()
  // A fact the user told earlier in plain words also counts as the home, without a set ask.
  memory.remember({ kind: 'fact', source: 'explicit', text: 'I live in Oslo' })
  expect(await reply('where do I live')).toBe('Your home city is Oslo.')
  // Marfa has 800 people and is refused when named alone, but accepted below once the state is
  // given. Neither refusal may change the stored home.
  expect([await reply('I live in Marfa'), await reply('I live in a house')]).toEqual([
    'unlikely-place',
    'not-a-place',
  ])
  expect(await reply('I live in Austin')).toContain('Got it, your home city is Austin, Texas.')
  await reply('I moved to Marfa, TX')
  expect(await reply('where do I live')).toBe('Your home city is Marfa, Texas.')
  expect(await reply('forget my home city')).toContain('Done')
  expect(await reply('where do I live')).toContain('so I use New York')
  // Clearing must also remove the remembered sentence about Oslo, or it would name a home again.
  expect(memory.readMemory()).toEqual([])
})

it('takes no flat for a city, and replaces a city that was told before', async () => {
  const { memory, reply } = setUp()
  for (const text of ['I live in a small flat', 'I live in Oslo with my wife'])
    memory.remember({ kind: 'fact', source: 'explicit', text })
  expect(await reply('where do I live')).toBe('Your home city is Oslo.')
  await reply('I live in Austin')
  // Only current items are compared, so the test does not depend on whether a replaced item is
  // still stored. The flat must survive, as it never was the home.
  const current = memory.readMemory().filter((item) => isCurrent(item))
  expect(current.map(({ text }) => text)).toEqual([
    'I live in a small flat',
    'Your home city is Austin, Texas.',
  ])
})

// The first storage has memory switched off, and the second ignores each write.
it.each([
  ['Memory is off', testStorage(new Map([[MEMORY_ENABLED_KEY, '0']]))],
  ["I couldn't save it", { ...testStorage(), setItem() {} }],
])('holds an unsaved home for this run and gives the reason "%s"', async (reason, storage) => {
  const { home, reply } = setUp(storage)
  expect(await reply('I live in Austin')).toContain(`for now. ${reason}, so`)
  // The city is still known to this object although nothing was stored, and the next line checks
  // that the text for the turn does not claim otherwise.
  expect(home.homeCity()).toBe('Austin, Texas')
  expect(await home.learnHomeFromTurn('I live in Austin', context.fetchJson)).not.toContain('SAVED')
})

it('saves no home that was looked up before a wipe', async () => {
  const { memory, home, reply } = setUp()
  // The reply is deliberately not awaited here, so the wipe happens while the lookup is still
  // pending. Awaiting it first would save the home before the wipe and test something else.
  const replying = reply('I live in Austin')
  memory.purgeMemory()
  expect([await replying, home.homeCity()]).toEqual(['memory-changed', null])
})
