/*
 * Checks the sound keys and the search for misheard names built on them, including the cases that
 * must find nothing.
 */
import { expect, it } from 'vitest'
import { nearNames, soundKey } from './near-names.ts'

it.each([
  ['phone', 'pn'],
  ['knight', 'nkt'],
  ['kurser', 'krsr'],
  ['nation', 'nXn'],
  ['xerox', 'srks'],
  ['Obsidian 2', 'apstn'],
])('gives %s the sound key %s', (word, key) => {
  expect(soundKey(word)).toBe(key)
})

const names = ['Cursor', 'Obsidian', 'Google Chrome', 'Slack', 'Postman'].map((name) => ({
  id: name,
  name,
  kind: 'app',
  weight: 0.5,
}))

// "black" is one letter of five from "Slack", which is just near enough in spelling, but the keys
// "plk" and "slk" differ too much in sound.
it.each([
  ['open kurser, then obsidean', [], ['obsidean→Obsidian', 'kurser→Cursor']],
  ['ask the post men', [], ['post men→Postman']],
  ['open Cursor and chrome', [], []],
  ['open kurser', ['My kurser notes'], []],
  ['is it black', [], []],
])('finds the misheard names in %j', (said, known, expected) => {
  const found = nearNames(said, names, { known }).map(
    ({ heard, candidates }) => `${heard}→${candidates[0]!.name}`,
  )
  expect(found).toEqual(expected)
})
