import { readlinkSync } from 'node:fs'
import { basename } from 'node:path'
import { SHELL_SIZE, type ShellScreen } from '../apps/shell-link.ts'

/** A program can start or change its folder without printing anything. */
const TITLE_POLL_MS = 250
const DRAW_DELAY_MS = 10

/** "pts/3" is "ttys003" on a Mac. Any other name means that there is no terminal. */
export function macTtyName(name: string): string {
  const [, number] = /pts\/(\d+)$/.exec(name) ?? []
  return number ? `ttys${number.padStart(3, '0')}` : '??'
}

interface ShellOptions {
  environment: Record<string, string> & { HOME: string }
  onScreen(screen: ShellScreen): void
  onExit(): void
}

export type Shell = Awaited<ReturnType<typeof startShell>>

/** Starts bash on a pseudo-terminal. It gets SIGHUP when this process ends, however that happens. */
export async function startShell({ environment, onScreen, onExit }: ShellOptions) {
  const [{ spawn }, { default: xterm }] = await Promise.all([
    import('@lydell/node-pty'),
    import('@xterm/headless'),
  ])
  const home = environment.HOME
  const pty = spawn('/bin/bash', ['--noprofile', '--norc', '-i'], {
    ...SHELL_SIZE,
    name: 'xterm-256color',
    cwd: home,
    env: environment,
  })
  const terminal = new xterm.Terminal({ ...SHELL_SIZE, allowProposedApi: true })
  const tty = `/dev/${macTtyName((pty as typeof pty & { ptsName: string }).ptsName)}`
  const prompted = Promise.withResolvers<void>()
  let sent = ''
  let drawPending = false

  function title(): string {
    let folder = home
    try {
      folder = readlinkSync(`/proc/${pty.pid}/cwd`)
    } catch {
      // The shell is exiting.
    }
    // A real Mac's login shell is this one.
    const program = basename(pty.process).replace(/^bash$/, '-zsh')
    return `${basename(folder)} — ${program}`
  }

  function screen(): ShellScreen {
    const buffer = terminal.buffer.active
    const lines: string[] = []
    // A full-screen program also draws below the cursor.
    const last = buffer.type === 'alternate' ? buffer.length - 1 : buffer.baseY + buffer.cursorY
    for (let row = 0; row <= last; row++) {
      const line = buffer.getLine(row)!
      lines.push((line.isWrapped ? (lines.pop() ?? '') : '') + line.translateToString(true))
    }
    const prompt = lines.pop()!
    return { tty, title: title(), output: lines.map((line) => `${line}\n`).join(''), prompt }
  }

  function draw() {
    drawPending = false
    const now = screen()
    if (JSON.stringify(now) === sent) return
    sent = JSON.stringify(now)
    onScreen(now)
  }

  const poll = setInterval(draw, TITLE_POLL_MS).unref()
  pty.onData((data) => {
    prompted.resolve()
    terminal.write(data, () => {
      if (!drawPending) setTimeout(draw, DRAW_DELAY_MS)
      drawPending = true
    })
  })
  // The terminal answers a program's queries, such as the one for the cursor's position.
  terminal.onData((data) => pty.write(data))
  pty.onExit(() => {
    clearInterval(poll)
    onExit()
  })

  return {
    pid: pty.pid,
    tty,
    screen,
    isBusy: () => basename(pty.process) !== 'bash',
    /** Waits for the first prompt, before which the text would be echoed twice. */
    write: (text: string) => void prompted.promise.then(() => pty.write(text)),
    hangUp: () => pty.kill('SIGHUP'),
  }
}
