/*
 * Builds a daily series of completed and failed tasks from the event records of the signed-in
 * user. The database counts by date, outcome and mode, and the loop folds those rows into one
 * entry for each date.
 */
import {
  type UsageDay,
  type UsageSeriesReply,
  UsageSeriesRequest,
} from '../../../src/shared/backend/protocol/usage.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'

const DAY_MS = 86_400_000

/** The modes of a task that count as explanations. Every other one is an action. */
const EXPLAINS = ['answer', 'teach']

interface CountRow {
  date: string
  name: string
  mode: string | null
  count: number
}

/** Counts the user's tasks by day. */
export const POST = signedIn((call, { sql }) => {
  const { days } = readJson(call, UsageSeriesRequest)
  // The window starts at this time of day, not at midnight: seven days asked for at 15:00 begin at
  // 15:00 a week ago and can touch eight dates.
  const since = new Date(Date.now() - days * DAY_MS).toISOString()
  const rows =
    sql.all`SELECT substr(at, 1, 10) AS date, name, body ->> '$.mode' AS mode, count(*) AS count FROM records
    WHERE kind = 'backend event' AND person = ${call.session.user.id} AND at >= ${since}
      AND name IN ('desktop_task_completed', 'desktop_task_failed')
    GROUP BY date, name, mode ORDER BY date` as unknown as CountRow[]

  const series = new Map<string, UsageDay>()
  // Rows come ordered by date and the map keeps that order. Dates without tasks get no entry.
  for (const { date, name, mode, count } of rows) {
    const none = { explain: 0, enhance: 0, action: 0, plan: 0, prompt: 0, completed: 0, failed: 0 }
    const day = series.get(date) ?? { date, ...none }
    series.set(date, day)
    // Each row counts twice, by outcome and by kind: three completed tasks in mode "teach" add 3
    // to "completed" and 3 to "explain".
    day[name === 'desktop_task_completed' ? 'completed' : 'failed'] += count
    day[EXPLAINS.includes(mode ?? '') ? 'explain' : 'action'] += count
  }
  return json({ ok: true, days: [...series.values()] } satisfies UsageSeriesReply)
})
