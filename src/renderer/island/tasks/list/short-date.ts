/*
 * Formats a time in the default locale, without the year, through one shared formatter.
 */
import { timeOf } from '../model/lists.ts'

const FORMAT = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

export const shortDate = (time: string): string => FORMAT.format(timeOf(time))
