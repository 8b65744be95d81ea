import { once } from 'node:events'
import { existsSync } from 'node:fs'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { type LaunchDeps, startSettings, type WindowPlace } from '../launch-chromium.ts'

const END_TIMEOUT_MS = 10_000

/** The automation library starts the browser with these too. */
const LIBRARY_ARGUMENTS = [
  // They choose the key of the cookies, without which the other can't read them.
  '--password-store=basic',
  '--use-mock-keychain',
  // These keep questions and notices off the screen.
  '--disable-features=MediaRouter',
  '--disable-infobars',
  '--disable-search-engine-choice-screen',
  // The program would start itself again on Windows, and the first process would end.
  '--do-not-de-elevate',
]

/** A browser that nobody automates. On macOS it outlives its window. */
export interface BrowserByHand {
  /** Resolves when the program has ended, for whatever reason. */
  ended: Promise<unknown>
  /** Ends it, and resolves once its profile is free. */
  end(): Promise<void>
}

export type StartByHand = (start: {
  profileFolder: string
  window: WindowPlace
  url: string
  isCanceled(): boolean
}) => Promise<BrowserByHand>

interface ByHandDeps extends Pick<LaunchDeps, 'settings' | 'environment' | 'install'> {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
}

/** Asks a program on Windows to close its windows. The command goes on when Jarn ends. */
function closeWindows(os: ByHandDeps['os'], pid: number): void {
  const command = os.spawn('taskkill.exe', ['/PID', String(pid)], { stdio: 'ignore', detached: true })
  command.on('error', () => {})
  command.unref()
}

/** Returns the function that starts the program of Jarn's browser without the automation library. */
export function createByHandStarter(deps: ByHandDeps): StartByHand {
  const { os, settings, install } = deps

  async function findProgram(): Promise<string> {
    if (settings.JARN_CHROMIUM) return settings.JARN_CHROMIUM
    const { chromium } = await import('playwright-core')
    const program = chromium.executablePath()
    if (!existsSync(program)) await install()
    return program
  }

  return async ({ profileFolder, window, url, isCanceled }) => {
    const program = await findProgram()
    if (isCanceled()) throw new Error('Browser start canceled.')
    const { args, env } = startSettings(deps, window)
    const profile = [`--user-data-dir=${profileFolder}`, '--hide-crash-restore-bubble']
    const child = os.spawn(program, [...LIBRARY_ARGUMENTS, ...profile, ...args, url], {
      env,
      stdio: 'ignore',
      // Windows would end it together with Jarn, before it has saved the cookies.
      detached: true,
      windowsHide: false,
    })
    const ended = new Promise((resolve) => child.once('exit', resolve))
    await once(child, 'spawn')
    child.unref()
    return {
      ended,
      async end() {
        if (os.name === 'win32') closeWindows(os, child.pid!)
        // After SIGTERM, the cookies of the last half minute are lost.
        else child.kill('SIGINT')
        const timer = setTimeout(() => child.kill('SIGKILL'), END_TIMEOUT_MS)
        unrefTimer(timer)
        await ended
        clearTimeout(timer)
      },
    }
  }
}
