import type { BrowserContext, LaunchOptions } from 'playwright-core'
import type { Rectangle } from '../../../platform/screen.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { endLeftBrowser } from './end-left-browser.ts'

export const VIEWPORT = { width: 1280, height: 800 }

const LAUNCH_TIMEOUT_MS = 30_000
const NOT_INSTALLED = "Executable doesn't exist"
const IN_USE = 'profile is already in use'
const QUIET = ['--disable-sync', '--no-first-run', '--no-default-browser-check']
/** A window needs them on Linux. */
const DISPLAY_VARIABLES = ['DISPLAY', 'WAYLAND_DISPLAY', 'XAUTHORITY', 'XDG_RUNTIME_DIR']

type Variables = Record<string, string | undefined>
/** "anywhere" leaves the place to the browser. */
export type WindowPlace = Rectangle | 'anywhere'

interface ChromiumLaunch {
  profileFolder: string
  /** Without it the browser has no window on the screen. */
  window?: WindowPlace
  signal?: AbortSignal
  isCanceled?(): boolean
}

export type LaunchChromium = (launch: ChromiumLaunch) => Promise<BrowserContext>

export interface LaunchDeps {
  /** JARN_CHROMIUM names the program, and JARN_CHROMIUM_ARGUMENTS holds a JSON list of further arguments. */
  settings: Variables
  /** What the browser and its downloads get. */
  environment(): Variables
  /** The user's browser to start, such as "chrome", in place of the library's own. */
  channel?: string
  /** Downloads the build that the automation library works with. */
  install(signal?: AbortSignal): Promise<unknown>
}

const present = (variables: Variables): Record<string, string> =>
  Object.fromEntries(Object.entries(variables).flatMap(([name, value]) => (value ? [[name, value]] : [])))

function furtherArguments({ JARN_CHROMIUM_ARGUMENTS: text }: Variables): string[] {
  const list = parseJson(text ?? '')
  return Array.isArray(list) ? list.map(String) : []
}

const windowArguments = ({ x, y, width, height }: Rectangle) => [
  `--window-position=${x},${y}`,
  `--window-size=${width},${height}`,
]

/** Arguments and variables for every start of the program. */
export const startSettings = (
  { settings, environment }: Pick<LaunchDeps, 'settings' | 'environment'>,
  window?: WindowPlace,
) => ({
  args: [
    ...QUIET,
    ...(window && window !== 'anywhere' ? windowArguments(window) : []),
    ...furtherArguments(settings),
  ],
  env: {
    ...present(environment()),
    ...present(Object.fromEntries(DISPLAY_VARIABLES.map((name) => [name, settings[name]]))),
  },
})

/** Returns the function that starts a Chromium of Jarn's own. Its build is downloaded when there is none. */
export function createChromiumLauncher(deps: LaunchDeps): LaunchChromium {
  const { settings, channel = 'chromium', install } = deps
  return async ({ profileFolder, window, signal, isCanceled = () => false }) => {
    const program = settings.JARN_CHROMIUM
    const options: LaunchOptions = {
      headless: !window,
      // The library's full build, not the one that only works without a window.
      ...(program ? { executablePath: program } : { channel }),
      ...startSettings(deps, window),
      chromiumSandbox: true,
      timeout: LAUNCH_TIMEOUT_MS,
      // The library would end this process with the browser.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    }
    async function launch(): Promise<BrowserContext> {
      const { chromium } = await import('playwright-core')
      const viewport = window ? null : VIEWPORT
      return chromium.launchPersistentContext(profileFolder, { ...options, viewport, acceptDownloads: true })
    }
    try {
      return await launch()
    } catch (error) {
      // The browser of a sign-in by hand goes on when Jarn crashes, on macOS even without a window.
      if (messageOf(error).includes(IN_USE) && (await endLeftBrowser(profileFolder))) return launch()
      if (program || !messageOf(error).includes(NOT_INSTALLED)) throw error
    }
    await install(signal)
    if (isCanceled()) throw new Error('Browser start canceled.')
    return launch()
  }
}
