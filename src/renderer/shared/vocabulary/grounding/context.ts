import { JARN_KEYTERMS } from '../../../../shared/voice/keyterms.ts'
import { firstOfEach } from '../words.ts'

export interface FrontApp {
  name: string
  bundleId: string
  windowTitle?: string
}

/** What the user has and has just asked, against which a transcript is checked. */
export interface TranscriptContext {
  front?: FrontApp
  installedApps: string[]
  openApps: string[]
  knownNames: readonly string[]
  /** The names of saved workspaces. */
  destinations?: string[]
  people?: string[]
  repos?: string[]
  recentAsks?: string[]
  priorAsk?: string
  screenText?: string[]
}

export interface GroundingCorrection {
  from: string
  to: string
  reason: string
}

/** The result of one pass over a transcript. */
export interface Grounded {
  text: string
  corrections: GroundingCorrection[]
}

const GENERIC_BUNDLE_WORDS =
  /^(?:app|application|client|desktop|electron|helper|mac|macos|main|untitled|window)$/i
const SHORT_TITLE_RE = /^(?=.{1,20}$)[A-Za-z][A-Za-z\d.+-]*(?: [A-Za-z][A-Za-z\d.+-]*)?$/

const atLeast = (chars: number, names: readonly string[]) =>
  firstOfEach(names.map((name) => name.trim()).filter((name) => name.length >= chars))

/** The app's name, the last word of its bundle id, and a short window title. */
export function appAliases(front: FrontApp | undefined): string[] {
  if (!front) return []
  const others = [
    /\.([A-Za-z]{3,})$/.exec(front.bundleId)?.[1],
    SHORT_TITLE_RE.exec(front.windowTitle ?? '')?.[0],
  ]
  return atLeast(2, [
    front.name,
    ...others.flatMap((alias) => (alias && !GENERIC_BUNDLE_WORDS.test(alias) ? alias : [])),
  ])
}

export function namesKnown(context: TranscriptContext): string[] {
  const { knownNames, installedApps, openApps, destinations = [], repos = [], people = [] } = context
  return atLeast(2, [JARN_KEYTERMS, knownNames, installedApps, openApps, destinations, repos, people].flat())
}

/** What a launch ask may name. A lower rank is more likely. */
export function nameCandidates(context: TranscriptContext): { name: string; rank: number }[] {
  const { front, openApps, installedApps, destinations = [], screenText = [] } = context
  const byRank = [appAliases(front), openApps, [...installedApps, ...destinations], screenText]
  const candidates = byRank.flatMap((names, rank) => atLeast(3, names).map((name) => ({ name, rank })))
  return firstOfEach(candidates, ({ name }) => name)
}
