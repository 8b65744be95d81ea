/*
 * Checks how result cards, connector tables and tool names are cleaned, by calling the functions
 * directly without rendering.
 */
import { expect, it } from 'vitest'
import { cardMetaLine, sanitizeResultCards } from './cards/clean-cards.ts'
import { connectorTableView, toolLabel } from './connectors/views.ts'

// "/Order" on a place and "/cart" on a product set the action, while "/buy" on a video does not. A
// rating that already has its star gets no second one.
it.each([
  [{ kind: 'place', url: 'https://a.test/Order', rating: '4.6', price: '$$' }, 'Order', '★ 4.6 · $$'],
  [{ kind: 'place', url: 'https://a.test/map', rating: '★ 4' }, 'Open', '★ 4'],
  [{ kind: 'product', url: 'https://www.a.test/cart' }, 'Buy', 'a.test'],
  [{ kind: 'video', url: 'https://a.test/buy', subtitle: 'Film', actionLabel: ' ' }, 'Open', 'a.test · Film'],
])('gives the card %j the action %j and the line %j', (entry, action, line) => {
  const card = sanitizeResultCards([{ title: 'Title', ...entry }])[0]!
  expect([card.actionLabel, cardMetaLine(card)]).toEqual([action, line])
})

it("keeps a service's cells under their own headers when a header is blank", () => {
  // The blank first header leaves indexes 1, 2 and 3, and "D" falls outside the limit of three
  // columns. The row without cells turns into blank texts and is dropped.
  const table = {
    columns: ['', 'A', 'B', 'C', 'D'],
    rows: [{ cells: [0, 1, 2, 3, 4] }, {}],
    moreUnknown: true,
  }
  expect(connectorTableView({ ...table, url: 'http://a.test' })).toMatchObject({
    columns: ['A', 'B', 'C'],
    rows: [['1', '2', '3']],
    more: 'and more',
    url: '',
  })
  expect(connectorTableView({ ...table, columns: ['A', ' '] })).toBeNull()
})

it.each([
  ['Google_Drive_list_files', 'List files'],
  ['getPageContent', 'Get page content'],
  ['google_drive_', 'Tool'],
])('words the tool %s as %j', (tool, label) => {
  expect(toolLabel(tool, 'Google Drive')).toBe(label)
})
