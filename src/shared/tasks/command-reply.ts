import { LOCAL_OPEN_RE } from '../asks/ask-shapes.ts'
import { hasVerbHead } from '../asks/verbs.ts'
import { withSynonyms } from '../replies/asked-by.ts'
import { type AskedQuestion, afterYes, yesOrNo } from '../replies/read-reply.ts'
import { wordCount } from '../speech/word-count.ts'
import { phrase } from '../util/phrase-pattern.ts'
import type { HeldCommand } from './task.ts'

const COMMAND_REPLY_WORDS = 8

type Asked = Pick<HeldCommand, 'command'> & Partial<Pick<HeldCommand, 'reason'>>

/** Programs whose names are no verbs. */
const DELETES_RE = /^(?:sudo )?(?:rm|rmdir|unlink|del)\b/

/**
 * The question whether a task may run a command. A yes may repeat what the command does: "yes, push it". "Send it" approves
 * no deletion.
 */
export function commandQuestion({ command, reason = '' }: Asked): AskedQuestion {
  // An option, a path or a name may follow, which is no verb.
  const [, label] = /^press "([^"]*)"/i.exec(command) ?? []
  const words = (label ?? command).toLowerCase().match(/^(?:[a-z]+(?: |$))+/)?.[0] ?? ''
  const [, effect = ''] = /^would (\w+)/.exec(reason) ?? []
  const verbs = [...words.trim().split(' '), effect, DELETES_RE.test(command) ? 'delete' : ''].filter(Boolean)
  return { choices: ['Yes', 'No'], verbs: withSynonyms(['run', 'allow', 'approve', ...verbs]) }
}

const REFUSAL_RE = phrase`^(?:(?:no|nope|nah)[\s,.!;]+)`
const INSTEAD_RE = phrase`^(?:(?:ok|okay|please|actually|but)[\s,.!]+)*(?:only|instead|rather|just the|not (?:the|that|this))\b|\binstead[.!]*$`

/** "Okay, what's the weather?", "go ahead and open Notes" and "no, play jazz" are for Jarn itself. */
const FOR_JARN_RE = phrase`\?$|^(?:(?:what|when|where|who|how)(?:'s| is| time)|play|call|remind|tell me|show me|set (?:an?|the|my))\b`
const isForJarn = (wish: string) => LOCAL_OPEN_RE.test(wish) || FOR_JARN_RE.test(wish)

/** Whether the words say what to do in place of a command: "use npm pack instead", "only delete the cache". */
export function replacesCommand(text: string): boolean {
  const said = text.trim()
  const wish = said.replace(REFUSAL_RE, '')
  if (isForJarn(wish) || yesOrNo(said)) return false
  return INSTEAD_RE.test(wish) || (wish !== said && hasVerbHead(wish))
}

/** "Yes, send it" approves something else than a deletion. */
const OTHER_ACT_RE = phrase`^\w+ (?:it|that|this|them)[.!]*$`

/** Whether the words begin with a yes and go on about the same, as "yes, publish it to the beta channel" does. */
function approvesInMoreWords(text: string): boolean {
  const rest = afterYes(text)?.replace(/^and /i, '')
  return (
    rest !== undefined &&
    wordCount(text) <= COMMAND_REPLY_WORDS &&
    !OTHER_ACT_RE.test(rest) &&
    !isForJarn(rest)
  )
}

/**
 * Whether the words answer the question about a command that a task may not run yet: a yes, a no, or what to do instead.
 * They may say more: "yes, and run the tests".
 */
export const answersCommand = (text: string, asked: Asked): boolean =>
  yesOrNo(text, commandQuestion(asked)) !== null || replacesCommand(text) || approvesInMoreWords(text)
