import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, oneOf, parseJson } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { TokenSource } from '../../contract/token-store.ts'
import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { isTimeout, ToolFailure } from '../session/failures.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'
import { type AppStoreCredentials, appStoreCredentials } from './credentials.ts'
import { fetchAppStoreReport, type ReportRow } from './report.ts'
import { FREQUENCIES, reportDate } from './report-date.ts'
import { summarizeFinance, summarizeSales, summarizeSubscriptions } from './summaries.ts'

const NO_SALES = /\bno sales\b/i

interface AppStoreApi extends Pick<VendorSessionDeps, 'fetch' | 'now'> {
  tokens: TokenSource
  base: string
}
type AppStoreTool = ServiceTool<AppStoreApi>

function credentialsIn(stored: string): AppStoreCredentials {
  try {
    return appStoreCredentials(asObject(parseJson(stored)) as Record<string, string>)
  } catch {
    throw new ReauthRequired('App Store Connect needs a new key.')
  }
}

/** Returns the rows of a report. A day on which nothing was sold has none. */
async function read(
  { tokens, ...deps }: AppStoreApi,
  path: string,
  { version, ...filters }: Readonly<Record<string, string>>,
  signal: AbortSignal | undefined,
): Promise<ReportRow[]> {
  const stored = await tokens.current()
  const credentials = credentialsIn(stored)
  const fetchWith = (extra: Record<string, string>) => {
    const all = { ...filters, ...extra, vendorNumber: credentials.vendorNumber }
    return fetchAppStoreReport(path, all, credentials, { ...deps, signal })
  }
  let report = await fetchWith(version ? { version } : {})
  // Apple drops old versions of its reports, and then takes its newest one for a request without any.
  if (version && report.status === 400 && /version/i.test(report.detail ?? '')) report = await fetchWith({})
  const { status, rows, detail = '' } = report
  if (rows) return rows
  if (status === 401) await tokens.onUnauthorized(stored)
  if (status === 404 && NO_SALES.test(detail)) return []
  if (status === 404)
    throw new ToolFailure(
      'Apple has no report for that date yet. A daily report comes the next day, and a monthly one early the next month.',
    )
  throw new ToolFailure(`App Store Connect answered ${status}.${detail && ` ${detail}`}`)
}

const salesReport: AppStoreTool = {
  listed: readTool('sales_report', {
    title: 'App Store sales',
    description:
      "Read App Store sales for this developer account: units (downloads and purchases) and developer proceeds, in total and by app or product, for one day, week, month or year. With no date, DAILY is Apple's latest daily report (usually yesterday, Pacific time), WEEKLY the last full week, MONTHLY last month, YEARLY last year. Apple publishes a day's report the next day.",
    properties: {
      frequency: {
        type: 'string',
        enum: FREQUENCIES,
        description: 'DAILY (default), WEEKLY, MONTHLY or YEARLY.',
      },
      date: textProperty(
        'DAILY: YYYY-MM-DD. WEEKLY: any day in the week (YYYY-MM-DD). MONTHLY: YYYY-MM. YEARLY: YYYY. Leave out for the latest.',
      ),
    },
  }),
  async run(api, args, signal) {
    const frequency = oneOf(FREQUENCIES, args.frequency) ?? 'DAILY'
    const date = reportDate(frequency, trimmedText(args.date), api.now())
    const filters = {
      frequency,
      reportType: 'SALES',
      reportSubType: 'SUMMARY',
      version: '1_0',
      ...(date && { reportDate: date }),
    }
    const rows = await read(api, '/v1/salesReports', filters, signal)
    // The latest report has its day only in its rows.
    const day = date ?? rows[0]?.['Begin Date']
    return { frequency, ...presentFields({ date: day }), ...summarizeSales(rows) }
  },
}

const subscriptionReport: AppStoreTool = {
  listed: readTool('subscription_report', {
    title: 'App Store subscriptions',
    description:
      "Read App Store auto-renewable subscriptions for one day: active subscriptions by app (standard price plus free trial and introductory offers). With no date, Apple's latest daily report.",
    properties: { date: textProperty('YYYY-MM-DD. Leave out for the latest.') },
  }),
  async run(api, args, signal) {
    const date = reportDate('DAILY', trimmedText(args.date), api.now())
    const filters = {
      frequency: 'DAILY',
      reportType: 'SUBSCRIPTION',
      reportSubType: 'SUMMARY',
      version: '1_3',
      ...(date && { reportDate: date }),
    }
    const rows = await read(api, '/v1/salesReports', filters, signal)
    return { ...presentFields({ date }), ...summarizeSubscriptions(rows) }
  },
}

const financeReport: AppStoreTool = {
  listed: readTool('finance_report', {
    title: 'App Store finance report',
    description:
      "Read the App Store financial report for one fiscal month: units and earnings (what Apple owes the developer) by currency. Defaults to last month, all regions. Apple publishes a month's finance report early the next month.",
    properties: {
      month: textProperty('Fiscal month, YYYY-MM. Leave out for last month.'),
      region: textProperty(
        'Region code (ZZ for all regions, the default; US for Americas, EU for Euro-Zone and so on).',
      ),
    },
  }),
  async run(api, args, signal) {
    const month = reportDate('MONTHLY', trimmedText(args.month), api.now())!
    const region = trimmedText(args.region, 2).toUpperCase() || 'ZZ'
    const filters = { reportType: 'FINANCIAL', regionCode: region, reportDate: month }
    return { month, region, ...summarizeFinance(await read(api, '/v1/financeReports', filters, signal)) }
  },
}

export const APPSTORE_TOOLS = [salesReport, subscriptionReport, financeReport]

/** Reads the sales of the user's apps. */
export class AppStoreSourceSession extends ToolSession<AppStoreApi> {
  constructor({
    connection,
    tokens,
    fetch,
    now,
  }: Pick<VendorSessionDeps, 'connection' | 'tokens' | 'fetch' | 'now'>) {
    super({
      service: 'appstoreconnect',
      tools: APPSTORE_TOOLS,
      api: { tokens, fetch, now, base: connection.endpoint },
      explain: (error) =>
        isTimeout(error)
          ? 'App Store Connect took too long to answer.'
          : 'Could not reach App Store Connect.',
    })
  }
}
