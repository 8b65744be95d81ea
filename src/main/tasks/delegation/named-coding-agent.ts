import { phrase } from '../../../shared/util/phrase-pattern.ts'

const IN_BACKGROUND = /\b(?:(?:in|on) the background|background (?:task|job|agent))\b/i
/** "Use Codex, not Claude Code", "a report that compares Claude Code and Codex" */
const NO_WORKER = phrase`
  (?:don't|(?<!why )not|never)(?: (?:use|using|with|in|by|to|let|ask|start|run|open|want|the)){0,2}|without|instead of|rather than|
  about|compar\w+|between|than|vs\.?|versus|(?<=\b(?:claude(?: ?code)?|codex),? )(?:and|or)`
const NOT_FOR_WORK = new RegExp(phrase`\b${NO_WORKER} (?:claude ?code|codex)\b`, 'gi')

/** The coding agent that the user wants for the work. An explicit background task is Jarn's own. */
export function namedCodingAgent(words: string): 'Claude Code' | 'Codex' | undefined {
  if (IN_BACKGROUND.test(words)) return undefined
  const wanted = words.replace(NOT_FOR_WORK, '')
  if (/\bclaude ?code\b/i.test(wanted)) return 'Claude Code'
  return /\bcodex\b/i.test(wanted) ? 'Codex' : undefined
}
