import { once } from 'node:events'
import { connect } from 'node:net'
import { createEvents } from './events.ts'
import { type Answers, connectPeer, type Peer } from './peer.ts'
import type { HelperCalls, HostCalls, MacCalls, MacState } from './protocol.ts'

/** This host's connection to the practice Mac. */
export interface Mac extends Pick<Peer<MacCalls & Pick<HelperCalls, 'runTool'>>, 'call' | 'tell'> {
  /** The mirrored state and the Mac's tool list are set once this host has joined. */
  readonly state: MacState
  readonly tools: readonly string[]
  readonly toolCommand: readonly string[]
  /** Registers handlers for some of the Mac's calls. */
  answer(answers: Partial<Answers<HostCalls>>): void
  onChange(listener: (change: Partial<MacState>) => void): () => void
  join(): Promise<void>
}

/** Calls `gone` when the Mac closes the connection. Rejects when nothing listens on the socket. */
export async function connectMac(socketPath: string, gone: () => void): Promise<Mac> {
  const socket = connect(socketPath)
  await once(socket, 'connect')
  let joined!: ReturnType<MacCalls['join']>
  let joining: Promise<void>
  const changes = createEvents<{ change: (change: Partial<MacState>) => void }>()
  const answers: Partial<Answers<HostCalls>> = {
    async stateChanged(change) {
      // The first state change can arrive together with the initial state, which must be applied first.
      await joining
      Object.assign(joined.state, change)
      changes.emit('change', change)
    },
  }
  const peer = connectPeer<HostCalls, MacCalls & Pick<HelperCalls, 'runTool'>>(socket, answers, gone)
  return {
    get state() {
      return joined.state
    },
    get tools() {
      return joined.tools
    },
    get toolCommand() {
      return joined.toolCommand
    },
    call: peer.call,
    tell: peer.tell,
    answer: (more) => Object.assign(answers, more),
    onChange: (listener) => changes.on('change', listener),
    join() {
      joining = peer.call('join', { pid: process.pid }).then((answer) => {
        joined = answer
      })
      return joining
    },
  }
}
