const DAY_MS = 86_400_000
const DAY = /^\d{4}-\d\d-\d\d$/

export const FREQUENCIES = ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY'] as const
export type Frequency = (typeof FREQUENCIES)[number]

const isoDay = (time: number) => new Date(time).toISOString().slice(0, 10)

/** The date that a report is asked for by, in UTC; undefined for Apple's latest daily report. */
export function reportDate(frequency: Frequency, asked: string, now: number): string | undefined {
  const isDay = DAY.test(asked)
  const today = new Date(now)
  switch (frequency) {
    case 'DAILY':
      return isDay ? asked : undefined
    case 'WEEKLY': {
      const day = (isDay && Date.parse(asked)) || now - 7 * DAY_MS
      // A week ends on its Sunday.
      return isoDay(day + ((7 - new Date(day).getUTCDay()) % 7) * DAY_MS)
    }
    case 'MONTHLY': {
      const lastMonth = Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - 1, 1)
      return /^\d{4}-\d\d/.exec(asked)?.[0] ?? isoDay(lastMonth).slice(0, 7)
    }
    case 'YEARLY':
      return /^\d{4}/.exec(asked)?.[0] ?? String(today.getUTCFullYear() - 1)
  }
}
