// Runs under Wine, where it starts programs. Their output reaches Linux only through a socket: Wine can't write to the
// pipes of Linux.
import { type ChildProcess, spawn } from 'node:child_process'
import { connect } from 'node:net'
import { connectPeer, type Peer } from '../../src/platform/chromium/peer.ts'
import type { WineCalls, WineReports } from './protocol.ts'

const programs = new Map<number, ChildProcess>()

const peer: Peer<WineReports> = connectPeer<WineCalls, WineReports>(
  connect(Number(process.argv[2]), '127.0.0.1'),
  {
    start({ id, program, args, hidden }) {
      const child = spawn(program, args, {
        windowsHide: hidden,
        // The helper's key monitor writes its sound to the fourth.
        stdio: ['pipe', 'pipe', 'pipe', 'pipe'],
      })
      programs.set(id, child)
      for (const [stream, source] of [
        ['out', child.stdout],
        ['err', child.stderr],
      ] as const)
        source.setEncoding('utf8').on('data', (text) => peer.tell('printed', { id, stream, text }))
      child.stdin.on('error', () => {})
      child.on('error', ({ message }) => peer.tell('printed', { id, stream: 'err', text: message }))
      child.on('close', (code) => {
        programs.delete(id)
        peer.tell('ended', { id, code })
      })
    },
    write: ({ id, text }) => void programs.get(id)?.stdin?.write(text),
    closeInput: ({ id }) => void programs.get(id)?.stdin?.end(),
    kill: ({ id }) => void programs.get(id)?.kill(),
  },
  () => process.exit(),
)
