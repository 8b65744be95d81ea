/*
 * Ranks sessions against a query and tells whether one of them is meant, several might be, or none
 * fits. An id decides alone. Otherwise scoreSessions weighs name, folder and recency into a total,
 * drops weak rows and sorts the rest, and matchSession compares the first two.
 */
import type { SessionRow } from '../../../shared/loop/situation.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { lastSegment, normPath } from '../names/path-key.ts'
import { similarity, tokens } from '../names/similarity.ts'

/** The least name score that counts, and the lead that makes the best candidate a clear winner. */
export const MATCH = { floor: 0.6, margin: 0.1 }
export const AMBIGUOUS_MAX = 3
const RECENCY_HALF_MIN = 60

export interface SessionQuery {
  id?: string
  name?: string
  cwd?: string
  kind?: string
}

export type SessionMatch =
  { kind: 'none' } | { kind: 'one'; id: string; score: number } | { kind: 'ambiguous'; ids: string[] }

type Session = SessionRow & { topic?: string }

const wordsIn = (text: string): string[] =>
  normText(text)
    .split(' ')
    .filter(({ length }) => length >= 2)
/**
 * An empty list must not count as a match, though every() is true for it.
 */
const allAmong = (some: string[], all: string[]) =>
  some.length > 0 && some.every((word) => all.includes(word))

function modelScore(name: string, model: string): number {
  const [named, words] = [wordsIn(name), wordsIn(model)]
  // The same words in another order still count as the exact model.
  if (allAmong(named, words) && named.length === words.length) return 1
  return Math.max(similarity(name, model), allAmong(named, words) || allAmong(tokens(name), words) ? 0.85 : 0)
}

function sessionNameScore(name: string, row: Session): number {
  const { project = '', cwd = '', title = '', model = '', cli = '', topic = '' } = row
  const words = tokens(name)
  // The best field decides, so one strong match is enough. The topic is weighted down: even a
  // perfect topic match gives 0.8, less than an equal project name.
  return Math.max(
    ...[project, lastSegment(cwd), title, cli].map((text) => similarity(name, text)),
    modelScore(name, model),
    0.8 * similarity(name, topic),
    words.length >= 2 && allAmong(words, tokens(topic)) ? 0.7 : 0,
  )
}

function cwdScore(wanted: string, cwd: string): number {
  const [a, b] = [normPath(wanted), normPath(cwd)]
  if (a === b) return 1
  // Every project lies inside the home folder, so that says nothing.
  if (a === '~' || b === '~') return 0
  // The added slash keeps "~/code/lan" from counting as the parent of "~/code/lantern".
  if (a.startsWith(`${b}/`) || b.startsWith(`${a}/`)) return 0.7
  return lastSegment(a) === lastSegment(b) ? 0.6 : 0
}

function recency({ front, age_min }: Session): number {
  if (front) return 1
  // An age of 0 minutes gives 1, 60 gives 0.5 and 180 gives 0.25; an unknown age gives 0.
  return age_min === undefined ? 0 : RECENCY_HALF_MIN / (RECENCY_HALF_MIN + Math.max(0, age_min))
}

/** The sessions that fit a query, best first, with their name score `n` and folder score `c`. */
export function scoreSessions<Row extends Session>(query: SessionQuery, rows: readonly Row[]) {
  const [name, cwd] = [query.name?.trim(), query.cwd?.trim()]
  return rows
    .map((row) => {
      const n = name ? sessionNameScore(name, row) : 0
      const c = cwd && row.cwd ? cwdScore(cwd, row.cwd) : 0
      // Either way the fit reaches 0.9 at most, and recency adds up to 0.1. With only a name or
      // only a folder, the other score is 0, so the sum is the one that was asked for. Next to a
      // name, a folder alone keeps a row only when it is the same folder, as the filter below asks
      // for 0.8.
      const fit = name && cwd ? 0.6 * n + 0.3 * c : 0.9 * (n + c)
      return {
        row,
        n,
        c,
        total: (fit + 0.1 * recency(row)) * (query.kind && query.kind !== row.kind ? 0.6 : 1),
      }
    })
    .filter(({ n, c }) => n >= MATCH.floor || c >= (name ? 0.8 : 0.6))
    .sort((a, b) => b.total - a.total)
}

export function matchSession(query: SessionQuery, rows: readonly Session[]): SessionMatch {
  const id = query.id?.trim()
  // An id that isn't listed gives "none", even if the query also has a fitting name.
  if (id) return rows.some((row) => row.id === id) ? { kind: 'one', id, score: 1 } : { kind: 'none' }
  const scored = scoreSessions(query, rows)
  const [best, second] = scored
  if (!best) return { kind: 'none' }
  const primary = query.name?.trim() ? 'n' : 'c'
  // An exact match beats an inexact one despite a small lead: totals of 0.95 and 0.86 are within
  // the margin, yet n of 1 against 0.95 settles it.
  if (!second || best.total - second.total >= MATCH.margin || (best[primary] === 1 && second[primary] !== 1))
    return { kind: 'one', id: best.row.id, score: best.total }
  return { kind: 'ambiguous', ids: scored.slice(0, AMBIGUOUS_MAX).map(({ row }) => row.id) }
}
