/*
 * Turns a background task into the spoken answer to how it is getting on. `taskStanding` picks the
 * wording: a waiting task gives its question or a hint, a task that came to a result gives a
 * report, and a running one is described by its activity, or else by its last step and its page.
 * Free text from the task goes through `sentence` or `clause` first, which make it plain, clip it
 * and settle its closing mark. Nothing here keeps state, and the clock is read only when the
 * caller passes no `now`.
 */
import { taskDisplayTitle } from '../../asks/display-title.ts'
import { taskStanding } from '../../tasks/standing.ts'
import { parseJson, textOr } from '../../util/json.ts'
import { wholeWords } from '../../util/phrase-pattern.ts'
import { siteHost } from '../../util/site-host.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { countOf } from '../../util/words.ts'
import { spokenFullAnswer } from '../full-answer.ts'
import { toPlainText } from '../plain-text.ts'
import { clipAtSentence } from '../spoken-budget.ts'
import { stripUrls } from '../urls.ts'
import { pasteLine } from './peek-line.ts'
import type { SpokenTask } from './spoken-task.ts'
import { finishedSentence } from './summary-sentences.ts'

/**
 * A page title over this length is left out whole, not cut, and the site's host is then said
 * alone.
 */
const MAX_TITLE_CHARS = 60
const MAX_ACTIVITY_CHARS = 140
const MAX_SENTENCE_CHARS = 240

/** A step's output may be cut off, so its fields are read without parsing it whole. */
const URL_FIELD_RE = /"url"\s*:\s*("http(?:[^"\\]|\\.){0,596}")/
/**
 * The group captures the quotes too, so `fieldOf` can hand `parseJson` a complete JSON string and
 * get its escapes decoded. A value that is cut off before its closing quote doesn't match.
 */
const TITLE_FIELD_RE = /"title"\s*:\s*("(?:[^"\\]|\\.){0,200}")/
const fieldOf = (pattern: RegExp, output: string) => textOr(parseJson(pattern.exec(output)?.[1] ?? ''), '')

/** Returns the web page that a task is on. */
export function taskCurrentPage({
  resources = [],
  steps = [],
}: SpokenTask): { url: string; title: string } | undefined {
  // A running browser comes before any step, and the one listed last wins. A resource without a
  // web address is passed over.
  const browser = resources.findLast(
    ({ kind, status, url = '' }) => kind === 'browser' && status === 'running' && /^https?:/i.test(url),
  )
  if (browser) return { url: browser.url!, title: browser.title ?? '' }
  // The newest step is tried first, on a copy, so the task's own order stays. The `url` field in
  // the output beats an address in the label. The title is read from the same step as the address,
  // so the two belong together.
  for (const { command, label, output = '' } of steps.toReversed()) {
    const url = command === 'browser' && (fieldOf(URL_FIELD_RE, output) || /https?:\/\/\S+/.exec(label)?.[0])
    if (url) return { url, title: fieldOf(TITLE_FIELD_RE, output) }
  }
  return undefined
}

/**
 * One closing mark is taken off because callers put the name in the middle of a line, as in "Fix
 * the cart is done."
 */
export const backgroundTaskJobName = ({ title, goal }: Pick<SpokenTask, 'title' | 'goal'>): string =>
  taskDisplayTitle(title || goal || '').replace(/[.!?]$/, '')

