/*
 * Connects a persistent helper mode with the practice Mac and offers it as the session that the
 * modes work with. Commands go out through `run`, while events come in through `listeners`, one
 * object shared by the peer, the sensors and the watches. A command's reply may carry a fault,
 * which `run` acts out by killing the process or by breaking its next write.
 */
import { once } from 'node:events'
import { connect, Socket } from 'node:net'
import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import { endWithParent } from '../../../../src/helper/program/end-with-parent.ts'
import type { Session } from '../../../../src/helper/program/session.ts'
import { type Answers, connectPeer, type Peer } from '../../../../src/platform/chromium/peer.ts'
import type { HelperCalls, WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'
import type { HelperReplies } from '../../../../src/shared/desktop/helper/commands.ts'
import { asPttTrigger } from '../../../../src/shared/voice/ptt-trigger.ts'
import { createFollowDisplay } from './follow-display.ts'
import { createSensors } from './sensors.ts'

/** The helper uses the protocol of Jarn's system, which a test may choose. */
export const systemName: Session['system'] = process.env.JARN_SYSTEM === 'win32' ? 'win32' : 'darwin'

export interface PracticeSession extends Session {
  mac: Peer<HelperCalls>
  /** Called by the Mac. They may be added at any time. */
  listeners: Partial<Answers<WatcherCalls>>
}

/** Writes half of what comes next, and exits like a crash. */
function crashInNextWrite(): void {
  // The original `write` is kept, so that the replacement does not call itself. The change covers
  // every socket of the process. Of "abcdef" only "abc" is written, and the kill waits until that
  // has gone out.
  const { write } = Socket.prototype
  Socket.prototype.write = function (this: Socket, text: string) {
    return write.call(this, text.slice(0, text.length / 2), 'utf8', () =>
      process.kill(process.pid, 'SIGKILL'),
    )
  } as Socket['write']
}

/** Starts a persistent mode: connects it with the Mac, and ends it with its parent. */
export async function startSession(word: string, args: readonly string[]): Promise<PracticeSession> {
  // The title identifies the process in the process list, even after its parent has gone.
  process.title = `${process.argv[1]} ${word}`
  endWithParent(args)
  const path = process.env.JARN_PRACTICE_SOCKET
  if (!path) throw new Error('JARN_PRACTICE_SOCKET does not name the socket of a practice Mac')
  const socket = connect(path)
  // `once` rejects if the socket reports an error first, and the error is replaced by one that
  // names the path.
  await once(socket, 'connect').catch(() => {
    throw new Error(`no practice Mac answers at ${path}`)
  })
  // Add to this object and never replace it, since the peer and the sensors hold on to it.
  const listeners: PracticeSession['listeners'] = {}
  const mac = connectPeer<WatcherCalls, HelperCalls>(socket, listeners, () => process.exit(1))
  let lastId = 0

  async function run(args: readonly string[], input?: string, signal?: AbortSignal): Promise<object> {
    const id = ++lastId
    // Aborting only tells the Mac. `run` still waits for the reply to the same id.
    const stop = () => mac.tell('cancelCommand', { id })
    signal?.addEventListener('abort', stop, { once: true })
    // An empty input is sent along; only a missing one is left out.
    const asked = { id, args: [...args], system: systemName, ...(input === undefined ? {} : { input }) }
    try {
      const { reply, fault } = await mac.call('runCommand', asked)
      if (fault === 'die') process.kill(process.pid, 'SIGKILL')
      // The reply is still returned here. The crash comes when the caller writes it.
      if (fault === 'half') crashInNextWrite()
      return reply as object
    } finally {
      // One signal may serve several runs. A listener left behind would cancel a command that is
      // long finished.
      signal?.removeEventListener('abort', stop)
    }
  }

  async function seesInput(): Promise<boolean> {
    const { input } = (await run(['permcheck'])) as HelperReplies['permcheck']
    return input === 'granted'
  }

  return {
    mac,
    listeners,
    system: systemName,
    run,
    ...createSensors(
      mac,
      listeners,
      asPttTrigger(readOptions(args).options.trigger) ?? 'fn-control',
      systemName === 'darwin',
    ),

    desktopWatch: {
      async start(events) {
        // The listeners must be there before `watchMac` is told, or early events would find
        // nobody.
        Object.assign(listeners, events)
        const isSeen = await seesInput()
        mac.tell('watchMac')
        return isSeen
      },
    },

    async watchInput(pids, acted) {
      // The word "any" passes this check too, as a string of three letters. An empty list or a
      // missing permission gives undefined instead of a function that ends the watch.
      if (pids.length === 0 || !(await seesInput())) return undefined
      listeners.personActed = (input) => {
        if (pids === 'any' || pids.includes(input.pid)) acted(input)
      }
      mac.tell('watchMac')
      return () => {
        // Only the listener goes. The Mac is not told to stop watching.
        delete listeners.personActed
      }
    },

    ...(systemName === 'darwin' && { followDisplay: createFollowDisplay({ mac, listeners, run }) }),
  }
}
