import { type StandingFacts, taskStanding } from '../../tasks/standing.ts'
import { awaitsPaste } from '../../tasks/states.ts'
import type { BackgroundTask } from '../../tasks/task.ts'
import { resultSpeech } from '../result-speech.ts'
import { splitSentences } from '../sentences.ts'
import { outcomeGist } from './outcome.ts'
import { type SignInPrompt, signInQuestionLine } from './sign-in.ts'
import { finishedSentence } from './summary-sentences.ts'

const NAME_CHARS = 40
const RESULT_CHARS = 120

/** Tells where the result still goes. Whoever looks there too early would think that the task has failed. */
export const pasteLine = (task: Parameters<typeof awaitsPaste>[0]): string =>
  awaitsPaste(task) ? `Its result goes into ${task.deliver!.display} once you pause.` : ''

const fits = (text: string | undefined): text is string =>
  text !== undefined && text !== '' && text.length <= RESULT_CHARS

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
  const standing = taskStanding(task)
  switch (standing) {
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
      return fits(result)
        ? `${finishedSentence(result)} The changes in ${name} wait for “Apply”.`
        : `${name} finished. Its changes wait for “Apply”.`
    }
    case 'paused':
      return `${name} is paused.`
    default: {
      // Work without a project or a place for its result has nothing to show but what it found.
      const isAnswer = standing === 'done' && !task.projectName?.trim() && !task.deliver
      const gist = isAnswer ? outcomeGist(task) : ''
      const answer = [gist, splitSentences(gist)[0]].find(fits)
      return answer ?? [`${name} finished.`, pasteLine(task)].filter(Boolean).join(' ')
    }
  }
}
