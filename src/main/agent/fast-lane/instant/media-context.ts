/*
 * Judges whether a bare "play" or "pause" may be meant for something other than the given player.
 * The checks run from strongest evidence to weakest: the ask naming the player or music, then what
 * is in front on screen, then the latest entry of the thread. The first one that settles the
 * matter returns, so their order decides the outcome. Nothing is stored between calls.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { compactKey } from '../../names/similarity.ts'
import { parseAddress } from '../../names/url-key.ts'
import { askWords } from './words.ts'

/**
 * The leading group accepts the domain and its subdomains: `m.youtube.com` matches, but
 * `notyoutube.com` does not.
 */
const MEDIA_HOST =
  /(?:^|\.)(?:youtube\.com|youtu\.be|twitch\.tv|netflix\.com|vimeo\.com|soundcloud\.com|hulu\.com|disneyplus\.com|primevideo\.com|bandcamp\.com|open\.spotify\.com)$/
const MEDIA_TITLE = /\b(?:youtube|twitch|netflix|vimeo|soundcloud)\b/i
const GAME_HOST =
  /(?:^|\.)(?:chess\.com|lichess\.org|poki\.com|crazygames\.com|itch\.io|geoguessr\.com|sudoku\.com)$/
const NEWS_HOST = /(?:^|\.)nytimes\.com$/
/**
 * On this host the path decides: `/games/wordle` counts as a game, while `/world` does not unless
 * the title names one.
 */
const NEWS_GAME_PATH = /^\/(?:games|crosswords|puzzles)(?:\/|$)/
const GAME_TITLE = /\b(?:wordle|crossword|sudoku|solitaire|minesweeper|chess|tetris)\b/i
const PLAYER_APP = /^(?:VLC|IINA|QuickTime Player|TV|Plex|Infuse|Podcasts|Books|Voice Memos)$/i
/** These play the user's own work, often while music plays in another app. */
const EDITOR_APP =
  /^(?:Photos|Keynote|Microsoft PowerPoint|iMovie|Final Cut Pro|Logic Pro|GarageBand|Ableton Live.*|Audacity|DaVinci Resolve|Adobe (?:Premiere|After Effects).*)$/i
const EXPLICIT_MEDIA = /\b(?:music|songs?|tracks?|playlist|album|podcast|audio)\b/i
const PLAYABLE_ON_SCREEN = /\b(?:game|video|movie|episode|clip|trailer|stream|wordle|chess|puzzle)\b/i
const UNFINISHED = ['stopped', 'failed', 'needs_user', 'budget']

type PageTest = (url?: string, title?: string) => boolean
type Context = Pick<Situation, 'front' | 'tabs' | 'ask' | 'thread'>

const isMediaTabLike: PageTest = (url = '', title = '') =>
  MEDIA_HOST.test(parseAddress(url)?.hostname ?? '') || MEDIA_TITLE.test(title)

const isGameTabLike: PageTest = (url = '', title = '') => {
  const { hostname = '', pathname = '' } = parseAddress(url) ?? {}
  return (
    (NEWS_HOST.test(hostname) ? NEWS_GAME_PATH.test(pathname) : GAME_HOST.test(hostname)) ||
    GAME_TITLE.test(title)
  )
}

function frontBrowserShows({ front, tabs }: Context, isLike: PageTest): boolean {
  const shown = tabs.filter(({ active, url, title }) => active && isLike(url, title))
  // With no front app known, an active matching tab in any recognised browser is enough. Otherwise
  // the front app must itself be a browser, and just its own tabs count.
  if (!front.app) return shown.some(({ app }) => canonicalBrowserApp(app))
  if (!canonicalBrowserApp(front.app)) return false
  return isLike(front.url, front.title) || shown.some(({ app }) => compactKey(app) === compactKey(front.app))
}

/** Why a bare "play" or "pause" probably does not mean this player; null when it may. */
export function mediaPickBlockedByContext(
  said: string,
  context: Context,
  app: string,
  verb: string,
): 'media_ambiguous' | 'thread_followup' | null {
  const player = compactKey(app)
  const meansPlayer = (text: string) =>
    askWords(text).some((word) => compactKey(word) === player) || EXPLICIT_MEDIA.test(text)
  // A named player or a word such as "music" ends the check before the screen is looked at, so
  // "play the music" passes even with VLC in front.
  if ((verb !== 'play' && verb !== 'pause') || compactKey(context.front.app) === player || meansPlayer(said))
    return null
  if (
    PLAYER_APP.test(context.front.app) ||
    (verb === 'play' && EDITOR_APP.test(context.front.app)) ||
    frontBrowserShows(context, isMediaTabLike) ||
    frontBrowserShows(context, isGameTabLike)
  )
    return 'media_ambiguous'
  // The thread matters for "play" alone: it can mean carrying on with an earlier ask, such as a
  // trailer that was just found.
  if (verb === 'pause') return null
  if (/\bstart\s+playing\b/i.test(said)) return 'media_ambiguous'
  if (context.ask.follows) return 'thread_followup'

  // Entries with an `earlier` key are passed over, so the latest of the remaining ones is judged.
  const latest = context.thread.findLast((entry) => !('earlier' in entry))
  if (
    !latest ||
    meansPlayer(latest.said) ||
    latest.steps.some(({ target = '' }) => compactKey(target) === player)
  )
    return null
  // An unfinished ask counts whatever it was about, so "play" after a failed "book a table" is a
  // follow-up. A finished one counts when it spoke of something playable or left a link to a game.
  const continues =
    UNFINISHED.includes(latest.status) ||
    PLAYABLE_ON_SCREEN.test(latest.said) ||
    latest.links?.some((link) => isGameTabLike(link))
  return continues ? 'thread_followup' : null
}
