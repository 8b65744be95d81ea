import { wantsExplanation } from '../../asks/ask-shapes.ts'
import { imperativeOf } from '../../asks/imperative.ts'
import { stripLeadFiller, stripRequestWords } from '../../asks/lead-ins.ts'
import { splitWhen } from '../../asks/times/when.ts'
import { hasVerbHead } from '../../asks/verbs.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import type { JobSchedule } from '../job-wording.ts'
import type { JobCommand, JobDraft } from '../scheduled-job.ts'
import { parseCron } from '../schedules/cron.ts'
import {
  parseOnceClockAt,
  parseOnceDelayMs,
  parseSchedule,
  withColonTimes,
} from '../schedules/schedule-phrases.ts'
import { fileJob } from './file-job.ts'
import { ONE_JOB, steering } from './steering.ts'
import { isCommand, isRemark, tidyTask } from './task-words.ts'

const MAX_ASK_CHARS = 2000
/** No schedule is longer: "every monday, wednesday and friday at half past nine in the morning". */
const MAX_SCHEDULE_WORDS = 14

const SCHEDULE_HEAD = phrase`
  ^(?:every|each|daily|nightly|hourly|weekdays|weekends|weekly|from|mon|tue|wed|thu|fri|sat|sun|on|in|at|today|tomorrow|tonight|this|next|cron|noon|midnight|\d)`
const CRON_LEAD = phrase`^(?:on )?(?:the )?(?:schedule|cron)(?: schedule| expression)? `

/** A reminder that repeats is a job; a single one is a timer or an item of the system's Reminders. */
const REMINDER = phrase`^(?:remind me|(?:tell|ping) me(?= to\b)|(?:set|create|add|make)(?: me)? an? (?:(?:recurring|repeating|daily|weekly) )?reminder(?: for me)?)\b`
const ABOUT_WHAT = phrase`\b(?:to|that|about)\b`
/** Timers, single reminders, alarms and appointments have their own places. */
const REMINDS = phrase`
  ^(?:(?:ping|alert|tell|notify) me (?:to|that|about)\b|(?:remind|wake) me\b|call with\b|
  (?:set|add|create|make|schedule|book|put|start|plan|arrange|reserve)\b.*\b(?:timers?|alarms?|reminders?|meetings?|events?|appointments?|
  calls?|calendar|tables?|flights?|tickets?|rooms?|lunch|dinner|party|block|slot|stand-?up|sync|countdown)\b)`
const ASKS_OF_HABITS = phrase`\b(?:how|what|when|where|which|who|why|whether)\b`
/** "Play a song for each day", "show my spending every month": the period belongs to the question. */
const TRAILING_ORDER = phrase`
  ^(?:check|summari[sz]e|brief|scan|triage|clean|tidy|back up|organi[sz]e|sort|monitor|watch|update|sync|run|email|send|
  read me|give me|tell me|let me know|review|prepare|draft|count|look|collect|empty|archive|rename|move|report|open|play)\b`

/** "Check my mail, and every evening plan my day" would need a second job. */
const SECOND_SCHEDULE = phrase`\b(?:and|then) (?:every|each) (?:other )?(?:day|morning|afternoon|evening|night|hour|week|month|year|(?:mon|tues|wednes|thurs|fri|satur|sun)day)`
/** A job has one time, no end and no exception. The planner's own jobs may "wait until the build ends". */
const MORE_TIMES = phrase`
  \b(?:except|(?<!\b(?:days|weeks|months|long)(?: is it| are left| left)? )(?:until|till)|unless|for (?:an?|one|two|three|\d+) (?:days?|weeks?|months?)|
  (?:and|then) (?:at (?:\d|noon|midnight)|in the (?:morning|afternoon|evening)|(?:on )?(?:tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day))|
  (?:and|then) .* in (?:an?|half an|\d+) (?:minutes?|hours?)$)`
