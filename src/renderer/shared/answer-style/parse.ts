/*
 * Reads wishes about answer style from an ask by matching phrases. `parseStyleAsk` cuts the
 * matched phrases out of the text and judges by the rest whether the ask says anything else.
 * `parseStyleDetach` and `requestOverrides` build on it, one to find the styles to drop and the
 * other to find what an ask sets for its own answer. `isWritingAsk` shares the scope pattern with
 * it and tells work on a text from other asks.
 */
import { stripLeadFiller } from '../../../shared/asks/lead-ins.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { type Dimension, type StylePref, stackValue } from './preferences.ts'

const STYLE_ASK_MAX = 240
const DETACH_ASK_MAX = 120

const CHEERFUL = /cheerful|bubbly|peppy|chipper|upbeat|enthusiastic|excited|happy|perky/
const WITHOUT = phrase`no|don't use(?: any)?|stop using|without`

/**
 * Order matters: within a dimension the first row that matches wins, and a matched phrase is gone
 * before later rows run. "more detailed, but brief" therefore gives brief. A pattern must have no
 * capturing group, because the callback in `parseStyleAsk` expects the offset right after the
 * match.
 */
const ROWS: [Dimension, string, RegExp][] = [
  [
    'brevity',
    'brief',
    phrase`(?:(?:be|keep (?:it|things|answers|replies)|give me|use) )?(?:more )?
      (?:brief(?:er)?|concise|terse|short(?:er)?)(?: (?:answers|replies|responses))?`,
  ],
  [
    'brevity',
    'brief',
    phrase`less (?:wordy|verbose|chatty)|fewer words|to the point|(?:cut the|no) (?:fluff|filler)`,
  ],
  [
    'brevity',
    'detailed',
    phrase`(?:(?:give me|be) )?(?:go into more detail|more (?:detail(?:ed)?|thorough)|longer (?:answers|replies))`,
  ],
  [
    'explanation',
    'simple',
    phrase`explain (?:things )?(?:(?:more )?simply|like i'm (?:a beginner|five|5|new))|
      simpler explanations|(?:less|no) jargon|(?:in )?plain english`,
  ],
  [
    'explanation',
    'technical',
    phrase`skip the basics|(?:be )?more technical|technical (?:detail|explanations)`,
  ],
  ['explanation', 'stepwise', phrase`(?:explain (?:things )?)?step[ -]by[ -]step(?: explanations)?`],
  [
    'skill',
    'beginner',
    phrase`i'm (?:(?:an?|still|pretty|really|totally) )?(?:beginner|novice|new to (?:this|coding|programming|computers))`,
  ],
  [
    'skill',
    'expert',
    phrase`i'm (?:(?:an?|pretty|very) )?
      (?:expert|senior (?:engineer|developer|dev)|experienced(?: (?:engineer|developer|dev))?|power user)`,
  ],
  ['tone', 'plain', phrase`(?:be )?(?:less|not so|not as) ${CHEERFUL}`],
  [
    'tone',
    'plain',
    phrase`stop being so ${CHEERFUL}|tone it down|(?:be )?(?:more (?:serious|matter[ -]of[ -]fact)|plain(?:er)?(?: tone)?)|
      drop the (?:cheer|enthusiasm)`,
  ],
  ['tone', 'warm', phrase`(?:be )?(?:more (?:cheerful|upbeat|friendly|enthusiastic)|warmer|friendlier)`],
  ['emoji', 'none', phrase`${WITHOUT} emojis?`],
  ['dashes', 'none', phrase`${WITHOUT} em[ -]?dash(?:es)?`],
  ['spelling', 'british', phrase`(?:use )?british (?:english )?spelling`],
  ['spelling', 'american', phrase`(?:use )?american (?:english )?spelling`],
]
/**
 * The word boundaries keep "brief" from matching inside "briefly". The group is needed because a
 * source may have alternatives at its top level, and the boundaries would otherwise bind only to
 * the first and the last.
 */
const everywhere = ({ source }: RegExp) => new RegExp(`\\b(?:${source})\\b`, 'gi')
const PHRASES = ROWS.map(([dimension, value, pattern]) => ({
  dimension,
  value,
  pattern: everywhere(pattern),
}))

