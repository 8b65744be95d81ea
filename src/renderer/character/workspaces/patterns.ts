/** The patterns that recognise workspace asks. Each ignores case. */
const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'iu')
const anyOf = (...words: string[]) => String.raw`\b(?:${words.join('|')})\b`

const STRICT_NOUN = `work[ -]?spaces?`
export const NOUN = `(?:${STRICT_NOUN}|set[ -]?ups?)`

/** Excludes words after the noun which show that something other than the workspace is meant. */
const ITSELF = String.raw`\b(?![ -]+(?:admins?|apps?|assistant|background|channels?|colou?rs?|documents?|files?|folders?|guide|icons?|instructions?|invites?|links?|members?|names?|notes?|owners?|pages?|preferences?|screens?|settings?|tabs?|themes?|url|wallpapers?|wizard)\b)`
/** A word of a name. Connectives are excluded. */
const WORD = String.raw`(?!(?:and|as|at|called|from|in|inside|into|named|on|onto|then|to|under|with)\b)[\p{L}\p{N}'’“”"&.+-]+`
/** Words that don't identify a particular workspace. */
const ANY_ONE = anyOf('current', 'entire', 'existing', 'new', 'open', 'present', 'whole')
/** Separates a name from the next command. */
const NEXT_COMMAND = String.raw`\b(?:and|then) (?:then )?(?:close|delete|open|play|quit|save|send|show|start|switch|tell|turn)\b`
/** What may stand before the noun: "the mobile app ", "my research and design ". */
const WORDS = String.raw`(?:${WORD}\s+(?:(?!${NEXT_COMMAND})and\s+)?){0,6}?`
const NAME = `${WORDS}${WORD}`
/** "my workspace thesis", "workspace thesis" */
export const NAME_BEHIND_NOUN = String.raw`${NOUN}${ITSELF}\s+(?!(?:i|that|we|which|you)\b)(${NAME})\W*$`

const SAVE_VERB = anyOf('save', 'capture', 'snapshot')
const DELETE_VERB = anyOf('delete', 'remove', 'erase', 'discard', 'get rid of')
const OPEN_VERB = anyOf(
  ...['open(?: up)?', 'reopen', 'launch', 'load', 'restore', 'start(?: up)?', 'switch(?: over)? to'],
  ...['bring (?:back|up)', 'pull up', 'put back', 'go (?:back )?to', 'set up', 'show(?: me)?', 'give me'],
)
const RESUME_VERB = anyOf(
  ...['resume', 'continue(?: with)?', 'carry on with', 'return to', '(?:get|go|take me) back to'],
  'pick up',
)

/** How people address Jarn before the request itself. */
const DOOR_LEAD = String.raw`^(?:(?:hey|hi|ok|okay|yes|yeah|so|now|please|jarn)[\s,.!]+)*(?:(?:can|could|would|will) you\s+)?(?:(?:i would|i['’]d) like (?:you )?to\s+|i (?:want|need) (?:you )?to\s+|let['’]?s\s+)?(?:please\s+)?(?:go ahead and\s+)?(?:just\s+)?`

/** Questions about workspaces, negated requests, and things that are saved elsewhere. */
export const EXPLAIN_VETO_RE = pattern(
  [
    String.raw`^(?:how (?!many\b)|why\b|when\b|where\b|who\b|is\b|are\b|was\b|were\b|does\b|did\b|has\b|have\b|should\b)`,
    String.raw`\bwhat(?:['’]s| is| are| was) (?:an? |the point of )?${NOUN}\b`,
    anyOf('what (?:does|do|did|happens|would)'),
    anyOf('explain', 'meaning of', 'difference between', 'tell me (?:about|how|why)'),
    anyOf('do not', "don['’]?t", 'never', 'without', 'instead of', 'not yet'),
    String.raw`\b(?:google|slack|notion|linear|microsoft|figma) ${STRICT_NOUN}\b`,
    String.raw`${SAVE_VERB}.*\b(?:code|doc|document|file|image|link|message|note|page|pdf|photo|picture|screenshot)s? (?:in|inside|into|on|onto|to|under)\b`,
    // "Save the report to my workspace", but not "save the windows in my workspace".
    String.raw`${SAVE_VERB} (?:it|that|them|these|this|those|(?:my|our|that|the|this) (?!apps|tabs|windows|${NOUN})[\w-]+) (?:in|into|to|under) (?:(?:my|our|the|this) )?work[ -]?space\b`,
  ].join('|'),
)

