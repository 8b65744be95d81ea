/*
 * Turns the user's replies to a command question into a decision and into the note that tells the
 * model about it. One plain yes among the replies is enough, unless another reply refuses,
 * interrupts or asks to wait; the order of the replies doesn't matter.
 */
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { isInterruptWord } from '../../../shared/replies/short-lines.ts'
import { commandQuestion } from '../../../shared/tasks/command-reply.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { grantHost } from '../../safety/commands/verdict.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'

/**
 * Matches at the start of a reply, after fillers: "no, hold on" matches. "Stop" needs punctuation
 * after it, so "stop the server" isn't caught by this pattern.
 */
const HOLDS_ON = phrase`^(?:(?:oh|no|ok|okay|actually)[, ]+)*(?:wait|hold on|hang on|stop[,.!])`

type AwaitingCommand = NonNullable<WorkerCheckpoint['awaitingCommand']>

/** Whether the user's replies allow the command that they were asked about. Only a plain yes does. */
export const allowsCommand = (replies: readonly string[], awaiting: AwaitingCommand): boolean =>
  replies.some((reply) => plainReply(reply, commandQuestion(awaiting).verbs) === 'yes') &&
  !replies.some(
    (reply) =>
      ['no', 'wait'].includes(plainReply(reply, commandQuestion(awaiting).verbs) ?? '') ||
      isInterruptWord(reply) ||
      HOLDS_ON.test(reply),
  )

/** What the model is told of the user's decision. */
export function decisionNote({ key, command }: AwaitingCommand, allowed: boolean): string {
  if (!allowed) return `The user did not approve \`${command}\`. Do not run it; follow their reply below.`
  // The key sets how far the yes reaches: with a host it covers read-only commands there, without
  // one a single run.
  const host = grantHost(key)
  return host
    ? `The user said yes to looking around on ${host} over ssh. Read-only commands there (cat, tail, ls, ps, grep, --version and the like) now run without asking for the rest of this task; anything that changes ${host} is still asked one at a time. Run \`${command}\` again now and keep going.`
    : `The user approved running \`${command}\` once. Run exactly that command now.`
}
