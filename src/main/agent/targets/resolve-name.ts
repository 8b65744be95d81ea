/*
 * Finds what a spoken or typed name means: a running app, a window, tab or session, an installed
 * app to launch, or a website. resolveName tries these in a fixed order, and each stage returns as
 * soon as it has an answer, so moving a stage changes which meaning wins. Apps and titles are
 * scored by one scorer built from the target, which lets an open tab be weighed against an
 * installed app. Near ties are returned as "ambiguous" instead of being settled by order.
 */
import { webDestinationOf } from '../../../shared/asks/mentions/sites.ts'
import { wordCount, wordsOf } from '../../../shared/speech/word-count.ts'
import { fold } from '../loop/checks/reading.ts'
import { APP_SIM, compactKey, similarityTo, tokens } from '../names/similarity.ts'
import { AMBIGUOUS_MAX, MATCH, matchSession, scoreSessions } from './match-session.ts'
import type { OpenRows, OpenTarget } from './open-target.ts'

const APP_TIE = 0.03
const TITLE_FLOOR = 0.6
const ALL_WORDS_SCORE = 0.75
/**
 * A longer phrase that matches nothing is taken for a description, not an app's name, and gives
 * "unknown".
 */
const LAUNCH_WORDS_MAX = 3
/**
 * A dash needs spaces on both sides, so "re-run - Mail" splits into "re-run" and "Mail".
 */
const TITLE_SEPARATOR = /\s[-–—|·•]\s|:\s/

interface Candidate {
  id: string
  how: 'window' | 'tab' | 'session'
  app: string
  title: string
  score: number
}

interface ScoredApp {
  name: string
  score: number
}

type Scorer = (text: string) => number

const bestFirst = (a: { score: number }, b: { score: number }) => b.score - a.score

/**
 * The names are made unique first; otherwise an app listed twice would tie with itself.
 */
const fittingApps = (names: readonly string[], scoreOf: Scorer): ScoredApp[] =>
  [...new Set(names)]
    .map((name) => ({ name, score: scoreOf(name) }))
    .filter(({ score }) => score >= APP_SIM)
    .sort(bestFirst)

/**
 * Expects the list best first. Scores of 0.9, 0.88 and 0.86 give two names, as each is measured
 * against the top one and not its neighbour.
 */
const tiedNames = (apps: readonly ScoredApp[]): string[] =>
  apps.filter(({ score }) => apps[0]!.score - score <= APP_TIE).map(({ name }) => name)

/** The score of the best part of a title such as "Inbox - Mail". */
const titlePartScore = (title: string, scoreOf: Scorer): number =>
  Math.max(...title.split(TITLE_SEPARATOR).map(scoreOf))

/** Whether a window is only the frame around one of the tabs or sessions. */
function framesAnother(window: Candidate, candidates: readonly Candidate[]): boolean {
  const outer = fold(window.title)
  return candidates.some(({ how, app, title }) => {
    if (how === 'window' || fold(app) !== fold(window.app)) return false
    const inner = fold(title)
    // An untitled session in the same app is enough to make the window its frame. An untitled tab
    // is not, because empty text is part of every title.
    return inner ? outer.includes(inner) || inner.includes(outer) : how === 'session'
  })
}

function sessionCandidates(name: string, sessions: OpenRows['sessions']): Candidate[] {
  // matchSession chooses the ids, and scoreSessions runs again because an ambiguous match carries
  // no scores.
  const match = matchSession({ name }, sessions)
  if (match.kind === 'none') return []
  const ids = match.kind === 'one' ? [match.id] : match.ids
  return scoreSessions({ name }, sessions)
    .filter(({ row }) => ids.includes(row.id))
    .map(({ row: { id, app, title = '' }, total }) => ({ id, how: 'session', app, title, score: total }))
}

function titleCandidates(
  target: string,
  { windows, tabs, sessions }: OpenRows,
  scoreOf: Scorer,
): Candidate[] {
  const words = tokens(target)
  function titleScore(title: string): number {
    const lower = title.toLowerCase()
    // In lower case, "GitHub" is one word, as people type it.
    const hasAllWords =
      words.length > 0 &&
      words.every(
        (word) => lower.includes(word) && (tokens(title).includes(word) || tokens(lower).includes(word)),
      )
    // Having every word lifts a long title over TITLE_FLOOR, even when its overall similarity to a
    // short target is low.
    return Math.max(scoreOf(title), hasAllWords ? ALL_WORDS_SCORE : 0)
  }
  const fitting = (rows: readonly { id: string; app: string; title: string }[], how: Candidate['how']) =>
    rows
      .map(({ id, app, title }) => ({ id, how, app, title, score: titleScore(title) }))
      .filter(({ score }) => score >= TITLE_FLOOR)
  const all = [...fitting(windows, 'window'), ...fitting(tabs, 'tab'), ...sessionCandidates(target, sessions)]
  // Frames are looked for only among candidates that fit the target themselves, so a window stays
  // when none of its tabs or sessions fits. Without this step, a window and its own tab would
  // often tie.
  return all.filter((each) => each.how !== 'window' || !framesAnother(each, all)).sort(bestFirst)
}

