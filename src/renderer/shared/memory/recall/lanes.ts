import { phrase } from '../../../../shared/util/phrase-pattern.ts'

/** An ask about what was just done, about the user or their work in general, or about something specific. */
type MemoryLane = 'recent' | 'broad' | 'pinpoint'

const RECENT_RE = phrase`\bwhat (?:did|have|were) (?:you|we|i) just (?:do|done|doing|ask|asked|say|said|finish|finished)\b|
  \bwhat (?:did|have) (?:you|we) (?:do|done)(?: (?:last|earlier|so far|just now))?\W*$|
  \bwhat(?: was|'s| is) (?:the|my|our) (?:last|previous) (?:thing|task|ask|request)\b|
  \bwhat (?:was i|were we|were you) (?:just )?(?:doing|working on)\W*$|\bwhere (?:were we|did we leave off)\W*$`

const BROAD_RE = phrase`\b(?:know|remember|saved|learned|learnt) about (?:me|my work|my projects)\W*$|\bwho am i\W*$|
  \bwhat (?:do you|else do you) remember\W*$|\btell me about (?:myself|me)\W*$|
  \bwhat (?:am i|have i been|have we been) working on(?: lately| recently| these days)?\W*$`

export const classifyAsk = (ask: string): MemoryLane =>
  RECENT_RE.test(ask) ? 'recent' : BROAD_RE.test(ask) ? 'broad' : 'pinpoint'

/** Splits the text of a finished ask: `Asked "the prompt", the reply`. */
export function askedForm(text: string): { prompt: string; reply: string } | null {
  const [, prompt, reply = ''] = /^Asked\s+"([^"]{1,120})",\s+(.*)$/s.exec(text) ?? []
  return prompt ? { prompt, reply } : null
}