const LIST_VERB = anyOf(
  'list',
  'name',
  'read',
  'see',
  'show',
  'tell',
  'what',
  'which',
  'how many',
  'do i have',
)
export const LIST_RE = pattern(LIST_VERB, String.raw`.{0,40}\b(?:work[ -]?spaces|set[ -]?ups|any ${NOUN})\b`)
export const LIST_QUESTION_RE = pattern(String.raw`\b(?:what|which|how many) ${NOUN}\b`)
/** Strict, because an ask that says more may mean something else and a deletion is permanent. */
export const DELETE_RE = pattern(
  DELETE_VERB,
  String.raw`\s+(?:${WORDS}${NOUN}(?:\s+(?:called|named)\s.+|\W*$)|(?:(?:my|our|saved|that|the|this)\s+)*${NAME_BEHIND_NOUN})`,
)
export const OPEN_RE = pattern(OPEN_VERB, String.raw`\s+${WORDS}${NOUN}${ITSELF}`)
export const POSSESSIVE_RE = pattern(
  [
    String.raw`\b(?:my|our|saved)\s+${WORDS}${NOUN}${ITSELF}`,
    String.raw`\b(?:the|this|that)\s+${WORDS}${STRICT_NOUN}${ITSELF}`,
    String.raw`\b${NOUN} (?:that )?(?:do )?(?:i|we)(?:['’]ve)? (?:have|saved|got)\b`,
    String.raw`\b(?:i|we) (?:have|saved|got)\b.*\b${NOUN}\b`,
    String.raw`\b(?:list|show(?: me)?)\s+(?:all\s+)?(?:the\s+)?work[ -]?spaces\W*$`,
  ].join('|'),
)

/** "save this as my mobile app workspace", "save my mobile app workspace" */
export const SAVE_NAME_BEFORE_NOUN = pattern(
  SAVE_VERB,
  String.raw`(?:.*?\bas(?:\s+a new)?|\s+(?:my|our|the)(?:\s+(?:current|entire|existing|whole))*)\s+`,
  // "My new workspace" has no name, "my New York workspace" has.
  String.raw`(?!(?:(?:an?|my|our|the)\s+)?(?:${ANY_ONE}\s+)+${NOUN})`,
  String.raw`(${NAME})\s+${NOUN}${ITSELF}`,
)
/** "save this workspace as mobile app", "save this as a workspace and call it mobile app" */
export const SAVE_NAME_AFTER_AS = pattern(
  SAVE_VERB,
  String.raw`.{0,40}?\b(?:${STRICT_NOUN}|(?:my|our|this|that)\s+${WORDS}${NOUN})\b.{0,20}?\b(?:as|called|named|(?:call|name) it)\s+`,
  `((?:(?!${NEXT_COMMAND}).)+)`,
)
export const BARE_SAVE_RES = [
  pattern(SAVE_VERB, String.raw`[^.?!]{0,40}\b${STRICT_NOUN}${ITSELF}`),
  pattern(SAVE_VERB, String.raw`[^.?!]{0,30}\b(?:my|our|this|that|saved)\s[^.?!]{0,20}\b${NOUN}${ITSELF}`),
]

export const RESUME_RE = pattern(DOOR_LEAD, RESUME_VERB, String.raw`\s+(.+)$`)
export const RESUME_VETO_RE = pattern(
  anyOf(
    ...['audio', 'book', 'call', 'chat', 'conversation', 'download', 'episode', 'film', 'game', 'meeting'],
    ...['movie', 'music', 'playback', 'playing', 'podcast', 'recording', 'song', 'task', 'timer', 'tour'],
    ...['upload', 'video', 'where (?:i|we) left off'],
  ),
)