/**
 * Wishes about speech share words with the styles, as in "a warmer voice", so a match here ends
 * the parse.
 */
const VOICE_OR_SPEED_RE = phrase`\b(?:voice|accent|louder|quieter|(?:speak|talk)(?:ing)? (?:faster|slower|more slowly))\b`
const WRITE = phrase`write|draft|rewrite|rephrase|shorten|compose`
/** "Find my draft" and "Remind me to write to Anna" ask for no text now. */
const WRITES_TEXT_RE = phrase`(?:^|[.,;:!?] |
  \b(?:and|then|please|help me(?: to)?|(?:can|could|would|will) you|you to) )${WRITE}\b`
/** The wish is about one piece of work, not about Jarn's answers. */
const SCOPE_RE = phrase`\bmake (?:it|this|that|them)\b|\b${WRITE}\b|
  \b(?:in|for) (?:this|that|the|my) (?:e-?mail|message|doc(?:ument)?|post|note|file|title|essay|letter|reply|one)\b`
const DIRECTIVE_SPAN_RE = phrase`^(?:be|keep (?:things|answers|replies)|use|explain things|skip|cut|stop|don't|drop|tone it|i'm)\b|
  ^no (?:emoji|em[ -]?dash|fluff|filler|jargon)|\b(?:answers|replies|responses|explanations)$`
/**
 * A dot ends the list only before a space or the end of the ask, so "Next.js" stays whole.
 */
const STACK_RE = phrase`\b(?:(?:my|our) (?:tech )?stack is|assume (?:(?:that )?(?:i|we) use|i'm using|we're using))
  \s(.+?)(?=[.;!?](?:\s|$)| from now on| going forward|$)`
/**
 * Words that add no content around a style phrase. The lookahead after "in" makes "in your
 * answers" filler while "in Rust" still counts as content.
 */
const FILLER_RE = everywhere(
  phrase`(?:can|could|would|will) you|from (?:now|here) on|going forward|in (?:the )?future|i'd like|i (?:want|prefer|like)|
    thank you|thanks|please|hey|jarn|ok(?:ay)?|and|but|also|just|always|a (?:little )?bit|a little|with me|for me|to me|
    when(?:ever)? you (?:talk|speak|write|answer|reply)|in (?=your|all|answers|replies|responses)|your|all|
    answers?|replies|responses|be|keep|try to`,
)

/**
 * Empty text passes too, so an ask that is nothing but a style phrase counts as saying nothing
 * else.
 */
