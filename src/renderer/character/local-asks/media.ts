/*
 * Reads an ask about playback into one action, with the player if one is named.
 * mediaTransportIntent refuses questions and negations, splits the ask into clauses and has
 * mediaTransportClause match each of them against the anchored patterns. All clauses must be
 * understood, and several are then reduced to the one that says most.
 */
import { wantsExplanation } from '../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

export interface MediaTransport {
  action: 'next' | 'previous' | 'pause' | 'quit-player'
  player?: string
  /** A pause said with a pointing word ("pause that"), which may also mean a running task. */
  deictic?: true
}

const MAX_CLAUSES = 3

/**
 * The keys are lower case because the matched text is lowered before the lookup. "youtube music"
 * stands before "youtube", so that an alternation in this order tries the longer name first.
 */
const PLAYERS = new Map([
  ['spotify', 'Spotify'],
  ['apple music', 'Music'],
  ['music app', 'Music'],
  ['itunes', 'Music'],
  ['podcasts', 'Podcasts'],
  ['youtube music', 'YouTube Music'],
  ['youtube', 'YouTube'],
  ['vlc', 'VLC'],
  ['tidal', 'TIDAL'],
])
const PLAYER_RE = phrase`\b${[...PLAYERS.keys()]}\b`
const ON_PLAYER = phrase`(?: (?:on|in) (?:the )?${PLAYER_RE})?`
const WHAT_PLAYS = phrase`(?:(?:the|this|that|my) )?(?:music|song|track|playback|audio|podcast|video|${PLAYER_RE})`
const TRACK = phrase`song|track|episode`

/** YouTube is a tab, not an app that could be quit. */
const QUIT_PLAYER_RE = phrase`^(?:quit|close|exit|kill|shut down) (?:the )?(?:(?!youtube)${PLAYER_RE}|(?:music|media) player)$`
const PAUSE_CLAUSE_RE = phrase`
  ^(?:(?:pause|stop(?: playing)?|turn off) ${WHAT_PLAYS}|turn ${WHAT_PLAYS} off|pause(?: what's playing)?|stop playing)${ON_PLAYER}$`
const PAUSE_DEICTIC_RE = phrase`^pause (?:it|this|that)$`
const NEXT_CLAUSE_RE = phrase`
  ^(?:(?:(?:play|go to|skip to) )?(?:the )?next ${TRACK}|skip (?:(?:the|this|that|a) )?${TRACK})${ON_PLAYER}$`
const PREVIOUS_CLAUSE_RE = phrase`
  ^(?:(?:(?:play|go to|go back to|back to) )?(?:the )?previous ${TRACK}|(?:play|go back to) the last ${TRACK}|
  (?:go|skip) back (?:a|one) ${TRACK})${ON_PLAYER}$`

const ACTIONS: [RegExp, MediaTransport['action']][] = [
  [QUIT_PLAYER_RE, 'quit-player'],
  [PAUSE_CLAUSE_RE, 'pause'],
  [NEXT_CLAUSE_RE, 'next'],
  [PREVIOUS_CLAUSE_RE, 'previous'],
]

const MEDIA_NEGATION_RE = phrase`\b(?:don't|not|never)\b`
/**
 * "And then" precedes "and" in the pattern, so that "then" is not left at the start of the next
 * clause.
 */
const MEDIA_CLAUSE_SPLIT_RE = /[,;.]? (?:and then|and|then) |[,;.] /i

function mediaTransportClause(clause: string): MediaTransport | null {
  if (PAUSE_DEICTIC_RE.test(clause)) return { action: 'pause', deictic: true }
  const action = ACTIONS.find(([said]) => said.test(clause))?.[1]
  if (!action) return null
  const player = PLAYERS.get(PLAYER_RE.exec(clause)?.[0].toLowerCase() ?? '')
  return { action, ...(player && { player }) }
}

/** Reads an ask to pause, skip or quit what is playing. */
export function mediaTransportIntent(ask: string): MediaTransport | null {
  // The whole ask is tested before the split, so a negation in one clause cancels all of them.
  if (wantsExplanation(ask) || MEDIA_NEGATION_RE.test(ask)) return null
  // Request words are taken off the whole ask here and off each clause below, since a later clause
  // can have its own.
  const clauses = imperativeOf(oneLine(ask)).split(MEDIA_CLAUSE_SPLIT_RE)
  if (clauses.length > MAX_CLAUSES) return null
  const transports = clauses
    .map((clause) => mediaTransportClause(imperativeOf(clause)))
    .filter((one) => one !== null)
  // One clause that is not about playback refuses everything: "pause the music and open Mail" has
  // two clauses but one transport.
  if (transports.length < clauses.length) return null
  if (transports.length === 1) return transports[0]!
  // Only one action can be returned, so "pause and next song" would lose a step.
  if (transports.some(({ action }) => action === 'next' || action === 'previous')) return null
  // Only pauses and quits are left here. Quitting wins over pausing, then a named player over
  // none, then a plain pause over a pointing one. "Pause Spotify and pause VLC" gives Spotify, the
  // first that fits.
  return (
    transports.find(({ action }) => action === 'quit-player') ??
    transports.find(({ player }) => player) ??
    transports.find(({ deictic }) => !deictic) ??
    transports[0]!
  )
}
