import { stripLeadFiller, stripRequestWords } from '../../asks/lead-ins.ts'
import { phrase } from '../../util/phrase-pattern.ts'

/** "Open Slack", but not "open a ticket", which a connected service does. */
const ON_SCREEN = phrase`
  ^(?:(?:open|launch|switch to|bring up|close|quit|hide|minimi[sz]e)(?: up)? (?!(?:an?|all|any|new|old|stale) |.*\b(?:issues?|tickets?|pull requests?|PRs?|tasks?|accounts?)\b)\S+(?: \S+){0,3}|
  (?:click|press|scroll|join)\b.*)$`

/** Whether a task can only be done on the user's screen, which no scheduled run touches. */
export const needsScreen = (task: string): boolean => ON_SCREEN.test(task.trim())

/** "In 90 minutes, open Slack" as "remind me in 90 minutes to open Slack". */
export function asReminder(said: string, task: string): string | undefined {
  const text = stripRequestWords(stripLeadFiller(said))
  const at = text.toLowerCase().indexOf(task.toLowerCase())
  const when = `${text.slice(0, at)} ${text.slice(at + task.length)}`.replace(/^[\s,:;]+|[\s,:;.!?]+$/g, '')
  if (at < 0 || !when) return undefined
  return `remind me ${when.charAt(0).toLowerCase()}${when.slice(1)} to ${task}`
}
