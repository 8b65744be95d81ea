import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { normalizeAsk } from '../../../shared/asks/normalize-ask.ts'
import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { BUDGET_QUESTION } from '../../../shared/crews/crew-task.ts'
import { parseJobAsk } from '../../../shared/daily/job-asks/parse-job-ask.ts'
import { nameWords } from '../../../shared/ranking/words.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { readReply, yesOrNo } from '../../../shared/replies/read-reply.ts'
import { isThanks } from '../../../shared/replies/small-talk.ts'
import {
  SIGN_IN_CHOICES,
  type SignInPrompt,
  signInChoices,
  signInOptionOf,
} from '../../../shared/speech/tasks/sign-in.ts'
import { answersCommand, replacesCommand } from '../../../shared/tasks/command-reply.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { mediaTransportIntent } from '../local-asks/media.ts'
import { asksToRepeat } from '../spoken-turns/bind-bare-reply.ts'
import { asksForNothing, isCheckIn } from '../spoken-turns/passing-words.ts'

const SIGN_IN_REPLY_CHARS = 40
const DONE_RE = phrase`^(?:(?:ok|okay|yes|yeah),? )?(?:I'm |I am |it's |that's |all )?(?:done|finished|signed in|logged in|in)(?: now)?[.!]*$`
const QUESTION_RE = phrase`\?$|^(?:what|who|when|where|why|how|is|are|does|do (?:I|you|we)|did|can|could|will|would)\b`

function signInReply(text: string, prompt: SignInPrompt): string | undefined {
  const said = text.trim()
  if (!said || said.length > SIGN_IN_REPLY_CHARS) return undefined
  const answer = yesOrNo(said)
  if (prompt.state === 'showing') {
    if (answer === 'no') return SIGN_IN_CHOICES.notNow
    return answer === 'yes' || DONE_RE.test(said) ? SIGN_IN_CHOICES.done : undefined
  }
  const option = signInOptionOf(said, prompt)
  const choices = signInChoices(prompt)
  if (!prompt.options?.length)
    return option && (option === 'skip' ? SIGN_IN_CHOICES.notNow : SIGN_IN_CHOICES.show)
  return option && (choices[prompt.options.indexOf(option)] ?? SIGN_IN_CHOICES.skip)
}

/**
 * The only task that waits for a sign-in, if these words can be about nothing else: signing in takes a while, in which the
 * user may ask Jarn other things.
 */
function signInMeant(text: string, tasks: readonly BackgroundTask[]): BackgroundTask | undefined {
  const [only, other] = tasks.filter((task) => task.signIn && isWaiting(task))
  if (!only?.signIn || other) return undefined
  const said = text.trim().toLowerCase()
  const isChoice = signInChoices(only.signIn).some((choice) => choice.toLowerCase() === said)
  return isChoice || (only.signIn.state === 'showing' && DONE_RE.test(said)) ? only : undefined
}

const STOP_RE = phrase`^(stop|cancel|abort|quit)(?: (?:it|that|this|(?:the|this|that) task))?$`

/** Whether the words stop the task that has asked, as "stop it" does. They may also answer a question about stopping. */
export function stopsAsking(text: string, { question = '' }: BackgroundTask): boolean {
  const [, verb] = STOP_RE.exec(imperativeOf(replyInEnglish(text))) ?? []
  return verb !== undefined && !question.toLowerCase().includes(verb.toLowerCase())
}

/** "Ten more dollars" is about the spending limit, though it is neither a yes nor a no. */
const MONEY_RE = phrase`\b(?:dollars?|euros?|pounds?|bucks|money|budget|limit)\b|[$€£]`
const ORDINAL_RE = phrase`^(?:use |take |go with )?the (?:first|second|third|last|other)(?: one| option)?[.!]*$`
const tellingWords = (text: string) => nameWords(text).filter((word) => word.length > 3 || /\d/.test(word))

/**
 * "Use the second one" answers, "open Notes" does not. Words typed into the ask field are more often a new ask, so they
 * must refer to the question.
 */
function answersQuestion(text: string, task: BackgroundTask, source: 'voice' | 'typed'): boolean {
  const { goal, question = '' } = task
  if (QUESTION_RE.test(text.trim()) || isThanks(text) || stopsAsking(text, task)) return false
  if (yesOrNo(text, { goesOn: true }) || ORDINAL_RE.test(text.trim())) return true
  if (question === BUDGET_QUESTION && MONEY_RE.test(text)) return true
  if (asksForNothing(text) || readReply(text) === 'wait' || isCheckIn(text) || asksToRepeat(text))
    return false
  const asked = new Set(tellingWords(question))
  const [first = '', ...others] = tellingWords(imperativeOf(text))
  if (asked.has(first)) return true
  if (mediaTransportIntent(text) || parseJobAsk(text)?.kind === 'create') return false
  if (source === 'typed') return !hasVerbHead(imperativeOf(text)) && others.some((word) => asked.has(word))
  const isAnswer = normalizeAsk(text, { pendingOriginal: goal, pendingQuestion: question }).answersQuestion
  return isAnswer || !hasVerbHead(imperativeOf(text))
}

const isWaiting = ({ status, crew, dismissedAt }: BackgroundTask) =>
  status === 'waiting_for_input' && !crew && !dismissedAt

/**
 * Reads the user's words as the answer to the question of a task. `spokenOf` is the task that Jarn spoke of last, since
 * "yes" may as well answer something else.
 */
export function taskReplyOf(
  text: string,
  tasks: readonly BackgroundTask[],
  spokenOf: string | undefined,
  source: 'voice' | 'typed',
): { taskId: string; text: string } | null {
  const task = tasks.find(({ id }) => id === spokenOf) ?? signInMeant(text, tasks)
  if (!task || !isWaiting(task)) return null
  const { id: taskId, signIn, heldCommand } = task
  if (signIn) {
    const reply = signInReply(text, signIn)
    return reply ? { taskId, text: reply } : null
  }
  // A yes that is typed into the ask field may answer anything. The island passes on one typed below the question.
  const isAnswer = heldCommand
    ? source === 'voice'
      ? answersCommand(text, heldCommand)
      : replacesCommand(text)
    : answersQuestion(text, task, source)
  return isAnswer ? { taskId, text: text.trim() } : null
}