/** "Open the daily", "email the team that lunch is every friday": the schedule belongs to the words before it. */
const UNFINISHED = phrase`^\S+$|\b(?:a|an|the|my|your|our|and|or|with|that|is|are|was|of|to|for|from|at|like|called)$`
const SAYS_SOMETHING = phrase`^(?:email|send|message|text|tell|let)\b.* (?:that|saying)\b`
/** "Check flights Monday to Friday" asks about these days. */
const ONLY_RANGE = phrase`^(?:from )?[a-z]+(?: to | through | ?- ?)[a-z]+$`

const JOB_LEAD = phrase`
  ^(?:set up|create|make|add|schedule|start|give me|I want|I need)(?: me)? an? (?:new )?(?:daily |weekly |hourly |nightly )?${ONE_JOB}
  (?: (?:to|that|which|for|where you)|[:,])? `

/** "A routine that summarises my mail" is to summarise it. */
const inBaseForm = (order: string, said: string): string =>
  order === said
    ? said
    : order.replace(/^(\w+?)s\b/, (word, verb: string) => (hasVerbHead(`${verb} it`) ? verb : word))

interface Reading {
  /** The text can only be about a job, so that a rare verb is no reason for doubt. */
  isExplicit?: boolean
  mayRemind?: boolean
  /** The user's own single reminders are timers. */
  mayRemindOnce?: boolean
}

/** A job has one schedule, so "every hour, only on weekdays, check the shop" is none. */
const hasOwnSchedule = (task: string): boolean =>
  task.split(/,|\bonly\b/i).some((part) => parseSchedule(part) !== null)

function isOrder(task: string, { isExplicit, mayRemind }: Reading): boolean {
  if (task.length < 3 || SECOND_SCHEDULE.test(task) || hasOwnSchedule(task)) return false
  if (REMINDER.test(task)) return mayRemind === true
  if (REMINDS.test(task) || isRemark(task)) return false
  return isExplicit || isCommand(task)
}

function scheduleOf(said: string, now: number): JobSchedule | null {
  const text = withColonTimes(said.toLowerCase().replace(/[\s,:;–—-]+$/, ''))
  const recurring = parseSchedule(text)
  if (recurring) return recurring
  const expr = text.replace(CRON_LEAD, '')
  if (expr !== text) return parseCron(expr) && { kind: 'cron', expr }
  const [, delay] = /^in (.+)$/.exec(text) ?? []
  const delayMs = delay ? parseOnceDelayMs(delay) : null
  const when = delay ? null : splitWhen(text.replace(',', ''))
  const at = delayMs === null ? when && parseOnceClockAt(when, now) : now + delayMs
  return at === null ? null : { kind: 'once', at: new Date(at).toISOString() }
}

const TIME = phrase`
  at (?:noon|midnight|(?:(?:half|quarter) (?:past|to) )?(?:\d{1,2}(?:[:.]\d\d)?|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)
  (?: ?[ap]\.?m\.?| o'clock)?)`
const LATE_TIMES = [phrase`^(remind me) (${TIME})( (?:to|about|that) .+)$`, phrase`^(.+) (${TIME})()$`]
/** In "remind Ben of the meeting at 3", the time belongs to the meeting. */
const HAS_OWN_TIME = phrase`(?<!\bto )\b(?:meetings?|calls?|events?|appointments?|lunch|dinner|breakfast|party|class|game|match|show|flights?|trains?|bus(?:es)?|
  stand[ -]?up|webinar|review|lesson|session|court|table|and|or|is|are|was|be|happens?|starts?|begins?|opens?|closes?|arrives?|leaves?)$`

/** "Every weekday summarise my mail at 8" says the time only after the task. */
function withLateTime(days: string, task: string): JobDraft | null {
  const [, before = '', time = '', after = ''] =
    LATE_TIMES.map((pattern) => pattern.exec(task)).find((match) => match !== null) ?? []
  const schedule = time && !HAS_OWN_TIME.test(before) && parseSchedule(`${days.replace(/,$/, '')} ${time}`)
  return schedule ? { ask: before + after, trigger: { kind: 'clock', schedule } } : null
}