const isFiller = (text: string) => /^[\s,.;:!?'"-]*$/.test(text.replace(FILLER_RE, ' '))
const CLAUSE_END_RE = /[,.;:!?]|\b(?:and|but|so|then)\b/i

/** Whether the rest of the span's clause says nothing: "use short names" is about names. */
function fillsClause(text: string, start: number, end: number): boolean {
  const before = text.slice(0, start).split(CLAUSE_END_RE).at(-1)
  const after = text.slice(end).split(CLAUSE_END_RE)[0]
  return isFiller(`${before} ${after}`)
}

/** Whether an ask is to write or change a text. Undefined for one that may go on with the text of an earlier ask. */
export function isWritingAsk(ask: string): boolean | undefined {
  // The pattern accepts a writing verb only at the start, after punctuation or after words such as
  // "please", so lead-ins are removed first.
  if (WRITES_TEXT_RE.test(stripLeadFiller(ask))) return true
  return SCOPE_RE.test(ask) ? undefined : false
}

export interface StyleAsk {
  /**
   * At most one for each dimension, in the order of the rows, with the stack last.
   */
  prefs: StylePref[]
  /** The ask says nothing else. */
  standalone: boolean
  /** The preferences that were given as instructions. */
  directive: StylePref[]
}

export function parseStyleAsk(ask: string): StyleAsk | null {
  // The phrases spell "don't" and "i'm" with a straight apostrophe, so curly ones are replaced
  // before any matching.
  let text = ask.trim().replace(/[‘’]/g, "'")
  if (text.length > STYLE_ASK_MAX || VOICE_OR_SPEED_RE.test(text) || SCOPE_RE.test(text)) return null
  const prefs: StylePref[] = []
  const directive: StylePref[] = []
  function found(pref: StylePref, isDirective: boolean): string {
    // A second value for a dimension is not kept, but its words are still cut out. A contradiction
    // therefore does not make the ask look as if it said something more.
    if (prefs.some(({ dimension }) => dimension === pref.dimension)) return ' '
    prefs.push(pref)
    if (isDirective) directive.push(pref)
    return ' '
  }
  // `whole` is the text that this pattern is searching, so `start` fits it. Phrases cut by earlier
  // rows are already blanks there and don't count as content of the clause.
  for (const { dimension, value, pattern } of PHRASES)
    text = text.replace(pattern, (span, start: number, whole: string) =>
      found(
        { dimension, value },
        DIRECTIVE_SPAN_RE.test(span) && fillsClause(whole, start, start + span.length),
      ),
    )
  // "nextjs, TypeScript and Postgres" splits into three names, and the empty piece that ", and"
  // would leave is filtered out. With an unknown name the span stays in the text, so the ask can't
  // count as standalone.
  text = text.replace(STACK_RE, (span, list: string) => {
    const value = stackValue(list.split(/,|&|\b(?:and|plus)\b/i).filter((name) => name.trim()))
    return value ? found({ dimension: 'stack', value }, true) : span
  })
  if (prefs.length === 0) return null
  return { prefs, directive, standalone: isFiller(text) }
}

/**
 * The forms are anchored at both ends, so "reset the style of this paragraph" matches none of
 * them.
 */
const DETACH_FORMS: ['all' | Dimension[], RegExp][] = [
  [
    'all',
    phrase`^(?:please )?(?:(?:go )?back to|return to|use) (?:your )?(?:normal|usual|default|regular)
      \s(?:style|tone|self|way|answers)$`,
  ],
  [
    'all',
    phrase`^(?:please )?(?:forget|reset|clear|drop) (?:(?:my|your|the) )?(?:style|tone|answer style)(?: (?:preference|setting)s?)?$`,
  ],
  [
    ['tone'],
    phrase`^(?:you can be|go back to being|feel free to be) (?:(?:chatty and )?cheerful|upbeat|bubbly) again$`,
  ],
  [
    ['brevity'],
    phrase`^(?:(?:you can be|go back to being) (?:wordy|chatty|longer|detailed) again|
      longer answers are (?:fine|ok(?:ay)?) again|stop being (?:so )?brief)$`,
  ],
]

const FORGET_PREFERENCE_RE = phrase`^(?:please )?forget (?:that )?(i (?:prefer|like|want) .+)$`

/** The dimensions that an ask wants back at their defaults. */
export function parseStyleDetach(ask: string): 'all' | Dimension[] | null {
  // The forms end at `$`, so closing punctuation has to go first.
  const text = trimEndChars(ask.trim(), '.!?')
  if (text.length > DETACH_ASK_MAX) return null
  const form = DETACH_FORMS.find(([, pattern]) => pattern.test(text))
  if (form) return form[0]
  const forgotten = parseStyleAsk(FORGET_PREFERENCE_RE.exec(text)?.[1] ?? '')
  return forgotten?.standalone ? forgotten.prefs.map(({ dimension }) => dimension) : null
}

/**
 * These phrases ask for a length without naming a style, such as "in two sentences", so
 * `parseStyleAsk` alone would miss them.
 */
const LENGTH_REQUEST_RE = phrase`\bin (?:(?:great|full|more) )?(?:detail|depth)\b|\bbriefly\b|\bat length\b|
  \bin (?:one|two|three|a few|\d+) (?:short )?(?:word|sentence|paragraph|line)s?\b`

/** The dimensions that an ask sets for its own answer. */
export function requestOverrides(ask: string): Set<Dimension> {
  // When the ask sets no style, the set is built from undefined and starts empty.
  const dimensions = new Set(parseStyleAsk(ask)?.prefs.map(({ dimension }) => dimension))
  return LENGTH_REQUEST_RE.test(ask) ? dimensions.add('brevity') : dimensions
}
