/*
 * Checks the sentences spoken about connector results, and which items stay on the card or go into
 * the walk that is offered. Most cases compare whole sentences, so a change of wording shows up
 * here. The helpers build the results: `card` has three linked items and nothing more unless a
 * test overrides that, while `titled` makes items without an address, which therefore can't be
 * offered for opening.
 */
import { expect, it } from 'vitest'
import { CONNECTOR_WALK_OFFER } from '../../../../shared/connectors/asks.ts'
import type { ConnectorResultCard, ResultItem } from '../../../../shared/connectors/result-card.ts'
import { collectionAnswerText, countLine, foundOneLine } from './count-line.ts'
import { namedItems } from './named-items.ts'
import { partialAnswer } from './partial-answer.ts'
import { connectorWalkItems, walkListUrl } from './walk.ts'

const service = 'Tracker'
/**
 * The bold marks, the final full stop and the state after the dot are there to be dropped: this is
 * spoken as 'ENG-42, Login fails', and the sentence adds its own stop.
 */
const latest = { title: '**Login** fails.', subtitle: 'ENG-42 · Todo' }

// One item takes the singular only when the whole list was counted, hence 'at least 1 open
// issues'. An ask that names no kind of item is answered with 'results'.
it.each<[string, number, boolean, ResultItem | undefined, string]>([
  [
    'how many open issues do I have',
    1,
    true,
    latest,
    'You have 1 open issue in Tracker: ENG-42, Login fails.',
  ],
  [
    'how many open issues do I have',
    1,
    false,
    latest,
    'You have at least 1 open issues in Tracker, the most recent being ENG-42, Login fails.',
  ],
  ['which tickets are still open', 3, true, undefined, 'You have 3 open tickets in Tracker.'],
  ['list my unpaid Stripe invoices', 0, true, undefined, 'You have no unpaid invoices in Tracker.'],
  [
    'any merged PRs?',
    0,
    false,
    undefined,
    'You have no merged PRs in Tracker. That covers only the first page of results from Tracker.',
  ],
  ['how many stories are there', 2, true, undefined, 'You have 2 stories in Tracker.'],
  ['show the companies', 1, true, undefined, 'You have 1 company in Tracker.'],
  ['anything new?', 3, true, { title: 'One' }, 'You have 3 results in Tracker, the most recent being One.'],
])('counts for "%s"', (ask, total, complete, newest, line) => {
  expect(countLine({ service, ask, total, complete, latest: newest })).toBe(line)
})

// A noun that the title already ends with is not repeated, and a place that equals the title is
// left out, whatever its case.
it.each([
  [['Pricing', 'page', 'Sales'], 'I found your Pricing page in Tracker, under Sales. Want me to open it?'],
  [['Pricing pages', 'page', 'pricing pages'], 'I found your Pricing pages in Tracker. Want me to open it?'],
  [['Pricing'], 'I found Pricing in Tracker. Want me to open it?'],
] as const)('names a found item: %j', ([title, noun, place], line) => {
  expect(foundOneLine(service, title, noun, place)).toBe(line)
})

/**
 * The addresses share one parent, which the test for the link to the whole list relies on.
 */
const items = (count: number, prefix = 'Item'): ResultItem[] =>
  Array.from({ length: count }, (_, at) => ({
    title: `${prefix} ${at}`,
    url: `https://tracker.org/acme/issues/${prefix}${at}`,
  }))
const card = (changes: Partial<ConnectorResultCard> = {}): ConnectorResultCard => ({
  service,
  kind: 'found',
  items: items(3),
  more: 0,
  ...changes,
})

