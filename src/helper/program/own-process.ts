import { type ChildProcess, spawn } from 'node:child_process'
import { isSea } from 'node:sea'

/** Starts this program again, with its standard input and output as pipes. */
export function startOwnProcess(...args: string[]): ChildProcess {
  const script = isSea() ? [] : [...process.execArgv, process.argv[1]!]
  const child = spawn(process.execPath, [...script, ...args], {
    stdio: ['pipe', 'pipe', 'inherit'],
    windowsHide: true,
  })
  // Writes to an ended process fail; its end is reported by "exit".
  child.stdin?.on('error', () => {})
  return child
}
