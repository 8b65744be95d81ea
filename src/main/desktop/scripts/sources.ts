/** The templates' AppleScripts. Each prints "ok:" before its value, and takes its texts as run arguments. */

const script = (...lines: string[]) => ['on run argv', ...lines, 'end run'].join('\n')

const finder = (...lines: string[]) =>
  script(
    'set theItem to (POSIX file (item 1 of argv)) as alias',
    'tell application "Finder"',
    ...lines,
    'end tell',
    'return "ok:" & (POSIX path of theItem)',
  )

export const FINDER_REVEAL = finder(
  'reveal theItem',
  'activate',
  'set theItem to (item 1 of (get selection)) as alias',
)
export const FINDER_OPEN = finder('open theItem')
export const FINDER_NEW_FOLDER = finder(
  'set theItem to (make new folder at theItem with properties {name:(item 2 of argv)}) as alias',
)

/** A script that addresses an app launches it, which only a request to play may do. */
const ifRunning = (app: string) => `if application "${app}" is not running then return "not-running"`

const READ_TRACK = [
  'set nowOn to tab',
  'try',
  'set nowOn to (name of current track) & tab & (artist of current track)',
  'end try',
]
const RETURN_STATE = [...READ_TRACK, 'return "ok:" & (player state as text) & tab & nowOn']

/** A player changes its state a moment after the command. */
const waitUntil = (condition: string) => [
  'repeat 20 times',
  `if ${condition} then exit repeat`,
  'delay 0.1',
  'end repeat',
]

export function playerSources(app: string) {
  const tell = (...lines: string[]) =>
    script(ifRunning(app), `tell application "${app}"`, ...lines, 'end tell')
  const skip = (command: string) => tell(command, 'delay 0.3', ...READ_TRACK, 'return "ok:" & nowOn')
  return {
    play: tell('play', ...waitUntil('player state is playing'), ...RETURN_STATE),
    pause: tell('pause', ...waitUntil('player state is not playing'), ...RETURN_STATE),
    now_playing: tell(...RETURN_STATE),
    next_track: skip('next track'),
    previous_track: skip('previous track'),
  }
}

export const SPOTIFY_PLAY_URI_SCRIPT = script(
  'tell application "Spotify"',
  'play track (item 1 of argv)',
  'delay 0.5',
  ...waitUntil('player state is playing'),
  ...RETURN_STATE,
  'end tell',
)
