/*
 * Tests the QuickBooks tools against a played service, the statement builder by itself, and the
 * sign-in with a fake callback. The tool tests go through `callTool`, so they cover the path from
 * arguments to the text that the model reads. The tests of the builder need no service.
 */
import { expect, it, vi } from 'vitest'
import { playQuickBooks } from '../../../../../practice/service/vendors/quickbooks.ts'
import { vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { SignedIn, SignInRequest } from '../../contract/sign-in.ts'
import { buildQuickBooksQuery, safeQueryFragment } from './query.ts'
import { QuickBooksSession } from './quickbooks-session.ts'
import { signInQuickBooks } from './sign-in.ts'

/**
 * Gives each test its own service and session, so a reply queued in one can't reach another.
 * `call` returns the text of the first piece of content.
 */
function open() {
  const vendor = vendorForTests(playQuickBooks())
  const connection = {
    id: 'c',
    service: 'quickbooks',
    endpoint: 'https://quickbooks.api.intuit.com',
    resource: '9341453',
    readOnly: true,
    scopes: [],
    connectedAt: 1,
    authMode: 'registered' as const,
  }
  const session = new QuickBooksSession({ connection, tokens: vendor.tokens, fetch: vendor.send })
  const call = async (tool: string, args: JsonObject = {}) =>
    String((await session.callTool(tool, args)).content[0]!.text)
  return { ...vendor, call }
}

it('lists records, and says when there may be more', async () => {
  const { call } = open()
  // The expected line also shows the compacting: the customer reference is reduced to its name.
  expect(await call('query', { entity: 'Invoice', where: "Balance > '0'" })).toBe(
    '1 Invoice records:\n{"Id":"7","DocNumber":"1007","TxnDate":"2026-12-20","Balance":420,"CustomerRef":"Ben Okoro"}',
  )
  // Two rows for a limit of 2 fill the page, and that alone brings the hint about more.
  expect(await call('query', { entity: 'Invoice', max: 2 })).toMatch(
    /^2 Invoice records, and there may be more:/,
  )
  expect(await call('query', { entity: 'Bill' })).toBe('No Bill records matched.')
})

it('writes a report as indented lines, and a company with its currency', async () => {
  const { call, next } = open()
  expect(await call('report', { report: 'ProfitAndLoss', date_macro: 'Last Month' })).toBe(
    [
      'ProfitAndLoss, 2026-11-01 to 2026-11-30, EUR',
      'Total',
      'Income | ',
      '  Prints | 912.00',
      'Total Income | 912.00',
      'Net Income | 640.00',
    ].join('\n'),
  )
  expect(await call('company_info')).toBe('CompanyName: Harbour prints\nCountry: IE\nCurrency: EUR')
  // `Response.json` answers with status 200, so this reaches the check for `Fault` in the
  // session's `get` and not `explain`. The `Detail` is shown in place of "Bad".
  next.push(() => Response.json({ Fault: { Error: [{ Message: 'Bad', Detail: 'No such field' }] } }))
  expect(await call('report', { report: 'CashFlow' })).toBe('QuickBooks refused that: No such field')
})

it.each<[JsonObject, string]>([
  [
    { entity: 'Customer', where: "Balance > '0'" },
    "select * from Customer where Balance > '0' orderby MetaData.LastUpdatedTime DESC maxresults 25",
  ],
  [{ entity: 'Bill', max: '30' }, 'select * from Bill orderby TxnDate DESC maxresults 30'],
  [{ entity: 'Bill', order_by: 'DueDate', max: 500 }, 'select * from Bill orderby DueDate maxresults 100'],
])('writes the statement of %j', (args, statement) => {
  // The rows cover both default orders, a `max` given as text, one cut from 500 to 100, and a
  // field without a direction.
  expect(buildQuickBooksQuery(args)).toBe(statement)
})

it.each([
  "Id > '0'; delete",
  "Id > '0' -- x",
  'Name = "a"',
  'Id in (select Id from Bill)',
  "Name = 'a",
  "Id > '0' order  by Id",
  'x'.repeat(301),
])('refuses the filter %j', (where) => {
  // Checked twice, because the builder has to turn the undefined into an error. Leaving the filter
  // out would list more than was asked for. The last text is one character over the limit of 300.
  expect(safeQueryFragment(where, 'where')).toBeUndefined()
  expect(() => buildQuickBooksQuery({ entity: 'Bill', where })).toThrow(/not one Jarn can pass/)
})

it('sorts by one field only, and lists only known kinds', () => {
  expect(() => buildQuickBooksQuery({ entity: 'Bill', order_by: 'TxnDate DESC, Id' })).toThrow(/one field/)
  // The kinds are matched with their case, so `bill` isn't `Bill`.
  expect(() => buildQuickBooksQuery({ entity: 'bill' })).toThrow(/^Pick one of: Customer, /)
})

it('keeps the company that the user chose while signing in', async () => {
  const query = new URLSearchParams({ realmId: '9341453' })
  const callback = { redirectUri: 'x', expect: vi.fn(), wait: async () => query, close: vi.fn() }
  const request = { openCallback: async () => callback } as unknown as SignInRequest
  // Plays the shared sign-in. It has to wait on the callback it was given, because the company is
  // read from the query at that moment.
  async function usual({ openCallback }: SignInRequest) {
    await (await openCallback()).wait(1)
    return { tokens: {}, connection: { scopes: [] } } as unknown as SignedIn
  }
  expect((await signInQuickBooks(request, usual)).connection).toEqual({ scopes: [], resource: '9341453' })
  // The fake callback returns this same object, so the next sign-in finds no company and must
  // fail, although the usual part succeeds.
  query.delete('realmId')
  await expect(signInQuickBooks(request, usual)).rejects.toThrow('QuickBooks did not say which company')
})
