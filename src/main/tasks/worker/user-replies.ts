import { afterYes, readReply, yesOrNo } from '../../../shared/replies/read-reply.ts'
import { isInterruptWord } from '../../../shared/replies/short-lines.ts'
import { commandQuestion } from '../../../shared/tasks/command-reply.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { grantHost } from '../../safety/commands/verdict.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'

/** "Yes, and then run the tests" allows the command and asks for more. Any other addition may change it. */
const ADDS_MORE = /^(?:$|(?:and|then|also|allow|run|approve)\b)/i
/** "OK then don't", "yes, run it tomorrow", "OK, and is that safe", but not "yes, and tell me if it fails" */
const TAKES_BACK = phrase`
  \b(?:no|(?:not|never|don't)(?! ask)|but|(?<!\b(?:know|me|see) )if|unless|until|before|after|first|instead|other|only(?! (?:once|this time)\b)|
  dry|with(?:out)?|later|tonight|tomorrow|in (?:an?|\S+) (?:minutes?|hours?)|at \d\S*|wait|stop|cancel|leave|forget|never ?mind|skip|hold)\b|\?|
  ^(?:(?:and|then|also) )+(?:what|why|who|how|where|which|is|are|does|did|(?:can|could|should|will|would) (?!you\b)|do (?:I|we|they)\b)`
const HOLDS_ON = phrase`^(?:(?:oh|no|ok|okay|actually)[, ]+)*(?:wait|hold on|hang on|stop[,.!])`

type AwaitingCommand = NonNullable<WorkerCheckpoint['awaitingCommand']>

function isYes(reply: string, awaiting: AwaitingCommand): boolean {
  const said = yesOrNo(reply, commandQuestion(awaiting))
  if (said) return said === 'yes'
  const more = afterYes(reply)
  return more !== null && ADDS_MORE.test(more) && !TAKES_BACK.test(more)
}

/** Whether the user's replies allow the command that they were asked about. */
export const allowsCommand = (replies: readonly string[], awaiting: AwaitingCommand): boolean =>
  replies.some((reply) => isYes(reply, awaiting)) &&
  !replies.some(
    (reply) =>
      ['no', 'wait'].includes(readReply(reply, commandQuestion(awaiting))) ||
      isInterruptWord(reply) ||
      HOLDS_ON.test(reply),
  )

/** What the model is told of the user's decision. */
export function decisionNote({ key, command }: AwaitingCommand, allowed: boolean): string {
  if (!allowed) return `The user did not approve \`${command}\`. Do not run it; follow their reply below.`
  const host = grantHost(key)
  return host
    ? `The user said yes to looking around on ${host} over ssh. Read-only commands there (cat, tail, ls, ps, grep, --version and the like) now run without asking for the rest of this task; anything that changes ${host} is still asked one at a time. Run \`${command}\` again now and keep going.`
    : `The user approved running \`${command}\` once. Run exactly that command now.`
}
