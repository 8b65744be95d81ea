export interface Song {
  name: string
  artist: string
  /** It doesn't start. */
  isInCloud?: true
}

export const SONGS: readonly Song[] = [
  { name: 'Low Tide', artist: 'The Harbour Lights' },
  { name: 'Paper Boats', artist: 'Mira Vale' },
  { name: 'Night Ferry', artist: 'Northbound' },
]

export interface Playlist {
  name: string
  /** The name of the song with which it begins. */
  first: string
  /** It was added from Apple Music, so the user did not make it. */
  isAdded?: true
}

export const PLAYLISTS: readonly Playlist[] = [
  { name: 'Running', first: 'Night Ferry' },
  { name: 'Sunday', first: 'Paper Boats' },
  { name: 'Pure Focus', first: 'Low Tide', isAdded: true },
  { name: 'Running Hits', first: 'Paper Boats', isAdded: true },
]
