/*
 * Recognises short social lines by looking up whole phrases in a map. Table phrases and asks pass
 * through the same normalize step, so spelling differences that it removes can't keep them apart.
 * matchIn tries the full ask, then drops filler words from its start, then also from its end. A
 * request after the pleasantry, as in "thanks, now open Mail", leaves extra words and finds
 * nothing.
 */
import { normText } from '../util/norm-text.ts'

export interface SmallTalkIntent {
  id: string
}

/** Maps a normalised phrase to its intent. */
export type PhraseTable = ReadonlyMap<string, SmallTalkIntent>

const MAX_SMALL_TALK_CHARS = 60
const GREETING_WORDS = new Set('hi hey hello hiya howdy yo'.split(' '))
const LEAD_WORDS = new Set([
  ...GREETING_WORDS,
  ...'jarn ok okay alright oh ah hm so well um uh and great cool'.split(' '),
])
const TRAIL_WORDS = new Set('jarn there again please buddy mate today then'.split(' '))

const normalize = (ask: string) => normText(ask.replace(/['’]/g, '')).replace(/\ball right\b/, 'alright')

export function phraseTable(phrasesById: Record<string, string[]>): PhraseTable {
  return new Map(
    Object.entries(phrasesById).flatMap(([id, phrases]) =>
      phrases.map((phrase) => [normalize(phrase), { id }] as const),
    ),
  )
}

export const SMALL_TALK_PHRASES = phraseTable({
  greeting: [...GREETING_WORDS, 'good morning', 'good afternoon', 'good evening', 'morning'],
  'how-are-you': ['how are you', 'how are you doing', "how's it going", "what's up"],
  thanks: [
    ...['thanks', 'thank you', 'thx', 'ty', 'thanks a lot', 'many thanks', 'cheers'],
    ...['thank you so much', 'thank you very much', 'thanks for your help', 'thank you for your help'],
  ],
  goodbye: ['bye', 'goodbye', 'bye bye', 'see you', 'see you later', 'good night'],
  presence: ['are you there', 'you there', 'can you hear me', 'are you listening'],
  identity: ['who are you', 'what are you', "what's your name", 'what is your name'],
})

/** Matches an ask against a phrase table, first as it is, then without its filler words. */
export function matchIn(ask: string, table: PhraseTable): SmallTalkIntent | undefined {
  const phrase = normalize(ask)
  if (!phrase || phrase.length > MAX_SMALL_TALK_CHARS) return undefined
  const words = phrase.split(' ')
  const start = words.findIndex((word) => !LEAD_WORDS.has(word))
  // Without the check, an ask made only of lead words would give slice(-1), which is its last
  // word.
  const rest = start < 0 ? [] : words.slice(start)
  const core = rest.slice(0, rest.findLastIndex((word) => !TRAIL_WORDS.has(word)) + 1)
  // The order matters for "hey, are you there": "there" is also a trail word, so the core is just
  // "are you", which no phrase equals.
  const match = table.get(phrase) ?? table.get(rest.join(' ')) ?? table.get(core.join(' '))
  // Only fillers are left here. "oh hey there" becomes a greeting through "hey", while "okay then"
  // has no greeting word. The table is compared by identity, so a copy of it gets no such
  // fallback.
  if (match || core.length > 0 || table !== SMALL_TALK_PHRASES) return match
  return words.some((word) => GREETING_WORDS.has(word)) ? { id: 'greeting' } : undefined
}

/** Whether a reply only thanks, as "OK, thank you" does. "Yes, thank you" does not. */
export const isThanks = (reply: string): boolean => matchIn(reply, SMALL_TALK_PHRASES)?.id === 'thanks'