/** "Every weekday at nine, summarise my mail", with or without the comma. */
function scheduleFirst(
  said: string,
  now: number,
  { isExplicit = false, mayRemind, mayRemindOnce = false }: Reading,
): JobDraft | null {
  if (!SCHEDULE_HEAD.test(said)) return null
  const words = said.split(' ')
  for (let at = Math.min(words.length - 1, MAX_SCHEDULE_WORDS); at > 0; at--) {
    const schedule = scheduleOf(words.slice(0, at).join(' '), now)
    if (!schedule) continue
    const task = tidyTask(words.slice(at).join(' '))
    const isApart = /[,:;–—-]$/.test(words[at - 1]!)
    const isSingle = schedule.kind === 'once'
    if (
      !isOrder(task, {
        isExplicit: isExplicit && isApart,
        mayRemind: mayRemind && (!isSingle || mayRemindOnce),
      })
    )
      return null
    const days = words.slice(0, at).join(' ')
    return withLateTime(days, task) ?? { ask: task, trigger: { kind: 'clock', schedule } }
  }
  return null
}

/** "Summarise my mail every weekday at nine". A single run is no job here: "book a table at 8" is about the table. */
function scheduleLast(said: string, reading: Reading): JobDraft | null {
  const words = said.split(' ')
  for (let at = Math.max(1, words.length - MAX_SCHEDULE_WORDS); at < words.length; at++) {
    const when = words.slice(at).join(' ')
    const schedule = parseSchedule(when)
    if (!schedule) continue
    const task = tidyTask(words.slice(0, at).join(' ').replace(/,$/, ''))
    if (UNFINISHED.test(task)) return null
    const { isExplicit, mayRemind } = reading
    const command = imperativeOf(task)
    const isPlain = !ASKS_OF_HABITS.test(task) && !SAYS_SOMETHING.test(command) && !ONLY_RANGE.test(when)
    const isMeant = isExplicit || mayRemind || (TRAILING_ORDER.test(command) && isPlain)
    return isMeant && isOrder(task, reading) ? { ask: task, trigger: { kind: 'clock', schedule } } : null
  }
  return null
}

/** "Remind me each Monday to send my timesheet", with the schedule in any place. */
function reminder(said: string, now: number, mayRemindOnce: boolean): JobDraft | null {
  const text = said.replace(REMINDER, 'remind me')
  if (!text.startsWith('remind me ')) {
    const draft = scheduleFirst(said, now, { mayRemind: true, mayRemindOnce })
    return draft && REMINDER.test(draft.ask)
      ? { ...draft, ask: draft.ask.replace(REMINDER, 'remind me') }
      : null
  }
  const words = text.split(' ')
  const about = words.findIndex((word) => ABOUT_WHAT.test(word))
  const schedule = about > 2 ? parseSchedule(words.slice(2, about).join(' ')) : null
  if (schedule)
    return { ask: `remind me ${words.slice(about).join(' ')}`, trigger: { kind: 'clock', schedule } }
  return about === 2 ? scheduleLast(text, { mayRemind: true }) : null
}

interface ParseOptions {
  now?: number
  /** The planner wrote the text to make a job. */
  isPlanned?: boolean
}

/** Reads an ask that makes, lists or steers jobs. Returns null for any other, and for a schedule that is not kept. */
export function parseJobAsk(
  ask: string,
  { now = Date.now(), isPlanned = false }: ParseOptions = {},
): JobCommand | null {
  if (ask.length > MAX_ASK_CHARS || wantsExplanation(ask)) return null
  const said = stripRequestWords(stripLeadFiller(ask))
  const steered = steering(said)
  if (steered) return steered
  const order = inBaseForm(said.replace(JOB_LEAD, ''), said)
  const isExplicit = isPlanned || order !== said
  const draft =
    reminder(said, now, isPlanned) ??
    fileJob(order) ??
    scheduleFirst(order, now, { isExplicit }) ??
    scheduleLast(order, { isExplicit: order !== said })
  return draft && (isPlanned || !MORE_TIMES.test(draft.ask)) ? { kind: 'create', draft } : null
}
