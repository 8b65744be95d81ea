import { phrase } from '../../util/phrase-pattern.ts'
import { subjectWords } from './subject-words.ts'
import { type TimeSpan, takeTimeSpan } from './time-span.ts'

export const FILE_KINDS = [
  'pdf',
  'doc',
  'slides',
  'sheet',
  'image',
  'video',
  'audio',
  'folder',
  'text',
  'archive',
] as const
export type FileKind = (typeof FILE_KINDS)[number]
export type FileDate = 'added' | 'used' | 'modified'

export interface FileAsk {
  source: 'files'
  words?: string[]
  kind?: FileKind
  span?: TimeSpan
  /** Which of a file's dates the ask means. */
  date?: FileDate
  /** Only what was downloaded is wanted. */
  downloads?: true
  /** Only the newest file is wanted. */
  latest?: true
}

const KIND_WORDS: [kind: FileKind | undefined, words: RegExp][] = [
  ['pdf', phrase`pdfs?(?: files?| documents?)?`],
  ['slides', phrase`presentations?|slides|slide decks?|decks?|power ?points?|keynotes?`],
  ['sheet', phrase`spreadsheets?|excel(?: files?| sheets?)?|csvs?(?: files?)?`],
  ['image', phrase`screen ?shots?|photos?|pictures?|images?|pngs?|jpe?gs?`],
  ['video', phrase`videos?|movies?|screen recordings?`],
  ['audio', phrase`audio files?|voice memos?|mp3s?`],
  ['archive', phrase`zips?(?: files?)?|archives?`],
  ['folder', phrase`folders?|directory`],
  ['doc', phrase`documents?|docs?|docx|word (?:files?|documents?|docs?)|letters?`],
  [undefined, phrase`files?|downloads?`],
]
const anyKind = phrase`${KIND_WORDS.map(([, words]) => words.source)}`
/** Papers that people look for without saying what kind of file they are. */
const PAPERS = phrase`
  resume|résumé|cv|cover letter|lease|contract|tax returns?|payslips?|thesis|essay|homework|insurance policy|birth certificate|
  passport scan|boarding pass|business plan|floor plan|pay stub`

const DAYS = phrase`today|yesterday|(?:mon|tues|wednes|thurs|fri|satur|sun)day|\d\S*|(?:january|february|march|april|may|june|july|august|september|october|november|december)`
const HEAD = phrase`
  find me|find|locate|look for|search for|search|where's|where is|where are|where did i (?:save|put|leave|store)|show me|show|
  get me|get|bring up|pull up|do i have|have i got|i need|i'm looking for|i can't find|can't find|help me find`
const DETERMINER = phrase`(?:(?:my|the|that|those|all|all my|all the|any|a|an|some|this) )?`
const LATEST = phrase`(?:(?<latest>latest|last|newest|most recent|recent) )?`
const ACTED = phrase`
  (?:that |which )?(?:(?:i|we|did i|have i) (?:just |recently |last )?(?:(?<added>download(?:ed)?|saved?|scanned|took|take)|(?<modified>made|make|created?|edit(?:ed)?|wrote|write|changed?|worked(?: on)?|work(?: on)?|was working(?: on)?)|(?<used>open(?:ed)?|used?|read|looked at))(?: lately| recently)?)`
const PLACE = phrase`
  (?: (?:on|in|from) (?:my |this |the )?(?:mac|computer|laptop|downloads?(?: folder)?|documents?(?: folder)?|desktop|files|disk|home folder))?`
const ABOUT = phrase`about|on|called|named|titled|for|with|from|of|to(?= (?:my|the) )|regarding|mentioning|that (?:says|mentions?|contains?)|containing`