/** The job name as it reads inside a sentence. A name keeps its capital, unless the user wrote it without one. */
export function jobInSentence(task: Pick<SpokenTask, 'title' | 'goal'>): string {
  const job = backgroundTaskJobName(task)
  const [first = ''] = /^[\p{L}'’]+/u.exec(job) ?? []
  // Looks up how the user wrote the first word. With the job "Fix the cart" and the goal "please
  // fix the cart", the match is "fix", so the name becomes "fix the cart". A job that starts with
  // "I" or with a digit stays as it is.
  const said =
    first && !/^I\b/.test(job) ? wholeWords(first).exec(task.goal || task.title || '')?.[0] : undefined
  return said === first.toLowerCase() ? said + job.slice(first.length) : job
}

/**
 * The text is made plain before it is clipped, so markup doesn't use up the cap. The closing mark
 * comes last, so that a clipped text gets one too.
 */
const sentence = (text: string, cap = MAX_SENTENCE_CHARS) =>
  finishedSentence(clipAtSentence(toPlainText(text), cap))
/** "Reading cart.js" begins a line of its own; here it goes on with one. */
const clause = (text: string) =>
  trimEndChars(sentence(text, MAX_ACTIVITY_CHARS), '.!?…').replace(/^[A-Z](?=[a-z]+ing\b)/, (first) =>
    first.toLowerCase(),
  )

function placeOf(task: SpokenTask): string {
  const { url = '', title = '' } = taskCurrentPage(task) ?? {}
  // A part that is empty or too long is dropped together with the " on " that would join it.
  return [title.length <= MAX_TITLE_CHARS && title, siteHost(url)].filter(Boolean).join(' on ')
}

/**
 * The result follows "still working, ", so each branch gives a clause without a closing mark. An
 * activity is used alone. A step's label loses its addresses, since `placeOf` already names the
 * site.
 */
function doingOf(task: SpokenTask): string {
  if (task.activity) return clause(task.activity)
  const action = clause(stripUrls(task.steps?.at(-1)?.label ?? ''))
  const place = placeOf(task)
  if (action) return place ? `${action}, ${place}` : action
  return place ? `on ${place}` : 'getting started'
}

function progressOf({ steps = [], createdAt = '' }: SpokenTask, now: number): string {
  if (steps.length === 0) return ''
  // Rounds to the nearest minute: 80 seconds give 1 minute, and 29 seconds give "less than a
  // minute". The text starts with a space because it is joined directly to a full stop.
  const minutes = Math.round((now - Date.parse(createdAt)) / 60_000)
  return ` ${countOf(steps.length, 'step')} so far, ${minutes >= 1 ? countOf(minutes, 'minute') : 'less than a minute'} in.`
}

/** Says how a task is getting on. `others` is the number of other tasks that run. */
export function taskCheckInLine(task: SpokenTask, { now = Date.now(), others = 0 } = {}): string {
  const job = backgroundTaskJobName(task)
  // Only the queued, asking, paused and running lines end with this; the others are about the task
  // alone.
  const tail =
    others > 0 ? ` ${others === 1 ? 'One other task is' : `${others} other tasks are`} running too.` : ''
  // A function, so the report is put together only for the standings that use it. The paste line
  // goes first, before a result that may be long.
  const report = () =>
    [
      pasteLine(task),
      sentence(spokenFullAnswer(task.spokenSummary || task.summary || '') || 'Its result is on its card'),
    ]
      .filter(Boolean)
      .join(' ')
  const fails = task.failedCheck ? ', and a check still fails' : ''
  // There is no default case, so under strict null checks a new standing without its own line
  // fails to compile.
  switch (taskStanding(task)) {
    case 'queued':
      return `${job} is queued and starts in a moment.${tail}`
    case 'asks':
      return `${job} is waiting on you: ${sentence(task.question || task.summary || 'it has a question')}${tail}`
    case 'paused':
      // A summary that is just "Paused" would repeat the words before it, so the hint about the
      // card takes its place.
      return `${job} is paused. ${sentence((task.summary !== 'Paused' && task.summary) || 'Resume it from its card')}${tail}`
    case 'unapplied':
      return `${job} has ended, but its changes are not in your project yet${fails}. ${report()}`
    case 'applied':
      return `${job} is done, and its changes are in your project${fails}. ${report()}`
    case 'done':
      return `${job} is done. ${report()}`
    case 'partly done':
      return `${job} has ended, but ${task.failedCheck ? 'a check still fails' : 'only a part of it is done'}. ${report()}`
    case 'to be checked':
      return `${job} has stopped, and I'm not sure that its last change went through: please check it. ${report()}`
    case 'failed':
      return `${job} stopped: ${sentence(task.error || task.spokenSummary || task.summary || 'it hit a problem')}`
    case 'stopped':
      return `${job} was stopped.`
    case 'running':
      return `${job}: still working, ${doingOf(task)}.${progressOf(task, now)}${tail}`
  }
}
