/*
 * Runs the checks one after another in the application and ends with the check of quitting, which
 * takes the application down. Each outcome is appended to the report as a line of JSON, which the
 * test process reads while the application runs.
 */
import { appendFileSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import type { Platform } from '../platform.ts'
import type { AppWindow } from '../windows.ts'
import { isSecondInstance } from './application.ts'
import type { Check, Ground } from './check.ts'
import { checks, type Outcome, quitCheck } from './checks.ts'

/**
 * Shorter than the silence that the test process tolerates, so a stuck quit is reported before the
 * application is killed.
 */
const QUIT_MS = 30_000

/**
 * Written synchronously, so the line is in the file even if the process ends right after. The line
 * break marks it as complete for the reader.
 */
const report = (outcome: Outcome) =>
  appendFileSync(process.env.JARN_CONTRACT_REPORT!, `${JSON.stringify(outcome)}\n`)

/** Runs the contract checks in the test application's main process. */
export async function runContract(platform: Platform, crash: Ground['crash']): Promise<void> {
  if (isSecondInstance(platform)) return
  const strays: unknown[] = []
  // Collects errors that nobody caught, which would otherwise end the process.
  for (const fault of ['uncaughtException', 'unhandledRejection']) {
    process.on(fault, (error) => strays.push(error))
  }
  await platform.application.whenReady()
  for (const check of checks) {
    const outcome = await runCheck(check, platform, crash)
    // Empties the list, so that the next check isn't blamed. A check's own failure takes
    // precedence.
    const stray = strays.splice(0)[0]
    report(stray && !outcome.failure ? { ...outcome, failure: textOf(stray) } : outcome)
  }
  await checkQuit(platform)
}

async function runCheck({ name, run }: Check, platform: Platform, crash: Ground['crash']): Promise<Outcome> {
  const opened: AppWindow[] = []
  const open: Ground['open'] = async ({ address, ...options } = {}) => {
    const page = { bootArguments: [] }
    // Options come last, so a given `page` replaces the default as a whole.
    const window = platform.windows.create({ width: 300, height: 200, page, ...options })
    // Noted before loading, so that a window whose load fails is closed too.
    opened.push(window)
    if (address !== '') await window.load(address ?? platform.windows.pageAddress('page.html'))
    return window
  }
  try {
    const skipped = await run({ platform, open, crash })
    return skipped ? { name, skipped } : { name }
  } catch (error) {
    return { name, failure: textOf(error) }
  } finally {
    for (const window of opened) if (!window.isDestroyed()) window.destroy()
  }
}

async function checkQuit({ application, windows }: Platform) {
  const told: string[] = []
  const window = windows.create({ width: 300, height: 200, page: { bootArguments: [] } })
  await window.load(windows.pageAddress('page.html'))
  window.on('closed', () => told.push('closed'))
  const fail = () => {
    report({ name: quitCheck, failure: `after ${QUIT_MS} ms it told: ${told}` })
    application.exit(1)
  }
  setTimeout(fail, QUIT_MS)
  application.beforeQuitting(async () => {
    // Puts the work off to a later turn. If quitting didn't wait for it, 'work' would come too
    // late in the list.
    await new Promise(setImmediate)
    told.push('work')
  })
  for (const event of ['before-quit', 'will-quit', 'quit'] as const) {
    application.on(event, () => told.push(event))
  }
  // Attached after the loop's listeners, so that 'quit' is already in the list when it is
  // compared.
  application.on('quit', () => {
    const right = isDeepStrictEqual(told, ['work', 'before-quit', 'closed', 'will-quit', 'quit'])
    report(right ? { name: quitCheck } : { name: quitCheck, failure: `it told: ${told}` })
  })
  application.quit()
}

const textOf = (error: unknown) => (error instanceof Error ? (error.stack ?? error.message) : String(error))
