/*
 * Checks the path from a raw tool result to a card, then the text of single cells and the joining
 * of several cards. Most cases go through the public entry point, so one expectation often covers
 * the search for records, the choice of columns and the cutting together. The sample data is
 * shaped so that competing rules meet, and a change of a limit or of the order of field names
 * shows up here.
 */
import { expect, it } from 'vitest'
import type { ConnectorResultCard } from '../../../shared/connectors/result-card.ts'
import { cellText } from './cell-text.ts'
import { mergeResultCards } from './merge-cards.ts'
import { connectorResultCard } from './result-card.ts'

/**
 * Wraps a value as the single text part of a result, so objects pass through the JSON parsing and
 * strings go in as they are.
 */
const textCard = (value: unknown) =>
  connectorResultCard(
    { content: [{ type: 'text', text: typeof value === 'string' ? value : JSON.stringify(value) }] },
    'Tracker',
    'found',
  )

/**
 * The UUID and the long description must stay out of the table, while the nested records must
 * shrink to their names. `priority` has both a value and a name, and the name is tried first.
 */
const issue = (number: number) => ({
  id: `0b9f4a52-6f0c-4a31-9d3e-${String(number).padStart(12, '0')}`,
  identifier: `LIN-${number}`,
  title: `Issue ${number}`,
  url: `https://linear.app/acme/issue/LIN-${number}`,
  priority: { value: 2, name: 'High' },
  state: { id: 'x', name: 'In progress' },
  assignee: { id: 'y', name: 'Ann' },
  dueDate: '2026-12-31',
  description: 'A long text.',
})

// The outer object has no title, so the search goes on into `issues`.
it('lists records with their links, and shows their short fields as a table', () => {
  const card = textCard({
    issues: Array.from({ length: 30 }, (_, index) => issue(index + 1)),
    hasNextPage: true,
  })
  expect(card).toMatchObject({ service: 'Tracker', kind: 'found', more: 25 })
  expect(card!.items).toHaveLength(5)
  expect(card!.items[0]).toEqual({
    title: 'Issue 1',
    subtitle: 'LIN-1 · In progress · Dec 31, 2026',
    url: 'https://linear.app/acme/issue/LIN-1',
  })
  expect(card!.rest).toHaveLength(20)
  // Assignee and due date are filled in every record too, but two places are left beside the
  // title, and state and priority rank higher in the preferred fields.
  expect(card!.table).toEqual({
    columns: ['Title', 'State', 'Priority'],
    rows: [1, 2, 3, 4, 5].map((number) => ({
      cells: [`Issue ${number}`, 'In progress', 'High'],
      url: `https://linear.app/acme/issue/LIN-${number}`,
    })),
    more: 25,
  })
})

// The title comes in two parts that are joined without a separator, so the space after "The"
// matters. The empty status of the second page still leaves the column filled in 1 of 2 records,
// which is enough.
it('reads the properties of the pages of a database', () => {
  const page = (name: string, status?: string) => ({
    object: 'page',
    url: `https://www.notion.so/${name}`,
    properties: {
      Status: { type: 'status', status: status ? { name: status } : null },
      Name: { type: 'title', title: [{ plain_text: 'The ' }, { text: { content: name } }] },
    },
  })
  const card = textCard([page('plan', 'Done'), page('list')])
  expect(card!.items.map(({ title }) => title)).toEqual(['The plan', 'The list'])
  expect(card!.table).toMatchObject({
    columns: ['Name', 'Status'],
    rows: [{ cells: ['The plan', 'Done'] }, { cells: ['The list', ''] }],
  })
})

// These records have a title but no link, key or id, so none becomes an item and the table has to
// supply them.
it('shows records without links or ids from their table', () => {
  const sales = Array.from({ length: 7 }, (_, index) => ({
    product_name: `Product ${index}`,
    price: 1250,
    formatted_price: '$12.50',
    created_at: 1_798_416_000,
  }))
  // The day is matched by a pattern because a time is shown in the local time zone of the machine.
  // "Created at" precedes "Price" because `created_at` is a preferred field and `formatted_price`
  // is not.
  expect(textCard({ sales })).toMatchObject({
    items: [
      { title: 'Product 0', subtitle: expect.stringMatching(/^Dec \d\d, 2026.* · \$12\.50$/) },
      {},
      {},
      {},
      {},
    ],
    more: 2,
    table: { columns: ['Product name', 'Created at', 'Price'], more: 2 },
  })
})

