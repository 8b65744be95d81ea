import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import type { Answers } from '../../../../src/platform/chromium/peer.ts'
import type { WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'
import type { CommandWord, HelperReplies } from '../../../../src/shared/desktop/helper/commands.ts'
import { connectToMac } from './connect.ts'
import { systemName } from './system.ts'
import { write } from './write.ts'

const PARENT_CHECK_MS = 1000

/** Starts a persistent helper and returns its connection to the Mac. `answers` is for one that watches the Mac. */
export async function stay(
  word: string,
  args: readonly string[],
  answers: Partial<Answers<WatcherCalls>> = {},
) {
  // The title identifies the process in the process list, even after its parent has gone.
  process.title = `${process.argv[1]} ${word}`
  endWithParent(args)
  const mac = await connectToMac(answers, () => process.exit(1))
  let lastId = 0

  async function run(args: readonly string[], input?: string, signal?: AbortSignal) {
    const id = ++lastId
    const stop = () => mac.tell('cancelCommand', { id })
    signal?.addEventListener('abort', stop, { once: true })
    const asked = { id, args: [...args], system: systemName, ...(input === undefined ? {} : { input }) }
    try {
      return await mac.call('runCommand', asked)
    } finally {
      signal?.removeEventListener('abort', stop)
    }
  }

  return {
    run,
    peer: mac,
    /** Returns a command's reply. Throws on a refusal. */
    async ask<Word extends CommandWord>(word: Word, ...args: string[]): Promise<HelperReplies[Word]> {
      const { reply, fault } = await run([word, ...args])
      if (fault) await write('', fault)
      const { ok, error } = reply as { ok?: boolean; error?: string }
      if (ok === false) throw new Error(error)
      return reply as HelperReplies[Word]
    },
    /** Subscribes to the Mac's events. */
    watch: () => mac.tell('watchMac'),
  }
}

function endWithParent(args: readonly string[]) {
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
