/*
 * Finds asks for work outside any project, either a GitHub search or a task on another machine,
 * and deals with the names of such machines. machineOrGithubAsk runs its vetoes first, then tries
 * the GitHub search before the machine patterns. forgetMachineAsk extracts the machine whose
 * permission is to be dropped, and hostMatches compares a spoken name with a host.
 */
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { BackgroundProjectRequest } from './request.ts'

const MAX_ASK_CHARS = 600
const MAX_FORGET_CHARS = 200

const LEARNING_ASK = phrase`\b(?:how (?:do|can|would|should) (?:i|we|you)|how to|teach me|explain|what(?:'s| is) ssh)\b`
const MEDIA_WORDS = phrase`\b(?:music|songs?|playlist|movies?|videos?|podcast|spotify|youtube)\b`
/**
 * The verb must open the ask or follow "and", "then", "please" or "you", so "find open github
 * issues about leaks" is not taken for an order to open something.
 */
const GITHUB_WRITE_OR_BROWSE = phrase`(?:^|\b(?:and|then|please|you) )(?:open|go to|visit|browse|create|file|comment|close|merge|star|fork|reply)\b`
const ON_SCREEN_FOLLOW_UP = phrase`
  \b(?:this|that) (?:error|page|issue|bug|message|one)\b|\b(?:here|on (?:my|the) screen)\b|\b(?:this|that|it)\W*$`
export const GITHUB_SEARCH = phrase`
  \b(?:search|look through|dig through) (?:on |in )?github(?: (?:issues|prs|pull requests)\b| for .{0,80}\b(?:issues?|prs?|pull requests?|reports?)\b)|
  \b(?:find(?: me)?|search for|look for|is there|are there) (?:an? |any |the )?(?:\w+ )?github (?:issues?|prs?|pull requests?) (?:about|for|on|mentioning)\b`

/**
 * Shared by the remote-work pattern and the patterns for forgetting, so a noun added here widens
 * both.
 */
const MACHINE = phrase`server|box|machine|vps|nas|(?:raspberry )?pi|mac (?:mini|studio)`
const SSH_ACT = phrase`\bssh (?:in)?to \S|\b(?:over|via|through) ssh\b`
/**
 * "On my build server" fits, with up to two words before the noun. The lookahead excludes "on the
 * machine" and "on my local server", which can mean the computer in use.
 */
const REMOTE_ACT = phrase`
  \b(?:on|into) (?:my|our|the) (?!(?:(?:this|local|dev|discord|slack) )?(?:machine|box)\b|(?:discord|slack|local|dev) )(?:[\w-]+ ){0,2}${MACHINE}\b`
/** "Remind me to check the logs on the server", "don't restart nginx on the server" */
const NO_ORDER = phrase`
  ^(?:remind|(?:tell|ask|show) (?!me\b)|email|text|message|call|write|don't|do not|never|always|(?:did|have|has|do|does) |(?:can|may|should|could) (?:I|we)\b|how much\b)`
/** "Find a good deal on the Mac mini", "what's on the time machine" */
const NO_MACHINE = phrase`
  \b(?:deals?|discounts?|offers?|reviews?|articles?|prices?|read up) on\b|\b(?:time|coffee|espresso|washing|vending|sewing|slot) machine\b|
  \bminecraft server\b`
const REMOTE_VERB = phrase`\b(?:check|look|see|find|list|show|run|restart|tail|read|inspect|install|update|free|running|what's)\b`

const READ_ONLY_GITHUB =
  'Use the GitHub CLI read-only (gh search issues, gh search prs, gh issue view with --repo and --state as needed); never open, comment on or close anything.'

