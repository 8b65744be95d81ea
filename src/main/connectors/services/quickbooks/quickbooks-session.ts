/*
 * Offers three read-only QuickBooks tools: the company, lists of records, and standard reports. A
 * tool's `run` checks its arguments and calls `get`, which the session builds around `ServiceApi`
 * and ties to the company kept in `connection.resource`. The reply comes back as plain text, cut
 * to a limit. Failures take two ways: a refusal inside a successful reply is thrown by `get` as a
 * `ToolFailure`, while `explain` words failed statuses and connection errors.
 */
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, oneOf, textOr } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { compactItem } from '../../paging/compact-list.ts'
import { ServiceError, ToolFailure } from '../session/failures.ts'
import { ServiceApi } from '../session/service-api.ts'
import { readTool } from '../session/tool-definition.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'
import { buildQuickBooksQuery, DEFAULT_ROWS, MAX_ROWS, QUICKBOOKS_ENTITIES, rowsOf } from './query.ts'
import { reportText } from './report-text.ts'

const CALL_TIMEOUT_MS = 30_000
const MAX_TEXT_CHARS = 30_000
const MAX_DETAIL_CHARS = 200
/**
 * Looks at the shape alone; whether the day exists is left to QuickBooks.
 */
const DATE = /^\d{4}-\d\d-\d\d$/

export const QUICKBOOKS_REPORTS = [
  ...(['ProfitAndLoss', 'BalanceSheet', 'CashFlow', 'AgedReceivables', 'AgedPayables'] as const),
  ...(['CustomerBalance', 'VendorBalance'] as const),
]
/**
 * Each period gives four names below. Week becomes This Week, Last Week, This Week-to-date and
 * Last Week-to-date, so the whole list has 26 entries with the two single days.
 */
const CALENDAR = ['Week', 'Month', 'Fiscal Quarter', 'Fiscal Year', 'Calendar Quarter', 'Calendar Year']
/** The planner sees only the first of them. */
const DATE_MACROS = [
  ...['Today', 'Yesterday'],
  ...['', '-to-date'].flatMap((end) =>
    CALENDAR.flatMap((period) => [`This ${period}${end}`, `Last ${period}${end}`]),
  ),
]
const METHODS = ['Accrual', 'Cash']

interface QuickBooksApi {
  /** Reads a path of the company. */
  get(path: string, query: Record<string, string>, signal: AbortSignal | undefined): Promise<JsonObject>
}
type QuickBooksTool = ServiceTool<QuickBooksApi>

/**
 * The note is added after the cut, so a shortened text is a little longer than the limit. It tells
 * the model that rows are missing and how to get them.
 */
function shortened(text: string): string {
  if (text.length <= MAX_TEXT_CHARS) return text
  return `${cutCharsSafe(text, MAX_TEXT_CHARS)}\n(cut here: ask for fewer rows or a narrower filter)`
}

const companyInfo: QuickBooksTool = {
  listed: readTool('company_info', {
    title: 'QuickBooks company',
    description:
      'The QuickBooks company this connection reads: its name, country, fiscal year start and currency.',
  }),
  async run({ get }, _args, signal) {
    // The currency stands only in the heads of reports.
    const [reply, report] = await Promise.all([
      get('companyinfo', {}, signal),
      get('reports/ProfitAndLoss', { date_macro: 'Today' }, signal).catch((error) => {
        // A connection that needs a new sign-in must still be reported, so this error isn't
        // swallowed with the others.
        if (error instanceof ReauthRequired) throw error
        return {} as JsonObject
      }),
    ])
    const company = asObject(reply.CompanyInfo) ?? {}
    // Nested values such as addresses are left out, since they would print as `[object Object]`.
    const plain = Object.entries(company).filter(([, value]) => value !== null && typeof value !== 'object')
    const currency = asObject(report.Header)?.Currency
    const lines = [...plain, ...(currency ? [['Currency', currency]] : [])]
    return shortened(lines.map(([name, value]) => `${name}: ${value}`).join('\n'))
  },
}

const query: QuickBooksTool = {
  listed: readTool('query', {
    title: 'List QuickBooks records',
    description:
      "List QuickBooks records of one kind, newest first by default. Read only. Use `where` for a filter in Intuit's query syntax, for example \"Balance > '0'\" for unpaid invoices, or \"TxnDate >= '2026-10-01'\". At most 100 rows.",
    properties: {
      entity: { type: 'string', enum: QUICKBOOKS_ENTITIES, description: 'What to list.' },
      where: {
        type: 'string',
        description: 'Optional filter, e.g. "Balance > \'0\'" or "DisplayName LIKE \'Acme%\'".',
      },
      order_by: {
        type: 'string',
        description: 'Optional field to sort by, e.g. "TxnDate DESC". Default: newest first.',
      },
      max: {
        type: 'integer',
        minimum: 1,
        maximum: MAX_ROWS,
        description: `Rows to return (default ${DEFAULT_ROWS}).`,
      },
    },
    required: ['entity'],
  }),
  async run({ get }, args, signal) {
    // Throws before any request when an argument can't be used. After it `args.entity` is a known
    // kind, which the next steps rely on.
    const statement = buildQuickBooksQuery(args)
    const entity = String(args.entity)
    // QuickBooks files the rows under the name of their kind, as in `QueryResponse.Invoice`. A
    // reply without that key counts as no rows.
    const rows = objectsOf(
      asObject((await get('query', { query: statement }, signal)).QueryResponse)?.[entity],
    )
    if (rows.length === 0) return `No ${entity} records matched.`
    // `rowsOf` gives the same limit that went into the statement. With `max` 2 and two rows back
    // there may be more, and also when exactly two exist.
    const isFull = rows.length >= rowsOf(args.max)
    const head = `${rows.length} ${entity} records${isFull ? ', and there may be more' : ''}:`
    return shortened([head, ...rows.map((row) => JSON.stringify(compactItem(row)))].join('\n'))
  },
}

