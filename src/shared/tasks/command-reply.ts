import { withSynonyms } from '../replies/asked-by.ts'
import type { AskedQuestion } from '../replies/plain-reply.ts'
import type { HeldCommand } from './task.ts'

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
