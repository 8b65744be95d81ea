/*
 * Recognises media requests by pattern alone, from an ask already split into words. There are
 * three readings: a question about what is playing, a search to play on Spotify, and a plain verb
 * for a running player. `parseMediaVerb` tries the question first and then the verbs, and both
 * paths share `stripMediaPlayer` to separate the request from the player's name. A null result
 * means the words did not fit, so the caller can try something else.
 */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { DEICTIC_WORDS, opensClauseOrQuestion } from './words.ts'

const QUERY_WORDS_MAX = 8
const WHATS = "(?:what's|whats|what is)"
const WHOS = "(?:who's|whos|who is)"
const SONG = '(?:song|track|tune)'
const NOW_PLAYING = new RegExp(
  `^(?:${[
    `${WHATS} playing`,
    `(?:what|which) (?:${SONG}|music) is playing`,
    `${WHATS}(?: the)?(?: current)? (?:song|track|music)(?: playing)?`,
    `(?:what|which) ${SONG} is this`,
    `${WHATS} this ${SONG}`,
    `${WHATS} the name of (?:this|the) (?:song|track)`,
    `who sings this(?: ${SONG})?`,
    // "Who made this" is as often about a page or a picture.
    `who (?:plays|made) this ${SONG}`,
    `${WHOS} singing(?: this(?: ${SONG})?)?`,
    `${WHOS} (?:the artist(?: (?:of|for|on) this(?: song| track)?)?|this (?:song|track) by)`,
  ].join('|')})$`,
)
const TRAILING_FILLERS = /(?: (?:right now|now|currently|please))+$/
/** What people add to a verb for a player, which changes nothing. */
const TRAILING_MANNER = /(?: (?:right now|now|for me|thank you|for a (?:sec|second|moment)))+$/
/**
 * At most one of the three groups is filled. The lookahead keeps "play spotify in the background"
 * from being read as a title that begins with "in".
 */
const SPOTIFY_ASK =
  /^(?:spotify play (.+)|(?:play|start playing|put on) (?:spotify (?!(?:in|on|for|from|with|at|through|via)\b)(.+)|(.+) (?:on|in) (?:the )?spotify))$/
const PERSONAL = phrase`\b(?:my|liked|saved|library|discover weekly|daily mix|release radar)\b`
/** How to play something is no part of its name. */
const MANNER =
  /(?:^| )(?:(?:quiet|soft|loud)ly|quieter|louder|on (?:repeat|loop|shuffle)|at \S+ volume|for \S+ (?:minutes|hours))$/
/**
 * Tested one word at a time, and a query is refused when every word passes: "the next album" is
 * refused, while "the wall" is kept because of "wall".
 */
const GENERIC =
  /^(?:a|the|some|any|next|random|albums?|music|songs?|tracks?|something|anything|tunes?|playlist)$/

/**
 * The patterns cover the whole request, so extra words prevent a match instead of being dropped:
 * "play the next album" fits none of them.
 */
const MEDIA_VERBS: readonly [RegExp, string][] = [
  [
    /^(?:pause(?: the| my)?(?: music| song| track| playback)?|(?:pause this|stop(?: the| my| this)?) (?:music|song|track)|stop playing(?:(?: the| my)? music)?|turn off (?:the |my )?music|turn (?:the |my )?music off)$/,
    'pause',
  ],
  [/^(?:play|resume|unpause|start playing)(?:(?: the| my)? (?:music|song|playback))?$/, 'play'],
  [
    /^(?:(?:(?:play|go to|skip to) )?(?:the )?next (?:song|track)|skip (?:this |the )?(?:song|track))$/,
    'next_track',
  ],
  [
    /^(?:(?:(?:play|go back to) )?(?:the )?previous (?:song|track)|go back (?:a|one) (?:song|track))$/,
    'previous_track',
  ],
]

/**
 * "Currently" may stand in the middle, where trimming the end cannot reach it: "what's currently
 * playing" is tested as "what's playing".
 */
const isNowPlayingCore = (words: readonly string[]): boolean =>
  NOW_PLAYING.test(words.filter((word) => word !== 'currently').join(' '))

/** Splits "pause on Apple Music" into the request and the player's words. */
function stripMediaPlayer(words: readonly string[]): { core: string; player: string[] } {
  for (const preposition of ['on', 'in']) {
    const at = words.lastIndexOf(preposition)
    const player = words.slice(at + 1).filter((word) => word !== 'the' && word !== 'my')
    // A missing preposition gives -1 and a leading one gives 0, and neither leaves a request
    // before it. At most two words may follow, counting "the" and "my": "on apple music" is split
    // off, but "on my apple music" is not.
    if (at < 1 || words.length - at > 3 || player.length === 0) continue
    return {
      core: words.slice(0, at).join(' '),
      player: player.join(' ') === 'apple music' ? ['music'] : player,
    }
  }
  return { core: words.join(' '), player: [] }
}

/** Returns the words that name the player, which may be none, when the ask is about what is playing. */
export function parseNowPlaying(words: readonly string[]): { words: string[] } | null {
  // Applied twice, because fillers can stand on both sides of the player. In "what's playing right
  // now on spotify please", "please" goes first, then the player, then "right now".
  const withoutFillers = (text: string) => text.replace(TRAILING_FILLERS, '').split(' ')
  const asked = withoutFillers(words.join(' ').replace(/^tell me /, ''))
  const { core, player } = stripMediaPlayer(asked)
  if (!player.some(opensClauseOrQuestion) && isNowPlayingCore(withoutFillers(core))) return { words: player }
  return null
}

/** Returns what to search for when the ask is to play something on Spotify. */
export function parseSpotifyPlay(words: readonly string[]): { verb: 'spotify_play'; query: string } | null {
  const match = words.length >= 3 && words.length <= 14 ? SPOTIFY_ASK.exec(words.join(' ')) : null
  // Without a match the query is empty and fails the length test below. Trimming can empty it too:
  // "play please on spotify" leaves nothing to search for.
  const query = (match?.slice(1).find(Boolean) ?? '')
    .replace(/^(?:(?:some|me|please|now)(?: |$))+/, '')
    .replace(/(?:(?:^| )(?:please|now|app|instead))+$/, '')
  const queryWords = query.split(' ')
  if (query.length < 2 || queryWords.length > QUERY_WORDS_MAX || PERSONAL.test(query) || MANNER.test(query))
    return null
  // A single word that points at something or opens a clause rejects the whole query, since the
  // words then say more than a title.
  if (queryWords.some((word) => opensClauseOrQuestion(word) || DEICTIC_WORDS.has(word))) return null
  return queryWords.every((word) => GENERIC.test(word)) ? null : { verb: 'spotify_play', query }
}

/** Reads a verb for a player that is already running, and the words that name the player. */
export function parseMediaVerb(words: readonly string[]): { verb: string; player: string[] } | null {
  const asking = parseNowPlaying(words)
  if (asking) return { verb: 'now_playing', player: asking.words }
  const { core, player } = stripMediaPlayer(words.join(' ').replace(TRAILING_MANNER, '').split(' '))
  const verb = MEDIA_VERBS.find(([pattern]) => pattern.test(core))?.[1]
  if (verb) return { verb, player }
  // Reached when no general pattern fits, so "pause music" has already been read as a pause
  // without a named player. Here "pause spotify" names one, and "resume apple music" gives
  // "music", the same short form that `stripMediaPlayer` returns.
  const [, direct, name] = /^(pause|resume) (?:apple (?=music))?(\S+)$/.exec(words.join(' ')) ?? []
  return name ? { verb: direct === 'pause' ? 'pause' : 'play', player: [name] } : null
}
