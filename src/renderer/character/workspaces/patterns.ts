/** The patterns that recognise workspace asks. Each ignores case, and takes an ask only as a whole. */
const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'iu')

const STRICT_NOUN = `work[ -]?spaces?`
export const NOUN = `(?:${STRICT_NOUN}|set[ -]?ups?)`

/** How people address Jarn before the request itself. */
const LEAD = String.raw`^(?:(?:hey|hi|ok|okay|yes|yeah|so|now|please|jarn)[\s,.!]+)*(?:(?:can|could|would|will) you\s+)?(?:(?:i would|i['’]d) like (?:you )?to\s+|i (?:want|need) (?:you )?to\s+|let['’]?s\s+)?(?:please\s+)?(?:go ahead and\s+)?(?:just\s+)?`
const OWN = String.raw`(?:all (?:of )?)?(?:(?:my|our|the|this|that|these|those|saved)\s+)+`
const OPEN = String.raw`${LEAD}(?:open(?: up)?|reopen|launch|load|restore|start(?: up)?|switch(?: over)? to|bring (?:back|up)|pull up|put back|go (?:back )?to|set up|show(?: me)?|give me)\s+`
const DELETE = String.raw`${LEAD}(?:delete|remove|erase|discard|get rid of)\s+`
const SAVE = String.raw`${LEAD}(?:save|capture|snapshot)\s+`

/** "my mobile app workspace", "the workspace (called) mobile app". The name may hold any words, since it is looked up. */
const NAMED = String.raw`(?:${OWN}(?:(?<before>\S.*?)\s+)?${NOUN}|(?:${OWN})?${NOUN}\s+(?:(?:called|named|for)\s+)?(?<after>\S.*))$`
export const OPEN_RE = pattern(OPEN, NAMED)
export const DELETE_RE = pattern(DELETE, NAMED)
/** "The workspace I saved yesterday" */
export const NO_NAME_RE = pattern(String.raw`^(?:i|that|we|which|you)\b`)
/**
 * A name of such words is meant only if a workspace has exactly this name. Otherwise the ask says more, as "open my thesis
 * workspace and play music" does, or is about something else, as "my workspace settings" is.
 */
export const UNLIKELY_NAME_RE = pattern(
  String.raw`[,;:]|\b(?:after|at|because|before|but|every|from|if|in|not|on|once|so|then|to|until|when|while|with)\b|\b(?:and|or)\b(?! \S+$)|`,
  String.raw`^(?:admins?|apps?|assistant|background|channels?|colou?rs?|documents?|files?|folders?|guide|icons?|instructions?|invites?|links?|members?|names?|notes?|owners?|pages?|preferences?|screens?|settings?|tabs?|themes?|url|wallpapers?|wizard)\b`,
)

const LISTED = `(?:work[ -]?spaces|set[ -]?ups)`
export const LIST_RES = [
  pattern(
    LEAD,
    String.raw`(?:list|name|read(?: out)?|see|show(?: me)?|tell me)\s+(?:all\s+)?(?:of\s+)?(?:${OWN})?${LISTED}$`,
  ),
  pattern(
    LEAD,
    `(?:tell me |list )?(?:what|which|how many) (?:saved )?${NOUN} (?:(?:do|did|have|can) (?:i|we|you) (?:have|save|saved|got|open)|(?:are|is) (?:there|saved))(?: saved| there)?$`,
  ),
]

