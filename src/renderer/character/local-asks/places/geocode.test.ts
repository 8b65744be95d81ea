/*
 * Checks how a phrase is split into name and region, and what geocode returns when the search
 * fails or its reply is malformed.
 */
import { expect, test } from 'vitest'
import { geocode } from './geocode.ts'
import { splitPlace } from './split-place.ts'

// A bare "tx" after "paris" is not taken for a state, but after a comma it is.
test.each([
  ['Kansas City Missouri', 'Kansas City', 'Missouri'],
  ['Charleston West Virginia.', 'Charleston', 'West Virginia'],
  ['New York', 'New York', null],
  ['paris tx', 'paris tx', null],
  ['paris, tx', 'paris', 'Texas'],
  ['NYC NY', 'New York', 'New York'],
  ['Washington D.C.', 'Washington', 'District of Columbia'],
])('splits %j into %j and %j', (phrase, name, qualifier) => {
  expect(splitPlace(phrase)).toEqual({ name, qualifier })
})

/**
 * Builds a context whose search gives the same reply to any request.
 */
const reply = (json: unknown) => ({ fetchJson: async () => ({ ok: true as const, json }), timeZone: 'UTC' })

// The Oslo row has its latitude as a string, so it is dropped like the null row beside it.
test.each([[null], [{}], [{ results: [null, { name: 'Oslo', latitude: '59', longitude: 10 }] }]])(
  'the malformed reply %j names no place',
  async (json) => {
    expect(await geocode(reply(json), 'Oslo')).toEqual({ fallthrough: 'unknown-place' })
  },
)

test('a failed search gives the reason of the failure', async () => {
  const fetchJson = async () => ({ ok: false as const, reason: 'timeout' })
  expect(await geocode({ fetchJson, timeZone: 'UTC' }, 'Oslo')).toEqual({ fallthrough: 'geocode-timeout' })
})
