import { type ChildProcess, spawn } from 'node:child_process'
import { isSea } from 'node:sea'

/**
 * Starts this program again, with its standard input and output as pipes. Windows ends a process together with the one
 * that started it, unless it is `detached`.
 */
export function startOwnProcess(mode: string, { detached = false } = {}): ChildProcess {
  const script = isSea() ? [] : [...process.execArgv, process.argv[1]!]
  const child = spawn(process.execPath, [...script, mode], {
    detached,
    stdio: ['pipe', 'pipe', 'inherit'],
    windowsHide: true,
  })
  // Writes to an ended process fail; its end is reported by "exit".
  child.stdin?.on('error', () => {})
  return child
}
