/*
 * Checks that a misheard word leads to the installed app it sounds like, and that an ordinary
 * question gives no candidates.
 */
import { expect, it } from 'vitest'
import { nearNameRows } from './near-names.ts'

it.each([
  ['open knowtion', ['Notion']],
  ['what is a linear function', []],
])('finds in %j what was misheard', (said, names) => {
  const known = { running: ['Notes'], installed: ['Notion', 'WhatsApp'], sessions: [], windows: [], tabs: [] }
  const rows = nearNameRows(said, known) ?? []
  expect(rows.flatMap(({ candidates }) => candidates.map(({ name }) => name))).toEqual(names)
})
