/*
 * Words what the user hears about their jobs: answers to a new or changed job, the list, the next
 * run, trial results and proposed file actions. These functions change nothing and take the
 * current time as an argument where they need it. The task is told back in Jarn's voice, so "my"
 * becomes "your". Several lines end with the words the user can say next.
 */
import { basename, dirname } from 'node:path'
import { isCommand } from '../../../shared/daily/job-asks/task-words.ts'
import { clockTime, describeTrigger, describeWhen } from '../../../shared/daily/job-wording.ts'
import type { PendingFileAction, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { finishedSentence } from '../../../shared/speech/tasks/summary-sentences.ts'
import { calendarDays } from '../../../shared/util/calendar-days.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { capitalised } from '../../../shared/util/words.ts'

const TOLD_BACK: Record<string, string> = {
  my: 'your',
  mine: 'yours',
  me: 'you',
  myself: 'yourself',
  i: 'you',
  "i'm": "you're",
  'i am': 'you are',
  "i've": "you've",
  "i'll": "you'll",
  "i'd": "you'd",
}
const OWN_WORDS_RE = new RegExp(phrase`\b(?:I am|I'(?:m|ve|ll|d)|my(?:self)?|mine|me|I)\b`, 'gi')
/** Words that keep their capital within a sentence. */
const NAME_RE = /^(?:[A-Z][A-Z0-9]|I\b)/

/** What the user asked for, as Jarn says it of itself: "summarize your unread email". */
export function taskInWords(ask: string): string {
  // "Summarize my unread email." loses its full stop, then its capital, and ends as "summarize
  // your unread email". A start such as "PDF" or a lone "I" keeps its capital at this step.
  const text = trimEndChars(ask.trim(), ' .!?')
  const small = NAME_RE.test(text) ? text : text.charAt(0).toLowerCase() + text.slice(1)
  // The curly apostrophe is made straight for the lookup, since the keys of the table use the
  // straight one. A form without an entry stays as written.
  return small.replace(OWN_WORDS_RE, (word) => TOLD_BACK[word.toLowerCase().replace('’', "'")] ?? word)
}

/** Quotes a task that is no English command, such as one in another language. */
const willDo = (ask: string, comma = ''): string =>
  isCommand(ask) ? `${comma} I'll ${taskInWords(ask)}.` : `: "${trimEndChars(ask, ' .!?')}".`

const promise = ({ trigger, ask }: ScheduledJob, now: number): string =>
  `Okay. ${capitalised(describeTrigger(trigger, now))}${willDo(ask)}`

/** For a job that is new or has a new task. */
export function createdLine(job: ScheduledJob, now: number): string {
  const { trigger, ask, confirmed } = job
  // Folder jobs and repeating ones promise the trigger, with the trial run added until the job is
  // confirmed. A single run goes on to the wording by time below.
  if (trigger.kind === 'folder' || trigger.schedule.kind !== 'once')
    return confirmed
      ? promise(job, now)
      : `${promise(job, now)} I'm doing a trial run now that changes nothing, and I'll show you what it would do before it goes live.`
  const at = Date.parse(trigger.schedule.at)
  // An unreadable time would turn the sums below into NaN, so the answer names no time.
  if (Number.isNaN(at)) return `Got it. I'll ${taskInWords(ask)} on schedule.`
  // Rounded to whole minutes: 90 seconds ahead gives 2, and 20 seconds gives 0. From 1 to 119 the
  // answer counts minutes and adds the clock time; outside that it describes the moment instead.
  const minutes = Math.round((at - now) / 60_000)
  if (minutes < 1 || minutes > 119) return `Got it. ${capitalised(describeWhen(at, now))}${willDo(ask, ',')}`
  const moment = new Date(at)
  const time = clockTime(moment.getHours(), moment.getMinutes())
  return `Got it. In ${minutes} minute${minutes === 1 ? '' : 's'} (at ${time})${willDo(ask, ',')}`
}

/** For a new job whose trial run could not start. */
export const withoutTrialLine = (job: ScheduledJob, now: number): string =>
  `${promise(job, now)} I couldn't start the trial run right now, so say "run the ${job.name} job" when you want to see it, then "keep it".`

/**
 * The first state that fits wins. Paused hides the rest, and a job not yet confirmed speaks of its
 * trial before any next run is looked at.
 */
function stateOf(job: ScheduledJob, now: number): string {
  const { trigger, lastRun, nextRun } = job
  if (job.paused) return job.pausedReason === 'failures' ? 'paused after failing' : 'paused'
  if (!job.confirmed) {
    if (!job.dryRunDone) return 'trial run in progress'
    // The trial is over here, so the last run tells whether there is something to keep or the
    // trial went wrong.
    return lastRun?.status === 'completed'
      ? 'waiting for you to keep it'
      : "off, because its trial run didn't work"
  }
  if (nextRun) return `next ${describeWhen(Date.parse(nextRun), now)}`
  if (trigger.kind === 'folder') return 'watching'
  return trigger.schedule.kind === 'once' && lastRun?.status === 'completed' ? 'completed' : 'on'
}

export function listLine(jobs: readonly ScheduledJob[], now: number): string {
  if (jobs.length === 0)
    return 'You have no scheduled jobs. Say something like "every weekday at 9, summarize my unread email" to make one.'
  const parts = jobs.map((job) => `"${job.name}", ${describeTrigger(job.trigger, now)}, ${stateOf(job, now)}`)
  return `You have ${jobs.length === 1 ? 'one job' : `${jobs.length} jobs`}: ${parts.join('; ')}.`
}

const DAYS_OF_WEEK = 7

/** Empty for a clock job without a next run. */
export function nextRunLine({ trigger, nextRun }: ScheduledJob, now: number): string {
  if (trigger.kind === 'folder') return `I'm watching ${trigger.folder} while your Mac is awake.`
  if (!nextRun) return ''
  const at = new Date(nextRun)
  // Day 0 is today and 1 is tomorrow. Days 2 to 6 are named by weekday alone; from 7 on the
  // weekday would be ambiguous, so the date is added.
  const days = calendarDays(now, at.getTime())
  const day =
    ['today', 'tomorrow'][days] ??
    at.toLocaleDateString(
      'en-US',
      days < DAYS_OF_WEEK ? { weekday: 'long' } : { month: 'long', day: 'numeric', weekday: 'long' },
    )
  // Full hours lose their zeros, so 9:00 is said as 9 while 9:30 stays.
  return `Next run ${day} at ${clockTime(at.getHours(), at.getMinutes()).replace(':00', '')}.`
}

function proposalLine({ kind, from, to }: PendingFileAction): string {
  const [name, newName] = [basename(from), basename(to)]
  if (kind === 'rename') return `I'd rename ${name} to ${newName}.`
  return `I'd move ${name} to ${dirname(to)}${newName === name ? '' : ` as ${newName}`}.`
}

export const fileActionLine = (action: PendingFileAction): string =>
  `${proposalLine(action)} Say "do the ${action.kind}" to do it.`

/**
 * Joins what the trial found, the file action it proposes and how to keep the job. Without a
 * proposal the null is filtered out, so no gap is left.
 */
export const trialDoneLine = (
  { trigger }: ScheduledJob,
  text: string,
  proposed: PendingFileAction | null,
  now: number,
): string =>
  [text, proposed && proposalLine(proposed), `Say "keep it" to let it run ${describeTrigger(trigger, now)}.`]
    .filter(Boolean)
    // The last entry of a list ends with its line.
    .join(text.includes('\n') ? '\n' : ' ')

export const trialFailedLine = ({ name }: ScheduledJob, why: string): string =>
  `The trial run didn't work: ${finishedSentence(why)} Say "run the ${name} job" to try it again.`

export const pausedForFailuresLine = ({ name, failures }: ScheduledJob): string =>
  `I paused "${name}" because it failed ${failures} times in a row. Say "resume the ${name} job" to turn it back on.`
