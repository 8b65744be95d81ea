import { isPlayMusicAsk } from '../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { normalizeAsk } from '../../../shared/asks/normalize-ask.ts'
import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { crewChoicesOf } from '../../../shared/crews/crew-task.ts'
import { parseJobAsk } from '../../../shared/daily/job-asks/parse-job-ask.ts'
import { nameWords } from '../../../shared/ranking/words.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { isThanks } from '../../../shared/replies/small-talk.ts'
import { SIGN_IN_CHOICES, signInChoices } from '../../../shared/speech/tasks/sign-in.ts'
import { commandQuestion } from '../../../shared/tasks/command-reply.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { mediaTransportIntent } from '../local-asks/media.ts'
import { parseTimerAsk } from '../local-asks/timers/ask.ts'
import { missingTimeOf } from '../local-asks/timers/missing-time.ts'
import { asksToRepeat } from '../spoken-turns/bind-bare-reply.ts'
import { asksForNothing, isCheckIn } from '../spoken-turns/passing-words.ts'
import { type OpenQuestion, readPlainly } from '../task/questions/reply-reader.ts'

const YES_NO = ['Yes', 'No']
/** What words can mean beside a yes and a no. The task gets them as they are. */
const INSTEAD = 'They say what to do instead'

const SIGNED_IN_RE = phrase`
  ^(?:(?:ok|okay|yes|yeah)[\s,.!]+)?(?:(?:(?:I'm|I am|I've|I have|all) )?(?:done|finished|signed in|logged in)|(?:I'm|I am) in)(?: now)?[.!]*$`

/** Whether the words say that the user has signed in where the task shows them the page. */
export const saysSignedIn = (text: string, { signIn }: BackgroundTask): boolean =>
  signIn?.state === 'showing' && SIGNED_IN_RE.test(text.trim())

export const isWaiting = ({ status, crew, dismissedAt }: BackgroundTask) =>
  status === 'waiting_for_input' && !crew && !dismissedAt

/**
 * The task whose question the user's words may answer: the one that Jarn spoke of last, or the only one with a sign-in, if
 * they name its choice or say that it is done. "I'm done" is no answer to "Which database?" or about a command.
 */
export function askingTask(
  text: string,
  tasks: readonly BackgroundTask[],
  spokenOf: BackgroundTask | undefined,
): BackgroundTask | undefined {
  const last = spokenOf && isWaiting(spokenOf) ? spokenOf : undefined
  if (last && (last.signIn || !(last.heldCommand || asksForWords(last)))) return last
  // Signing in takes a while, in which the user may ask Jarn other things.
  const [only, ...others] = tasks.filter((task) => task.signIn && isWaiting(task))
  const said = text.trim().toLowerCase()
  if (!only?.signIn || others.length > 0) return last
  // "Not now" is meant for the command.
  const isNamed =
    !last?.heldCommand && signInChoices(only.signIn).some((choice) => choice.toLowerCase() === said)
  return isNamed || saysSignedIn(text, only) ? only : last
}

/** A task's question with its choices; null for one that is answered in free words. */
export function taskQuestionOf(task: BackgroundTask): OpenQuestion | null {
  const { question = '', signIn, heldCommand } = task
  if (signIn) {
    const choices = signInChoices(signIn)
    const all = signIn.state === 'showing' ? [...choices, SIGN_IN_CHOICES.notNow] : choices
    return { question, choices: all, asked: { choices: [all[0]!, all.at(-1)!] } }
  }
  if (heldCommand) {
    const { verbs } = commandQuestion(heldCommand)
    return { question, choices: [...YES_NO, INSTEAD], asked: { choices: YES_NO, verbs }, plainYes: 'first' }
  }
  const choices = crewChoicesOf(task)
  return choices.length > 0 ? { question, choices, asked: { choices } } : null
}

