/*
 * Answers the scripts for the Music app from the practice player's page, without running any
 * AppleScript. State is read from the data attributes of the player's element, and commands go
 * through the app's Controls menu. `musicScripts` pairs each script's source with a function that
 * prints what the script would. `pmset` reads the same state, so both agree on whether music
 * plays.
 */
import { playerScripts } from '../../../src/main/desktop/media/hold/mac-players.ts'
import { playerSources } from '../../../src/main/desktop/scripts/sources.ts'
import { runScript } from '../chromium/screen-page.ts'
import type { MacForHelper, MacForTools } from './deps.ts'
import type { ToolRun } from './system-tools.ts'

/**
 * The fields come from a `dataset`, so `position` is text too and is printed as it stands.
 */
interface MusicState {
  state: 'playing' | 'paused'
  position: string
  name: string
  artist: string
}

/** Null while the practice player has no window. */
export const readMusic = ({ devtools, screen }: MacForHelper) =>
  runScript(
    devtools,
    screen.session,
    `((player) => player && { ...player.dataset })(document.querySelector('.music'))`,
  ) as Promise<MusicState | null>

const control = ({ screen }: MacForTools, command: 'Play' | 'Pause' | 'Next' | 'Previous') =>
  screen.call('runCommand', { app: 'Music', path: ['Controls', command], behind: true })

const { detectAndPause, stateAndPosition, resume } = playerScripts('Music')

const templates = playerSources('Music')

/** Gives a command, if any, and prints the named facts of the player afterwards. */
const reporting =
  (command: Parameters<typeof control>[1] | null, ...facts: (keyof MusicState)[]) =>
  async (mac: MacForTools): Promise<string> => {
    // Without a player window no command is sent, and the answer becomes "not-running".
    if (command && (await readMusic(mac))) await control(mac, command)
    // Read again, because the command may have changed the state or the track. After `Next`, the
    // facts are those of the new track, as in "ok:NAME", a tab and "ARTIST".
    const music = await readMusic(mac)
    return music ? `ok:${facts.map((fact) => music[fact]).join('\t')}` : 'not-running'
  }

/** Jarn's scripts for the Music app, by their source. */
export const musicScripts: [string, (mac: MacForTools) => Promise<string>][] = [
  [
    detectAndPause,
    async (mac) => {
      // A paused or missing player gives an empty text and is left alone, so "paused|" is printed
      // only when this script did the pausing.
      if ((await readMusic(mac))?.state !== 'playing') return ''
      await control(mac, 'Pause')
      return `paused|${(await readMusic(mac))?.position}`
    },
  ],
  [
    stateAndPosition,
    async (mac) => {
      const music = await readMusic(mac)
      return music ? `${music.state}|${music.position}` : ''
    },
  ],
  [resume, async (mac) => ((await readMusic(mac)) && (await control(mac, 'Play')) ? 'resumed' : '')],
  [templates.play, reporting('Play', 'state', 'name', 'artist')],
  [templates.pause, reporting('Pause', 'state', 'name', 'artist')],
  [templates.now_playing, reporting(null, 'state', 'name', 'artist')],
  [templates.next_track, reporting('Next', 'name', 'artist')],
  [templates.previous_track, reporting('Previous', 'name', 'artist')],
]

/** Lists the audio server's assertion while the practice player plays. */
export async function pmset(mac: MacForTools, args: string[]): Promise<ToolRun> {
  if (args.join(' ') !== '-g assertions')
    return { code: 1, stdout: '', stderr: 'Usage: pmset -g assertions\n' }
  const lines = ['Listed by owning process:']
  if ((await readMusic(mac))?.state === 'playing') {
    // The assertion belongs to the audio server, so only the "Created for PID" line leads to the
    // player.
    const player = (await mac.sight.apps()).find(({ name }) => name === 'Music')
    lines.push(
      '   pid 200(coreaudiod): PreventUserIdleSystemSleep named: "com.apple.audio.Speakers.context.preventuseridlesleep"',
      `\tCreated for PID: ${player?.pid}.`,
      '\tResources: audio-out Speakers',
    )
  }
  return { code: 0, stdout: `${lines.join('\n')}\n`, stderr: '' }
}
