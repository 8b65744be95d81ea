/*
 * Checks `answerExtrasOf` from the outside: each test passes a loosely written input and compares
 * the whole result, so the normalizers for sections, cards, links, chips and copy targets are
 * covered through it. The recurring rule is that an unusable part disappears without taking the
 * usable ones along.
 */
import { expect, test } from 'vitest'
import { answerExtrasOf } from './extras.ts'

test('an input without a usable field has no extras', () => {
  // Each field fails in its own way: `more` must be the boolean true and not a text, and `next`
  // has an ask but no line that ends in a question mark.
  const input = { title: ' ', sections: [null, []], cards: 'x', more: 'true', next: { ask: 'Go on' } }
  expect(answerExtrasOf(input)).toBeUndefined()
})

// A heading is not repeated when the text already starts with it. A sketch with a blank `ui` turns
// into a flow, one with content into a show that borrows the heading as its title. Code keeps its
// outer spaces and line break.
test.each([
  [{ heading: 'H', body: ' b ', tips: ['t', 3, ''] }, { text: 'H\nb\nt' }],
  [{ text: 'a\u0001b', heading: 'H', visual: { kind: ' ' }, code: 'x' }, { text: '## H\na b' }],
  [{ text: '**Pros**\n- fast', heading: 'Pros' }, { text: '**Pros**\n- fast' }],
  [{ visual: { kind: 'sketch', ui: ' ' } }, { text: '', visual: { kind: 'flow', ui: ' ', title: 'Visual' } }],
  [
    { heading: 'H', visual: { kind: 'sketch', ui: 'x', title: ' ' } },
    { text: 'H', visual: { kind: 'show', ui: 'x', title: 'H' } },
  ],
  [
    { steps: [' One ', { label: 'Two', sub: 's' }, { sub: 'no label' }] },
    {
      text: '',
      visual: { title: 'Steps', kind: 'steps', items: [{ label: 'One' }, { label: 'Two', sub: 's' }] },
    },
  ],
  [{ title: 'Pros', content: '- fast' }, { text: '## Pros\n- fast' }],
  ['Only a text', { text: 'Only a text' }],
  [{ code: '  x\n' }, { text: '', visual: { title: 'Code', kind: 'code', language: 'text', code: '  x\n' } }],
])('normalizes the section %j', (entry, section) => {
  expect(answerExtrasOf({ sections: [entry] })).toStrictEqual({ sections: [section] })
})

test('shows a long section to its end, and figures that are numbers', () => {
  // The text has 300 × 44 - 1 = 13,199 characters and must come back whole.
  const text = 'Dear Ms. Hale, thank you for the interview. '.repeat(300).trim()
  const [url, price, rating] = ['https://a.test/', 249, 4.5]
  expect(
    answerExtrasOf({
      sections: [{ text }],
      cards: [{ kind: 'place', title: '**Luigi**', url, price, rating }],
      copyTargets: [{ text: 30_115 }],
    }),
  ).toEqual({
    sections: [{ text }],
    cards: [{ kind: 'place', title: 'Luigi', url, price: '249', rating: '4.5' }],
    copyTargets: [{ kind: 'value', label: 'Copy', text: '30115' }],
  })
})

test('cards accept http and https, links and pictures only https', () => {
  const urls = ['javascript:alert(1)', 'http://a.test/', 'https://www.b.test/x', 'www.c.test']
  expect(
    answerExtrasOf({
      cards: urls.map((url) => ({ title: 'T', url, imageUrl: url })),
      links: urls.map((url) => ({ url })),
    }),
  ).toStrictEqual({
    cards: [
      { kind: 'web', title: 'T', url: urls[1] },
      { kind: 'web', title: 'T', url: urls[2], imageUrl: urls[2] },
      { kind: 'web', title: 'T', url: 'https://www.c.test', imageUrl: 'https://www.c.test' },
    ],
    links: [
      { label: 'b.test', url: urls[2] },
      { label: 'c.test', url: 'https://www.c.test' },
    ],
  })
})

test('never cuts an address, since a part of it leads elsewhere', () => {
  // The addresses are 926 and 9,026 characters long. The first must pass whole, and the second
  // must take its entry with it.
  const [signed, endless] = [900, 9000].map((length) => `https://a.test/?signature=${'x'.repeat(length)}`)
  const url = [signed, endless].map((each) => ({ title: 'T', url: each }))
  expect(answerExtrasOf({ cards: url, links: url })).toMatchObject({
    cards: [{ url: signed }],
    links: [{ url: signed }],
  })
})

test('keeps a chip that is longer than the label of a choice, because it is asked as it reads', () => {
  // With 46 characters it stays under `CHIP_MAX_CHARS`.
  const ask = 'How do I peel them without breaking the white?'
  expect(answerExtrasOf({ chips: [{ ask, effect: 'read' }] })).toEqual({ chips: [ask] })
})

test('offers only chips and next steps that commit nothing', () => {
  // The chips arrive as one text with records inside. Only the first has the effect "read" and an
  // ask that isn't a bare address.
  const chips = `{"ask":"Show more","effect":"read"} and {"ask":"Send it","effect":"send"}
    {"ask":"No effect"} {"ask":"https://a.test","effect":"read"}`
  const next = { ask: 'Open it', line: 'Open it?' }
  expect(answerExtrasOf({ chips, next: { ...next, effect: 'money' } })).toEqual({ chips: ['Show more'] })
  // The effect decides whether the step is offered but isn't part of the result.
  expect(answerExtrasOf({ next: { ...next, effect: 'change' } })).toEqual({ next })
})

test('drops blank, repeated and secret copy targets', () => {
  // The third text counts as a repeat of "ls" once its control character is gone, and the last has
  // the form of a secret key.
  const texts = [' ', 'ls', 'l\0s', `sk-${'a'.repeat(24)}`]
  expect(answerExtrasOf({ copyTargets: texts.map((text) => ({ kind: 'command', text })) })).toEqual({
    copyTargets: [{ kind: 'command', label: 'Copy command', text: 'ls' }],
  })
})
