/*
 * Sets up a throwaway Windows desktop under Wine, with its own screen and prefix, and lets Linux
 * code run programs on it. One Node process inside Wine connects back over a local socket;
 * starting, writing, closing input and killing travel to it as messages that carry a program's id.
 * Its reports of text and exit return under the same id and feed that program's streams. The order
 * of the setup matters: the screen and prefix come before the first Wine command, and the server
 * listens before the inside process starts.
 */
import { execFile, spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough, type Readable, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { buildNativeHelper, fetchKoffi, fetchNode } from '../../scripts/native-helper.ts'
import { connectPeer } from '../../src/platform/chromium/peer.ts'
import { WINE_PACKAGES } from './programs.ts'
import type { WineCalls, WineReports } from './protocol.ts'

const run = promisify(execFile)

const INSTALLER = join(import.meta.dirname, '../../scripts/install-wine.ts')
const SCREEN = '1280x800x24'
const TARGET = 'win32-x64'

/** A program under Wine. Its streams are text. */
export interface WineProgram {
  input: Writable
  output: Readable
  errors: Readable
  ended: Promise<number | null>
  kill(): void
}

export type Wine = Awaited<ReturnType<typeof startWine>>

/** The path of a Linux file as Wine's programs name it. */
export const windowsPath = (path: string) => `Z:${path.replaceAll('/', '\\')}`

async function startScreen(folder: string) {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', SCREEN, '-nolisten', 'tcp'], {
    cwd: folder,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  // Xvfb picks a free display number and writes it to descriptor 3 once it is ready, so this also
  // waits for the screen. An output of "99" and a line break becomes ":99".
  const [number] = await once(server.stdio[3] as Readable, 'data')
  return { display: `:${String(number).trim()}`, stop: () => server.kill() }
}

/** Starts a Windows desktop of its own, without a display, on which nothing runs yet. */
export async function startWine() {
  if (!Object.values(WINE_PACKAGES).every((file) => existsSync(file)))
    await run(process.execPath, [INSTALLER]).catch(({ stderr }) => {
      throw new Error(String(stderr).trim())
    })
  const helper = await buildNativeHelper(TARGET)
  const node = fetchNode(TARGET)
  const folder = await mkdtemp(join(tmpdir(), 'jarn-wine-'))
  const prefix = join(folder, 'prefix')
  await mkdir(prefix)
  const screen = await startScreen(folder)
  const environment = {
    ...process.env,
    DISPLAY: screen.display,
    WINEPREFIX: prefix,
    WINEARCH: 'win64',
    WINEDEBUG: '-all',
    // Otherwise Wine offers to download them.
    WINEDLLOVERRIDES: 'mscoree,mshtml=',
  }
  const options = { env: environment }
  await run('wineboot', ['--init'], options)
  // Node refuses older versions.
  await run('winecfg', ['-v', 'win10'], options)

  // Scripts find the native part of koffi below this folder.
  const resources = join(folder, 'resources')
  const koffi = join(resources, 'koffi/win32_x64')
  await mkdir(koffi, { recursive: true })
  await symlink(fetchKoffi(TARGET), join(koffi, 'koffi.node'))
  const setup = join(folder, 'setup.mjs')
  // `--import` loads this before the script itself, so the path is set by the time koffi is
  // loaded. JSON.stringify doubles the backslashes of the Windows path, which a string literal
  // would otherwise swallow.
  await writeFile(setup, `process.resourcesPath = ${JSON.stringify(windowsPath(resources))}\n`)
  const nodeOptions = ['--disable-warning=ExperimentalWarning', `--import=file:///Z:${setup}`]

  const programs = new Map<number, { report: EventEmitter }>()
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  const inside = spawn(
    WINE_PACKAGES.wine64,
    [node, ...nodeOptions, windowsPath(join(import.meta.dirname, 'inside-wine.ts')), String(port)],
    { ...options, stdio: 'ignore' },
  )
  // Without the second entry, a Node that dies before it connects would leave this waiting
  // forever. When the process exits later, that entry still rejects, but the settled race has
  // already handled it.
  const [socket] = (await Promise.race([
    once(server, 'connection'),
    once(inside, 'exit').then(() => Promise.reject(new Error('Node ended under Wine'))),
  ])) as [Socket]
  const peer = connectPeer<WineReports, WineCalls>(socket, {
    printed: ({ id, ...news }) => void programs.get(id)?.report.emit('printed', news),
    ended: ({ id, code }) => void programs.get(id)?.report.emit('ended', code),
  })
  let lastId = 0

  function start(program: string, args: string[] = [], hidden = false): WineProgram {
    const id = ++lastId
    const report = new EventEmitter()
    // The entry must exist before `start` is sent, since reports for an unknown id are dropped.
    programs.set(id, { report })
    const streams = { out: new PassThrough(), err: new PassThrough() }
    report.on('printed', ({ stream, text }: { stream: 'out' | 'err'; text: string }) =>
      streams[stream].write(text),
    )
    // The inside process reports the end on `close`, after the program's output has closed, so
    // ending the streams here cuts off no text.
    const ended = once(report, 'ended').then(([code]) => {
      programs.delete(id)
      for (const stream of Object.values(streams)) stream.end()
      return code as number | null
    })
    peer.tell('start', { id, program, args, hidden })
    return {
      input: new Writable({
        decodeStrings: false,
        write(text, _encoding, done) {
          // `done` follows at once, so a finished write means only that the message was handed
          // over, not that the program has read it.
          peer.tell('write', { id, text: String(text) })
          done()
        },
        final(done) {
          peer.tell('closeInput', { id })
          done()
        },
      }),
      output: streams.out,
      errors: streams.err,
      ended,
      kill: () => peer.tell('kill', { id }),
    }
  }

  /** Starts a TypeScript file with Node, where koffi works. */
  const startScript = (path: string, ...args: string[]) =>
    start(windowsPath(node), [...nodeOptions, windowsPath(path), ...args], true)

  return {
    /** The C: drive as a folder of Linux. */
    drive: join(prefix, 'drive_c'),
    /** Where Node is for Wine's programs. */
    node: windowsPath(node),
    start,
    startHelper: (...args: string[]) => start(windowsPath(helper), args, true),
    startScript,
    /** Runs a TypeScript file and returns what it printed. */
    async runScript(path: string, ...args: string[]): Promise<string> {
      const program = startScript(path, ...args)
      program.input.end()
      const [output, errors] = await Promise.all([text(program.output), text(program.errors), program.ended])
      // Any text on the error stream fails the call, whatever the exit code. Node's warning about
      // experimental features would do so too if `nodeOptions` did not silence it.
      if (errors) throw new Error(errors)
      return output
    },
    async stop() {
      peer.close()
      server.close()
      // This ends what still runs in the prefix, so it comes before the screen stops and the
      // folder is deleted. A failure doesn't keep the rest from being cleaned up.
      await run('wineserver', ['--kill'], options).catch(() => {})
      screen.stop()
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
