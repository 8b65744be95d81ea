import type { ChildProcess } from 'node:child_process'

export function signalChild(child: ChildProcess, signal: 'SIGTERM' | 'SIGKILL'): void {
  try {
    child.kill(signal)
  } catch {
    // It has exited, or the system refuses.
  }
}
