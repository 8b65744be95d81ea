import { once } from 'node:events'
import { mkdir, symlink } from 'node:fs/promises'
import { createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { MODES } from '../../src/helper/program/modes/modes.ts'
import { createShellTabs } from './shell-tabs.ts'
import type { Wine, WineProgram } from './wine.ts'

const EXPLORER = 'C:\\Windows\\explorer.exe'
const POWER_SHELL = 'C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe'
const REGISTRY = 'C:\\Windows\\System32\\reg.exe'
const COMMAND_LINE = 'cmd.exe'
const HELPER = 'jarn-ax-win.exe'
/** The apps of the Start menu. The last one has no shortcut file and no entry in the registry. */
const START_APPS = [
  { name: 'Notepad', id: '{1AC14E77-02E7-4E5D-B744-2EB1AF5198B7}\\notepad.exe', program: 'notepad.exe' },
  { name: 'Mine Garden', id: 'Garden.Mines_8wekyb3d8bbwe!App', program: 'winemine.exe' },
]
/** PowerShell starts slowly. */
const POWER_SHELL_MS = 3000

const fromHex = (digits: string) => Buffer.from(digits, 'hex').toString()
const toHex = (text: string) => Buffer.from(text).toString('hex')

/** Reads the input to its end and leaves the socket open for the answer. */
async function inputOf(socket: Socket): Promise<string> {
  let input = ''
  socket.on('data', (chunk) => {
    input += chunk
  })
  await once(socket, 'end')
  return input
}

interface Answer {
  code: number
  out?: string
}

/**
 * Lets processes of Linux start programs under Wine, by the paths that these have on Windows. Wine has no PowerShell,
 * so its answers about the Start menu and its tabs are played.
 */
export async function openLinuxDoors(wine: Wine, folder: string) {
  const socketPath = join(folder, 'windows.sock')
  const programs = join(folder, 'programs')
  await mkdir(programs)
  const source = join(import.meta.dirname, 'windows-program')
  // To Linux, each of these is the name of one file.
  for (const name of [EXPLORER, POWER_SHELL, REGISTRY, COMMAND_LINE, HELPER])
    await symlink(source, join(programs, name))

  // Node takes seconds to start under Wine: one process runs all single commands, and the next is started ahead.
  const startServer = () => wine.startHelper('serve')
  const server = startServer()
  let nextServer = startServer()

  function startMode(args: string[]): Answer | WineProgram {
    // A named pipe can't be reached from Linux. Jarn then does without a daemon.
    if (args[0] === 'daemon') return { code: 2 }
    if (args[0] !== 'serve') return wine.startHelper(...args)
    const started = nextServer
    nextServer = startServer()
    return started
  }

  const answers = new Map<number, (run: { out: string; code: number }) => void>()
  createInterface(server.output).on('line', (line) => {
    const { id, ...run } = JSON.parse(line)
    answers.get(id)?.(run)
    answers.delete(id)
  })
  let lastId = 0
  const runCommand = (args: string[]) =>
    new Promise<Answer>((resolve) => {
      answers.set(++lastId, resolve)
      server.input.write(`${JSON.stringify({ id: lastId, args })}\n`)
    })

  const shellTabs = createShellTabs()

  function runTool(name: string, args: string[]): Answer | WineProgram {
    if (name === REGISTRY) return wine.start('reg.exe', args, true)
    if (name === COMMAND_LINE) {
      shellTabs.open(args)
      return { code: 0 }
    }
    const opened = START_APPS.find(({ id }) => args[0] === `shell:AppsFolder\\${id}`)
    if (name === EXPLORER && opened) {
      wine.start(opened.program)
      // Explorer fails also when it has started the app.
      return { code: 1 }
    }
    const script = name === POWER_SHELL ? (args.at(-1) ?? '') : ''
    if (!script.includes('Get-StartApps')) return { code: 1 }
    const lines = START_APPS.map((app) => (script.includes('AppID') ? `${app.name}|${app.id}` : app.name))
    return { code: 0, out: `${lines.join('\r\n')}\r\n` }
  }

  function relay(program: WineProgram, socket: Socket) {
    socket.pipe(program.input)
    socket.on('close', program.kill)
    program.output.on('data', (text) => socket.write(`out ${toHex(String(text))}\n`))
    program.errors.on('data', (text) => socket.write(`err ${toHex(String(text))}\n`))
    void program.ended.then((code) => socket.end(`code ${code ?? 1}\n`))
  }

  async function serve(socket: Socket, name: string, args: string[]) {
    const isCommand = name === HELPER && !Object.hasOwn(MODES, args[0] ?? '')
    if (name === POWER_SHELL) await sleep(POWER_SHELL_MS)
    const started = isCommand
      ? args[0] === 'console'
        ? { code: 0, out: shellTabs.console(args.slice(1), await inputOf(socket)) }
        : await runCommand(args)
      : name === HELPER
        ? startMode(args)
        : runTool(name, args)
    if ('ended' in started) relay(started, socket)
    else socket.end(`${started.out ? `out ${toHex(started.out)}\n` : ''}code ${started.code}\n`)
  }

  const door = createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('error', () => socket.destroy())
    let header = ''
    socket.on('readable', function readHeader() {
      for (let byte = socket.read(1); byte; byte = socket.read(1)) {
        if (String(byte) !== '\n') {
          header += byte
          continue
        }
        socket.off('readable', readHeader)
        const [name = '', ...args] = header.split(' ').map(fromHex)
        void serve(socket, name, args)
        return
      }
    })
  }).listen(socketPath)

  return {
    /** For the processes that are to find Windows. */
    environment: {
      JARN_WINDOWS_SOCKET: socketPath,
      JARN_AX_PATH: join(programs, HELPER),
      PATH: `${process.env.PATH}:${programs}`,
    },
    close() {
      shellTabs.close()
      door.close()
    },
  }
}
