/*
 * Checks that a claim without a known source is refused as a whole, while a malformed field costs
 * only that field. The fixed NOW makes the fallback time predictable.
 */
import { expect, it } from 'vitest'
import { cleanContribution } from './contributions.ts'

const NOW = 5000
const provenance = { source: 'user' }

it.each([
  ['no object', 'a project'],
  ['a list', [{ provenance }]],
  ['nobody’s claim', { names: ['web'] }],
  ['an unknown source', { provenance: { source: 'rumour' } }],
])('refuses %s', (_, sent) => {
  expect(cleanContribution(sent, NOW)).toBeNull()
})

it('keeps the well-formed fields of a claim', () => {
  // Both lists are longer than their limits of 20 names and 12 dashboards, so that the cuts show.
  const many = Array.from({ length: 30 }, (_, n) => `name ${n}`)
  // Only n = 0 gets a text as its dashboardUrl. The others get a number, which is dropped while
  // their provider stays.
  const dashboards = Array.from({ length: 15 }, (_, n) => ({
    provider: `p${n}`,
    dashboardUrl: n || 'https://a.b',
  }))
  const claim = cleanContribution(
    {
      names: [7, ...many],
      domains: 'example.com',
      brand: 'Acme',
      folder: 3,
      repo: { service: 'GitHub' },
      host: ['vercel'],
      analytics: [{ provider: 0 }, 'ga4', ...dashboards],
      confirmedByUser: 'yes',
      other: 'x',
      provenance: { source: 'import', at: Number.POSITIVE_INFINITY, feeder: 'links', device: 1 },
    },
    NOW,
  )
  // Infinity is no usable time, so NOW takes its place.
  expect(claim).toEqual({
    names: many.slice(0, 20),
    brand: 'Acme',
    repo: { service: 'GitHub' },
    analytics: [
      { provider: 'p0', dashboardUrl: 'https://a.b' },
      ...dashboards.slice(1, 12).map(({ provider }) => ({ provider })),
    ],
    provenance: { source: 'import', at: NOW, feeder: 'links' },
  })
  expect(cleanContribution({ confirmedByUser: true, provenance: { source: 'user', at: 1 } }, NOW)).toEqual({
    confirmedByUser: true,
    provenance: { source: 'user', at: 1 },
  })
})
