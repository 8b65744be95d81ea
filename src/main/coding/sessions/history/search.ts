/*
 * Finds past Claude Code sessions by counting the words of an ask in their texts.
 * searchClaudeHistory turns the ask into terms, parses the newest transcripts, and scores each by
 * its best part plus its folder path. Summaries are masked and shortened before they are returned.
 * Equal scores are ordered by time, which is why an empty ask, where each score is 0, gives the
 * latest sessions.
 */
import { basename } from 'node:path'
import { wordsOf } from '../../../../shared/ranking/words.ts'
import { redactText } from '../../../../shared/redaction/scrub/scrub.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { createClaudeReader } from '../../../desktop/terminals/agent-files/claude/reader.ts'
import {
  newestFiles,
  transcriptFiles,
} from '../../../desktop/terminals/agent-files/claude/transcript-files.ts'
import { LIVE_WINDOW_MS } from '../claude-sessions.ts'

const HISTORY_CANDIDATES = 60
const ASK_CHARS = 1000
const DEFAULT_LIMIT = 6
const LIMIT_MAX = 10
const SUMMARY_CHARS = 600
/**
 * These words are dropped from an ask because they say nothing about which session is meant. An
 * ask made up of them alone has no terms and finds nothing.
 */
const COMMON_WORDS = wordSet(
  'the and for with that this from what when where which how did was were are you your our his her its claude code codex session sessions agent work worked working last find show about',
)

/** A past Claude Code session. Its texts are masked, and still untrusted. */
interface AgentHistoryEntry {
  sessionId: string
  project: string
  folder: string
  summary: string
  updatedAt: number
  /**
   * Active means written within the live window, not that a process runs.
   */
  status: 'active' | 'unknown'
}

const historyQueryTerms = (ask: string): string[] =>
  [...new Set(wordsOf(ask.slice(0, ASK_CHARS)))].filter((word) => word.length > 2 && !COMMON_WORDS.has(word))

/**
 * Masks the whole text first, so that the cut cannot split a secret and hide it from the masking.
 */
const safeHistoryText = (text: string) =>
  ellipsize(oneLine(redactText(text, Number.POSITIVE_INFINITY)), SUMMARY_CHARS)

/**
 * Counts the terms found, not how often they occur, and also matches inside words: "tax" is found
 * in "syntax".
 */
const scoreOf = (text: string, terms: readonly string[]) => {
  const lower = text.toLowerCase()
  return terms.filter((term) => lower.includes(term)).length
}

/** The parts that hold search terms, the best first. */
function relevantHistorySummary(parts: readonly string[], terms: readonly string[]) {
  const scored = parts
    .map((part) => ({ part, score: scoreOf(part, terms) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
  const [best] = scored
  // The score is that of the best part, not the sum, so a long trail does not win by its length.
  // Parts that score 2, 1 and 0 give a score of 2 and a summary of the first two. Without a match
  // the result is undefined.
  return best && { score: best.score, summary: safeHistoryText(scored.map(({ part }) => part).join(' · ')) }
}

/** Finds the past Claude Code sessions that fit an ask, the best first. An empty ask finds the latest. */
export async function searchClaudeHistory(
  { home, isBlockedPath }: { home: string; isBlockedPath(path: string): boolean },
  ask: string,
  limit = DEFAULT_LIMIT,
): Promise<AgentHistoryEntry[]> {
  const terms = historyQueryTerms(ask)
  const now = Date.now()
  const { parseTail } = createClaudeReader()
  const files = newestFiles(await transcriptFiles(home, now, Number.POSITIVE_INFINITY), HISTORY_CANDIDATES)
  const found = await Promise.all(
    files.map(async ({ path, mtimeMs }) => {
      const tail = await parseTail(path, false)
      if (!tail) return []
      const folder = tail.projectPath
      const parts = [tail.lastAssistantText, ...tail.trail.map(({ line }) => line), tail.ask].filter(Boolean)
      const relevant = relevantHistorySummary(parts, terms)
      // The folder counts as well, so "docs" finds a session in /code/docs whose texts never say
      // it.
      const score = (relevant?.score ?? 0) + scoreOf(folder, terms)
      // Falls back to all parts when no text matches, as with an empty ask or a match in the
      // folder alone.
      const summary = relevant?.summary ?? safeHistoryText(parts.join(' · '))
      if ((ask && score === 0) || !summary || isBlockedPath(folder)) return []
      const entry: AgentHistoryEntry = {
        sessionId: basename(path, '.jsonl'),
        project: basename(folder),
        folder,
        summary,
        updatedAt: Math.round(mtimeMs),
        status: now - mtimeMs < LIVE_WINDOW_MS ? 'active' : 'unknown',
      }
      return [{ entry, score }]
    }),
  )
  // A limit of 0 or NaN becomes the default of 6, while 25 is cut to 10 and -3 is raised to 1.
  return found
    .flat()
    .sort((one, other) => other.score - one.score || other.entry.updatedAt - one.entry.updatedAt)
    .slice(0, clamp(Math.trunc(limit) || DEFAULT_LIMIT, 1, LIMIT_MAX))
    .map(({ entry }) => entry)
}