/** Without "my" or the noun, an application, a page or a file is meant at least as often. */
export const LOOSE_OPEN_RE = pattern(
  DOOR_LEAD,
  anyOf('open(?: up)?', 'reopen', 'launch', 'load', 'restore', 'bring (?:back|up)', 'pull up', 'switch to'),
  String.raw`\s+(?=(?:my|our)\s|.*\b${STRICT_NOUN}${ITSELF})`,
  String.raw`(?!(?:my|our) (?:browser|calendar|camera|contacts|desktop|documents?|downloads?|e-?mails?|files?|inbox|mails?|messages|music|notes|photos|pictures|reminders|settings)\W*$)`,
  '(.+)$',
)
/** More than one thing, or more to do with it; "research and design workspace" is one. */
export const LOOSE_OPEN_COMPOUND_RE = pattern(
  String.raw`[,;:]|\b(?:after|because|before|in|on|so|then|to|while|with)\b|\b(?:and|or)\b(?! ${WORD} ${NOUN}\W*$)`,
)

/** A later time, a condition or an exception. In "my tomorrow workspace" it belongs to the name. */
export const CONDITION_RE = pattern(
  String.raw`(?<!\bfor )\b(?:at(?! once\b)|but|each|every|except|if|later|next (?:week|month|\w+day)|(?<!\bat )once(?! (?:again|more)\b)|this (?:afternoon|evening)|tomorrow|tonight|unless|until|when|whenever)\b`,
  String.raw`(?!.*\b${NOUN}\b)`,
)

export const DOOR_LIST_RE = pattern(DOOR_LEAD, LIST_VERB, String.raw`(?!.*\b(?:and|then)\b)[^,;:]*$`)
export const DOOR_HEAD_RE = pattern(
  DOOR_LEAD,
  `(?:${[SAVE_VERB, DELETE_VERB, OPEN_VERB, RESUME_VERB].join('|')})`,
)

/** What people add to a name that doesn't belong to it. */
export const NAME_TRAILING_RE =
  /[\s,.]+(?:(?:please|thanks|thank you|for me|for later|for now|right now|instead|ok|okay)[\s,.!?]*)+$|[.!?]+$/i
/** A lead-in before the name in a reply. */
export const NAME_LEAD_RE =
  /^(?:(?:um|uh|hmm|well|oh|ok|okay|yes|yeah|please|just)[\s,.]+)*(?:(?:(?:you can |let['’]?s |i['’]d )?(?:(?:call|name) (?:it|this|that|them)|save (?:it|this|that|them) as)|(?:the )?name(?: is|['’]s)|(?:it|that)(?:['’]?s| is)(?: called)?|i (?:mean|meant)|make it|how about|maybe)\s+)?/i
/** A reply that is neither a name nor an answer. */
const NO_ANSWER = String.raw`^(?:(?:no|nope|nah|yes|yeah|yep|ok|okay|sure|cancel|stop(?: it| that)?|never ?mind|forget it|nothing|no idea|skip|later|not (?:now|yet)|whatever|anything|you (?:choose|decide|pick)|surprise me|up to you|hm+|wait|hello|hi|hey|thanks|thank you|what|that['’]?s (?:fine|ok|okay|it|all))(?:[\s,.!]+|$))+$`
export const NO_ANSWER_RE = pattern(NO_ANSWER)
export const NOT_A_NAME_RE = pattern(
  NO_ANSWER,
  String.raw`|^(?:do not|don['’]?t|i don['’]?t|show me|tell me|remind me|remember that|set an?|call (?!(?:it|that|them|this)\b))\b`,
  String.raw`|^(?:close|delete|find|open|play|quit|remove|search|send|start|turn|write)\s+\S|^save\b.* work[ -]?space\W*$`,
)
export const QUESTION_RE =
  /\?\s*$|^(?:what|why|how(?! about)|when|where|who|which|can|could|do|does|did|is|are|should|would|will)\s/i
