/*
 * Runs the bundled service as a child process and gives the caller its address and key. Each
 * process is started by run, which turns its events into two promises: one for the port, one for
 * the end. The first port settles whether the start succeeded; from then on keepRunning waits for
 * each end and starts a successor with the same port and key. The clean-up shares stop and
 * isStopped with both, so that quitting kills the current process and ends the loop.
 */
import { randomBytes } from 'node:crypto'
import type { Platform } from '../../platform/platform.ts'
import type { OwnServiceCall, OwnServiceStart } from '../../shared/backend/own-service.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { pause } from '../../shared/util/pause.ts'
import type { OwnService } from '../config/configuration.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'

const START_TIMEOUT_MS = 60_000
const FIRST_RESTART_MS = 1000
/**
 * A service that keeps failing is tried after 1, 2, 4, 8, 16 and 32 seconds, then every 60.
 */
const LONGEST_RESTART_MS = 60_000

interface OwnServiceDeps {
  platform: {
    os: Pick<Platform['os'], 'path' | 'startScript' | 'openAddress' | 'openPath'>
    dialogs: Platform['dialogs']
  }
  lifecycle: Pick<Lifecycle, 'keep' | 'onCleanUp'>
}

/**
 * Starts the service that the package brings along, and restarts it when it ends. Rejects when it can't start, after
 * the user has been told why.
 */
export async function startOwnService({ platform, lifecycle }: OwnServiceDeps): Promise<OwnService> {
  const { os, dialogs } = platform
  const folder = lifecycle.keep('ownService')
  const settingsFile = os.path.join(folder, 'settings.txt')
  // Other programs on this computer could spend the user's keys if they knew it.
  const publicKey = randomBytes(24).toString('base64url')
  // Kills the latest process. It does nothing until run sets it, so the clean-up may be called
  // before there is a process.
  let stop = () => {}
  let isStopped = false

  /** Jarn starts meanwhile. */
  function tellOfLostAccounts(): void {
    const told = dialogs.showMessage({
      type: 'warning',
      message: 'Jarn could not read your account.',
      detail: `Its file was damaged. To sign in, create the account again.\n\nThe damaged file is kept in ${folder}.`,
      buttons: ['OK'],
    })
    told.catch((error) => console.warn('[jarn-desktop] the lost accounts could not be told:', error))
  }

  function openPage(address: string): void {
    // The error may hold the address, and with it the secret.
    os.openAddress(address).catch(() =>
      console.warn('[jarn-desktop] a page of the service could not be opened'),
    )
  }

  function run(wantedPort: number) {
    // Only the first outcome counts: a port, a failure or an exit. Later calls to resolve or
    // reject have no effect, so an exit after a good start shows only in the other promise.
    const port = Promise.withResolvers<number>()
    const service = os.startScript('service', {
      ...process.env,
      JARN_SERVICE_FOLDER: folder,
      JARN_SERVICE_SETTINGS: settingsFile,
      JARN_SERVICE_PORT: String(wantedPort),
      JARN_SERVICE_KEY: publicKey,
    })
    stop = () => service.kill()
    // Killing is enough here, because the exit that follows rejects the port. The first message of
    // any kind cancels the timer.
    const timer = setTimeout(stop, START_TIMEOUT_MS)
    for (const stream of [service.stdout, service.stderr])
      stream?.setEncoding('utf8').on('data', (text: string) => console.log(`[service] ${text.trimEnd()}`))
    service.on('message', (message) => {
      clearTimeout(timer)
      const said = message as OwnServiceStart | OwnServiceCall
      if ('openPage' in said) return openPage(said.openPage)
      if ('port' in said) {
        if (said.hasLostAccounts) tellOfLostAccounts()
        return port.resolve(said.port)
      }
      // Rejects before stopping, so that the user reads the service's own reason and not the exit
      // code.
      port.reject(new Error(said.failure))
      stop()
    })
    const ended = new Promise<void>((resolve) => {
      service.on('exit', (code) => {
        clearTimeout(timer)
        port.reject(new Error(`The service ended with code ${code}.`))
        resolve()
      })
    })
    return { port: port.promise, ended }
  }

  /** The configuration names the port, so every later process has to take the same one. */
  async function keepRunning(port: number, ended: Promise<void>): Promise<void> {
    let delay = FIRST_RESTART_MS
    while (true) {
      await ended
      if (isStopped) return
      console.warn(`[jarn-desktop] the service has ended; it starts again in ${delay} ms`)
      await pause(delay)
      // Asked again because Jarn may have quit during the pause; without this a new process would
      // outlive the clean-up.
      if (isStopped) return
      const next = run(port)
      ended = next.ended
      // Waits until the new process has either started or failed. A good start sets the delay back
      // to 1000 ms, a failed one turns 1000 into 2000.
      delay = await next.port.then(
        () => FIRST_RESTART_MS,
        (error) => {
          console.warn('[jarn-desktop] the service could not start:', error)
          return Math.min(2 * delay, LONGEST_RESTART_MS)
        },
      )
    }
  }

  lifecycle.onCleanUp('process-exit', 'service', () => {
    isStopped = true
    stop()
  })
  try {
    // Asks for port 0 and takes whichever port the service reports, which the restarts then ask
    // for by number.
    const first = run(0)
    const port = await first.port
    void keepRunning(port, first.ended)
    return { url: `http://127.0.0.1:${port}`, publicKey, settingsFile }
  } catch (error) {
    const buttons = ['Show Settings', 'Quit']
    const pressed = await dialogs.showMessage({
      type: 'error',
      message: 'Jarn can’t start its service.',
      detail: `${messageOf(error)}\n\nIts settings are in ${settingsFile}.`,
      buttons,
      defaultButton: 1,
      cancelButton: 1,
    })
    // The start has failed whichever button was pressed, so showing the settings does not try
    // again.
    if (pressed === 0) await os.openPath(settingsFile)
    throw error
  }
}
