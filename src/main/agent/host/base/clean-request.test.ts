/*
 * Checks that a page's request is refused without a valid id or words, and that everything else in
 * it is dropped, shortened or given a default without failing the request.
 */
import { expect, it } from 'vitest'
import { cleanInput, cleanPlaces, PLACES_MAX } from './clean-request.ts'

const valid = { ask_id: 'abc12345', said: 'hello' }

it.each([
  null,
  [],
  { ...valid, ask_id: '../../etc' },
  { ...valid, ask_id: 12345678 },
  { ...valid, said: ' \n' },
])('refuses %j', (request) => {
  expect(cleanInput(request)).toBeUndefined()
})

// Strict equality also fails on keys that are present but undefined, so dropped fields must be
// absent.
it('drops unknown and mistyped fields', () => {
  const request = {
    ...valid,
    via: 'Typed',
    pointing: 'true',
    reading: ' ',
    voiced: ['done:0'],
    signal: 1,
  }
  expect(cleanInput(request)).toStrictEqual({ ...valid, via: 'voice' })
})

it('says how much is missing of a pasted text that is too long, also when it is cleaned twice', () => {
  // 8000 times "word " is 39,999 characters after trimming. The kept text and its note together
  // fit the limit of 30,000, so a second cleaning cuts nothing.
  const { said } = cleanInput({ ...valid, said: 'word '.repeat(8000) })!
  expect(said).toMatch(/^(?:word ){5000,}.*\n\(cut: 100\d\d more characters\)$/s)
  expect(cleanInput({ ...valid, said })!.said).toBe(said)
})

it('follows the ask of a valid pending card, and ignores a card without a step', () => {
  const pending_confirm = {
    askId: 'earlier-ask',
    step: ' s1 ',
    effect: 'explode',
    destination: ' ',
    resumeTurn: 2.7,
  }
  expect(cleanInput({ ...valid, follows: '!', pending_confirm })).toMatchObject({
    follows: 'earlier-ask',
    pending_confirm: { step: 's1', effect: 'change', preview: '', resumeTurn: 2 },
  })
  expect(cleanInput({ ...valid, pending_confirm: { ...pending_confirm, step: ' ' } })).toStrictEqual({
    ...valid,
    via: 'voice',
  })
})

it('keeps the first of each valid place, and counts only those against the limit', () => {
  // A wrong scheme, a space, and a link of 301 characters, one over the limit.
  const bad = ['ftp://a.test', 'https://a.test/a b', `https://a.test/${'x'.repeat(286)}`].map((url) => ({
    name: 'bad',
    url,
  }))
  const many = Array.from({ length: PLACES_MAX }, (_, n) => ({ name: `site ${n}`, url: 'https://a.test' }))
  const docs = { name: 'My\u0001 docs', url: 'https://docs.test', from: 'elsewhere', cwd: '~' }
  const places = cleanPlaces([
    ...bad,
    null,
    { ...docs, name: '\u0002' },
    docs,
    { name: 'my docs', url: 'HTTPS://docs.test' },
    ...many,
  ])
  // The later "my docs" differs only in letter case, so it counts as the same place.
  expect(places[0]).toStrictEqual({ name: 'My docs', url: docs.url, from: 'site' })
  // The docs fill one of the 200 places, so the last site is left out.
  expect(places.slice(1).map(({ name }) => name)).toEqual(many.slice(0, -1).map(({ name }) => name))
})
