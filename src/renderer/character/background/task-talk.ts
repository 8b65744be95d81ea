import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { stripRequestWords } from '../../../shared/asks/lead-ins.ts'
import { nameWords } from '../../../shared/ranking/words.ts'
import { awaitsPaste } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

/** What the user says of work that runs in the background. */
export interface TaskTalk {
  kind: 'check-in' | 'stop' | 'pause' | 'resume' | 'tell'
  /** The tasks that are meant, the latest first. */
  tasks: BackgroundTask[]
  /** They were named, and not only meant by "it" or "this task". */
  isNamed: boolean
  /** The user wants several to stop, not one of them. */
  stopsAll?: boolean
  /** What a worker is to be told. */
  text?: string
}

const PRONOUN_RE = phrase`^(?:it|that|this|they|them|you)$`
const EVERYTHING_RE = phrase`^(?:everything|things)$`
/** "The shop task", "your background work", "the task about the hotels" */
const TASK_WORD_RE = phrase`\b(?:tasks?|jobs?|crew|jarns|workers|(?:background|bg) (?:work|agents?|workers?|thing)|(?:in the )?background)\b`
const THIS_TASK_RE = phrase`^(?:the|this|that|your) (?:current )?(?:task|job)$`
const NAMED = phrase`.{2,60}?`
const SO_FAR = phrase`(?: (?:so far|yet|now|right now|at the moment|currently|in the background|for (?:now|a (?:moment|while))))?`

const CHECK_IN = [
  phrase`^how(?:'s| is| are|'re) (?!you )(${NAMED}) (?:going|coming along|coming on|doing|looking|getting on)${SO_FAR}$`,
  phrase`^how far (?:along )?(?:is|are|have) (${NAMED})(?: (?:got|gotten|come))?${SO_FAR}$`,
  phrase`^(?:is|are) (${NAMED}) (?:still )?(?:done|finished|ready|running|going|working)${SO_FAR}$`,
  phrase`^(?:any |what's the |what is the |give me (?:a|the|an) )?(?:progress|status|updates?)(?: (?:on|with|of|about|from) (${NAMED}))?${SO_FAR}$`,
  phrase`^(?:are you |have you )?(?:still )?(?:done|finished|working on)(?: with)?(?: (${NAMED}))?${SO_FAR}$`,
  phrase`^what(?: are|'re) you (?:doing|working on)${SO_FAR}$`,
  phrase`^what(?:'s| is) (?:running|happening|going on) in the (?:background|bg)$`,
  phrase`^(?:what|which|any) (?:background )?(?:tasks|jobs)(?: (?:are|do you have))?(?: (?:running|open|active|left))?${SO_FAR}$`,
  phrase`^how (?:much longer|long)(?: will (${NAMED}) (?:take|need))?${SO_FAR}$`,
]
const STOP_RE = phrase`^(?:stop|cancel|abort|kill|end|drop|quit(?! my job\b))(?: (?:working on|doing|with))? (${NAMED})${SO_FAR}$`
const PAUSE_RE = phrase`^(?:pause|hold|suspend) (${NAMED})${SO_FAR}$`
const RESUME_RE = phrase`^(?:resume|continue(?: with)?|carry on with|go on with|restart) (${NAMED})${SO_FAR}$`
const TELL_RE = phrase`^tell (?!(?:me|us|him|her|them)\b)(${NAMED}) (?:to|that) (.{2,})$`
const HOW_TO_RE = phrase`^(?:(?:show|tell|teach) me )?how (?:to|(?:do|can|would|should) (?:I|you|we))\b`
/** "How far is Lisbon?" asks for a distance. */
const DISTANCE_RE = phrase`^how far (?:is|are)\b`

const FILLERS = new Set(
  'the my your that this a an it one background bg task tasks job jobs work worker workers crew jarns agent agents thing about on for of in with all both every any running'.split(
    ' ',
  ),
)
const isAlike = (one: string, other: string) =>
  Math.min(one.length, other.length) >= 3 && (one.startsWith(other) || other.startsWith(one))

/** Whether a task's project or title has all the words that tell it from others. */
function isCalled({ projectName, title }: BackgroundTask, words: readonly string[]): boolean {
  const own = nameWords(`${projectName} ${title}`)
  return words.every((word) => own.some((other) => word === other || isAlike(word, other)))
}

const RECENT_MS = 60 * 60_000
const isUnderWay = ({ status }: BackgroundTask) => status === 'running' || status === 'queued'
const isOpen = (task: BackgroundTask) =>
  isUnderWay(task) || task.status === 'waiting_for_input' || task.status === 'paused'

/** The tasks that the user sees as their own, the latest first. A crew answers for its workers. */
export const ownTasks = (tasks: readonly BackgroundTask[]): BackgroundTask[] =>
  tasks
    .filter(({ crew, dismissedAt }) => !crew && !dismissedAt)
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))

/** The open tasks with these words in their names. */
export function tasksCalled(said: string, tasks: readonly BackgroundTask[]): BackgroundTask[] {
  const words = nameWords(said).filter((word) => !FILLERS.has(word))
  return words.length > 0 ? tasks.filter((task) => isCalled(task, words)) : []
}

