/** Who runs a task: a paused ask, a background task, a coding agent in a terminal, or a write to a service. */
const MAILBOX_OWNERS = ['engine', 'background', 'delegated', 'connector'] as const
export type MailboxOwner = (typeof MAILBOX_OWNERS)[number]

export const MAILBOX_SOURCES = [...MAILBOX_OWNERS, 'user', 'system'] as const
export type MailboxSource = (typeof MAILBOX_SOURCES)[number]

export const MAILBOX_KINDS = ['question', 'answer', 'result', 'progress'] as const
export type MailboxKind = (typeof MAILBOX_KINDS)[number]

/** What a poster sends. The mailbox adds the rest. */
export interface MailboxPost {
  /** From `mailboxTaskId`. */
  taskId: string
  source: MailboxSource
  kind: MailboxKind
  text: string
  /** The offered answers of a question. */
  options?: string[]
  /** The account whose work it is about. The default is the present one. */
  account?: string
  /** Dropped when it is too large or cannot be encoded as JSON. */
  data?: Record<string, unknown>
}

export interface MailboxMessage extends MailboxPost {
  id: string
  /** Grows with every message of the whole mailbox, not of the task. */
  seq: number
  at: number
  /** Who answered the question. Absent while it is open. */
  answeredBy?: MailboxSource
}

/** What became of the user's answer to a question. */
export interface MailboxDelivery {
  delivered: boolean
  /** One line for the user. */
  detail: string
}

export const mailboxTaskId = (owner: MailboxOwner, id: string): string => `${owner}:${id}`

/** The owner and the owner's own id of the task. The owner is null for an id that names none. */
export function mailboxTaskRef(taskId: string): { owner: MailboxOwner | null; id: string } {
  const owner = MAILBOX_OWNERS.find((each) => taskId.startsWith(`${each}:`)) ?? null
  return { owner, id: owner ? taskId.slice(owner.length + 1) : taskId }
}
