import { describeTrigger } from '../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { normText } from '../../../shared/util/norm-text.ts'

const FILLERS = new Set(
  `a an the my your our this that these those it its one ones job jobs routine routines automation automations scheduled
  schedule recurring task tasks for of to in on at by and or which what about called named when i me you doing running do
  does every each again please new last`.split(/\s+/),
)
/** Long enough to tell words apart, short enough for "summary" and "summarize" to be one. */
const STEM_CHARS = 6

const stemOf = (word: string): string =>
  word
    .replace(/^e?mails?$/, 'mail')
    .replace(/(?<=\w{3})s$/, '')
    .slice(0, STEM_CHARS)

/** The words of a text that can tell one job from another. */
export const jobWords = (text: string): string[] =>
  normText(text.replace(/e-mail/gi, 'email'))
    .split(' ')
    .filter((word) => word && !FILLERS.has(word))
    .map(stemOf)

const PARTS_OF_DAY = ['night', 'morning', 'afternoon', 'evening']

function wordsOf({ name, ask, trigger }: ScheduledJob): Set<string> {
  const when =
    trigger.kind === 'folder' ? `${trigger.folder} ${trigger.label ?? ''}` : describeTrigger(trigger)
  const schedule = trigger.kind === 'clock' ? trigger.schedule : undefined
  const part = schedule?.kind === 'daily' ? PARTS_OF_DAY[Math.floor(schedule.hour / 6)] : ''
  return new Set(jobWords(`${name} ${ask} ${when} ${part}`))
}

/** Whether the reference says nothing else than the job does, and more than the part of the day. */
export function isCalled(job: ScheduledJob, ref: string): boolean {
  const own = wordsOf(job)
  const said = jobWords(ref)
  const parts = PARTS_OF_DAY.map(stemOf)
  return said.every((word) => own.has(word)) && said.some((word) => !parts.includes(word))
}

/** Returns the jobs that share the most words with the reference; several when they fit equally well. */
export function findJobs(jobs: readonly ScheduledJob[], ref: string): ScheduledJob[] {
  const said = jobWords(ref)
  const scored = jobs.map((job) => {
    const own = wordsOf(job)
    return { job, score: said.filter((word) => own.has(word)).length }
  })
  const best = Math.max(0, ...scored.map(({ score }) => score))
  return best === 0 ? [] : scored.filter(({ score }) => score === best).map(({ job }) => job)
}
