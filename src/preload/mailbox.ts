/*
 * Builds the preload calls and subscriptions for mailbox messages and asks, which travel over the
 * background domain. Requests go out through invokeOp, and messages and answers come back through
 * onDomainEvent to the callback given.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { type AskAnswer, type AskMessage, MAILBOX_IPC } from '../shared/ipc/mailbox.ts'
import type { MailboxMessage } from '../shared/mailbox/messages.ts'
import type { IpcClient } from './client.ts'

const { background } = IPC_DOMAIN

/** Answers the questions of work that runs out of the user's sight. */
export const mailboxAnswerMember = ({ invokeOp }: IpcClient) => ({
  mailboxAnswer: (taskId: string, text: string) => invokeOp(background, MAILBOX_IPC.answer, taskId, text),
})

/**
 * Spreads mailboxAnswerMember in, so mailboxAnswer is defined once and a bridge can also be given
 * that call alone.
 */
export const mailboxMembers = (client: IpcClient) => ({
  ...mailboxAnswerMember(client),
  onMailboxMessage: (callback: (message: MailboxMessage) => void) =>
    client.onDomainEvent(background, MAILBOX_IPC.message, callback),
  postForAsk: (message: AskMessage) => client.invokeOp(background, MAILBOX_IPC.postForAsk, message),
  onAskAnswered: (callback: (answer: AskAnswer) => void) =>
    client.onDomainEvent(background, MAILBOX_IPC.askAnswered, callback),
  ackAskAnswer: (ackId: string, woke: boolean) => client.invokeOp(background, MAILBOX_IPC.ack, ackId, woke),
})
