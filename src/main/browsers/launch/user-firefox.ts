import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { connect as connectTo, createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { BrowsingContext } from 'webdriver-bidi-protocol'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { removeQuietly } from '../../storage/atomic-files.ts'
import { DurableFile } from '../../storage/durable-file.ts'
import { type CommandSocket, openCommandSocket } from '../bridge/command-socket.ts'
import { firefoxFolder } from '../profiles/firefox.ts'
import { firefoxUserProfile, keepUserSettings } from './firefox-profile.ts'
import type { HiddenApps } from './hidden-apps.ts'

/** A browser that has just started takes seconds for its first answers. */
const COMMAND_TIMEOUT_MS = 20_000
const PORT_TIMEOUT_MS = 20_000
const RETRY_MS = 250

/** The user's Firefox, started hidden. Jarn holds its only remote-control session. */
export interface LaunchedFirefox {
  app: string
  socket: CommandSocket
}

interface Launch extends LaunchedFirefox {
  holders: Set<string>
  /** The tabs that it began with. */
  baseline: ReadonlySet<string>
}

interface UserFirefoxDeps {
  hidden: HiddenApps
  home: string
  /** The file that tells the next start what a crash has left. */
  recordPath: string
  portTimeoutMs?: number
  commandTimeoutMs?: number
}

async function freeLoopbackPort(): Promise<number> {
  const server = createServer()
  const { promise, resolve, reject } = Promise.withResolvers<number>()
  server.once('error', reject)
  server.listen(0, '127.0.0.1', () => {
    const address = server.address()
    server.close(() => {
      if (typeof address === 'object' && address?.port) resolve(address.port)
      else reject(new Error('no free port'))
    })
  })
  return promise
}

function isListening(port: number): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>()
  const socket = connectTo(port, '127.0.0.1')
  socket.once('connect', () => resolve(true)).once('error', () => resolve(false))
  return promise.finally(() => socket.destroy())
}

export const topContexts = async (socket: CommandSocket): Promise<BrowsingContext.Info[]> =>
  (await socket.send<BrowsingContext.GetTreeResult>('browsingContext.getTree', { maxDepth: 0 })).contexts

/** Starts the user's closed Firefox for tasks, and quits it after the last one unless the user uses it. */
export function createUserFirefox(deps: UserFirefoxDeps) {
  const { hidden, home, recordPath } = deps
  const { portTimeoutMs = PORT_TIMEOUT_MS, commandTimeoutMs = COMMAND_TIMEOUT_MS } = deps
  const file = new DurableFile(recordPath, { store: 'launched-firefox' })
  let current: Launch | undefined
  let launching: Promise<Launch> | undefined

  async function profileFolder(app: string): Promise<string> {
    const folder = firefoxFolder(home)
    const ini = await readFile(join(folder, 'profiles.ini'), 'utf8').catch(() => '')
    const profile = firefoxUserProfile(ini, folder)
    if (!profile || !existsSync(profile)) throw new Error(`${app}'s own profile was not found`)
    return profile
  }

  async function connect(app: string, port: number): Promise<CommandSocket> {
    const deadline = Date.now() + portTimeoutMs
    while (Date.now() < deadline) {
      try {
        return await openCommandSocket(`ws://127.0.0.1:${port}/session`, 'Browser', commandTimeoutMs)
      } catch {
        await wait(RETRY_MS)
      }
    }
    throw new Error(`${app} did not open its remote-control port in time`)
  }

  async function beginSession(app: string, port: number): Promise<Launch> {
    const socket = await connect(app, port)
    try {
      await socket.send('session.new', { capabilities: {} })
    } catch (error) {
      socket.close()
      throw new Error(`${app}'s remote control was taken by another program (${messageOf(error)})`)
    }
    const contexts = await topContexts(socket).catch(() => [])
    return { app, socket, holders: new Set(), baseline: new Set(contexts.map(({ context }) => context)) }
  }

  async function launch(app: string): Promise<Launch> {
    const profile = await profileFolder(app)
    await keepUserSettings(profile)
    const port = await freeLoopbackPort()
    const args = ['--profile', profile, '--remote-debugging-port', String(port)]
    await hidden.start(app, args, () => removeQuietly(recordPath))
    file.write(JSON.stringify({ app, port }))
    try {
      const launched = await beginSession(app, port)
      console.log(
        `[jarn-user-browser] launched the user's ${app} hidden, with their own profile and BiDi on 127.0.0.1 (session held by Jarn)`,
      )
      return launched
    } catch (error) {
      // Any program of this computer could control the user's signed-in browser through the port.
      await hidden.quitUnlessTaken(app)
      removeQuietly(recordPath)
      throw error
    }
  }

  async function isUnchanged({ socket, baseline }: Launch): Promise<boolean> {
    const contexts = await topContexts(socket).catch(() => undefined)
    // A page of a task may have opened a window, which its own window does not take along.
    const isOfTask = (opener: string | null) => !!opener && !baseline.has(opener)
    return (
      contexts?.every(({ context, originalOpener }) => baseline.has(context) || isOfTask(originalOpener)) ??
      false
    )
  }

  return {
    /** The Firefox that runs for tasks. */
    launched: (): LaunchedFirefox | undefined => (current?.socket.isConnected() ? current : undefined),

    isStarting: (): boolean => launching !== undefined,

    /** Starts it, or joins the running one. Rejects with a clause for the worker. */
    async launchUserFirefox(holder: string, app = 'Firefox'): Promise<LaunchedFirefox> {
      if (!current?.socket.isConnected()) {
        launching ??= launch(app).finally(() => {
          launching = undefined
        })
        current = await launching
      }
      current.holders.add(holder)
      return current
    },

    /** Call it after the task has closed its own tabs: any further ones are the user's. */
    async releaseUserFirefox(holder: string): Promise<'none' | 'kept' | 'quit' | 'released'> {
      const launch = current
      if (!launch?.holders.delete(holder)) return 'none'
      if (launch.holders.size > 0) return 'kept'
      current = undefined
      const { app, socket } = launch
      const quit = async () => void (await socket.send('browser.close').catch(() => {}))
      const hasQuit = (await isUnchanged(launch)) && (await hidden.quitUnlessTaken(app, quit))
      if (!hasQuit) {
        hidden.leave(app)
        await socket.send('session.end').catch(() => {})
      }
      socket.close()
      removeQuietly(recordPath)
      console.log(
        hasQuit
          ? `[jarn-user-browser] quit the ${app} Jarn launched (the user never brought it up); its remote-control port is closed`
          : `[jarn-user-browser] the user is using the ${app} Jarn launched: ended Jarn's session and left it running (its port stays open until ${app} quits)`,
      )
      return hasQuit ? 'quit' : 'released'
    },

    /**
     * For the start of the application: quits what a crash has left hidden, with its port open. Firefox lets no second
     * connection into the session, so its tabs can't be read.
     */
    async recover(): Promise<void> {
      const { app, port } = asObject(parseJson(await readFile(recordPath, 'utf8').catch(() => ''))) ?? {}
      removeQuietly(recordPath)
      // Without that port it is a Firefox that the user has started since.
      if (typeof app === 'string' && typeof port === 'number' && (await isListening(port)))
        await hidden.quitUnlessTaken(app)
    },
  }
}