// One Markdown link is enough to ignore bare addresses, as the first case shows. The second has
// none, so each line is read by itself, and a line with nothing but an address takes its host as
// the title. The third starts like JSON, fails to parse and is read as text.
it.each([
  [
    'See [the plan](https://a.com/1), [unsafe](http://a.com) or https://b.com.',
    [['the plan', 'https://a.com/1']],
  ],
  [
    '- **Plan**: https://a.com/1.\nhttps://b.com/2\nhttp://c.com',
    [
      ['Plan', 'https://a.com/1'],
      ['b.com', 'https://b.com/2'],
    ],
  ],
  ['{"broken": https://a.com/1', [['{"broken"', 'https://a.com/1']]],
])('finds the links of %j', (text, links) => {
  expect(textCard(text)!.items.map(({ title, url }) => [title, url])).toEqual(links)
})

// The structured content already gives an item, so the text with "Other" is not read, while
// resource links are added regardless. The same link given twice appears once.
it('takes each record once, from the structured content, the links and the texts', () => {
  const link = { type: 'resource_link', uri: 'https://a.com/2', name: 'two.pdf', description: 'A file' }
  const result = {
    structuredContent: { item: { name: 'One', url: 'https://a.com/1' } },
    content: [{ type: 'text', text: '[Other](https://a.com/9)' }, link, link],
  }
  expect(connectorResultCard(result, ' ', 'changed')).toEqual({
    service: 'Connected app',
    kind: 'changed',
    items: [
      { title: 'One', url: 'https://a.com/1' },
      { title: 'two.pdf', subtitle: 'A file', url: 'https://a.com/2' },
    ],
    more: 0,
  })
  expect(connectorResultCard({ ...result, isError: true }, 'A', 'found')).toBeUndefined()
  expect(textCard('Nothing was found.')).toBeUndefined()
})

// The fourth and fifth values differ in what follows the prefix: an id needs at least ten letters
// and digits there without a further underscore, so the words stay and the id is blank.
it.each([
  ['2026-12-28', 'Dec 28, 2026'],
  [1234.567, '1,234.57'],
  [true, 'Yes'],
  ['in_progress_since_2026', 'in_progress_since_2026'],
  ['cus_NffrFeUfNV2Hib', ''],
  ['https://a.com', ''],
  [['bug', { name: 'ui' }, null], 'bug, ui'],
  [{ dateTime: '2026-12-28' }, 'Dec 28, 2026'],
  [{ type: 'select', select: { name: 'High' } }, 'High'],
])('shows %j as "%s"', (value, cell) => {
  expect(cellText(value)).toBe(cell)
})

it('joins the cards of an ask, the changed records before the found ones', () => {
  const card = (
    kind: ConnectorResultCard['kind'],
    titles: string,
    service = 'Tracker',
  ): ConnectorResultCard => ({
    service,
    kind,
    more: 1,
    items: [...titles].map((title) => ({ title })),
  })
  // The found card adds neither its item nor its count once something was changed.
  expect(mergeResultCards([card('changed', 'a'), card('found', 'b')])).toMatchObject({
    kind: 'changed',
    items: [{ title: 'a' }],
    more: 1,
  })
  // The last card decides the service, so the one from Mail drops out. The newest card comes
  // first, which gives c, d, e, f, a, b after removing the second "c". Five are kept, and `more`
  // is 1 + 1 from the two cards plus 1 for the item cut off.
  const merged = mergeResultCards([card('found', 'abc'), card('found', 'x', 'Mail'), card('found', 'cdef')])
  expect([merged!.items.map(({ title }) => title).join(''), merged!.more]).toEqual(['cdefa', 3])
  expect(mergeResultCards([])).toBeUndefined()
})
