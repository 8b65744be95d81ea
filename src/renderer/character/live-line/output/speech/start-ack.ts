/*
 * Turns what the user asked into one short sentence that says the work has begun. The ask loses
 * its lead-in and its polite ending, is turned from the user's point of view to the speaker's, and
 * follows a random opener. An ask that can't be restated this way gets a generic line. One that is
 * blank, or whose result is itself a sound, gives null, and then nothing should be said.
 */
import { hasVerbHead } from '../../../../../shared/asks/verbs.ts'
import { wordCount } from '../../../../../shared/speech/word-count.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../../shared/util/trim-chars.ts'

const OPENERS = ['Okay', 'Sure', 'Got it', 'Alright']
const GENERIC = ['On it.', 'Sure, one moment.', 'Okay, working on it.']
const MAX_WORDS = 9
const MAX_CHARS = 60
const MAX_LEADS = 6

const LEAD_RE = phrase`
  ^(?:hey|hi|ok(?:ay)?|so|now|um|uh|jarn|please|just|(?:can|could|would|will) you|go ahead and|
  I(?: want| need|'d like) you to)\b[\s,.!]*`
const TAIL_RE = /[, ]+(?:for me|please|thanks|thank you|real quick|now)$/i
const VERB_RE = /^(\S+) (.+)$/
/** The sound of these is their result, and a spoken line would cover it. */
const SILENT_START_RE = phrase`
  ^(?:play|pause|resume|skip|mute|unmute|(?:next|previous) (?:song|track)|turn (?:it|the volume) (?:up|down)|volume)\b`

const OTHER_PERSON: Record<string, string> = { my: 'your', mine: 'yours', myself: 'yourself', me: 'you' }

function commandOf(ask: string): string {
  let text = oneLine(ask)
  // Each pass removes one lead-in, so "Hey Jarn, could you open it" takes three: "Hey ", "Jarn, "
  // and "could you ".
  for (let pass = 0; pass < MAX_LEADS; pass++) text = text.replace(LEAD_RE, '')
  // TAIL_RE matches only at the very end, so the closing marks go first: in "open it for me?" the
  // question mark would hide "for me".
  return trimEndChars(trimEndChars(text, '.!? ').replace(TAIL_RE, ''), '.!? ')
}

/** Restates an ask as Jarn's own action: "open my notes" becomes "open your notes". */
function echoedAction(command: string): string | null {
  const [, verb, rest] = (hasVerbHead(command) && VERB_RE.exec(command)) || []
  // An ask that already says "your" would be ambiguous once "my" becomes "your" too, and a mark
  // inside, as in "example.com", may mean more than one plain phrase.
  if (!verb || !rest || /\b(?:you|your|yours|yourself)\b|[.!?;:]/i.test(rest)) return null
  const object = rest
    .replace(/\b(?:my|mine|myself|me)\b/gi, (word) => OTHER_PERSON[word.toLowerCase()]!)
    .replace(/\bI['’]m\b/g, "you're")
    .replace(/\bI (am|was)\b/g, (_, verb) => (verb === 'am' ? 'you are' : 'you were'))
    .replace(/\bI\b/g, 'you')
    .replace(/^(?:The|An?|Your)\b/, (word) => word.toLowerCase())
  const action = `${verb.toLowerCase()} ${object}`
  return wordCount(action) > MAX_WORDS || action.length > MAX_CHARS ? null : action
}

/** Returns the line to say when a task has started and the voice model said nothing. */
export function startAckLine(ask: string, { wordSilence = true, rng = Math.random } = {}): string | null {
  const command = commandOf(ask)
  // The test runs on the stripped command, so "please play some jazz" stays silent as well.
  if (!ask.trim() || (wordSilence && SILENT_START_RE.test(command))) return null
  const pick = (choices: string[]) => choices[Math.floor(rng() * choices.length)]!
  const action = echoedAction(command)
  return action ? `${pick(OPENERS)}, I'll ${action}.` : pick(GENERIC)
}
