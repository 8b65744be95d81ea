import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { wordCount } from '../word-count.ts'
import { OPENER_SNOW_RE, OPENER_TINY_CONFIRM_RE } from './patterns.ts'

const MIN_ASK_CHARS = 12

const OPENER_LOCAL_MEDIA_RE = phrase`
  \b(?:(?:pause|resume|stop|skip|play|mute|unmute) (?:the |my |this |some )?(?:music|song|track|video|playback|sound)|
  (?:next|previous) (?:song|track)|volume|turn it (?:up|down))\b`
const OPENER_SIMPLE_APP_RE = phrase`^(?:open|launch|quit|close|hide|switch to) \S+(?: \S+)?$`
const OPENER_POLITE_LEAD_RE = phrase`
  ^(?:(?:hey|hi|ok(?:ay)?|so|now|jarn|please|just|(?:can|could|would|will) you|go ahead and|
  I(?: want| need|'d like) you to)\b[\s,.!?]*){1,8}`

const OPENER_MECHANICAL_UI_RE = phrase`
  ^(?:(?:double[ -]|right[ -])?click|tap|press|hit|scroll|type|select|copy|paste|undo|redo|zoom|refresh|reload|
  go (?:back|forward))\b`
const OPENER_WINDOW_ACTION_RE = phrase`
  ^(?:close|quit|hide|minimi[sz]e|maximi[sz]e|resize|snap|tile|focus|full ?screen|(?:move|put|make) .{0,40}\bwindows?)\b`
const OPENER_FILE_ACTION_RE = phrase`^(?:save|rename|duplicate|trash|(?:move|delete|create|make) .{0,40}\b(?:file|folder)s?)\b`
const OPENER_MEMORY_REMIND_RE = phrase`^(?:remember|forget|remind me|(?:set|start) .{0,30}\b(?:timer|reminder|alarm))\b`
const OPENER_OPEN_ACTION_RE = phrase`^(?:open|launch|reopen|(?:go|switch|navigate) to|(?:pull|bring) up)\b`
const OPENER_SHELL_CHECK_RE = phrase`^(?:run|git|npm|ls|pwd|check (?:the |my )?(?:git|branch|version|disk|port))\b`

/** Asks that are answered or done before an opener would end. */
const INSTANT_ASKS = [OPENER_TINY_CONFIRM_RE, OPENER_SNOW_RE, OPENER_LOCAL_MEDIA_RE, OPENER_SIMPLE_APP_RE]
const QUICK_COMMANDS = [
  OPENER_MECHANICAL_UI_RE,
  OPENER_WINDOW_ACTION_RE,
  OPENER_FILE_ACTION_RE,
  OPENER_MEMORY_REMIND_RE,
  OPENER_OPEN_ACTION_RE,
  OPENER_SHELL_CHECK_RE,
]

/** Whether an ask takes long enough that a short spoken reaction should come first. */
export function shouldSpeakConversationalOpener(ask: string): boolean {
  const text = oneLine(ask)
  if (text.length < MIN_ASK_CHARS || INSTANT_ASKS.some((pattern) => pattern.test(text))) return false
  const command = text.replace(OPENER_POLITE_LEAD_RE, '')
  if (!command || QUICK_COMMANDS.some((pattern) => pattern.test(command))) return false
  return wordCount(text) >= 3 || text.endsWith('?')
}
