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

/** Each begins with the song of this name. */
export const PLAYLISTS: readonly { name: string; first: string }[] = [
  { name: 'Running', first: 'Night Ferry' },
  { name: 'Sunday', first: 'Paper Boats' },
]
