/*
 * Decides whether an ask concerns what Jarn has remembered, done or is, or the user's own current
 * work, open page, files or goals. The ask first loses its lead-in filler, then one match among
 * the patterns is enough. Callers get a bare boolean, so they can't tell which pattern matched.
 */
import { stripLeadFiller } from '../../../shared/asks/lead-ins.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

const OWN_RECORD_PATTERNS = {
  memoryCommand: phrase`^(?:remember|forget|memori[sz]e|keep in mind|note that)\b`,
  saved: phrase`\b(?:(?:I|you|we)(?:'ve| have)? (?:saved?|told you|tell you|bookmark(?:ed)?)|my saved|your (?:memory|notes)|(?:do|did) you remember|you know about me)\b`,
  jarnAsSubject: phrase`\b(?:(?:what|who|how) are you|what can you do|your (?:name|version|latest|settings)|jarn(?:'s| is| has))\b`,
  jarnDid: phrase`\b(?:did|have) you (?:just |already )?(?:do|done|change|open|send|sent|find|found|finish|say|said|click|fix)\w*\b`,
  currentWork: phrase`\b(?:(?:am|was) I|(?:are|were) we|I(?:'m| am| was)) (?:working on|doing)\b|\bwhere did (?:I|we) leave off\b`,
  openPage: phrase`\b(?:this|the current|the open) (?:page|tab|site|article|document|window|file)\b|\bon (?:my|the) screen\b`,
  conversation: phrase`\b(?:(?:this|our) (?:conversation|chat)|(?:I|you|we) (?:just|earlier) (?:said|asked|say|ask)|we (?:talk|talked|discuss|discussed))\b`,
  ownFiles: phrase`\b(?:my|our) (?:\w+ )?(?:files?|folders?|documents?|downloads|desktop|notes|screenshots?)\b`,
  goal: phrase`\b(?:my|our) (?:\w+ ){0,2}(?:goals?|priorities|objectives?)\b|^what(?:'s| is| are) the (?:current )?goals?\W*$`,
}

/** Whether an ask is about what Jarn knows of the user, of their work or of itself. */
export function isAboutOwnRecords(ask: string): boolean {
  // Filler has to go before matching, because `memoryCommand` and the second half of `goal` are
  // anchored at the start: "remember" counts as a command there and nowhere later in the text.
  const text = stripLeadFiller(ask).trim()
  return Object.values(OWN_RECORD_PATTERNS).some((pattern) => pattern.test(text))
}
