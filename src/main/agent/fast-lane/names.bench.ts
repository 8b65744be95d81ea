/*
 * Measures how long it takes to resolve a name among many apps and tabs, with a limit of 5 ms for
 * each figure. Both figures share one made-up desktop, so they can be compared.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { desktop } from '../situation/desktop.testing.ts'
import { resolveOpenTarget } from '../targets/resolve-target.ts'
import { instantPick } from './instant/pick.ts'

/**
 * Odd, so that the sorted times have one middle element, at index 25.
 */
const ROUNDS = 51
const WORDS =
  'Amber Birch Cedar Delta Ember Fjord Grove Harbor Indigo Juniper Kestrel Lantern Meadow Nimbus Orchard Pebble Quartz Raven Summit Timber Umber Violet Willow'.split(
    ' ',
  )

/**
 * Treats the number as two digits in base 23, the count of words, so names stay distinct below
 * 529. "Raven Summit" is number 431 (18 × 23 + 17): among the 500 apps, but beyond the 200 tabs.
 */
const nameOf = (number: number) =>
  `${WORDS[number % WORDS.length]} ${WORDS[Math.floor(number / WORDS.length)]}`

function medianMs(work: () => unknown): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const startedAt = performance.now()
    work()
    return performance.now() - startedAt
  })
  // The median keeps a few slow rounds from deciding the figure.
  return times.sort((a, b) => a - b)[ROUNDS >> 1]!
}

export default async function measureNames(): Promise<Figure[]> {
  const installed = Array.from({ length: 500 }, (_, number) => nameOf(number))
  const tabs = Array.from({ length: 200 }, (_, number) => ({
    id: `t${number}`,
    app: 'Safari',
    window: 0,
    active: false,
    title: `Quarterly report ${number} on ${nameOf(number)} - Example Docs`,
    url: `https://site${number}.example.com/report`,
  }))
  const sit = desktop('', { tabs })
  const inputs = { sit, installed, world: { links: [], folders: [] } }
  const figure = (name: string, work: () => unknown) => ({
    name,
    value: medianMs(work),
    unit: 'ms',
    limit: 5,
  })
  return [
    figure('Resolving a name among 500 apps and 200 tabs', () =>
      resolveOpenTarget('raven summit', sit, { installed }),
    ),
    figure('The instant pick among the same', () => instantPick('open raven summit', inputs)),
  ]
}
