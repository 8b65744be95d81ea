/*
 * Drops the rows that share no words with the query, stage by stage, until the situation is within
 * a softer limit than the byte ladder's. Rows are scored against the query, and some stay whatever
 * their score, such as the active tab, the front window and open skills. Lists that the situation
 * must have are narrowed, while optional parts are deleted once they are empty.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { compactMatchedLines, rankScores } from '../../../../shared/ranking/bm25.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { type Cut, cutUntilFits, isTrajectory, keep, narrow, remove } from '../../loop/fitting/cuts.ts'
import { withShortTexts } from '../../loop/history/thread-entry.ts'
import { LIMITS } from '../limits.ts'

type OptionalPart = 'habits' | 'threads' | 'skills' | 'places' | 'knowledge'

function setOrRemove<Part extends OptionalPart>(
  situation: Situation,
  part: Part,
  value: Situation[Part],
): void {
  // Arrays and texts both have a length, so an empty list, an empty text and undefined all delete
  // the part.
  if (value?.length) situation[part] = value
  else delete situation[part]
}

/** The wanted rows first, then others until there are `count`. */
const filledTo = <Row>(count: number, wanted: Row[], all: Row[]): Row[] =>
  [...new Set([...wanted, ...all])].slice(0, Math.max(count, wanted.length))

/**
 * The stages are only set up here. Each cut scores the rows when it runs, and so sees what the
 * earlier cuts have left.
 */
function relevanceStages(query: string): Cut[][] {
  /** The rows that match the query or must stay anyway, in their order. */
  function wanted<Row>(rows: Row[], wordsOf: (row: Row) => unknown[], stays?: (row: Row) => unknown): Row[] {
    const scores = rankScores(query, rows, (row) => wordsOf(row).join(' '))
    // Scores are matched to rows by index. Filtering keeps the rows in their own order, not in
    // order of score.
    return rows.filter((row, index) => scores[index]! > 0 || stays?.(row))
  }

  const matchedLines: Cut = (s) => {
    for (const block of ['habits', 'threads'] as const)
      setOrRemove(s, block, compactMatchedLines(query, s[block], 1000))
  }
  const skills: Cut = (s) => {
    // An open skill stays without a match. If none is open and none matches, the whole part goes.
    const rows = wanted(
      s.skills ?? [],
      ({ app, id, verbs }) => [app, id, ...verbs],
      ({ open }) => open,
    )
    setOrRemove(s, 'skills', rows)
  }
  const places =
    (count: number): Cut =>
    (s) => {
      // Nothing fills up the places: those that don't match go, and even matches are cut at
      // `count`.
      setOrRemove(s, 'places', wanted(s.places ?? [], ({ name, url }) => [name, url]).slice(0, count))
    }
  // Used twice. With 3 wanted tabs out of 50, a count of 20 keeps those 3 and 17 others, and a
  // count of 0 then keeps just the 3. Wanted tabs are never cut, even when there are more than
  // `count`.
  const tabs =
    (count: number): Cut =>
    (s) => {
      const rows = wanted(
        s.tabs,
        ({ title, url }) => [title, url],
        ({ active }) => active,
      )
      narrow(s, 'tabs', filledTo(count, rows, s.tabs))
    }
  const windows =
    (count: number): Cut =>
    (s) => {
      const rows = wanted(
        s.windows,
        ({ app, title }) => [app, title],
        (row) => row.front || row.screen_top,
      )
      narrow(s, 'windows', filledTo(count, rows, s.windows))
    }
  const sessions: Cut = (s) => {
    const rows = wanted(
      s.sessions,
      (row) => [row.app, row.project, row.title, row.model, row.cli],
      (row) => row.front,
    )
    // More than ten wanted sessions would all stay here; a later stage keeps four.
    narrow(s, 'sessions', filledTo(10, rows, s.sessions))
  }
  const services: Cut = (s) => {
    const rows = wanted(s.services, ({ name, id, hot }) => [name, id, ...hot])
    // With no match, the first ten services stay, since a query that names none may still need
    // one.
    narrow(s, 'services', (rows.length > 0 ? rows : s.services).slice(0, 10))
  }
  const memory: Cut = (s) => {
    const rows = wanted(s.memory, ({ text }) => [text], isTrajectory)
    // Rows that are trajectories count as wanted, but the limit of six holds for them too.
    narrow(s, 'memory', (rows.length > 0 ? rows : s.memory).slice(0, 6))
  }

  // Tabs and windows each have a milder stage before the strict one. Knowledge is first shortened,
  // then reduced to its first line if that starts with "Office route:", and otherwise removed.
  return [
    [matchedLines],
    [keep({ thread: 4 })],
    [skills],
    [places(10)],
    [tabs(20)],
    [tabs(0)],
    [windows(15)],
    [windows(0)],
    [remove('bg_apps')],
    [sessions],
    [keep({ sessions: 4 })],
    [services],
    [keep({ services: 4 })],
    [memory],
    [places(3)],
    [remove('habits', 'threads')],
    [remove('user_skills')],
    [(s) => setOrRemove(s, 'knowledge', ellipsize(s.knowledge ?? '', 1600))],
    [(s) => setOrRemove(s, 'knowledge', /^Office route:.*/.exec(s.knowledge ?? '')?.[0])],
    [remove('ai_env')],
  ]
}

/**
 * Counts the bytes of the JSON text, in which a character beyond ASCII takes more than one.
 */
const bytesOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value))

/**
 * Drops, in place, what has least to do with the query until the situation is within the target size. Long texts of the
 * latest ask don't count, since the next ask may be about something else.
 */
export function trimByRelevance(situation: Situation, query: string): Situation {
  // What the long texts add is granted on top of the limit. If the thread takes 9000 bytes and
  // 3000 with short texts, the limit rises by 6000, from 20480 to 26480.
  const longTexts = bytesOf(situation.thread) - bytesOf(situation.thread.map(withShortTexts))
  return cutUntilFits(situation, relevanceStages(query), LIMITS.relevanceBytes + longTexts)
}
