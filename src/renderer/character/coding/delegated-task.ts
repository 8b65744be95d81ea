import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { redactText } from '../../../shared/redaction/scrub/scrub.ts'
import { splitSentences } from '../../../shared/speech/sentences.ts'
import { cutCharsSafe, trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, numberOr, oneOf, parseJson } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listOf } from '../../../shared/util/present.ts'
import type { PageStorage } from '../../shared/memory/store/backing.ts'

export const STORE_KEY = PAGE_KEYS.delegatedTasks.at
const MAX_TASKS = 20
const INTENT_CAP = 200
export const HANDOFF_CAP = 300
const NAME_CAP = 80
const PATH_CAP = 500
const ID_CAP = 80
const SESSION_ID_CAP = 120
export const QUESTION_CAP = 400
const STATES = ['working', 'awaiting_input', 'done', 'unknown', 'gone'] as const

/** Work that the user had Jarn hand to a coding agent in a terminal. */
export interface DelegatedTask {
  id: string
  sessionId: string
  /** What the user asked Jarn for. */
  intent: string
  /** The prompt that the agent got. */
  handoff: string
  projectName: string
  projectPath: string
  startedAt: number
  updatedAt: number
  /** "unknown" until the session is seen, and "gone" once it has left the list. */
  lastState: (typeof STATES)[number]
  doneAnnounced: boolean
  /** The question that was announced last. */
  askedQuestion: string
  /** 0 while it runs. */
  finishedAt: number
}

type Registration = Pick<DelegatedTask, 'sessionId' | 'intent' | 'handoff' | 'projectName' | 'projectPath'>

/** The first sentence, without secrets. */
export const safeSentence = (text: string, max: number): string =>
  cutCharsSafe(redactText(splitSentences(oneLine(text))[0] ?? '', Number.POSITIVE_INFINITY), max)

export const shortPlace = ({
  projectName,
  projectPath,
}: Pick<Registration, 'projectName' | 'projectPath'>) => ({
  projectName: trimmedText(projectName, NAME_CAP),
  projectPath: trimmedText(projectPath, PATH_CAP),
})

function storedTask(value: unknown): DelegatedTask[] {
  const row = asObject(value)
  const [id, sessionId] = [trimmedText(row?.id, ID_CAP), trimmedText(row?.sessionId, SESSION_ID_CAP)]
  if (!row || !id || !sessionId) return []
  const startedAt = numberOr(row.startedAt, Date.now())
  return [
    {
      id,
      sessionId,
      intent: trimmedText(row.intent, INTENT_CAP),
      handoff: trimmedText(row.handoff, HANDOFF_CAP),
      ...shortPlace({
        projectName: String(row.projectName ?? ''),
        projectPath: String(row.projectPath ?? ''),
      }),
      startedAt,
      updatedAt: numberOr(row.updatedAt, startedAt),
      lastState: oneOf(STATES, row.lastState) ?? 'unknown',
      doneAnnounced: row.doneAnnounced === true,
      askedQuestion: trimmedText(row.askedQuestion, QUESTION_CAP),
      finishedAt: numberOr(row.finishedAt, 0),
    },
  ]
}

/** Running tasks stay before finished ones, and new ones before old ones. */
export function evict(tasks: DelegatedTask[]): DelegatedTask[] {
  if (tasks.length <= MAX_TASKS) return tasks
  return tasks
    .toSorted(
      (one, other) =>
        Number(one.finishedAt > 0) - Number(other.finishedAt > 0) ||
        (other.finishedAt || other.startedAt) - (one.finishedAt || one.startedAt),
    )
    .slice(0, MAX_TASKS)
}

/** Keeps each account's delegated tasks in page storage. `account` is undefined until it is known. */
export class DelegatedTaskStore {
  readonly #storage: PageStorage
  readonly #account: () => string | null | undefined

  constructor(storage: PageStorage, account: () => string | null | undefined) {
    this.#storage = storage
    this.#account = account
  }

  read(): DelegatedTask[] {
    if (this.#account() === undefined) return []
    return listOf(parseJson(this.#storage.getItem(this.#key()) ?? '')).flatMap(storedTask)
  }

  write(tasks: readonly DelegatedTask[]): void {
    if (this.#account() !== undefined) this.#storage.setItem(this.#key(), JSON.stringify(tasks))
  }

  /** Begins to follow a session, or follows it anew when it got another prompt. */
  register({ sessionId, intent, handoff, ...place }: Registration): void {
    const tasks = this.read()
    const now = Date.now()
    const known = tasks.find((task) => task.sessionId === sessionId)
    const task: DelegatedTask = {
      id: known?.id ?? crypto.randomUUID(),
      sessionId: trimmedText(sessionId, SESSION_ID_CAP),
      intent: safeSentence(intent, INTENT_CAP),
      handoff: safeSentence(handoff, HANDOFF_CAP),
      ...shortPlace(place),
      startedAt: now,
      updatedAt: now,
      lastState: 'unknown',
      doneAnnounced: false,
      askedQuestion: '',
      finishedAt: 0,
    }
    this.write(evict(known ? tasks.map((each) => (each === known ? task : each)) : [...tasks, task]))
  }

  /** Drops what has ended and was told. */
  dropEnded(): void {
    this.write(this.read().filter(({ finishedAt, doneAnnounced }) => finishedAt === 0 || !doneAnnounced))
  }

  /** The same ask is followed on another session already. */
  isTrackedElsewhere(intent: string, sessionId: string): boolean {
    const wanted = safeSentence(intent, INTENT_CAP)
    return this.read().some(
      (task) => wanted && task.intent === wanted && task.sessionId !== sessionId && task.finishedAt === 0,
    )
  }

  #key(): string {
    return `${STORE_KEY}.${this.#account() ?? MEMORY_LOCAL_SCOPE}`
  }
}
