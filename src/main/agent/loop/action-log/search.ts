/*
 * Finds past asks for a query in three stages. A query that is exactly an artifact's or ask's id
 * returns that one hit with uncut text; otherwise the query's words are matched against each ask
 * and ranked; and a query without usable words lists the asks of a given time window. Each query
 * word becomes one RegExp object, which also serves as the key of the counts, so scanning and
 * scoring must share the same array.
 */
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { type AskIndex, asksByTime, askTime, newestArtifact } from './ask-index.ts'
import { type ActionLogEntry, type EntryOf, keptSteps } from './entries.ts'
import { type ActionLogHit, hitOf, isSearchableStep, type LoggedArtifact } from './hit.ts'

const SEARCH_TEXT_HEAD = 2000
const READS_PER_HIT = 2
const READ_HIT_MAX = 600
const HIT_TEXT_MAX = 4000
const QUERY_WORDS_MAX = 16
const STOP_WORDS = new Set(
  `a an and are as ask asked at be by did do does for from had has have how i in is it me my of on or that the
  this to was we were what when where which who with you your`.split(/\s+/),
)

export interface SearchWindow {
  since?: number
  until?: number
}

export interface SearchRequest {
  query: string
  limit: number
  window?: SearchWindow
  excludeAskId?: string
}

/** "invoices" also finds "invoice", and "cities" finds "city". Only whole words, or "movies" would find "moving". */
function patternOf(word: string): string {
  // "cities" captures "citie" and gives (?:cities|cit(?:y|ie)\b). "glass" stays as it is because
  // of its double s, and "bus" because fewer than three letters would remain.
  const singular = /^(?!news$)([a-z]{3,}(?<!s))s$/.exec(word)?.[1]
  return singular ? String.raw`(?:${word}|${singular.replace(/ie$/, '(?:y|ie)')}\b)` : word
}

/** One pattern for each query word. A word also matches as the start of a longer one: "invoice", "invoices". */
function patternsOf(query: string): RegExp[] {
  const words = new Set(normText(query).split(' '))
  // A word that starts with an ASCII letter or digit must begin at a word boundary. Others match
  // anywhere, because \b knows only ASCII word characters and would find no boundary between a
  // space and, say, a Cyrillic letter.
  return [...words]
    .filter((word) => word.length >= 2 && !STOP_WORDS.has(word))
    .slice(0, QUERY_WORDS_MAX)
    .map((word) => new RegExp(/^[a-z\d]/.test(word) ? String.raw`\b${patternOf(word)}` : word, 'i'))
}

const artifactOf = ({ id, kind, title, text = '' }: EntryOf<'artifact'>, max: number): LoggedArtifact => ({
  id,
  kind,
  title,
  text: cutCharsSafe(text, max),
})

function scanAsk(entries: readonly ActionLogEntry[], words: readonly RegExp[]) {
  const counts = new Map<RegExp, number>()
  // Counts a word once per text, however often it occurs there, so a long output that repeats a
  // word gains nothing. The patterns have no g flag, so test() keeps no position between texts.
  function countIn(text: unknown): number {
    const matched = words.filter((word) => word.test(textOr(text, '')))
    for (const word of matched) counts.set(word, (counts.get(word) ?? 0) + 1)
    return matched.length
  }
  const countInHead = (text: unknown) => countIn(textOr(text, '').slice(0, SEARCH_TEXT_HEAD))

  const reads: { text: string; matches: number; at: number }[] = []
  let otherMatches = 0
  let best: { entry: EntryOf<'artifact'>; matches: number } | undefined
  for (const entry of entries) {
    if (entry.t === 'ask') otherMatches += countIn(entry.said) + countIn(entry.reading)
    else if (entry.t === 'spoken') otherMatches += countIn(entry.line?.text)
    else if (entry.t === 'step' && isSearchableStep(entry)) {
      const matches = countInHead(entry.result.out)
      if (matches > 0) reads.push({ text: entry.result.out!, matches, at: entry.at })
      otherMatches += matches + countIn(entry.target)
    } else if (entry.t === 'artifact') {
      const matches = countIn(entry.title) + countInHead(entry.text)
      // On equal matches the later artifact wins.
      const better =
        !best || matches > best.matches || (matches === best.matches && entry.at >= best.entry.at)
      if (matches > 0 && better) best = { entry, matches }
    }
  }
  reads.sort((a, b) => b.matches - a.matches || b.at - a.at)
  // The artifact must match at least as well as the ask's words, spoken lines and steps added
  // together: with 2 matches against 3 elsewhere it is left out.
  return { entries, counts, reads, artifact: best && best.matches >= otherMatches ? best.entry : undefined }
}

