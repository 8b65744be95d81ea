/*
 * Gives each WebSocket that presents the secret a bash of its own. `upgrade` checks the address
 * and hands the socket to `serve`, which passes incoming text to the shell and sends its screens
 * back as JSON. The two end together: a shell that exits closes its socket, and a closed socket
 * hangs up its shell. `running` holds the shells in between, for `list`.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { delimiter, dirname, join } from 'node:path'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import { SHELL_PATH } from '../apps/shell-link.ts'
import { type Shell, startShell } from './shell.ts'

/** The system tools that a shell finds in place of the machine's own. */
const SHELL_TOOLS = { open: '/usr/bin/open', ps: '/bin/ps', pgrep: '/usr/bin/pgrep', lsof: '/usr/sbin/lsof' }
/** The Mac resolves paths in its own working folder, so `open` makes them absolute first. */
const ABSOLUTE_PATHS =
  'for each; do shift; [ -e "$each" ] && each=$(realpath -- "$each"); set -- "$@" "$each"; done\n'

/**
 * Makes one word for `sh`, whatever it contains: it's becomes 'it'\''s'.
 */
const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`

interface ShellsDeps {
  folder: string
  home: string
  toolCommand: readonly string[]
}

export type Shells = ReturnType<typeof createShells>

/** The real shells behind Terminal's tabs. Nothing is loaded or started before the first tab opens. */
export function createShells({ folder, home, toolCommand }: ShellsDeps) {
  const running = new Set<Shell>()
  const secret = randomBytes(24).toString('hex')
  const socketPath = join(folder, 'practice.sock')

  // Runs for every shell, so the folders may exist already and the scripts are written again with
  // the same content.
  function prepareEnvironment() {
    const [bin, temporary] = [join(folder, 'bin'), join(folder, 'tmp')]
    for (const each of [bin, temporary]) mkdirSync(each, { recursive: true })
    for (const [name, tool] of Object.entries(SHELL_TOOLS)) {
      // Every word is quoted by itself, so a path with a space stays one argument.
      const command = [...toolCommand, tool].map(quoted).join(' ')
      writeFileSync(
        join(bin, name),
        `#!/bin/sh\n${name === 'open' ? ABSOLUTE_PATHS : ''}exec ${command} "$@"\n`,
        { mode: 0o755 },
      )
    }
    // This is the whole environment, with nothing copied from this process. `bin` leads the PATH,
    // or the machine's own tools would be found first. Children inherit the socket's setting, by
    // which the process tools recognize them.
    return {
      HOME: home,
      USER: 'robin',
      SHELL: '/bin/bash',
      LANG: 'C.UTF-8',
      PS1: 'robin \\w % ',
      PATH: [
        bin,
        join(home, '.local', 'bin'),
        dirname(process.execPath),
        ...['/usr/local/bin', '/usr/bin', '/bin'],
      ].join(delimiter),
      TMPDIR: temporary,
      JARN_PRACTICE_SOCKET: socketPath,
    }
  }

  function serve(socket: WebSocket) {
    const starting = startShell({
      environment: prepareEnvironment(),
      onScreen: (screen) => socket.send(JSON.stringify(screen)),
      onExit: () => socket.close(),
    }).catch((error) => {
      console.error(`Terminal could not start a shell: ${error.message}`)
      socket.close()
    })
    // The socket's handlers are attached at once, while the shell may still be starting. What
    // arrives early waits for it and then runs in order, so a socket that closes early still has
    // its shell hung up. After a failed start there is no shell, and nothing runs.
    const withShell = (use: (shell: Shell) => void) => void starting.then((shell) => shell && use(shell))
    withShell((shell) => running.add(shell))
    socket.on('error', () => socket.terminate())
    socket.on('message', (data) => withShell((shell) => shell.write(String(data))))
    socket.on('close', () =>
      withShell((shell) => {
        running.delete(shell)
        shell.hangUp()
      }),
    )
  }

  return {
    /** Only the screen's page gets it. Without it any local process or site could start a shell. */
    secret,
    socketPath,
    // A copy, so a caller cannot change the set.
    list: () => [...running],
    async upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): Promise<void> {
      if (request.url !== `${SHELL_PATH}?${secret}`) return void connection.destroy()
      const { WebSocketServer } = await import('ws')
      new WebSocketServer({ noServer: true }).handleUpgrade(request, connection, head, serve)
    },
  }
}
