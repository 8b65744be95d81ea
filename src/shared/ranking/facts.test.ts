/*
 * Checks how facts and words are ranked, merged and learned, with small inputs where one wrong
 * rule changes the result.
 */
import { expect, it } from 'vitest'
import { bm25Rank } from './bm25.ts'
import { aliasesToLearn, mergeById } from './facts.ts'

it('ranks an exact word above a prefix, and drops what does not match', () => {
  expect(bm25Rank('doc', ['docs', 'mail', 'doc'], (text) => text).map(({ item }) => item)).toEqual([
    'doc',
    'docs',
  ])
})

it('lays a newer fact over the older one', () => {
  const fact = { id: 'repo:a', kind: 'repo' }
  const newer = { ...fact, attrs: { branch: 'new' }, source: 'b', observed_at: 2 }
  const older = { ...fact, attrs: { branch: 'old', path: '/a' }, source: 'a', observed_at: 1 }
  // The newer row comes first in the input, yet the source reads "a+b", because rows are merged in
  // the order of `observed_at`.
  expect(mergeById([newer, older])).toEqual([
    { ...newer, attrs: { branch: 'new', path: '/a' }, source: 'a+b' },
  ])
})

it('learns only a phrase that an earlier ask said and this one does not', () => {
  const referents = ['My Site', 'the shop', 'blog'].map((phrase) => ({
    phrase,
    id: 'repo:a',
    from: 'thread',
    confidence: 'sure',
  }))
  // "the shop" drops out because the present ask repeats it, and "blog" because the earlier ask
  // lacks it.
  expect(aliasesToLearn('no, the shop', ['open my site, the shop'], referents, () => true)).toEqual([
    { phrase: 'my site', id: 'repo:a' },
  ])
})
