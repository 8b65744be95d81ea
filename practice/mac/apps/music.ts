/*
 * Imitates a music player: a timer moves the position while it plays, and no sound is made. The
 * buttons, the space bar and the menus change the track, position and playing state, and `show`
 * copies these to the page and to the data attributes.
 */
import { appIcon, element, oneWindow } from './element.ts'
import { PLAYLISTS, SONGS } from './music-library.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

const TRACK_SECONDS = 180
const TICK_MS = 250

/** A player without sound. The Mac's scripts read its state from the `data-` attributes of `.music`. */
function openMusic(mac: MacForApps) {
  // An index into `SONGS`; the position below is in seconds.
  let track = 0
  let position = 0
  let playing = false

  const name = element('h1')
  const artist = element('p')
  const progress = element('progress', { max: TRACK_SECONDS, ariaLabel: 'Position' })
  const button = (label: string, onclick: () => void) => element('button', { type: 'button', onclick }, label)
  const toggle = button('Play', () => setPlaying(!playing))
  const content = element(
    'div',
    { className: 'practice-app music', tabIndex: -1 },
    name,
    artist,
    progress,
    element(
      'div',
      {},
      button('Previous', () => skip(-1)),
      toggle,
      button('Next', () => skip(1)),
    ),
  )

  function show() {
    const current = SONGS[track]!
    name.textContent = current.name
    artist.textContent = current.artist
    toggle.textContent = playing ? 'Pause' : 'Play'
    progress.value = position
    // Yields `data-name`, `data-artist`, `data-state` and `data-position`.
    Object.assign(content.dataset, { ...current, state: playing ? 'playing' : 'paused', position })
  }
  function setPlaying(on: boolean) {
    playing = on
    show()
  }
  function skip(by: number) {
    // Adding the length keeps the index from going negative: from track 0, one step back gives (0
    // - 1 + 3) % 3 = 2, the last song. Whether it plays stays as it was.
    track = (track + by + SONGS.length) % SONGS.length
    position = 0
    show()
  }

  function playSong(wanted: string) {
    // The name must be one in `SONGS`, since `show` has nothing to display for the index -1.
    track = SONGS.findIndex((song) => song.name === wanted)
    position = 0
    setPlaying(true)
  }

  const clock = setInterval(() => {
    // The timer ends itself at the first tick after the window's content has left the page.
    if (!content.isConnected) return clearInterval(clock)
    if (!playing) return
    // Each tick adds 0.25 seconds, so a song lasts 720 ticks. The next one then goes on playing,
    // and after the last comes the first.
    position += TICK_MS / 1000
    if (position >= TRACK_SECONDS) return skip(1)
    progress.value = position
    content.dataset.position = String(position)
  }, TICK_MS)
  content.addEventListener('keydown', (event) => {
    if (event.key !== ' ') return
    // The space bar plays and pauses, whichever button has the focus.
    event.preventDefault()
    setPlaying(!playing)
  })
  show()
  const window = mac.openWindow({ title: 'Music', width: 320, height: 190, content })
  // Lets the space bar work at once, as the key listener is on the content; its `tabIndex` of -1
  // makes it focusable.
  content.focus()
  return { window, setPlaying, skip, playSong }
}

const thePlayer = oneWindow(openMusic)

export const music: PracticeApp = {
  name: 'Music',
  bundleId: 'practice.music',
  icon: appIcon(
    '#d9486b',
    '<g fill="#fff"><path d="M26 20l20-4v24h-3V23l-14 3v18h-3z"/><circle cx="23" cy="44" r="6"/><circle cx="40" cy="40" r="6"/></g>',
  ),
  menus: (mac) => ({
    Controls: [
      { label: 'Play', run: () => thePlayer(mac).setPlaying(true) },
      { label: 'Pause', run: () => thePlayer(mac).setPlaying(false) },
      { label: 'Next', run: () => thePlayer(mac).skip(1) },
      { label: 'Previous', run: () => thePlayer(mac).skip(-1) },
    ],
    Songs: SONGS.map(({ name }) => ({ label: name, run: () => thePlayer(mac).playSong(name) })),
    Playlists: PLAYLISTS.map(({ name, first }) => ({
      label: name,
      // A playlist only chooses where to start. The songs after it follow the order of `SONGS`.
      run: () => thePlayer(mac).playSong(first),
    })),
  }),
  open: (mac) => void thePlayer(mac),
}
