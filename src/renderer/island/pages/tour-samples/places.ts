/** What the samples have in common: a habit tracker that is being built, and a morning routine. */
export const SAMPLE_HOME = '/Users/alex'
export const DATABASE_PAGE = 'https://supabase.com/dashboard/project/streaks'
export const INBOX_PAGE = 'https://mail.google.com/mail/u/0/#inbox'
export const CALENDAR_PAGE = 'https://calendar.google.com/calendar/u/0/r'

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR
