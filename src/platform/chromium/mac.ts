import { once } from 'node:events'
import { connect } from 'node:net'
import { createEvents } from './events.ts'
import { type Answers, connectPeer, type Peer } from './peer.ts'
import type { HostCalls, MacCalls, MacState } from './protocol.ts'

/** The practice Mac, as the facilities of this host see it. */
export interface Mac extends Pick<Peer<MacCalls>, 'call' | 'tell'> {
  /** The mirrored state, and what the Mac said of its tools; both are there once this host has joined. */
  readonly state: MacState
  readonly tools: readonly string[]
  readonly toolCommand: readonly string[]
  /** Takes over the answers to some of the Mac's calls. */
  answer(answers: Partial<Answers<HostCalls>>): void
  onChange(listener: (change: Partial<MacState>) => void): () => void
  join(): Promise<void>
  /** Ends the connection; resolves once everything that was said has left. */
  leave(): Promise<void>
}

/** `gone` is called when the Mac ends the connection; rejects when nobody listens on the socket. */
export async function connectMac(socketPath: string, gone: () => void): Promise<Mac> {
  const socket = connect(socketPath)
  await once(socket, 'connect')
  let joined!: ReturnType<MacCalls['join']>
  let joining: Promise<void>
  let leaving = false
  const changes = createEvents<{ change: (change: Partial<MacState>) => void }>()
  const answers: Partial<Answers<HostCalls>> = {
    async stateChanged(change) {
      // The first change may arrive together with the answer that it changes.
      await joining
      Object.assign(joined.state, change)
      changes.emit('change', change)
    },
  }
  const peer = connectPeer<HostCalls, MacCalls>(socket, answers, () => {
    if (!leaving) gone()
  })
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
    leave() {
      leaving = true
      return new Promise((resolve) => socket.end(() => resolve()))
    },
  }
}
