/*
 * Builds the gallery samples of the today page, and of panels with meetings and timers. Each
 * `play` function acts as the main process: it registers answers to the calls of the page, and
 * those for the panels also emit events. `playToday` gives the usual day, `playFull` builds on it
 * with long texts, and `playEmpty` answers with no priorities. Meetings, timers and copied texts
 * are dated relative to the current time, while the next runs of the jobs are fixed dates.
 */
import type { ClipboardItem } from '../../../src/shared/daily/clipboard.ts'
import type { HeadsUp } from '../../../src/shared/daily/meetings.ts'
import type { PrioritizedTask, PrioritizeResult } from '../../../src/shared/daily/priorities.ts'
import { ROUTINE_PRESETS } from '../../../src/shared/daily/routine-presets.ts'
import type { RoutinePresetView } from '../../../src/shared/daily/routines.ts'
import type { ScheduledJob } from '../../../src/shared/daily/scheduled-job.ts'
import type { TimerSnapshot } from '../../../src/shared/daily/timers/quick.ts'
import { DAILY_IPC } from '../../../src/shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { JOBS_IPC } from '../../../src/shared/ipc/jobs.ts'
import { type Main, openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const { background } = IPC_DOMAIN
/**
 * A negative number gives a time in the past. The result is in milliseconds, so the meetings turn
 * it into an ISO string themselves.
 */
const inMinutes = (minutes: number) => Date.now() + minutes * 60_000

/**
 * The title doubles as id and ask. Tasks that share a title need ids of their own, as in
 * `playFull`.
 */
const task = (fields: Partial<PrioritizedTask> & { title: string }): PrioritizedTask => ({
  id: fields.title,
  bucket: 'work',
  urgency: 'today',
  blocking: false,
  quickWin: false,
  ask: fields.title,
  source: 'plan-day',
  score: 1,
  ...fields,
})

/**
 * The headline is fixed text and has to agree with the items: one is overdue, two have the default
 * `today`, and the upcoming one is not counted.
 */
const PRIORITIES: PrioritizeResult = {
  ok: true,
  generatedAt: 0,
  headline: '1 overdue and 2 for today. Start with: Answer whether the migration may run',
  items: [
    task({
      title: 'Answer whether the migration may run',
      subtitle: 'billing: waits since yesterday',
      urgency: 'overdue',
    }),
    task({
      title: 'Push the three commits of storefront',
      subtitle: 'storefront: they are only on this Mac',
    }),
    task({ title: 'Prep for Design review', subtitle: 'Design review starts in 5 minutes.' }),
    task({ title: 'Book the dentist', bucket: 'personal', urgency: 'upcoming' }),
  ],
}

/**
 * The text is also the id, so no two entries may have the same text.
 */
const copied = (text: string, fields: Partial<ClipboardItem> = {}): ClipboardItem => ({
  id: text,
  text,
  preview: text,
  category: 'text',
  pinned: false,
  copiedAt: inMinutes(-3),
  ...fields,
})

/**
 * One entry for each of four categories. The pinned one was copied 3000 minutes ago, so two days
 * and two hours, and the others three minutes ago.
 */
const CLIPBOARD = [
  copied('Larkspur Goods, 14 Mill Lane, Bristol', { pinned: true, copiedAt: inMinutes(-3000) }),
  copied('https://larkspur-goods.com/orders/2841?view=packing', { category: 'url' }),
  copied('const total = lines.reduce((sum, line) => sum + line.price, 0)', { category: 'code' }),
  copied('/Users/ada/code/storefront/src/cart/totals.ts', { category: 'path' }),
]

/**
 * A job is confirmed and has had its dry run unless `fields` says otherwise. The id is the name,
 * but an id in `fields` wins.
 */
const jobOf = (
  fields: Partial<ScheduledJob> & Pick<ScheduledJob, 'name' | 'ask' | 'trigger'>,
): ScheduledJob => ({
  id: fields.name,
  createdAt: '',
  updatedAt: '',
  runs: [],
  failures: 0,
  paused: false,
  dryRunDone: true,
  confirmed: true,
  askFirst: false,
  ...fields,
})

/**
 * Months count from 0, so the next run is on 5 March 2027 at 16:00 local time. The summary has
 * line breaks, to show a result of several lines.
 */
const OWN_JOB = jobOf({
  name: 'Watch the prices of the supplier',
  ask: 'Check the prices on larkspur-goods.com and send them to mia@example.com',
  trigger: { kind: 'clock', schedule: { kind: 'interval', everyMinutes: 120 } },
  nextRun: new Date(2027, 2, 5, 16).toISOString(),
  lastRun: {
    id: 'r',
    status: 'completed',
    startedAt: '',
    dryRun: false,
    summary: 'Two prices have changed:\nOak crate, now 12.40\nTwine, now 3.10\nThe others are as before.',
  },
  offeredGrant: { classId: 'job:a', effect: 'send', destination: 'mia@example.com', maxRung: 4 },
})
/**
 * Lacks the destination, which each use in `playFull` adds.
 */
const GRANT = { id: 'g', classId: 'job:b', effect: 'send', maxRung: 4, grantedAt: '' }

/**
 * Follows the order of the presets: moving one in `ROUTINE_PRESETS` changes which of them is set
 * up, unconfirmed or paused here.
 */
const VIEWS = ROUTINE_PRESETS.map((preset, index): RoutinePresetView => {
  // Only the first three presets have a job. This also keeps the index within the three states
  // below.
  if (index > 2) return { preset, job: null, enabled: false, running: false }
  // In order: set up under a name of its own, tried in a dry run but not confirmed, and paused
  // after failures. `as const` keeps the literal types, which would otherwise widen to `string`
  // and no longer fit a job.
  const state = [
    {
      name: 'Tell me my meetings and the news',
      presetId: preset.id,
      nextRun: new Date(2027, 2, 5, 8, 30).toISOString(),
    },
    {
      confirmed: false,
      lastRun: {
        id: 'r',
        status: 'completed' as const,
        startedAt: '',
        dryRun: true,
        summary:
          'Two meetings are left: Design review at 3 PM and a call with Mia at 4:30 PM. Nothing is blocked.',
      },
    },
    { paused: true, pausedReason: 'failures' as const },
  ][index]
  // `state` comes last, so the first job takes its own name instead of the title of the preset,
  // and its id with it.
  const job = jobOf({ name: preset.title, ask: preset.ask, trigger: preset.trigger, ...state })
  // Depends on the pause alone: the second job counts as enabled although it is not confirmed.
  return { preset, job, enabled: !job.paused, running: false }
})

/**
 * The line says 5 minutes in plain text, so it has to change together with `startsAt`.
 */
const MEETING: HeadsUp = {
  key: 'a',
  title: 'Design review',
  line: 'Design review starts in 5 minutes.',
  startsAt: new Date(inMinutes(5)).toISOString(),
  joinUrl: 'https://example.zoom.us/j/1',
  attendees: ['Mia', 'Robin', 'Sam', 'Tess'],
}

/** Two meetings at once, and titles that others wrote without thinking of a narrow card. */
const CLASHING: HeadsUp[] = [
  {
    key: 'b',
    title: 'Quarterly planning with the storefront, billing and packing teams (bring numbers)',
    line: '',
    startsAt: new Date(inMinutes(-2)).toISOString(),
    joinUrl: 'https://example.zoom.us/j/2',
    attendees: ['Maximiliane Oberhuber', 'Robin', 'Sam'],
  },
  { key: 'c', title: 'Dentist', line: '', startsAt: new Date(inMinutes(1)).toISOString() },
]

const LONG =
  'Answer whether the migration of the orders table may run before the warehouse has closed its books'

/** Long texts, and more of them than usual. */
function playFull(main: Main): void {
  // Runs first, since the priorities and the jobs are answered again below. The clipboard and the
  // routines stay those of the usual day.
  playToday(main)
  // All twelve share one title, so the index serves as the id. Three are overdue and nine are for
  // today, as the headline below says.
  const items = Array.from({ length: 12 }, (_, index) =>
    task({ id: String(index), title: LONG, subtitle: LONG, urgency: index < 3 ? 'overdue' : 'today' }),
  )
  main.answer(background, DAILY_IPC.prioritize, () => ({
    ...PRIORITIES,
    headline: `3 overdue and 9 for today. Start with: ${LONG}`,
    items,
  }))
  // Five copies without a space between them, so each seam forms one longer word.
  const run = { id: 'r', status: 'completed' as const, startedAt: '', dryRun: true, summary: LONG.repeat(5) }
  // Takes its id from `OWN_JOB` in spite of the new name. That is why the second job sets `kept`:
  // the two would otherwise share an id.
  const job = jobOf({ ...OWN_JOB, name: LONG, confirmed: false, lastRun: run })
  // The second job clears the offer it gets from `OWN_JOB` and has two standing grants instead, so
  // the list shows an offered permission beside given ones.
  main.answer(background, JOBS_IPC.list, () => [
    job,
    {
      ...OWN_JOB,
      id: 'kept',
      name: LONG,
      offeredGrant: undefined,
      standingGrants: [
        { ...GRANT, destination: 'mia@example.com' },
        { ...GRANT, id: 'h', destination: 'orders-and-returns@warehouse.example.com' },
      ],
    },
  ])
}

/** Before anything was set up. */
function playEmpty(main: Main): void {
  // Only the priorities are answered here. The clipboard, the routines and the jobs get no answer
  // from this function.
  main.answer(background, DAILY_IPC.prioritize, () => ({
    ok: true,
    generatedAt: 0,
    headline: 'All clear right now. No urgent tasks queued.',
    items: [],
  }))
}

function playToday(main: Main): void {
  main.answer(background, DAILY_IPC.prioritize, () => PRIORITIES)
  main.answer(background, DAILY_IPC.clipboardList, () => CLIPBOARD)
  main.answer(background, DAILY_IPC.routinesList, () => VIEWS)
  main.answer(background, JOBS_IPC.list, () => [OWN_JOB])
}

/** With a meeting that starts soon and a running focus session. */
function playLive(main: Main): void {
  // One reading of the clock for all timers, so that their distances are exact.
  const now = Date.now()
  // 25 minutes long with 1,458,500 ms to go, so 24 minutes and 18.5 seconds: the session has been
  // running for 41.5 seconds.
  const timer = { id: 't', durationMs: 1_500_000, createdAt: now, dueAt: now + 1_458_500 }
  // The focus timer appears both in the list and as the timer of the pomodoro. The ended one
  // copies it, with its own id and label, and was due a minute ago.
  const timers: TimerSnapshot = {
    timers: [timer],
    ended: [{ ...timer, id: 'ended', label: 'Pasta', dueAt: now - 60_000, tellingAt: now - 60_000 }],
    pomodoro: { active: true, phase: 'work', workMin: 25, breakMin: 5, timer },
  }
  main.answer(background, DAILY_IPC.timerState, () => timers)
  main.answer(background, DAILY_IPC.headsUpsList, () => [MEETING])
  // The meeting is also the answer to the list call above, so it is there both for code that asks
  // and for code that listens.
  main.emit(background, DAILY_IPC.headsUpEvent, [MEETING])
  main.emit(background, 'jarn:operations:update', {
    operations: [],
    outcomes: [],
    available: 0,
    delivered: 0,
  })
}

function playEndedTimers(main: Main): void {
  const now = Date.now()
  const ended = ['stretch', undefined].map((label, index) => {
    // The first timer ends right now and the second ended 420,000 ms ago, so seven minutes. The
    // second has no label, which covers a timer without a name.
    const dueAt = now - index * 420_000
    return { id: String(index), label, durationMs: 60_000, createdAt: now, dueAt, tellingAt: dueAt }
  })
  // Without `as const`, `phase` would be a plain `string` and not fit the type of the snapshot.
  const pomodoro = { active: false, phase: 'idle', workMin: 25, breakMin: 5, timer: null } as const
  main.answer(background, DAILY_IPC.timerState, () => ({ timers: [], ended, pomodoro }))
  main.emit(background, 'jarn:operations:update', {
    operations: [],
    outcomes: [],
    available: 0,
    delivered: 0,
  })
}

/**
 * Positions count from 1, among siblings with the same tag. The element at that position must also
 * have `aria-expanded`, or nothing matches.
 */
const tool = (position: number) => `[aria-label="Quick tools"] [aria-expanded]:nth-of-type(${position})`

export const TODAY: Record<string, Sample> = {
  'panel meeting and focus': { events: playLive },
  'panel two ended timers': { events: playEndedTimers },
  'panel two meetings': { events: (main) => main.emit(background, DAILY_IPC.headsUpEvent, CLASHING) },
  'page today': openPage('today', playToday),
  'page today full': openPage('today', playFull),
  'page today empty': openPage('today', playEmpty),
  'page today timer': openPage('today', playToday, [tool(2)]),
  'page today clipboard': openPage('today', playToday, [tool(3)]),
}