const titled = (...titles: string[]) => card({ items: titles.map((title) => ({ title })) })
// In the first row three of five items are named, so 2 are left over, and with the card's own 2
// that makes 4 more. Where the ask has a subject, only matching titles count: 'invoices' finds
// 'Invoice rounding' but not 'Dark mode'. A count without a subject gets no answer.
it.each<[string, ConnectorResultCard, string | undefined]>([
  [
    'show my issues',
    card({ items: items(5), more: 2 }),
    'Tracker was slow to finish, so this is what came back so far: Item 0, Item 1 and Item 2, and 4 more.',
  ],
  [
    'find the issues about invoices',
    titled('Invoice rounding', 'Dark mode'),
    'Tracker was slow to finish, so this is what came back so far: Invoice rounding.',
  ],
  [
    'find the issue about pricing',
    card({ items: items(1, 'Pricing') }),
    'I found Pricing 0 in Tracker. Want me to open it?',
  ],
  ['how many issues do I have', card(), undefined],
  [
    'how many issues mention pricing',
    titled('Pricing page', 'Old pricing', 'Other'),
    "Tracker was slow to finish, so I don't have a full count. Some of what came back that matches: Pricing page and Old pricing.",
  ],
  ['find the issue about pricing', titled('Other'), undefined],
  [
    'show my Sprintly boards',
    titled('Pricing'),
    'Tracker was slow to finish, so this is what came back so far: Pricing.',
  ],
])('answers "%s" with what came back in time', (ask, found, text) => {
  // These words name the service and what it holds, so 'show my Sprintly boards' has no subject
  // left and the title 'Pricing' needn't match anything.
  const about = ['Sprintly', 'board']
  expect(partialAnswer({ service, card: found, ask, about, limitedCount: true })?.text).toBe(text)
})

it('gives a count only when it may be partial', () => {
  // The same ask was answered above. Here `limitedCount` is left at false, so there is no partial
  // count.
  expect(
    partialAnswer({ service, card: titled('Pricing'), ask: 'how many issues mention pricing' }),
  ).toBeUndefined()
})

it('counts the items of the service that was read last, each once', () => {
  // The second card shows 3 items and has 4 more, of which `rest` holds 2. That makes 5 held and 2
  // not held, so 7. The last card repeats the same 3 items and adds nothing, and those from Mail
  // are left out.
  const cards = [
    card({ service: 'Mail', items: items(5, 'Mail') }),
    card({ more: 4, rest: items(2, 'Rest') }),
    card({ kind: 'changed', service: 'Mail' }),
    card(),
  ]
  expect(collectionAnswerText({ service, cards, ask: 'my open issues' })).toMatchObject({
    text: `You have 7 open issues in Tracker, the most recent being Item 0. ${CONNECTOR_WALK_OFFER}`,
    walk: { service, more: 2, items: { length: 5 } },
  })
  // Twenty characters are just enough to include the number in both sentences.
  const count = (options: object) =>
    collectionAnswerText({ service, cards, ask: 'my issues', ...options })?.text.slice(0, 20)
  expect(count({ hasMore: true })).toBe('You have at least 7 ')
  // The paging figures win over `hasMore`: 230 is larger than 7, and a complete count drops 'at
  // least'.
  expect(count({ hasMore: true, paging: { items: 230, complete: true } })).toBe('You have 230 issues ')
})

// The card holds 3 items, so 'at least 40' leaves 37. The note about the first page gives no
// number, so it counts as 1 more.
it.each([
  ['You have at least 40 issues.', 37],
  ['The latest is ENG-42. That covers only the first page of results from Tracker.', 1],
  ['The latest is ENG-42.', undefined],
])('reads from "%s" how many more items there are', (line, more) => {
  expect(connectorWalkItems([card()], line)?.more).toBe(more)
})

it('leaves an item out whose title is only a part of a word in the answer', () => {
  const found = card({ items: [{ title: 'Issue 2' }, { title: 'Issue 21' }] })
  expect(namedItems(found, 'It is there already: T-21, Issue 21.').items).toEqual([{ title: 'Issue 21' }])
})

it('keeps all changed items on the card below an answer that names one of them', () => {
  const [found, changed] = [card(), card({ kind: 'changed' })]
  const titles = (of: ConnectorResultCard) =>
    namedItems(of, 'I closed Item 1 and the others.').items.map(({ title }) => title)
  expect([titles(found), titles(changed)]).toEqual([['Item 1'], ['Item 0', 'Item 1', 'Item 2']])
})

it('links to the whole list only when all items lie below it', () => {
  expect(walkListUrl(items(2))).toBe('https://tracker.org/acme/issues')
  // One item lies under `/other`, so a link to `/acme/issues` would not show it.
  expect(
    walkListUrl([...items(2), { title: 'x', url: 'https://tracker.org/other/issues/1' }]),
  ).toBeUndefined()
  expect(walkListUrl([{ title: 'x', url: 'https://tracker.org/acme/issue/1' }])).toBeUndefined()
})
