import { spawn } from 'node:child_process'
import {
  accessSync,
  appendFileSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { connectDevTools, type DevTools } from './devtools.ts'
import { systemFontEnvironment } from './fonts.ts'

export const screenSize = { width: 1440, height: 900 }

export interface Chromium {
  devtools: DevTools
  /** Its log file. */
  log: string
  /** Resolves when it has ended, for whatever reason, with its exit code if it has one. */
  ended: Promise<number | null>
  /** Ends it at once, with all its processes. */
  kill(): void
}

/** Throws with a message that says what is missing. */
export function findChromium(environment: NodeJS.ProcessEnv): string {
  const candidates = environment.JARN_CHROMIUM
    ? [environment.JARN_CHROMIUM]
    : (environment.PATH ?? '').split(delimiter).map((folder) => join(folder, 'chromium'))
  const found = candidates.find((path) => {
    try {
      accessSync(path, constants.X_OK)
      return statSync(path).isFile()
    } catch {
      return false
    }
  })
  if (!found)
    throw new Error(
      environment.JARN_CHROMIUM
        ? `There is no Chromium at ${environment.JARN_CHROMIUM}, which JARN_CHROMIUM names.`
        : 'Chromium can’t be found: install it, or name its program in JARN_CHROMIUM.',
    )
  return found
}

export interface ChromiumOptions {
  /** Its profile folder. */
  folder: string
  headless: boolean
  /** Draws 30 frames a second instead of 60. */
  savePower?: boolean
  /** Its pages see a user who prefers reduced motion. */
  reduceMotion?: boolean
  environment: NodeJS.ProcessEnv
  extraArguments?: readonly string[]
}

/** Turns Chromium's battery saver on, which no command-line argument does. Other settings of the profile stay. */
function savePowerIn(folder: string): void {
  const file = join(folder, 'Local State')
  const settings = { performance_tuning: { battery_saver_mode: { state: 3 } } }
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(settings), { mode: 0o600 })
}

/** Starts Chromium with one empty page. It ends by itself when this process does, since its pipe closes then. */
export function launchChromium(options: ChromiumOptions): Chromium {
  const {
    folder,
    headless,
    savePower = false,
    reduceMotion = false,
    environment,
    extraArguments = [],
  } = options
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  if (savePower) savePowerIn(folder)
  const { width, height } = screenSize
  const blank = 'data:text/html,<title>Practice Mac</title>'
  const log = join(folder, 'output.log')
  const output = openSync(log, 'w', 0o600)
  const child = spawn(
    findChromium(environment),
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${folder}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...(headless ? ['--headless', `--screen-info={${width}x${height}}`, '--hide-scrollbars'] : []),
      `--window-size=${width},${height}`,
      // Disables Chromium's own network traffic.
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-default-apps',
      '--disable-domain-reliability',
      '--disable-extensions',
      '--disable-quic',
      '--disable-sync',
      '--no-first-run',
      '--no-default-browser-check',
      // Suppresses its info bars.
      '--test-type',
      '--hide-crash-restore-bubble',
      '--password-store=basic',
      // One process less, which shortens the start.
      '--enable-features=NetworkServiceInProcess2',
      // Text is spaced as on a Mac.
      '--font-render-hinting=none',
      '--enable-font-subpixel-positioning',
      // Jarn's pages draw with WebGL, on machines without a graphics card too.
      '--enable-unsafe-swiftshader',
      // Frames behave like windows: they may play sound at once and are not slowed down when covered.
      '--autoplay-policy=no-user-gesture-required',
      '--disable-backgrounding-occluded-windows',
      '--disable-renderer-backgrounding',
      // The practice voice service takes its calls on the loopback address.
      '--allow-loopback-in-peer-connection',
      ...(headless ? ['--use-fake-device-for-media-stream', '--mute-audio'] : []),
      ...(reduceMotion ? ['--force-prefers-reduced-motion'] : []),
      ...extraArguments,
      // Without the browser's toolbar, which would take two seconds of processor time at the start.
      `--app=${blank}`,
    ],
    // Its own process group: Ctrl+C in the terminal reaches only this process, which can then kill the whole
    // group.
    {
      stdio: ['ignore', output, output, 'pipe', 'pipe'],
      detached: true,
      env: { ...environment, ...systemFontEnvironment(folder) },
    },
  )
  closeSync(output)
  const ended = new Promise<number | null>((resolve) => {
    child.once('exit', resolve)
    child.once('error', ({ message }) => {
      appendFileSync(log, `${message}\n`)
      resolve(null)
    })
  })
  return {
    devtools: connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable),
    log,
    ended,
    kill() {
      if (child.pid === undefined) return
      try {
        process.kill(-child.pid, 'SIGKILL')
      } catch {
        // It has ended already.
      }
    },
  }
}
