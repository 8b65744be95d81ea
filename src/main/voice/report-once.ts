import { type ErrorContext, reportError } from '../logging/error-reports.ts'

export type ReportOnce = (error: unknown, context: ErrorContext & { where: string }) => void

/** Returns a `reportError` that sends only the first report of each place. */
export function createReportOnce(): ReportOnce {
  const reported = new Set<string>()
  return (error, context) => {
    if (reported.has(context.where)) return
    reported.add(context.where)
    reportError(error, context)
  }
}