/** "Show me the insurance PDF" asks for the document, and "show me my PDFs" for a list. */
const WANTS_IT_OPEN = /^(?:show|get|bring up|pull up)\b/
/** "I need a presentation about bees" may ask for a new one, and "find the React docs" for a website. */
const MAY_BE_NO_FILE =
  /^(?:i need|i'm looking for(?!.* (?:called|named) )) (?:an?|some)\b|^(?!.*\b(?:i|my|our|we)\b).*\bdocs\b/
/** Enough of a name to know that a file is meant. */
const FILE_NAME = phrase`[\w -]+\.(?:pdf|docx?|xlsx?|csv|txt|pptx?|key|pages|numbers|png|jpe?g|heic|md|zip)`
const FORMS = [
  phrase`^(?:find|locate|look for|search for|where's|where is) (?:my |the )?(?:${anyKind} (?:called|named) )?(?<subject>${FILE_NAME})${PLACE}$`,
  phrase`^(?:${HEAD}) ${DETERMINER}(?<latest>latest|last|newest|most recent|recent) (?<kind>${anyKind})(?: ${ACTED})?${PLACE}$`,
  phrase`^(?:what's|what is|what was) the (?<latest>last|latest|newest) (?<kind>${anyKind}) ${ACTED}$`,
  phrase`^(?:${HEAD}) ${DETERMINER}${LATEST}(?:(?<subject>.+?) )??(?<kind>${anyKind})(?: (?:${ABOUT}) (?<about>.+?))??(?: ${ACTED})?${PLACE}$`,
  phrase`^my (?<latest>latest|last|newest|most recent) (?:(?<subject>\S+) )?(?<kind>${anyKind})${PLACE}$`,
  phrase`^(?:${HEAD}) my ${LATEST}(?<subject>(?:[\w-]+ ){0,2}?(?:${PAPERS})(?: (?:for|from|of) .+)?)${PLACE}$`,
  phrase`^(?:(?:show me|tell me|list) )?(?:what|which) (?:(?<kind>${anyKind}) )?${ACTED}${PLACE}$`,
]
/** Without "my" or "I", these are looked for on the web. */
const PUBLIC_KINDS: (FileKind | undefined)[] = ['image', 'video', 'audio']
const MINE = /\b(?:my|i|we|our|mac|computer|laptop|downloads|desktop|screen ?shots?)\b/
/** What a search for names and texts can't tell: "find big files". */
const TRAITS = phrase`^(?:big|large|huge|heavy|small|tiny|old|duplicated?|unused|empty|hidden|temporary|temp|unnecessary|useless|deleted|lost|broken)(?:er|r|est|st)?$`
/** "The letter A", "a movie tonight", "the document window". */
const NO_FILE = phrase`\b(?:tonight|cinema|theaters?|netflix|flights?|tickets?|restaurants?|near me|for (?:today|tomorrow|\w+day)|button|window|tab|menu|page|screen|best|how to|free|windows|settings?|this (?:file|folder|document))\b`

/** A place that is not on this computer, such as a connected service ("in Tracker"). */
const IN_OTHER_PLACE = phrase`
  \b(?:in|on) (?:my |our |the )?(?!(?:mac|computer|laptop|downloads?|documents?|desktop|files|disk|home|folder|${DAYS})\b)[\w-]+$`

type Said = Partial<Record<string, string>>

const kindOf = (said: string) =>
  KIND_WORDS.find(([, words]) => new RegExp(`^(?:${words.source})$`, 'i').test(said))?.[0]

const dateOf = (said: Said, isDownload: boolean): FileDate | undefined =>
  (['added', 'modified', 'used'] as const).find((each) => said[each]) ?? (isDownload ? 'added' : undefined)

/** Whether the ask may be about files in general, or about what is on the web. */
function isUnclear(text: string, { kind = '', subject = '', about }: Said): boolean {
  // "The files in Downloads" are a folder's contents, not a search.
  const isPlace = /\bfiles (?:in|on|from) (?:(?:my|the) )?\w+(?: folder)?$/.test(text)
  if (isPlace && !about && /^(?:files|folder)$/.test(kind) && /^$|\bfiles /.test(subject)) return true
  if (/^and\b|\b(?:in|on|from)$/.test(subject) || TRAITS.test(subject) || MAY_BE_NO_FILE.test(text))
    return true
  if (WANTS_IT_OPEN.test(text) && kind && !kind.endsWith('s')) return true
  const [beforeKind = ''] = text.split(kind || '\n')
  const isPublic = /\b(?:an?|some) /.test(beforeKind) || PUBLIC_KINDS.includes(kindOf(kind))
  return isPublic && !MINE.test(text)
}

function askOf(text: string, said: Said, span: TimeSpan | undefined): FileAsk | null {
  const { kind: noun = '', subject = '', about = '', latest } = said
  const isDownload = text.includes('download')
  const date = dateOf(said, isDownload)
  const what = [subject, about, /screen ?shot/.test(noun) ? 'screenshot' : ''].join(' ')
  const words = subjectWords(what)
  if (what.trim() ? !words : !(span || date || latest)) return null
  // "What did I save yesterday?" may be about what Jarn remembers, and "what did I work on" about commits.
  if (!noun && !words && !/download|edit/.test(text)) return null
  const kind = kindOf(noun)
  return {
    source: 'files',
    ...(words && { words }),
    ...(kind && { kind }),
    ...(span && { span }),
    ...(date && { date }),
    ...(isDownload && { downloads: true as const }),
    ...(latest && !noun.endsWith('s') && { latest: true as const }),
  }
}

/** "Find the insurance PDF" */
export function readFileAsk(text: string, now: number): FileAsk | null {
  if (NO_FILE.test(text) || IN_OTHER_PLACE.test(text)) return null
  const { rest: left, span } = takeTimeSpan(text, now, 'back')
  const rest = left.replace(/(?<=^|\s)'s (?=\w)/, 'my ')
  for (const form of FORMS) {
    const said = form.exec(rest)?.groups
    const ask = said && !isUnclear(rest, said) ? askOf(rest, said, span) : null
    if (ask) return ask
  }
  return null
}
