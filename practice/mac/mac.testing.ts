import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { connectPeer, type Peer } from '../../src/platform/chromium/peer.ts'
import type { HelperCalls, MacCalls, PersonCalls } from '../../src/platform/chromium/protocol.ts'
import { type Chromium, launchChromium } from './chromium/launch.ts'
import type { BeyondMac } from './helper/beyond.ts'
import { homeIn } from './home/home-folder.ts'
import type { JarnLauncher } from './jarn.ts'
import { startMac } from './mac.ts'
import { listenPrivately } from './socket.ts'

interface RunOptions {
  input?: string
  environment?: NodeJS.ProcessEnv
}

/** A practice Mac without a display that the tests of a file share, with its native helper. */
export function macForTests({ beyond = [] }: { beyond?: readonly BeyondMac[] } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'practice-mac-'))
  const socketPath = join(folder, 'practice.sock')
  const helperPath = join(import.meta.dirname, 'helper/jarn-ax')
  let chromium: Chromium
  const endings: (() => void)[] = []

  const test = {
    folder,
    home: homeIn(folder),
    helperPath,
    /** What the helper's process needs to find this Mac. */
    environment: { JARN_PRACTICE_SOCKET: socketPath, HOME: homeIn(folder) } as NodeJS.ProcessEnv,
    /** A connection with the calls of a person, of Jarn's main process and of the system tools. */
    person: undefined as unknown as Peer<PersonCalls & MacCalls & HelperCalls>,

    /** Registers clean-up for something that the file's tests share. */
    atEnd: (end: () => void) => void endings.push(end),

    /** Runs the helper once. */
    run: (args: string[], { input = '', environment }: RunOptions = {}) =>
      new Promise<{ code: number | string | null; stdout: string }>((resolve) => {
        const env = { ...process.env, ...test.environment, ...environment }
        const child = execFile(helperPath, args, { env }, (error, stdout) =>
          resolve({ code: error ? (error.code ?? null) : 0, stdout }),
        )
        child.stdin?.end(input)
      }),
    /** Runs the helper once and returns its parsed answer. */
    // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for.
    ask: async (args: string[], options?: RunOptions): Promise<any> =>
      JSON.parse((await test.run(args, options)).stdout),
  }

  beforeAll(async () => {
    const options = { headless: true, savePower: true, environment: process.env }
    chromium = launchChromium({ folder: join(folder, 'chromium'), ...options })
    const { devtools } = chromium
    const jarn = { runs: () => true } as JarnLauncher
    const mac = await startMac({ devtools, folder, jarn, beyond, shutDown: () => {} })
    const door = await listenPrivately(socketPath, mac.connect)
    const socket = connect(socketPath)
    test.person = connectPeer<object, PersonCalls & MacCalls & HelperCalls>(socket, {})
    // Otherwise a script that replaces a slow helper would wait for a permission prompt.
    await test.person.call('setPermission', { permission: 'automation', word: 'granted' })
    endings.push(
      () => socket.destroy(),
      () => door.close(),
    )
  })
  afterAll(async () => {
    for (const end of endings) end()
    chromium?.kill()
    await chromium?.ended
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })
  return test
}
