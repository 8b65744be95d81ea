/*
 * Says what a task came to and tags that speech for routing. Both go by `taskStanding`, with
 * `fellShort` correcting a standing that sounds better than the result was. `outcomeGist`
 * condenses the task's own text, and `backgroundOutcomeSpeech` sets the gist among fixed words
 * that depend on the standing, or uses a fixed line when there is no gist.
 */
import { fellShort, type TaskStanding, taskStanding } from '../../tasks/standing.ts'
import { TABLE_ROW_RE } from '../markdown.ts'
import { resultSpeech } from '../result-speech.ts'
import { splitSentences } from '../sentences.ts'
import type { SpeechTag, SpeechTaskState } from '../speech-tag.ts'
import type { SpokenTask } from './spoken-task.ts'
import { summarizeStackTrace } from './stack-trace.ts'
import {
  clauseCut,
  collapseRepeats,
  finishedSentence,
  goalFirst,
  listContinuation,
  mergeListSentences,
} from './summary-sentences.ts'

/**
 * Paused shares a state with running, so neither counts as ended. The `Record` type demands an
 * entry for each standing.
 */
const SPEECH_STATES: Record<TaskStanding, SpeechTaskState> = {
  queued: 'queued',
  running: 'dispatched',
  paused: 'dispatched',
  asks: 'needs-help',
  unapplied: 'verified',
  applied: 'verified',
  done: 'verified',
  'partly done': 'failed',
  failed: 'failed',
  stopped: 'failed',
  'to be checked': 'uncertain',
}

export function backgroundSpeechTag(task?: SpokenTask | null): SpeechTag {
  const standing = task && taskStanding(task)
  // Unapplied changes normally count as verified, but not when the task fell short of its goal.
  // Without a task there is no state, and the tag becomes a plain routed answer.
  const taskState =
    standing && (standing === 'unapplied' && fellShort(task) ? 'failed' : SPEECH_STATES[standing])
  // `needs-help` counts as terminal here, so a task that asks something takes the completion route
  // as well.
  const isTerminal = taskState && taskState !== 'queued' && taskState !== 'dispatched'
  return {
    ...(isTerminal
      ? { route: 'task-completion', kind: 'completion' }
      : { route: 'routed-answer', kind: 'answer' }),
    ...(taskState && { taskState }),
    ...(task?.id && { taskId: `bg:${task.id}` }),
  }
}

const MAX_SENTENCES = 2
const MAX_SENTENCE_WORDS = 28
/** Only the start of a report is spoken, so the rest is not read. */
const MAX_TEXT_CHARS = 4000

/** What a task that has ended came to, in at most two sentences; empty when its result has none. */
export function outcomeGist({
  spokenSummary,
  summary,
  error,
}: Pick<SpokenTask, 'spokenSummary' | 'summary' | 'error'>): string {
  const text = spokenSummary || summary || error || ''
  // The cut comes first, so that the later steps work on a bounded text.
  const report = resultSpeech(summarizeStackTrace(text.slice(0, MAX_TEXT_CHARS).replace(TABLE_ROW_RE, '')))
  // Each line is closed as a sentence before the split; otherwise a list item without a full stop
  // would run into the next line.
  const [first, ...rest] = collapseRepeats(report.split('\n').map(finishedSentence).flatMap(splitSentences))
  if (!first) return ''
  return [mergeListSentences(first, rest), ...rest.slice(listContinuation(first, rest).length)]
    .slice(0, MAX_SENTENCES)
    .map((sentence) => clauseCut(goalFirst(sentence), MAX_SENTENCE_WORDS))
    .join(' ')
}

const SAYS_FAILED_RE = /\b(?:failed|couldn['’]t|could not|unable)\b/i

/** Words what a task came to. One that reached less than its goal always says so, whatever its own summary claims. */
export function backgroundOutcomeSpeech(task: SpokenTask): { spoken: string } {
  const standing = taskStanding(task)
  const gist = outcomeGist(task)
  // Left out when `success` is `failed`, because then no part can be claimed as done.
  const short = fellShort(task) && task.success !== 'failed' ? 'I got part of it done.' : ''
  const parts: Record<TaskStanding, string[]> = {
    asks: [finishedSentence(resultSpeech(task.question ?? '')) || gist || 'I need your answer to go on.'],
    failed: [SAYS_FAILED_RE.test(gist) ? '' : "That didn't work.", gist],
    stopped: [/^I(?:['’]ve)? stopped\b/.test(gist) ? '' : 'I stopped before finishing.', gist],
    unapplied: [short, gist, "The changes are ready for you to review, and I haven't applied them."],
    'partly done': [short, gist],
    'to be checked': [gist, 'Please check whether the last change went through.'],
    applied: [gist || "It's done."],
    done: [gist || "It's done."],
    queued: [gist || "I'm still working on it."],
    running: [gist || "I'm still working on it."],
    paused: [gist || "I'm still working on it."],
  }
  return { spoken: parts[standing].filter(Boolean).join(' ') }
}
