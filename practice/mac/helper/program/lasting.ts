import { readOptions } from '../commands/command.ts'

const PARENT_CHECK_MS = 1000

/** The process list tells by this what the process is, also when its parent has gone. */
export function nameProcess(word: string) {
  process.title = `${process.argv[1]} ${word}`
}

/** A helper doesn't outlive who started it. */
export function endWithParent(args: readonly string[]) {
  const parent = Number(readOptions(args).options['parent-pid'] ?? process.ppid)
  const first = process.ppid
  setInterval(() => {
    try {
      process.kill(parent, 0)
      if (process.ppid === first) return
    } catch {
      // It has gone.
    }
    process.exit(0)
  }, PARENT_CHECK_MS).unref()
}