const saysWork = (command: string): boolean => TASK_WORD_RE.test(command) || /\bworking on\b/i.test(command)

/**
 * Whether the words can only mean the work on something: "cancel the hotel" is about a booking, but not "cancel the hotel
 * research" or "stop working on the hotel".
 */
const meansWork = (command: string, { title }: BackgroundTask): boolean =>
  saysWork(command) || nameWords(command).includes(nameWords(title)[0] ?? '')

const isPronoun = (said: string) => !said || PRONOUN_RE.test(said)

function tasksMeant(
  { 0: command, 1: said = '' }: RegExpExecArray,
  kind: TaskTalk['kind'],
  tasks: readonly BackgroundTask[],
  it: readonly BackgroundTask[] | undefined,
  candidates = tasks.filter((task) => (kind === 'resume' ? task.status === 'paused' : isOpen(task))),
): BackgroundTask[] {
  if (it && isPronoun(said) && !TASK_WORD_RE.test(command))
    // Once it has ended, "stop it" may mean what the planner has begun since.
    return it.filter((task) => kind === 'check-in' || kind === 'resume' || isOpen(task))
  // "How's it going?" is also a greeting, and "pause it" may mean music.
  const isFresh = (task: BackgroundTask) =>
    isUnderWay(task) || Date.now() - Date.parse(task.updatedAt) < RECENT_MS
  if (isPronoun(said) || EVERYTHING_RE.test(said))
    return kind === 'resume' || kind === 'pause' ? [] : candidates.filter(isFresh)

  if (nameWords(said).every((word) => FILLERS.has(word))) return TASK_WORD_RE.test(said) ? candidates : []
  const called = tasksCalled(said, candidates)
  if (kind !== 'check-in' || DISTANCE_RE.test(command))
    return called.filter((task) => meansWork(command, task))
  // "Is the login fix done?" may come after its end.
  return called.length > 0 ? called : tasksCalled(said, tasks).slice(0, 1)
}

const SEVERAL_RE = /\b(?:all|both|every|everything|tasks|jobs|agents|workers|jarns|things)\b/i

/**
 * Also a result that still waits to be pasted can be stopped, if no open task is meant and the command speaks of work. "Stop
 * the music" is not about a finished text on music, and a bare "it" may mean anything else.
 */
function tasksToStop(match: RegExpExecArray, said: string, tasks: BackgroundTask[], open: BackgroundTask[]) {
  if (isPronoun(said) || (open.length > 0 && !SEVERAL_RE.test(said))) return open
  if (!saysWork(match[0]) && !EVERYTHING_RE.test(said)) return open
  return [...open, ...tasksMeant(match, 'stop', tasks, undefined, tasks.filter(awaitsPaste))]
}

/** "The task" is the latest one. A task that waits can't be paused. */
function tasksToSwitch(kind: 'pause' | 'resume', said: string, meant: BackgroundTask[]): BackgroundTask[] {
  const able = kind === 'pause' ? meant.filter(isUnderWay) : meant
  return SEVERAL_RE.test(said) && able.length > 0 ? able : meant.slice(0, 1)
}

/**
 * Reads what the user says of a task that runs. `it` is what Jarn spoke of last, if that was a task, and is absent when
 * nothing was said lately: "it" then means what is under way. Returns null when no task can be meant.
 */
export function taskTalkOf(
  ask: string,
  all: readonly BackgroundTask[],
  it?: readonly BackgroundTask[],
): TaskTalk | null {
  const tasks = ownTasks(all)
  if (tasks.length === 0) return null
  const question = stripRequestWords(ask)
  // "How do I cancel it?" is no order, though the bare command is one.
  const command = HOW_TO_RE.test(question) ? '' : imperativeOf(ask)

  const forms: [TaskTalk['kind'], RegExpExecArray | null][] = [
    ['tell', TELL_RE.exec(command)],
    ['stop', STOP_RE.exec(command)],
    ['pause', PAUSE_RE.exec(command)],
    ['resume', RESUME_RE.exec(command)],
    ['check-in', CHECK_IN.map((pattern) => pattern.exec(question)).find((match) => match !== null) ?? null],
  ]
  for (const [kind, match] of forms) {
    if (!match) continue
    const [, said = '', text] = match
    const found = tasksMeant(match, kind, tasks, it)
    const meant =
      kind === 'pause' || kind === 'resume'
        ? tasksToSwitch(kind, said, found)
        : kind === 'stop'
          ? tasksToStop(match, said, tasks, found)
          : found
    const stopsAll = kind === 'stop' && meant.length > 1 && SEVERAL_RE.test(said)
    if (meant.length > 0)
      return {
        kind,
        tasks: meant,
        isNamed: said ? !isPronoun(said) && !THIS_TASK_RE.test(said) : TASK_WORD_RE.test(match[0]),
        ...(stopsAll && { stopsAll }),
        ...(text && { text }),
      }
  }
  return null
}