/** Ranks by term frequency and inverse ask frequency, so that a rare word outweighs a common one. */
function textHits(
  asks: ActionLogEntry[][],
  words: RegExp[],
  askCount: number,
  limit: number,
): ActionLogHit[] {
  const found = asks.map((entries) => scanAsk(entries, words)).filter(({ counts }) => counts.size > 0)
  const frequency = new Map(
    words.map((word) => [word, found.filter(({ counts }) => counts.has(word)).length]),
  )
  // With 3 asks, a word found in one of them weighs ln(1 + 3/1) = 1.39, and a word found in all of
  // them ln(2) = 0.69. Further texts with the word add only logarithmically. The ask count is that
  // of the whole index, including asks outside the window.
  const scoreOf = (counts: Map<RegExp, number>) =>
    words
      .filter((word) => counts.has(word))
      .reduce(
        (sum, word) =>
          sum + Math.log(1 + askCount / frequency.get(word)!) * (1 + Math.log(counts.get(word)!)),
        0,
      )
  return found
    .map((ask) => ({ ...ask, score: scoreOf(ask.counts) }))
    .sort((a, b) => b.score - a.score || askTime(b.entries) - askTime(a.entries))
    .slice(0, limit)
    .map(({ entries, reads, artifact }) => ({
      ...hitOf(entries, 'text'),
      ...presentFields({
        reads: reads.slice(0, READS_PER_HIT).map(({ text }) => cutCharsSafe(text, READ_HIT_MAX)),
        artifact: artifact && artifactOf(artifact, HIT_TEXT_MAX),
      }),
    }))
}

/**
 * Tries artifact ids before ask ids. The excluded ask is not returned by either way, but the time
 * window plays no part here.
 */
function idHit(index: AskIndex, id: string, excludeAskId?: string): ActionLogHit | undefined {
  const artifact = newestArtifact(index, id)
  if (artifact && artifact.ask_id !== excludeAskId)
    return {
      ...hitOf(index.get(artifact.ask_id)!, 'id'),
      artifact: artifactOf(artifact, Number.POSITIVE_INFINITY),
    }
  const entries = id === excludeAskId ? undefined : index.get(id)
  // Only kept, searchable steps add their outputs, in full; flatMap drops the empty ones.
  return (
    entries && {
      ...hitOf(entries, 'id'),
      ...presentFields({
        reads: keptSteps(entries)
          .filter(isSearchableStep)
          .flatMap(({ result }) => result.out || []),
      }),
    }
  )
}

export function searchIndex(
  index: AskIndex,
  { query, limit, window, excludeAskId }: SearchRequest,
): ActionLogHit[] {
  // Written this way round so that NaN ends here as well.
  if (!(limit > 0)) return []
  const text = trimmedText(query)
  const byId = text && idHit(index, text, excludeAskId)
  if (byId) return [byId]

  const since = numberOr(window?.since, Number.NEGATIVE_INFINITY)
  const until = numberOr(window?.until, Number.POSITIVE_INFINITY)
  // Both ends of the window are inclusive.
  const isWanted = (entries: ActionLogEntry[]) =>
    entries[0]!.ask_id !== excludeAskId && askTime(entries) >= since && askTime(entries) <= until
  const words = patternsOf(text)
  if (words.length > 0) return textHits([...index.values()].filter(isWanted), words, index.size, limit)
  if (!Number.isFinite(since) && !Number.isFinite(until)) return []
  return asksByTime(index)
    .filter(isWanted)
    .reverse()
    .slice(0, limit)
    .map((entries) => hitOf(entries, 'text'))
}
