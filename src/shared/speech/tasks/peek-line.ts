import { type StandingFacts, taskStanding } from '../../tasks/standing.ts'
import { awaitsPaste } from '../../tasks/states.ts'
import type { BackgroundTask } from '../../tasks/task.ts'
import { resultSpeech } from '../result-speech.ts'
import { splitSentences } from '../sentences.ts'
import { type SignInPrompt, signInQuestionLine } from './sign-in.ts'
import { finishedSentence } from './summary-sentences.ts'

const NAME_CHARS = 40
const RESULT_CHARS = 120

/** Tells where the result still goes. Whoever looks there too early would think that the task has failed. */
export const pasteLine = (task: Parameters<typeof awaitsPaste>[0]): string =>
  awaitsPaste(task) ? `Its result goes into ${task.deliver!.display} once you pause.` : ''

/** Returns the line with which the closed island reports a background task that ended or waits. */
export function backgroundPeekLine(
  task: StandingFacts & {
    projectName?: string
    signIn?: SignInPrompt
    summary?: string
    spokenSummary?: string
  } & Pick<BackgroundTask, 'deliver' | 'delivered'>,
): string {
  const name = task.projectName?.trim().slice(0, NAME_CHARS) || 'A background task'
  switch (taskStanding(task)) {
    case 'asks':
      return task.signIn ? signInQuestionLine(task.signIn) : `${name} is waiting on you.`
    case 'failed':
      return `${name} did not finish.`
    case 'partly done':
      return `${name} finished a part of its work.`
    case 'to be checked':
      return `${name} needs a result check.`
    case 'unapplied': {
      const [result] = splitSentences(resultSpeech(task.spokenSummary || task.summary || ''))
      return result && result.length <= RESULT_CHARS
        ? `${finishedSentence(result)} The changes in ${name} wait for “Apply”.`
        : `${name} finished. Its changes wait for “Apply”.`
    }
    case 'paused':
      return `${name} is paused.`
    default:
      return [`${name} finished.`, pasteLine(task)].filter(Boolean).join(' ')
  }
}
