import type { HeadsUp } from '../../../shared/daily/meetings.ts'
import type { PrioritizedTask, PrioritizeResult } from '../../../shared/daily/priorities.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { calendarDays } from '../../../shared/util/calendar-days.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { countOf } from '../../../shared/util/words.ts'
import { buildMeetingPrepAsk } from '../meetings/prep-ask.ts'
import { meetingKey, type PlanItem } from '../plan/items.ts'
import { classifyBucket } from './bucket.ts'

const MAX_PRIORITIZED_ITEMS = 12
const TITLE_MAX = 140
const SUMMARY_MAX = 120

const URGENCY_SCORES = { overdue: 100, today: 60, upcoming: 20 }
const BLOCKING_SCORE = 25
const QUICK_SCORE = 15

type Entry = Omit<PrioritizedTask, 'score'>

export interface PrioritizeDeps {
  /** What there is to do in the user's projects and tasks. */
  openItems(): Promise<readonly PlanItem[]>
  /** The meetings that the user was told of, the newest first. */
  headsUps(): readonly HeadsUp[]
  jobs(): readonly ScheduledJob[]
  now?(): number
}

function planEntry(item: PlanItem): Entry {
  const { key, text, why, ask, projectId, projectName, blocking, quickWin, stale } = item
  const where = projectName && !text.includes(projectName) ? ` in ${projectName}` : ''
  const title = `${cutCharsSafe(text.replace(/\.$/, ''), TITLE_MAX - where.length)}${where}`
  return {
    id: `plan:${projectId}:${key}`,
    title,
    blocking,
    quickWin,
    source: 'plan-day',
    ...presentFields({ subtitle: why }),
    bucket: projectName ? 'work' : classifyBucket(text),
    urgency: stale ? 'upcoming' : 'today',
    ask: ask || `Help me handle: ${title}`,
  }
}

function meetingEntry({ key, title, line, startsAt, attendees }: HeadsUp, now: number): Entry {
  return {
    id: `cal:${key}`,
    title: `Prep for ${title}`,
    subtitle: line,
    bucket: classifyBucket(title),
    urgency: Date.parse(startsAt) < now ? 'overdue' : 'today',
    quickWin: true,
    blocking: false,
    ask: buildMeetingPrepAsk({ title, startsAt, ...(attendees && { attendees }) }),
    source: 'calendar',
  }
}

/** What a job needs from the user, or when it runs next. */
function jobEntry(job: ScheduledJob, now: number): Entry[] {
  const { id, name, ask, pendingFileAction, lastRun, paused, pausedReason, nextRun } = job
  const common = { bucket: classifyBucket(`${name} ${ask}`), source: 'job' } as const
  if (pendingFileAction) {
    const { kind, from } = pendingFileAction
    return [
      {
        ...common,
        id: `job-file:${id}`,
        title: `Review proposed ${kind} for ${name}`,
        subtitle: from,
        urgency: 'today',
        quickWin: true,
        blocking: true,
        ask: `Review the proposed file ${kind} for routine "${name}"`,
      },
    ]
  }
  if (lastRun?.status === 'failed' || (paused && pausedReason === 'failures'))
    return [
      {
        ...common,
        id: `job-fail:${id}`,
        title: `Check failed routine: ${name}`,
        ...presentFields({ subtitle: cutCharsSafe(lastRun?.summary ?? '', SUMMARY_MAX) }),
        urgency: 'overdue',
        quickWin: false,
        blocking: true,
        ask: `Inspect why the "${name}" routine failed and help fix it.`,
      },
    ]
  const next = paused ? Number.NaN : Date.parse(nextRun ?? '')
  if (Number.isNaN(next)) return []
  const urgency = next <= now ? 'overdue' : calendarDays(now, next) === 0 ? 'today' : 'upcoming'
  return [
    {
      ...common,
      id: `job-next:${id}`,
      title: `Routine: ${name}`,
      urgency,
      quickWin: false,
      blocking: false,
      ask,
    },
  ]
}

const scoreOf = ({ urgency, blocking, quickWin }: Entry): number =>
  URGENCY_SCORES[urgency] + (blocking ? BLOCKING_SCORE : 0) + (quickWin ? QUICK_SCORE : 0)

function headlineOf(items: readonly PrioritizedTask[]): string {
  const [first] = items
  if (!first) return 'All clear right now. No urgent tasks queued.'
  const count = (wanted: Entry['urgency']) => items.filter(({ urgency }) => urgency === wanted).length
  const start = `Start with: ${first.title}`
  return count('overdue') > 0
    ? `${count('overdue')} overdue and ${count('today')} for today. ${start}`
    : `${countOf(items.length, 'prioritized task')} ready. ${start}`
}

/** Returns a function that lists what the user could do next, the most urgent first. */
export const createPrioritize =
  ({ openItems, headsUps, jobs, now = Date.now }: PrioritizeDeps) =>
  async (): Promise<PrioritizeResult> => {
    const generatedAt = now()
    const planned = await openItems().catch((error) => {
      console.warn('[jarn-plan] the open work could not be read:', error)
      return []
    })
    const meetings = headsUps().map((meeting) => meetingEntry(meeting, generatedAt))
    const announced = headsUps().map(({ startsAt }) => meetingKey(Date.parse(startsAt)))
    const entries = [
      // A meeting that was announced has its own entry.
      ...planned.filter(({ key }) => !announced.includes(key)).map(planEntry),
      ...meetings,
      ...jobs().flatMap((job) => jobEntry(job, generatedAt)),
    ]
    const byTitle = new Map<string, Entry>()
    for (const entry of entries) {
      const title = entry.title.trim().toLowerCase()
      if (!byTitle.has(title)) byTitle.set(title, entry)
    }
    const items = [...byTitle.values()]
      .map((entry) => ({ ...entry, score: scoreOf(entry) }))
      .sort((a, b) => b.score - a.score || a.title.localeCompare(b.title))
      .slice(0, MAX_PRIORITIZED_ITEMS)
    return { ok: true, generatedAt, headline: headlineOf(items), items }
  }