const report: QuickBooksTool = {
  listed: readTool('report', {
    title: 'Run a QuickBooks report',
    description:
      'Run a standard QuickBooks report for a period: profit and loss, balance sheet, cash flow, aged receivables or payables, customer or vendor balances. Give start_date and end_date, or a date_macro such as "Last Month".',
    properties: {
      report: { type: 'string', enum: QUICKBOOKS_REPORTS },
      start_date: { type: 'string', description: 'YYYY-MM-DD' },
      end_date: { type: 'string', description: 'YYYY-MM-DD' },
      date_macro: { type: 'string', enum: DATE_MACROS },
      accounting_method: { type: 'string', enum: METHODS },
    },
    required: ['report'],
  }),
  async run({ get }, args, signal) {
    const name = oneOf(QUICKBOOKS_REPORTS, args.report)
    if (!name) throw new ToolFailure(`Pick one of: ${QUICKBOOKS_REPORTS.join(', ')}.`)
    // A date left out becomes an empty text, which the check below lets pass.
    const dates = [args.start_date, args.end_date].map((date) => trimmedText(date))
    if (dates.some((date) => date && !DATE.test(date))) throw new ToolFailure('Write dates as YYYY-MM-DD.')
    // `get` puts these fields into `URLSearchParams`, which would write an undefined one as the
    // word "undefined". The cast below therefore needs absent fields to be gone.
    const filters = presentFields({
      start_date: dates[0],
      end_date: dates[1],
      date_macro: oneOf(DATE_MACROS, args.date_macro),
      accounting_method: oneOf(METHODS, args.accounting_method),
    })
    return shortened(reportText(await get(`reports/${name}`, filters as Record<string, string>, signal)))
  },
}

export const QUICKBOOKS_TOOLS = [companyInfo, query, report]

/**
 * Prefers the fuller `Detail` to `Message`. Empty when the body holds no fault, which `explain`
 * uses to leave out the colon.
 */
function detailOf(body: JsonObject): string {
  const [first] = objectsOf(asObject(body.Fault)?.Error)
  return trimmedText(first?.Detail, MAX_DETAIL_CHARS) || trimmedText(first?.Message, MAX_DETAIL_CHARS)
}

/**
 * A status of 400 with the detail "No such field" gives "QuickBooks returned 400: No such field".
 * Anything but a `ServiceError` is taken as a failed connection.
 */
function explain(error: unknown): string {
  if (!(error instanceof ServiceError)) return 'Could not reach QuickBooks.'
  const detail = detailOf(error.body)
  return `QuickBooks returned ${error.status}${detail && `: ${detail}`}`
}

/** Reads the bookkeeping of the company that the user chose while signing in. */
export class QuickBooksSession extends ToolSession<QuickBooksApi> {
  constructor({ connection, tokens, fetch }: Pick<VendorSessionDeps, 'connection' | 'tokens' | 'fetch'>) {
    const api = new ServiceApi({ service: 'QuickBooks', tokens, fetch, timeoutMs: CALL_TIMEOUT_MS })
    // Fixed for the life of the session, so no tool argument can choose another company.
    const company = `${connection.endpoint}/v3/company/${connection.resource}`
    super({
      service: 'quickbooks',
      tools: QUICKBOOKS_TOOLS,
      api: {
        async get(path, parameters, signal) {
          // The company's own record wants the id a second time:
          // `company/9341453/companyinfo/9341453`.
          const place = path === 'companyinfo' ? `companyinfo/${connection.resource}` : path
          // `URLSearchParams` encodes the spaces and quotes of a statement. `minorversion` comes
          // last, so a parameter of that name couldn't replace it.
          const address = `${company}/${place}?${new URLSearchParams({ ...parameters, minorversion: '75' })}`
          // No `body` is passed, and that keeps every request of this session a GET.
          const reply = await api.object(address, { signal })
          // A refusal can come with a status of success.
          if (reply.Fault) throw new ToolFailure(`QuickBooks refused that: ${textOr(detailOf(reply), '')}`)
          return reply
        },
      },
      explain,
    })
  }
}