/** Reads an ask for work that needs no project: a search of GitHub, or something to do on another machine. */
export function machineOrGithubAsk(ask: string): BackgroundProjectRequest | null {
  const text = ask.trim()
  if (text.length > MAX_ASK_CHARS || LEARNING_ASK.test(text) || MEDIA_WORDS.test(text)) return null
  // NO_ORDER looks at the start of the text, so opening request words are taken off first.
  if (NO_ORDER.test(stripRequestWords(text))) return null
  if (/github/i.test(text) && GITHUB_WRITE_OR_BROWSE.test(text)) return null
  // The goal loses its closing marks so that the GitHub instruction can follow after a single full
  // stop; `ask` keeps the original text.
  const request = {
    kind: 'agent-task',
    target: '',
    anyProject: true,
    ask,
    goal: trimEndChars(text, '.!?'),
  } as const
  // An ask in search wording is settled here either way. "Is there a github issue about this?"
  // depends on what is on screen and gives null.
  if (GITHUB_SEARCH.test(text))
    return ON_SCREEN_FOLLOW_UP.test(text)
      ? null
      : { ...request, goal: `${request.goal}. ${READ_ONLY_GITHUB}` }
  if (!REMOTE_VERB.test(text)) return null
  // Mentioning ssh is proof enough. Without it the ask rests on a noun alone, so the last step
  // excludes phrases such as "deal on the Mac mini" and sets `machineNoun`.
  if (SSH_ACT.test(text)) return request
  return REMOTE_ACT.test(text) && !NO_MACHINE.test(text) ? { ...request, machineNoun: true } : null
}

/**
 * Required because some patterns below take any object: "ask me before using the printer" fits one
 * of them but has none of these words.
 */
const FORGET_CONTEXT = phrase`\b(?:ssh|host|permission|access|${MACHINE})\b`
/** Access to these is a setting of the computer or of a service. */
const OWN_THING = phrase`^(?:(?:the|my|our) )?(?:\S+ )?(?:calendars?|e?-?mails?|inbox|contacts?|photos?|camera|microphone|screen|location|files?|folders?|documents?|reminders|notes|accounts?)\b(?! (?:${MACHINE})\b)`
const FORGET_MACHINE = [
  phrase`\b(?:forget|revoke|remove) (?:the |my |your )?(?:standing |ssh )?(?:permission|access) (?:to|for|on) (.+)$`,
  phrase`\b(?<!\b(?:don't|do not|never|no need to|stop) )(?:stop trusting|(?:always )?ask (?:me )?(?:again |first )?before (?:using|connecting to|going into|(?:you )?look(?:ing)?(?: around)? (?:on|at|in))) (.+)$`,
  phrase`^(?:please )?forget (?:about )?(.*\b(?:${MACHINE}|ssh))$`,
]

/** Returns the machine whose standing permission the user wants forgotten. */
export function forgetMachineAsk(ask: string): string | null {
  const text = trimEndChars(ask.trim(), '.!?')
  if (text.length > MAX_FORGET_CHARS || !FORGET_CONTEXT.test(text)) return null
  // When several patterns capture something, the first in the list wins. With no capture the empty
  // string ends as null.
  const named = FORGET_MACHINE.map((pattern) => pattern.exec(text)?.[1]).find(Boolean) ?? ''
  if (OWN_THING.test(named)) return null
  return (
    named
      .replace(/^(?:the|my|our) /i, '')
      .replace(/(?:^| )(?:over|via|through) ssh$/i, '')
      .trim() || null
  )
}

/**
 * These words fit too many hosts to identify one, so they are dropped before the comparison.
 */
const GENERIC_WORDS = ['mac', 'machine', 'box', 'the', 'my', 'our']

/** Whether the user's name for a machine, such as "my build box", fits a host such as "me@build-1.lan". */
export function hostMatches(host: string, named: string): boolean {
  // Without an "@" the index is -1, so the slice starts at 0 and keeps the whole host.
  const bare = host.toLowerCase().slice(host.lastIndexOf('@') + 1)
  const name = named.toLowerCase()
  // Dots and hyphens stay inside a word, so a full "build-1.lan" within a longer phrase can still
  // match. Single characters are dropped, so the "1" of that host matches nothing by itself.
  const words = (name.match(/[a-z\d.-]{2,}/g) ?? []).filter((word) => !GENERIC_WORDS.includes(word))
  return bare === name || [bare, ...bare.split(/[-.]/)].some((part) => words.includes(part))
}
