import { readOptions } from './commands/command.ts'

const PARENT_CHECK_MS = 1000

/** Ends this process soon after the one that started it. */
export function endWithParent(args: readonly string[]): void {
  const parent = Number(readOptions(args).options['parent-pid'] ?? process.ppid)
  const first = process.ppid
  setInterval(() => {
    try {
      process.kill(parent, 0)
      // A parent that was killed while this helper was starting has already been replaced by process 1.
      if (process.ppid === first && parent !== 1) return
    } catch {
      // It has gone.
    }
    process.exit(0)
  }, PARENT_CHECK_MS).unref()
}
