import { chmodSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { StartedProcess, StartSetting } from './started-process.ts'

export const TERMINAL_SIZE = { cols: 120, rows: 30 }
const EXECUTABLE = 0o755

/** On macOS the library starts each program through this one, which can lose its mode when it is packed. */
function ensurePtyHelperExecutable(): void {
  try {
    const library = createRequire(createRequire(import.meta.url).resolve('@lydell/node-pty'))
    const helper = library
      .resolve(`@lydell/node-pty-darwin-${process.arch}/spawn-helper`)
      .replace(/app\.asar(?=[\\/])/, 'app.asar.unpacked')
    if ((statSync(helper).mode & 0o111) === 0) chmodSync(helper, EXECUTABLE)
  } catch {
    // Other systems have no such program.
  }
}

/** Rejects when the program can't be started in a pseudo-terminal. */
export async function startInTerminal({
  target,
  cwd,
  env,
  onOutput,
  onExit,
}: StartSetting): Promise<StartedProcess> {
  ensurePtyHelperExecutable()
  const { spawn } = await import('@lydell/node-pty')
  const terminal = spawn(target.file, [...target.args], {
    ...TERMINAL_SIZE,
    name: 'xterm-256color',
    cwd,
    env,
  })
  terminal.onData(onOutput)
  terminal.onExit(({ exitCode, signal }) => onExit(signal ? null : exitCode))
  return {
    pid: terminal.pid,
    write: (text) => terminal.write(text),
    resize: (cols, rows) => terminal.resize(cols, rows),
  }
}
