/*
 * Tries out the parts of the application that depend on native code or on other programs, and
 * reports what happened. One check runs a terminal command, loads the image library and asks
 * ripgrep for its version, turning each failure into a line of the report. The other runs the
 * browser installer through `runNodeScript`, looks for the executable among the files it left, and
 * opens a page in it. That one rejects at the first step that fails.
 */
import { readdir, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { startInTerminal } from '../processes/start/in-terminal.ts'
import { type LaunchHost, runNodeScript } from './run-node-script.ts'

const STEP_TIMEOUT_MS = 5000
const INSTALL_TIMEOUT_MS = 300_000
const LAUNCH_TIMEOUT_MS = 30_000
const OUTPUT_MAX = 1_000_000
const TAIL_CHARS = 400
/** The program in a folder of downloaded browsers, on each system. */
const CHROMIUM =
  /(?:\.app\/Contents\/MacOS\/[^/]*Chrom[^/]*|chrome-linux\d*\/chrome|chrome-win\d*\/chrome\.exe)$/
/**
 * The page is contained in its address, so opening it needs no network.
 */
const PAGE = 'data:text/html,<title>node-script-selftest ok</title>'

type Variables = Record<string, string | undefined>

interface SelfTestDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  userData: string
  launch: LaunchHost
  environment(): Variables
  ripgrep(): string | undefined
  /** The automation library's command line. */
  installer?: string
}

/**
 * Evaluated only when no installer is given, so a caller that passes one doesn't need the package
 * to be resolvable.
 */
const playwrightCli = () =>
  join(dirname(createRequire(import.meta.url).resolve('playwright-core/package.json')), 'cli.js')

/** Checks of what a packed application can lose: native modules, shipped programs and the download of Chromium. */
export function createSelfTests(deps: SelfTestDeps) {
  const { os, userData, launch, environment, ripgrep, installer = playwrightCli() } = deps

  async function terminal(): Promise<string> {
    let output = ''
    const exit = Promise.withResolvers<number | null>()
    const started = await startInTerminal({
      target:
        os.name === 'win32'
          ? { file: 'cmd.exe', args: ['/c', 'echo pty-ok'] }
          : { file: '/bin/echo', args: ['pty-ok'] },
      cwd: userData,
      env: environment(),
      onOutput: (text) => {
        output += text
      },
      onExit: exit.resolve,
    })
    // The marker is a string because null is already a possible exit code.
    const code = await settledWithin(exit.promise, STEP_TIMEOUT_MS, 'late' as const)
    if (code !== 'late') return `exit=${code} out=${output.trim()}`
    // The process is still running at this point, and would be left behind by the error alone.
    process.kill(started.pid)
    throw new Error('pty timeout')
  }

  async function pictures(): Promise<string> {
    // Imported inside the check, so that a library that fails to load becomes a "FAILED" entry
    // instead of stopping this module from loading.
    const { default: sharp } = await import('sharp')
    return `libvips ${sharp.versions.vips}`
  }

  async function search(): Promise<string> {
    const program = ripgrep()
    if (!program) throw new Error('no rg')
    const { stdout } = await os.run(program, ['--version'], { timeoutMs: STEP_TIMEOUT_MS })
    // A path through "app.asar.unpacked" is the shipped program, any other counts as found on the
    // system. An output of "ripgrep 14.1\nfeatures" from `/usr/bin/rg` gives "PATH ripgrep 14.1".
    return `${program.includes('app.asar.unpacked') ? 'bundled' : 'PATH'} ${stdout.split('\n')[0]}`
  }

  return {
    /** Resolves to one entry for each module: "ok: " and a detail, or "FAILED: " and the reason. */
    async nativeModulesSelfTest(): Promise<Record<string, string>> {
      const report: Record<string, string> = {}
      // The checks run one after another, and a rejection is turned into text, so one failure
      // doesn't keep the next check from running.
      for (const [name, check] of Object.entries({ pty: terminal, sharp: pictures, rg: search }))
        report[name] = await check().then(
          (detail) => `ok: ${detail}`,
          (error) => `FAILED: ${messageOf(error)}`,
        )
      return report
    },

    /** Downloads Chromium into a folder of its own, and opens a page in it. */
    async installAndLaunch() {
      const folder = join(userData, 'node-script-selftest')
      // Clears the result of an earlier run; otherwise an old browser could hide an install that
      // left nothing.
      await rm(folder, { recursive: true, force: true })
      const began = Date.now()
      const { stdout } = await runNodeScript(installer, ['install', 'chromium', '--no-shell'], {
        launch,
        env: { ...environment(), PLAYWRIGHT_BROWSERS_PATH: folder },
        timeoutMs: INSTALL_TIMEOUT_MS,
        maxChars: OUTPUT_MAX,
      })
      const installMs = Date.now() - began
      const files = await readdir(folder, { recursive: true }).catch(() => [])
      // Backslashes are replaced only for the match, so "chromium-1\chrome-win\chrome.exe" is
      // found, while `executable` keeps the system's own form for the launch.
      const executable = files.find((file) => CHROMIUM.test(file.replaceAll('\\', '/')))
      if (!executable) throw new Error(`install finished but no browser executable under ${folder}`)
      // Loaded only here, because it takes a second of processor time.
      const { chromium } = await import('playwright-core')
      const browser = await chromium.launch({
        executablePath: join(folder, executable),
        timeout: LAUNCH_TIMEOUT_MS,
      })
      try {
        const page = await browser.newPage()
        await page.goto(PAGE)
        // The title is awaited before the `finally` block closes the browser. Only the end of the
        // installer's output is returned, at most 400 characters.
        return { installMs, executable, title: await page.title(), stdoutTail: stdout.slice(-TAIL_CHARS) }
      } finally {
        await browser.close()
      }
    },
  }
}
