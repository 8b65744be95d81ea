import type { MailboxDelivery, MailboxKind, MailboxMessage } from '../mailbox/messages.ts'

export const MAILBOX_IPC = {
  answer: 'jarn:mailbox:answer',
  postForAsk: 'jarn:mailbox:postForAsk',
  ack: 'jarn:mailbox:ack',
  message: 'jarn:mailbox:message',
  askAnswered: 'jarn:mailbox:askAnswered',
} as const

/** A message about an ask that the character page runs. */
export interface AskMessage {
  runId: string
  kind: MailboxKind
  text: string
  options?: string[]
}

/** The user's answer to an ask that is paused on a question. */
export interface AskAnswer {
  taskId: string
  runId: string
  text: string
  /** The page returns it in `ack`. */
  ackId: string
}

declare module './ipc.ts' {
  interface BackgroundOps {
    /** The user answers the task's open question. A yes to a write is an answer too. */
    [MAILBOX_IPC.answer]: (taskId: string, text: string) => MailboxDelivery
    [MAILBOX_IPC.postForAsk]: (message: AskMessage) => MailboxMessage
    /** Says whether a paused ask took the answer. Returns false when nobody waits for that any more. */
    [MAILBOX_IPC.ack]: (ackId: string, woke: boolean) => boolean
  }
  interface BackgroundEvents {
    [MAILBOX_IPC.message]: (message: MailboxMessage) => void
    [MAILBOX_IPC.askAnswered]: (answer: AskAnswer) => void
  }
}