/** The app that the others are editions of, as "Xcode" is for "Xcode Beta". */
function baseName(names: readonly string[]): string | undefined {
  const startsWith = (name: string, base: string) => {
    const words = wordsOf(fold(name))
    return wordsOf(fold(base)).every((word, at) => words[at] === word)
  }
  // The base must be one of the names itself: "Xcode Beta" and "Xcode Tools" share a word, but
  // neither begins the other, so there is no base.
  return names.find((base) => names.every((name) => startsWith(name, base)))
}

function pickRunning(running: readonly ScoredApp[], { windows }: OpenRows): OpenTarget {
  // An app without a window is still running, so callers fall back to its name in place of a
  // window id.
  const windowOf = (name: string) => windows.find(({ app }) => fold(app) === fold(name))?.id
  const tied = tiedNames(running)
  if (tied.length > 1)
    return { kind: 'ambiguous', ids: tied.slice(0, AMBIGUOUS_MAX).map((name) => windowOf(name) ?? name) }
  const id = windowOf(tied[0]!)
  return id ? { kind: 'existing', id, how: 'window' } : { kind: 'existing', id: tied[0]!, how: 'app' }
}

function pickCandidate([best, ...others]: readonly Candidate[]): OpenTarget | undefined {
  if (!best) return undefined
  // Closeness is measured from the best score only. An empty list has already given undefined,
  // which lets callers go on to their next choice.
  const close = others.filter(({ score }) => best.score - score < MATCH.margin)
  if (close.length === 0) return { kind: 'existing', id: best.id, how: best.how }
  return { kind: 'ambiguous', ids: [best, ...close].slice(0, AMBIGUOUS_MAX).map(({ id }) => id) }
}

/** Resolves the name of an app, or words of a window's, tab's or session's title. */
export function resolveName(
  target: string,
  rows: OpenRows,
  isNew: boolean,
  installed: readonly string[],
): OpenTarget {
  const scoreOf = similarityTo(target)
  const site = webDestinationOf(target)
  const words = wordsOf(fold(target))
  // "Gmail" is a site, although Mail is spelled much like it.
  const mayMean = (name: string) => !site || words.every((word) => wordsOf(fold(name)).includes(word))
  const launch = (value: string): OpenTarget =>
    wordCount(target) <= LAUNCH_WORDS_MAX ? { kind: 'launch', what: 'app', value } : { kind: 'unknown' }
  const running = fittingApps([...rows.apps, ...(rows.bg_apps ?? [])].filter(mayMean), scoreOf)
  const apps = fittingApps(
    installed.map((name) => name.replace(/\.app$/i, '').trim()).filter(mayMean),
    scoreOf,
  )
  const [app] = apps
  // A known site is opened only when no installed app fits.
  const launchNew = (): OpenTarget =>
    site && !app ? { kind: 'launch', what: 'url', value: site } : launch(target)
  // For a new window the running app's own name is launched, so "notes" becomes "Notes".
  if (isNew) return running[0] ? launch(running[0].name) : launchNew()
  // "Mail" means the installed Mail, even while Airmail runs.
  if (running[0] && (running[0].score === 1 || app?.score !== 1)) return pickRunning(running, rows)

  // From here on, either no running app fits, or an installed app has exactly the name that was
  // said.
  const candidates = titleCandidates(target, rows, scoreOf)
  if (!app) return pickCandidate(candidates) ?? launchNew()
  // The user has the app's web version open.
  const appTabs = candidates.filter(
    ({ how, title }) => how === 'tab' && titlePartScore(title, scoreOf) >= app.score,
  )
  // Tabs about the app come first. Anything else that is open must score at least as well as the
  // installed app, or the app is launched.
  const open =
    pickCandidate(appTabs) ?? (candidates[0] && candidates[0].score >= app.score && pickCandidate(candidates))
  if (open) return open

  const tied = tiedNames(apps)
  // Names that differ only in what fold evens out are one app, not a choice.
  if (tied.length === 1 || fold(tied[0]!) === fold(tied[1]!)) return launch(app.name)
  const base = baseName(tied)
  // "photoshop" ties with "Adobe Photoshop" and its Beta, and the base contains the word, so the
  // base is launched. A target that names more than the base has would not pass.
  if (base && compactKey(base).includes(compactKey(target))) return launch(base)
  if (site) return { kind: 'launch', what: 'url', value: site }
  return { kind: 'ambiguous', ids: apps.slice(0, AMBIGUOUS_MAX).map(({ name }) => name) }
}