/** What the task is told, first as its answer. The reply about a command may say more than yes or no. */
export function toldTask(task: BackgroundTask, choice: string, said: string): string[] {
  const open = taskQuestionOf(task)
  if (!task.heldCommand || !open || readPlainly(said, open)) return [choice]
  return choice === YES_NO[0] ? [choice, said] : [said]
}

/** To "Shall I replace the logo?", "no, stop" is an answer, and "no, stop the task" is none. */
const STOP_RE = phrase`^(?:no,? (?=.* task$))?(stop|cancel|abort|quit)(?: (?:it|that|this|(?:the|this|that) task))?$`

/** Whether the words stop the task that has asked, as "stop it" does. They may also answer a question about stopping. */
export function stopsAsking(text: string, { question = '' }: BackgroundTask): boolean {
  const [, verb] = STOP_RE.exec(imperativeOf(replyInEnglish(text))) ?? []
  return verb !== undefined && !question.toLowerCase().includes(verb.toLowerCase())
}

const ASKS_FOR_WORDS_RE = phrase`
  (?:^|[.!?:] )(?:what|which|who|whose|where|when|how)\b(?! (?:about|if)\b)(?!.*, (?:shall|should|may|can|is|do) )
  (?:[^.!?]|\.(?=\S))*\?$`

/** Whether no yes answers the question, so that friendly words about something else can't approve what it asks. */
export const asksForWords = ({ question = '' }: Pick<BackgroundTask, 'question'>): boolean =>
  ASKS_FOR_WORDS_RE.test(question.trim())

const QUESTION_RE = phrase`\?$|^(?:what|who|when|where|why|how|is|are|does|do (?:I|you|we)|did|can|could|will|would)\b`
const ORDINAL_RE = phrase`^(?:use |take |go with )?the (?:first|second|third|last|other)(?: one| option)?[.!]*$`
const tellingWords = (text: string) => nameWords(text).filter((word) => word.length > 3 || /\d/.test(word))

/**
 * Whether the words answer a question without choices: "use the second one" does, "open Notes" does not. Words typed into
 * the ask field are more often a new ask, so they must refer to the question.
 */
export function answersQuestion(text: string, task: BackgroundTask, source: 'voice' | 'typed'): boolean {
  const { goal, question = '' } = task
  if (QUESTION_RE.test(text.trim()) || isThanks(text) || stopsAsking(text, task)) return false
  const plain = plainReply(text)
  if (plain === 'yes' || plain === 'no' || ORDINAL_RE.test(text.trim())) return true
  if (plain || asksForNothing(text) || isCheckIn(text) || asksToRepeat(text)) return false
  const asked = new Set(tellingWords(question))
  const [first = '', ...others] = tellingWords(imperativeOf(text))
  if (asked.has(first)) return true
  if (mediaTransportIntent(text) || parseJobAsk(text)?.kind === 'create') return false
  if (source === 'typed') return !hasVerbHead(imperativeOf(text)) && others.some((word) => asked.has(word))
  const isAnswer = normalizeAsk(text, { pendingOriginal: goal, pendingQuestion: question }).answersQuestion
  return isAnswer || !hasVerbHead(imperativeOf(text))
}

/**
 * Whether only the model can tell if the words answer a question without choices. The others are plain, repeat words of the
 * question, or are known to ask for something else.
 */
export function mayAnswerInOtherWords(text: string, task: BackgroundTask): boolean {
  if (plainReply(text) || QUESTION_RE.test(text.trim()) || isThanks(text) || asksToRepeat(text)) return false
  const asked = new Set(nameWords(task.question))
  const repeats = nameWords(text).every((word) => asked.has(word))
  if (repeats && answersQuestion(text, task, 'typed')) return false
  const isTimerAsk = parseTimerAsk(text) !== null || missingTimeOf(text) !== null
  const isMusicAsk = mediaTransportIntent(text) !== null || isPlayMusicAsk(text)
  return !(isTimerAsk || isMusicAsk || parseJobAsk(text)?.kind === 'create' || stopsAsking(text, task))
}
