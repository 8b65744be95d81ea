/*
 * Plays the part of the app Music for a script, with a player state and a current song that all
 * its members share. Calls go through `sendEvent`, which asks for the automation permission before
 * anything is read or changed. Playing and pausing are also passed to `mac.command` as menu
 * commands. Some answers fail or do nothing on purpose, so a script has to check what it got.
 */
import { PLAYLISTS, SONGS, type Song } from '../../apps/music-library.ts'
import type { ScriptMac } from './script-run.ts'

/**
 * The added song can be found by a search, but it isn't among `SONGS`, where the playlists look up
 * their first song.
 */
const IN_LIBRARY: readonly Song[] = [
  ...SONGS,
  { name: 'Distant Shore', artist: 'Northbound', isInCloud: true },
]

/** The app Music, as scripts see it. Something always plays before the script. */
export function createMusicApp(mac: ScriptMac): object {
  // A copy, so that `play` can tell by identity whether the song from before the script goes on,
  // or the same song was chosen anew.
  const earlier: Song = { ...SONGS[0]! }
  let state = 'playing'
  let current = earlier

  function sendEvent<Result>(answer: () => Result): Result {
    if (mac.ask('automation') === 'granted') return answer()
    throw new Error('Not authorized to send Apple events to Music. (-1743)')
  }
  const missing = (): never => {
    throw new Error("Can't get object. (-1728)")
  }
  function play(song: Song, menu: string, name: string): void {
    current = song
    // A song in the cloud becomes the current one, but nothing starts: the state stays as it was,
    // so after a pause it still reads "paused".
    if (song.isInCloud) return
    state = 'playing'
    if (song === earlier) mac.command('Music', 'Controls', 'Play')
    else mac.command('Music', menu, name)
  }
  // Carries the plain song along, because `play` takes it out of the track that it is given.
  const trackOf = (song: Song) => ({
    song,
    name: () => sendEvent(() => song.name),
    artist: () => sendEvent(() => song.artist),
  })
  /** Newer systems can't describe a streamed track. */
  const ofCurrent =
    <Fact>(read: (song: Song) => Fact) =>
    () =>
      sendEvent(() => (mac.systemVersion >= 26 ? missing() : read(current)))
  /** Scripts get the playlists in two groups: those that the user made, and those added from Apple Music. */
  function playlists(areAdded: boolean) {
    const group = PLAYLISTS.filter(({ isAdded = false }) => isAdded === areAdded)
    // The list serves two uses: an index gives one playlist to play, and `name()` gives all names
    // in a single event, in the same order.
    return Object.assign(
      group.map(({ name, first }) => ({
        // `first` has to be the name of a song in `SONGS`, or there is nothing to play.
        play: () => sendEvent(() => play(SONGS.find((song) => song.name === first)!, 'Playlists', name)),
      })),
      { name: () => sendEvent(() => group.map(({ name }) => name)) },
    )
  }
  // A function's own `name` can't be assigned, which is why `currentTrack` gets its `name` through
  // `defineProperties`.
  return {
    playerState: () => sendEvent(() => state),
    pause: () =>
      sendEvent(() => {
        state = 'paused'
        mac.command('Music', 'Controls', 'Pause')
      }),
    // The default is read at each call, so without a track it goes on with whatever is current
    // then.
    play: ({ song } = { song: current }) => sendEvent(() => play(song, 'Songs', song.name)),
    playerPosition: () => sendEvent(() => 75),
    libraryPlaylists: ['Library'],
    userPlaylists: playlists(false),
    subscriptionPlaylists: playlists(true),
    search: (_playlist: string, { for: words, only }: { for: string; only: string }) =>
      sendEvent(() => {
        // Every word must occur, in any order. "distant north" finds Distant Shore by Northbound,
        // but not when only song names are searched. Without a match the answer is null, not an
        // empty list.
        const found = IN_LIBRARY.filter(({ name, artist }) => {
          const text = (only === 'songs' ? name : `${name} ${artist}`).toLowerCase()
          return words
            .toLowerCase()
            .split(' ')
            .every((word) => text.includes(word))
        })
        // The first one has just left the library.
        return found.length > 0 ? [{ name: missing, artist: missing }, ...found.map(trackOf)] : null
      }),
    currentTrack: Object.defineProperties(ofCurrent(trackOf), {
      name: { value: ofCurrent(({ name }) => name) },
      artist: { value: ofCurrent(({ artist }) => artist) },
    }),
  }
}
