/*
 * Reads requests to place a window and finds the open window that a few words name. parseTileAsk
 * works on the words alone and gives up with null when the target is unclear; resolveOpenWindow
 * takes target words and a situation. An empty target list means the front window, while null
 * means that there was no usable ask, so the two must stay distinct.
 */
import type { Situation, WindowRow } from '../../../../shared/loop/situation.ts'
import { compactKey } from '../../names/similarity.ts'
import { isOwnApp } from './candidates.ts'
import { clearWinner, nameScore } from './name-score.ts'
import { DEICTIC_WORDS, NOT_A_NAME, nameWords, opensClauseOrQuestion } from './words.ts'

const TARGET_WORDS_MAX = 5
const DEMONSTRATIVES = new Set(['this', 'that', 'it', 'current', 'window'])
const MAXIMIZE = /^maximi[sz]e(?: (.+))?$/
const TO_SIDE =
  /^(?:tile|snap|put|move) (.+?) (?:to |on )?(?:the )?(left|right|top|bottom)( half| side)?( of (?:the|my) screen)?$/

export interface OpenWindowMatch {
  id: string
  app: string
  score: number
}

/** The words that name a window. An empty list means the one in front. */
function extractOsTarget(words: readonly string[]): string[] | null {
  if (
    words.some(
      (word) => opensClauseOrQuestion(word) || (DEICTIC_WORDS.has(word) && !DEMONSTRATIVES.has(word)),
    )
  )
    return null
  // "this", "it" or "window" names nothing, so it is dropped: "tile this left" leaves an empty
  // list.
  const target = words.filter((word) => !DEMONSTRATIVES.has(word) && !NOT_A_NAME.has(word)).flatMap(nameWords)
  return target.length > TARGET_WORDS_MAX ? null : target
}

/** Reads an ask to place a window, such as "put Notes on the left". */
export function parseTileAsk(words: readonly string[]): { target: string[]; placement: string } | null {
  const text = words.join(' ')
  const match = MAXIMIZE.exec(text) ?? TO_SIDE.exec(text)
  const target = match && extractOsTarget(match[1]?.split(' ') ?? [])
  if (!target) return null
  // "Move this to the top" may mean a line of text, and "move groceries to the top" a note.
  const mayMeanContent = /^(?:put|move) /.test(text) && !/\b(?:window|screen|half)\b/.test(text)
  // Without "window", "screen" or "half", a put or move needs a named target and a left or right
  // side.
  if (mayMeanContent && (target.length === 0 || /^(?:top|bottom)$/.test(match[2]!))) return null
  return { target, placement: match[2] ?? 'full' }
}

/**
 * Lower is more visible. The closing true makes a window that meets no other test rank 5 instead
 * of -1, which would sort it first.
 */
function visibilityRank({ front, vis, screen_top, on_screen }: WindowRow): number {
  return [
    front || vis === 'front',
    screen_top,
    vis === 'visible',
    vis === 'partial',
    on_screen,
    true,
  ].findIndex(Boolean)
}

export function resolveOpenWindow(targetWords: readonly string[], sit: Situation): OpenWindowMatch | null {
  // The filter makes a new array, so the sort leaves the situation's own list in its order.
  const windows = sit.windows
    .filter(({ app }) => app && !isOwnApp(app))
    .sort((a, b) => visibilityRank(a) - visibilityRank(b))
  if (targetWords.length === 0) {
    const window = windows.find(({ app }) => app === sit.front.app) ?? windows[0]
    return window ? { id: window.id, app: window.app, score: 1 } : null
  }
  const scored = ({ id, app }: WindowRow, ...names: string[]) => ({
    id,
    app,
    score: Math.max(...names.map((name) => nameScore(targetWords, name))),
  })
  // After the sort, the first of a group is that app's most visible window. Scoring it alone keeps
  // windows of one app from tying with each other on the app name; titles count only if this round
  // has no clear winner.
  const oneForEachApp = [...Map.groupBy(windows, ({ app }) => compactKey(app)).values()].map(
    ([first]) => first!,
  )
  return (
    clearWinner(oneForEachApp.map((window) => scored(window, window.app))) ??
    clearWinner(windows.map((window) => scored(window, window.title, `${window.app} ${window.title}`)))
  )
}
