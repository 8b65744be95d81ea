import { playerScripts } from '../../../src/main/desktop/media/hold/mac-players.ts'
import { runScript } from '../chromium/screen-page.ts'
import type { MacForTools } from './deps.ts'
import type { ToolRun } from './system-tools.ts'

interface MusicState {
  state: 'playing' | 'paused'
  position: string
  name: string
  artist: string
}

/** Null while the practice player has no window. */
const readMusic = ({ devtools, screen }: MacForTools) =>
  runScript(
    devtools,
    screen.session,
    `((player) => player && { ...player.dataset })(document.querySelector('.music'))`,
  ) as Promise<MusicState | null>

const control = ({ screen }: MacForTools, command: 'Play' | 'Pause' | 'Next' | 'Previous') =>
  screen.call('runCommand', { app: 'Music', path: ['Controls', command], behind: true })

const { detectAndPause, stateAndPosition, resume } = playerScripts('Music')

/** Jarn's scripts for the Music app, by their source. */
export const musicScripts: [string, (mac: MacForTools) => Promise<string>][] = [
  [
    detectAndPause,
    async (mac) => {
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
]

/** Lists the audio server's assertion while the practice player plays. */
export async function pmset(mac: MacForTools, args: string[]): Promise<ToolRun> {
  if (args.join(' ') !== '-g assertions')
    return { code: 1, stdout: '', stderr: 'Usage: pmset -g assertions\n' }
  const lines = ['Listed by owning process:']
  if ((await readMusic(mac))?.state === 'playing') {
    const player = (await mac.sight.apps()).find(({ name }) => name === 'Music')
    lines.push(
      '   pid 200(coreaudiod): PreventUserIdleSystemSleep named: "com.apple.audio.Speakers.context.preventuseridlesleep"',
      `\tCreated for PID: ${player?.pid}.`,
      '\tResources: audio-out Speakers',
    )
  }
  return { code: 0, stdout: `${lines.join('\n')}\n`, stderr: '' }
}
