import { phrase } from '../../util/phrase-pattern.ts'
import { subjectWords } from './subject-words.ts'
import { takeTimeSpan } from './time-span.ts'

export interface NoteAsk {
  source: 'notes'
  /** What the note is about. */
  words: string[]
  /** They name the note itself: "my shopping note" is none that only mentions shopping. */
  inTitle?: true
}

const ABOUT = phrase`about|on|regarding|concerning|for|mentioning|that mentions?|called|named|titled|with|from`
const MINE = phrase`(?:my|the|a|an|any|that|some)(?: apple)?`
const SEARCH = phrase`find|show|show me|get|get me|look up|look for|search for|search|read|read me|check|see|pull up|bring up|where's|where is|where are|do i have|have i got|is there|are there|what's in|what is in|what's on|what does|what do|what was`
const FORMS = [
  phrase`^what (?:did|have) i (?:note|noted|write|written|jot|jotted|put|take notes?|taken notes?)(?: down)?(?: in (?:my )?notes)? (?:${ABOUT}) (?<subject>.+?)(?: in my notes)?$`,
  phrase`^what (?:notes do i have|notes did i (?:take|make|write)|are my notes|do my notes say|does my note say|is in my notes|'s in my notes|have i got in my notes) (?:${ABOUT}) (?<subject>.+)$`,
  phrase`^(?:${SEARCH}) (?:${MINE} )?notes? (?:i (?:made|wrote|took|have) )?(?:say )?(?:${ABOUT}) (?<subject>.+?)(?: says?)?$`,
  phrase`^(?:${SEARCH}) my (?<title>.+?) notes?(?: say)?$`,
  phrase`^(?:my )?notes (?:about|on|regarding) (?<subject>.+)$`,
  phrase`^where did i (?:write|note|jot)(?: down)? (?<subject>.+)$`,
]
/** "My last note" says which one, and not what it is about. */
const WHICH = phrase`^(?:(?:last|latest|newest|most recent|oldest)\b|(?:first|recent|old|new|other|shared|pinned)$)`

/** "What did I note about the garden?" */
export function readNoteAsk(text: string, now: number): NoteAsk | null {
  if (!/\b(?:notes?|noted|wr(?:ite|itten|ote)|jot(?:ted)?|put)\b/.test(text)) return null
  for (const form of FORMS) {
    const { title = '', subject = title } = form.exec(text)?.groups ?? {}
    const words = subjectWords(subject)
    // "My notes from today" are about a day, not about a subject.
    if (words && !WHICH.test(subject) && takeTimeSpan(subject, now).rest)
      return { source: 'notes', words, ...(title && { inTitle: true }) }
  }
  return null
}
