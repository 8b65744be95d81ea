import { scriptOf } from './script.ts'

/** Plays songs and playlists of the user's library in the app Music. */
export const MUSIC_SCRIPT = scriptOf(`
const music = Application('Music')
/** Each row costs the app two events. */
const MOST = 50
const START_SECONDS = 5

/** Returns undefined for a streamed track, which some systems can't describe. */
function factOf(read) {
  try {
    return read() || undefined
  } catch {
    return undefined
  }
}
const isNamed = (name, query) => plain(name) === plain(query)
const find = (rows, query, terms) =>
  rows.find(({ name }) => isNamed(name, query)) ?? rows.find(({ name, artist = '' }) => holds([name, artist], terms))

const playlistsOf = (group) => group.name().map((name, at) => ({ name, play: () => group[at].play() }))

function playlistFor(query, terms) {
  const own = playlistsOf(music.userPlaylists)
  // Those that were added from Apple Music. The read may fail where there are none.
  const added = factOf(() => playlistsOf(music.subscriptionPlaylists)) ?? []
  return find([...own, ...added], query, terms)
}
function songFor(query, terms) {
  // The names of songs come first, and the name with the artist is found only among all.
  for (const only of ['songs', 'all']) {
    const rows = (music.search(music.libraryPlaylists[0], { for: query, only }) ?? []).slice(0, MOST).flatMap((track) => {
      const name = factOf(() => track.name())
      return name ? [{ name, artist: factOf(() => track.artist()), track }] : []
    })
    const found = find(rows, query, terms)
    if (found) return { ...found, play: () => music.play(found.track) }
  }
}

/** The song that did not start can be the current track now, so the earlier one is named. */
function playAgain({ track, position }) {
  if (!track) return music.play()
  music.play(track)
  music.playerPosition = position
}

const ops = {
  play({ query, terms, kind }) {
    const playlist = kind === 'song' ? undefined : playlistFor(query, terms)
    const isMeant = playlist && (kind === 'playlist' || isNamed(playlist.name, query))
    const wanted = isMeant || kind === 'playlist' ? playlist : (songFor(query, terms) ?? playlist)
    if (!wanted) return { error: 'not_found', detail: 'the library has no "' + query + '"' }
    const earlier = music.playerState() === 'playing' && {
      track: factOf(() => music.currentTrack()),
      position: factOf(() => music.playerPosition()) ?? 0,
    }
    // What played before would look like the start of this.
    if (earlier) music.pause()
    wanted.play()
    for (let looks = 0; music.playerState() !== 'playing'; looks++) {
      if (looks >= START_SECONDS * 5) {
        if (earlier) playAgain(earlier)
        return { error: 'failed', detail: '"' + wanted.name + '" did not start' }
      }
      delay(0.2)
    }
    const now = { track: factOf(() => music.currentTrack.name()), artist: factOf(() => music.currentTrack.artist()) }
    return { playing: wanted.name, ...now }
  },
}
`)
