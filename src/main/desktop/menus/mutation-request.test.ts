/*
 * Checks which change requests pass validation and in what form, and how two outside views of a
 * document, before and after, yield a verdict on whether it was saved.
 */
import { expect, test } from 'vitest'
import { validateMutationRequest } from './mutation-request.ts'
import { saveReadback } from './save-readback.ts'

const insert = { pid: 7, windowId: 3, sequence: 1, target: 0, action: 'insert-text', text: 'Milk' }
/**
 * Clears the inherited text, so that only `keys` can make this request valid.
 */
const press = { ...insert, action: 'keys', text: undefined, keys: ['cmd+s'] }

// Text is limited in bytes: "é" takes two in UTF-8, so 32,000 of them make exactly 64,000 and one
// more "!" is too much.
test.each<[object, boolean]>([
  [insert, true],
  [{ ...insert, text: 'é'.repeat(32_000) }, true],
  [{ ...insert, text: `${'é'.repeat(32_000)}!` }, false],
  [{ ...insert, text: '' }, false],
  [{ ...insert, sequence: 0 }, false],
  [{ ...insert, target: -1 }, false],
  [{ ...insert, action: 'close' }, false],
  [press, true],
  [{ ...press, keys: [], text: 'a' }, true],
  [{ ...press, keys: [], text: '' }, false],
  [{ ...press, keys: Array(33).fill('a') }, false],
  [{ ...press, keys: ['a'.repeat(41)] }, false],
])('accepts only complete requests: %o', (request, valid) => {
  expect(validateMutationRequest(request) !== null).toBe(valid)
})

test('passes chords on only where they are checked', () => {
  // Both `keys`, which only the 'keys' action may carry, and the unknown `more` are dropped rather
  // than refused.
  expect(validateMutationRequest({ ...insert, keys: ['cmd+q'], more: 1 })).toEqual(insert)
})

// A verdict needs the same kind of evidence on both sides; a blank title counts as none.
test.each([
  [{ mtimeMs: 1 }, { mtimeMs: 2 }, 'saved'],
  [{ title: 'Letter — Edited' }, { title: 'Letter' }, 'saved'],
  [{ title: 'Letter' }, { title: '● Letter' }, 'not-saved'],
  [{ title: 'Letter', mtimeMs: 1 }, { title: 'Letter', mtimeMs: 1 }, 'clean'],
  [{ title: ' ' }, { title: '' }, 'unverified'],
  [{ mtimeMs: 1 }, { title: 'Letter' }, 'unverified'],
  [null, { mtimeMs: 2 }, 'unverified'],
])('detects from outside whether a document was saved: %o, then %o', (before, after, verdict) => {
  expect(saveReadback(before, after)).toBe(verdict)
})
