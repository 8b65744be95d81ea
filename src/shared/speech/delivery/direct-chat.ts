import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { OPENER_SNOW_RE, OPENER_TINY_CONFIRM_RE, STRICT_PATH_RE } from './patterns.ts'

const MIN_ASK_CHARS = 8
const MAX_ASK_CHARS = 320

const DIRECT_CHAT_CONFIRM_OR_INTERRUPT_RE = phrase`
  ^(?:yes|yeah|yep|no|nope|wait|hold on|hang on|stop|cancel|never ?mind|actually|continue|keep going|try again)\b`
const DIRECT_CHAT_CODE_OR_FILE_RE = phrase`
  [\x60{}<>]|https?:|\w\.[a-z]{2,4}\b|
  \b(?:code|function|script|regex|repo(?:sitory)?|branch|commit|bug|error|terminal|files?|folders?|documents?)\b`
const DIRECT_CHAT_ACTION_VERB_RE = phrase`
  \b(?:open|close|quit|launch|click|press|type|scroll|send|reply|email|message|text|call|search|google|look up|find|show|
  create|write|draft|draw|edit|fix|delete|remove|move|rename|save|copy|paste|install|download|run|play|pause|set|
  schedule|book|buy|order|remind|remember|forget|turn|switch|dim|mute|start|change|put|check|read|translate|cancel|lock|shut|restart|lower|raise|wake|watch|go to)\b`
const DIRECT_CHAT_LIVE_WEB_RE = phrase`
  \b(?:weather|forecast|news|latest|current(?:ly)?|right now|tonight|tomorrow|yesterday|prices?|stocks?|scores?|
  traffic|near me|online|website|what time|who won)\b`
const DIRECT_CHAT_PERSONAL_WORKSPACE_RE = phrase`
  \b(?:my|mine|our|this|these|those|here|screen|window|tab|page|app|calendar|e?mails?|inbox|meetings?|clipboard|
  project|workspace|about me|(?:did|do|was|am|have|should) I)\b`
/** After "do you like" and "what do you think", these name something that only the planner can look at. */
const THING_AT_HAND = phrase`(?:(?:of|about) )?(?:the|it|that|what|him|her|them|\w+[\x27’]s)\b`
/** A greeting is chat only when nothing follows it: "good morning, is the server up?" */
const GREETING = phrase`
  ^(?:(?:hey|hi|hello|oh|well|jarn)[ ,.!]+){0,3}good (?:morning|afternoon|evening|night)(?:[ ,]+(?:jarn|to you))*[ .!]*$`
const DIRECT_CHAT_POSITIVE_RE = phrase`
  ${GREETING}|\b(?:how are you(?! [a-z]+ing (?:[a-z]+ )?(?:with|on)\b)|
  how(?:'s| is) (?:it going|your day)(?! (?:with(?! you\b)|on)\b)|
  how (?:have you been|do you feel(?! ${THING_AT_HAND}))|what's up(?! (?:with(?! you\b)|next|on|in|at|for)\b)|who are you(?! [a-z]+ing\b)|
  what(?:'s| is) your (?:name|favou?rite)|do you (?:like|love|dream|ever)(?! ${THING_AT_HAND})|
  what do you think (?!${THING_AT_HAND})(?:of|about)|
  (?:tell|give) me (?:a|an|another) (?:\w+ )?(?:joke|story|riddle|fact|pun|pep talk)|cheer me up|make me laugh|
  would you rather|let's (?:chat|talk)(?! (?:to|with|about the)\b)|
  I(?:'m| am| feel) (?:so |really )?(?:bored|tired|sad|happy|stressed|nervous)(?! (?:of|with|about|to)\b)(?![,.;:—]+ \w))\b`

const NOT_CHAT = [
  OPENER_TINY_CONFIRM_RE,
  OPENER_SNOW_RE,
  DIRECT_CHAT_CONFIRM_OR_INTERRUPT_RE,
  STRICT_PATH_RE,
  DIRECT_CHAT_CODE_OR_FILE_RE,
  DIRECT_CHAT_ACTION_VERB_RE,
  DIRECT_CHAT_LIVE_WEB_RE,
  DIRECT_CHAT_PERSONAL_WORKSPACE_RE,
]

/** Whether an ask is plain chat, which the live voice can answer without tools, the web or the user's data. */
export function isDirectRealtimeChatAsk(ask: string): boolean {
  const text = oneLine(ask)
  if (text.length < MIN_ASK_CHARS || text.length > MAX_ASK_CHARS) return false
  return !NOT_CHAT.some((pattern) => pattern.test(text)) && DIRECT_CHAT_POSITIVE_RE.test(text)
}
