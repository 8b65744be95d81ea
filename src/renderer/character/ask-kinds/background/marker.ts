import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars, trimStartChars } from '../../../../shared/util/trim-chars.ts'

export interface MarkerSplit {
  goal: string
  /** The marker is tied to the goal by a prefix, a hand-off phrase, a named worker or a goal that only points back. */
  anchored: boolean
}

export const POLITE_RE = phrase`^(?:(?:can|could|would) you\s+)?(?:please\s+)?`
export const IN_BACKGROUND = phrase`in (?:the )?(?:background|bg)\b`

/** "The background colour" and "the background of the photo" are things, not a way to work. */
const MARKER = phrase`
  (?:${IN_BACKGROUND}(?![ -](?:of|colou?r|image|picture|layer|section|settings?|noise|apps?|thread|worker|job|process)\b)|
  as a background (?:task|job))`

/** Group: the rest of the ask. */
export const BACKGROUND_PREFIX_RE = phrase`${POLITE_RE}(?:${MARKER}|background task(?=:))(?:[,:]\s*|\s+|$)([\s\S]*)`
export const BACKGROUND_SUFFIX_RE = phrase`,? ${MARKER}(?:,? (?:please|pls|plz|thanks|for me|instead)){0,2}[.!?]*$`
const BACKGROUND_MID_RE = phrase`,? ${MARKER}[,:]? `
/** Groups: the project and the goal. */
export const BACKGROUND_SCOPED_RE = phrase`
  ${POLITE_RE}(?:work )?${IN_BACKGROUND},? (?:for|in|on) ("[^"]{1,300}"|[^\s,"]+(?: [^\s,:]+){0,2}?)(?::|,) ([\s\S]+)`
export const DELEGATION_LEAD_RE = phrase`
  ${POLITE_RE}(?:(?:start|run|create|kick off|spin up) an? background (?:task|job|agent|worker)(?: to| that|:)|
  (?:have|get|let|ask) an? (?:background )?(?:agent|worker)(?: to)?|hand (?:this|it) off(?: and|:)|delegate(?: this)?:|
  while I(?:'m| am) (?:away|gone|out)[,:])(?:\s+|$)`
/** "Have an agent …" before a goal that is sent to the background. */
const NAMED_WORKER_RE = phrase`^(?:have|get|let|ask|tell) (?:an?|the|your|one of your) (?:sub-?)?(?:agent|worker|helper)s? (?:to )?(?=.*${IN_BACKGROUND})`

/** What is seen or heard in the background of a picture or a call. */
const SEEN_OR_HEARD = phrase`
  music|song|noise|person|people|blur|playing|barking|talking|crying|humming|buzzing|
  (?:the|that|those|an?|some) (?:\w+ )?(?:logo|sky|trees?|mountains?|clouds?|cars?|buildings?|wall|guy|man|woman|kids?|dog|cat|sunset)`
const MEDIA_BACKGROUND_RE = phrase`
  ${POLITE_RE}(?:${IN_BACKGROUND},? )?(?:play|put on|stream|blur|(?:keep|leave) (?:the |my )?(?:music|song|video|podcast|spotify))\b|
  \b${SEEN_OR_HEARD} ${IN_BACKGROUND}`
const NOT_IN_BACKGROUND_RE = phrase`
  \bnot ${IN_BACKGROUND}|(?:^|[,.;] |\b(?:but|and|please) )(?:don't|do not) (?:[\w-]+ ){1,5}${IN_BACKGROUND}`
const STATUS_QUESTION_RE = phrase`
  ^(?:what(?:'s)?|which|who|why|how(?:'s)?|is|are|does|did|anything|any|(?:show|tell) me what(?:'s)?)\b.*\b(?:background|bg)\b`
const QUESTION_RE = phrase`^(?:what|which|who|why|how|is|are|does|do i|did|was|were|anything|any|can i|should i)\b|\?$`
const TELL_WHEN_DONE_RE = phrase`
  [,.]? (?:and |then ){0,2}(?:tell me|let me know|ping me|notify me) (?:when|once) (?:you're|you are|it's|it is) (?:done|finished|ready)`
const HAND_OFF_RE = phrase`^(?:like|just|go (?:off )?and|work on(?= \w+ing\b)) `

function cleanGoal(text: string): string {
  const goal = text.replace(TELL_WHEN_DONE_RE, '').replace(POLITE_RE, '').replace(HAND_OFF_RE, '')
  return trimEndChars(trimStartChars(goal, ' ,;:.-'), ' ,;:-.!?').replace(/ {2,}/g, ' ')
}

const DEICTIC_LEAD_RE = /^(?:(?:no|nope|nah|actually|wait|okay|ok|just|hey|jarn)[ ,.!]+)+/i
const DEICTIC_RE = phrase`
  ^(?:(?:please )?(?:do|run|keep|put|move|send|finish|continue|carry on with|handle|take) )?
  (?:this|that|it|the same|the task|the last one|the current one)(?: (?:one|task|thing|job))?
  (?: (?:running|going|up|over|there|instead))?(?: (?:for|in|on)(?: [\w./-]+){1,2})?$`

/** Whether a goal only points back at earlier work, as "keep that one running" does. */
export function backgroundGoalIsDeictic(goal: string): boolean {
  return DEICTIC_RE.test(trimEndChars(oneLine(goal).replace(DEICTIC_LEAD_RE, ''), '.!?'))
}

function anchoredGoal(goal: string): MarkerSplit | null {
  return goal ? { goal, anchored: true } : null
}

/** Separates the goal from the words that send it to the background. Returns null for any other ask. */
export function backgroundMarkerSplit(ask: string): MarkerSplit | null {
  const said = stripLeadFiller(ask).trim()
  if (MEDIA_BACKGROUND_RE.test(said) || NOT_IN_BACKGROUND_RE.test(said)) return null
  const text = said.replace(NAMED_WORKER_RE, '')

  const prefixed = BACKGROUND_PREFIX_RE.exec(text)
  if (prefixed) return anchoredGoal(prefixed[1]!.trim())
  if (DELEGATION_LEAD_RE.test(text)) return anchoredGoal(cleanGoal(text.replace(DELEGATION_LEAD_RE, '')))
  if (STATUS_QUESTION_RE.test(text)) return null

  const hasSuffix = BACKGROUND_SUFFIX_RE.test(text)
  if (!hasSuffix && (QUESTION_RE.test(text) || !BACKGROUND_MID_RE.test(text))) return null
  const goal = cleanGoal(text.replace(hasSuffix ? BACKGROUND_SUFFIX_RE : BACKGROUND_MID_RE, ' '))
  return goal ? { goal, anchored: text !== said || backgroundGoalIsDeictic(goal) } : null
}

const AGENT_IN_BACKGROUND_RE = phrase`${POLITE_RE}(?:run|use|start|launch) (?:codex|claude code) ${IN_BACKGROUND}`

/** Whether an ask says in words that it is to be done in the background. */
export function isExplicitBackgroundDelegation(ask: string): boolean {
  const text = stripLeadFiller(ask).trim()
  return (
    BACKGROUND_SCOPED_RE.test(text) ||
    backgroundMarkerSplit(text) !== null ||
    AGENT_IN_BACKGROUND_RE.test(text)
  )
}
