/*
 * Checks which amount of a window gets into the question put to the user, and whether two such
 * questions differ in their amount. `rowsOf` turns texts into rows on a grid, so a label and its
 * amount can stand side by side or one below the other. The expected strings are complete
 * questions, so wording and punctuation count as well.
 */
import { expect, it } from 'vitest'
import { amountInText, isOtherAmount, withPayment } from './payment.ts'

/** One row for each text; texts in an inner list stand side by side. */
const rowsOf = (...lines: (string | string[])[]) =>
  lines.flatMap((line, y) =>
    [line].flat().map((label, x) => ({
      tag: 'statictext',
      label,
      bbox: { x: 100 * x, y: 30 * y, w: 80, h: 20 },
    })),
  )
/**
 * Holds an amount that is not due. Alone it must yield none, and above "Table fee £10" the fee
 * must win.
 */
const CANCELLING = 'If you cancel less than a day before, or do not come, we charge £10 for each guest.'
const QUESTION = 'Should I complete "Place order"? This may charge or move money.'

// A bare " at" means that no amount is named, as with two prices and no total. Amounts keep the
// spelling of the window, and an option whose value is "0" does not count with its price.
it.each([
  [rowsOf(['Enamel mug', '€ 14', '€ 28'], ['Subtotal', '€ 28'], ['Total', '€ 32.90']), ': € 32.90 at'],
  [rowsOf(['Summe', '1.204,50 €'], 'You save € 3'), ': 1.204,50 € at'],
  [rowsOf('Order total: US$1,299.00', 'Total savings: $20'), ': US$1,299.00 at'],
  [rowsOf('Monthly plan', '9 EUR', 'Renews for 9 EUR'), ': 9 EUR at'],
  [rowsOf('Total (2 items): $45', 'You save $3 in total'), ': $45 at'],
  [rowsOf('Total: CHF 1’200.50'), ': CHF 1’200.50 at'],
  [rowsOf(['Total due today', '$9.99'], ['Total due monthly', '$19.99']), ': $9.99 at'],
  [rowsOf(['Total last year', '$900'], ['Membership', '$30']), ': $30 at'],
  [rowsOf('Total last year: $900'), ' at'],
  [rowsOf('Phone case', 'Buy $9.99', 'Total: $45'), ': $45 at'],
  [rowsOf('Phone case', 'Buy $9.99'), ' at'],
  [rowsOf('Pay in 4: $11.25', 'Total: $45'), ': $45 at'],
  [rowsOf('Lamp € 68', 'Blanket € 95'), ' at'],
  [rowsOf('The Harbour room', '€ 95 a night', 'Two guests'), ': € 95 a night at'],
  [rowsOf(CANCELLING), ' at'],
  [rowsOf(CANCELLING, 'Table fee £10'), ': Table fee £10 at'],
  [[...rowsOf('Your room'), { ...rowsOf('Free cancellation: + £9')[0]!, tag: 'radio', value: '0' }], ' at'],
  [[...rowsOf('Delivery £4'), { ...rowsOf('Standard delivery £4')[0]!, tag: 'radio', value: '1' }], ' at'],
  [
    [...rowsOf('Delivery', 'Total £4'), { ...rowsOf('Express £9')[0]!, tag: 'checkbox', value: '0' }],
    ': £4 at',
  ],
])('names the amount that is due in window %#', (rows, told) => {
  const window = { rows, app: 'Safari', url: 'https://www.larkspur.example/basket' }
  expect(withPayment(QUESTION, window)).toBe(
    `Should I complete "Place order"? This may charge or move money${told} larkspur.example.`,
  )
})

// Here the amount goes before the last full stop of another sentence. "$30.00" and "$30" are the
// same amount, but a total of $45 beside a button with $9.99 leaves both out.
it.each([
  [rowsOf('Total last year: $900', 'Pay $30 now'), ': $30'],
  [rowsOf('Total: $30.00', 'Pay $30'), ': $30'],
  [rowsOf('Total: $45', 'Buy $9.99'), ''],
])('names the amount on the only button when a key is pressed, unless a total differs %#', (rows, told) => {
  expect(withPayment('Press Return in Shop? This may pay.', { rows, app: 'Shop' })).toBe(
    `Press Return in Shop? This may pay${told} in Shop.`,
  )
})

// The same choice from plain text, where tabs part the cells of a line. The amount may also stand
// on the line after "Total".
it.each([
  ['Enamel mug\t€ 14\t€ 28\nTotal\t€ 28\nWhere it goes', 'Place order', '€ 28'],
  ['Lamp € 68\nTotal\n€ 73.50', 'Place order', '€ 73.50'],
  ['Buy $9.99\nTotal: $45', 'Buy $9.99', undefined],
])('finds the amount in the text %j for the button %j', (text, button, amount) => {
  expect(amountInText(text, button)).toBe(amount)
})

// A question without the sentence about money gets it added. One that already says "$3" does not
// repeat the amount, and without rows or a URL the question stays as it was.
it('names an app in place of a site, and leaves out what is not known', () => {
  const rows = rowsOf('Total: $3')
  expect(withPayment('Pay?', { rows, app: 'Music' })).toBe('Pay? This may charge or move money: $3 in Music.')
  expect(withPayment(QUESTION, { rows: [], app: 'Safari' })).toBe(QUESTION)
  expect(withPayment('Confirm "Pay $3"?', { rows, app: 'Music' })).toBe(
    'Confirm "Pay $3"? This may charge or move money in Music.',
  )
})

// Amounts are compared by value, so "€ 14.00" is no change. "50 €" is one, although "1,50 €" ends
// with it, and a window that shows no amount does not count as changed.
it.each([
  ['€ 14', '€ 14.00', false],
  ['€ 14', '€ 41', true],
  ['€ 14', '€ 140', true],
  ['1,50 €', '50 €', true],
  ['€ 14', '', false],
])('tells whether %s has changed when the window shows "%s": %s', (asked, now, expected) => {
  // Both questions come from `withPayment` with the same site, so they can differ just in the
  // amount.
  const [old, question] = [asked, now].map((total) =>
    withPayment(QUESTION, { rows: rowsOf(['Total', total]), url: 'https://a.example/' }),
  )
  expect(isOtherAmount(old!, question!)).toBe(expected)
})