/** A word of a new name. Connectives are excluded, except for "and" between two words. */
const WORD = String.raw`(?!(?:and|as|at|called|every|for|from|if|in|inside|into|named|on|onto|then|to|under|when|with)\b)[\p{L}\p{N}'’“”"&.+-]+`
const NEW_NAME = String.raw`(?:${WORD}\s+(?:and\s+(?!(?:close|delete|open|play|quit|save|send|show|start|switch|tell|turn)\b))?){0,6}?${WORD}`
/** "My new workspace" has no name, "my New York workspace" has. */
const NEW = String.raw`(?:(?:an?(?: new)?|my|our|the|this|that|new(?=\s+${NOUN})|current|whole|entire|existing|open(?! source\b))\s+)*`
const WHAT_IS_OPEN = String.raw`(?:this|that|it|everything|(?:all\s+)?(?:(?:my|our|the|this|that|these|those|current|open|whole)\s+)+(?:apps?|desktop|layout|screens?|tabs?|windows?|${NOUN})(?: and (?:apps|tabs|windows))?)`
const CALL_IT = String.raw`(?:and\s+)?(?:called|named|(?:call|name) it)`
export const SAVE_RES = [
  // "save this (as my mobile app) workspace (called mobile app)"
  pattern(
    SAVE,
    String.raw`${WHAT_IS_OPEN}\s+(?:as|in|into|to)\s+${NEW}(?:(?<before>${NEW_NAME})\s+)?${NOUN}(?:\s+${CALL_IT}\s+(?<after>${NEW_NAME}))?$`,
  ),
  // "save my setup as mobile app"
  pattern(SAVE, String.raw`(?:${OWN})?${NEW}${NOUN}\s+(?:as|${CALL_IT})\s+(?<after>${NEW_NAME})$`),
  // "save my mobile app workspace"
  pattern(SAVE, String.raw`(?:my|our|the|this|that)\s+${NEW}(?:(?<before>${NEW_NAME})\s+)?${STRICT_NOUN}$`),
  pattern(SAVE, String.raw`(?:my|our|this|that)\s+${NEW}${NOUN}$`),
]

export const RESUME_RE = pattern(
  LEAD,
  String.raw`(?:resume|continue(?: with)?|carry on with|return to|(?:get|go|take me) back to|pick up)\s+(.+)$`,
)
export const RESUME_VETO_RE = pattern(
  String.raw`\b(?:audio|book|call|chat|conversation|download|episode|film|game|meeting|movie|music|playback|playing|podcast|recording|song|task|timer|tour|upload|video|where (?:i|we) left off)\b`,
)
/** Without "my" or the noun, an application, a page or a file is meant at least as often. */
export const LOOSE_OPEN_RE = pattern(
  LEAD,
  String.raw`(?:open(?: up)?|reopen|launch|load|restore|bring (?:back|up)|pull up|switch to)\s+(?=(?:my|our)\s|.*\b${STRICT_NOUN}$)`,
  String.raw`(?!(?:my|our) (?:browser|calendar|camera|contacts|desktop|documents?|downloads?|e-?mails?|files?|inbox|mails?|messages|music|notes|photos|pictures|reminders|settings)\W*$)`,
  '(.+)$',
)

/** What people add to a name that doesn't belong to it. */
export const NAME_TRAILING_RE =
  /[\s,.]+(?:(?:please|thanks|thank you|for me|for later|for now|right now|instead|ok|okay)[\s,.!?]*)+$|[.!?]+$/i
/** A lead-in before the name in a reply. */
export const NAME_LEAD_RE =
  /^(?:(?:um|uh|hmm|well|oh|ok|okay|yes|yeah|please|just)[\s,.]+)*(?:(?:(?:you can |let['’]?s |i['’]d )?(?:(?:call|name) (?:it|this|that|them)|save (?:it|this|that|them) as)|(?:the )?name(?: is|['’]s)|(?:it|that)(?:['’]?s| is)(?: called)?|i (?:mean|meant)|make it|how about|maybe)\s+)?/i
/** The part of a reply that gives a name, as in "no, call it Thesis 2". */
export const CALLED_RE = pattern(
  String.raw`\b(?:(?:call|name) (?:it|this|that|them)|save (?:it|this|that|them) as)\s+\S.*$`,
)
/** A reply that is neither a name nor an answer. */
const NO_ANSWER = String.raw`^(?:(?:no|nope|nah|yes|yeah|yep|ok|okay|sure|cancel|stop(?: it| that)?|never ?mind|forget (?:about )?it|nothing|no idea|skip|later|not (?:now|yet)|whatever|anything|you (?:choose|decide|pick)|surprise me|up to you|hm+|wait|hello|hi|hey|thanks|thank you|what|that['’]?s (?:fine|ok|okay|it|all))(?:[\s,.!]+|$))+$`
export const NO_ANSWER_RE = pattern(NO_ANSWER)
export const NOT_A_NAME_RE = pattern(
  NO_ANSWER,
  String.raw`|^(?:do not|don['’]?t|i don['’]?t|show me|tell me|remind me|remember that|set an?|call (?!(?:it|that|them|this)\b))\b`,
  String.raw`|^(?:close|delete|find|open|play|quit|remove|search|send|start|turn|write)\s+\S|^save\b.* work[ -]?space\W*$`,
)
export const QUESTION_RE =
  /\?\s*$|^(?:what|why|how(?! about)|when|where|who|which|can|could|do|does|did|is|are|should|would|will)\s/i
