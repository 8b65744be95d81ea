/*
 * Lets a test exchange calls with a fake Mac over a real socket in a temporary folder.
 * `joinFakeMac` starts the server, connects this process to it and joins, so the Mac's state is
 * set when it returns. Each call from the host passes a proxy, which records it in `told` and then
 * runs the matching answer. In the other direction, a test uses `host` to call the handlers that
 * the code under test has registered.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { connectMac } from './mac.ts'
import { type Answers, connectPeer, type Peer } from './peer.ts'
import type { HostCalls, MacCalls, MacState } from './protocol.ts'

const state: MacState = {
  systemVersion: '15.1',
  languages: ['en-US'],
  displays: [
    {
      id: 1,
      bounds: { x: 0, y: 0, width: 1000, height: 800 },
      workArea: { x: 0, y: 20, width: 1000, height: 700 },
      scaleFactor: 2,
      builtIn: true,
      label: 'Built-in Display',
    },
  ],
  pointer: { x: 0, y: 0 },
  lastInputAt: 0,
  permissions: {
    microphone: 'granted',
    screen: 'granted',
    accessibility: 'granted',
    input: 'granted',
    automation: 'granted',
    documents: 'granted',
    calendar: 'granted',
    reminders: 'granted',
    contacts: 'granted',
  },
  openAtLogin: false,
  locked: false,
}

interface FakeMac {
  folder: string
  socketPath: string
  /** The host's calls so far, as method name and argument. */
  told: [string, unknown][]
  /** Returns the connection to the host that joined last. */
  host(): Peer<HostCalls>
  close(): void
}

/** A fake of the practice Mac's socket server. It draws nothing and records the calls that it receives. */
export async function startFakeMac(answers: Partial<Answers<MacCalls>> = {}): Promise<FakeMac> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-mac-'))
  const socketPath = join(folder, 'socket')
  const told: [string, unknown][] = []
  const sockets: Socket[] = []
  let host: Peer<HostCalls>
  // The test's answers come last, so they can also replace `join`.
  const all: Partial<Answers<MacCalls>> = {
    join: () => ({ state: structuredClone(state), tools: ['/usr/bin/tool'], toolCommand: ['echo', 'ran'] }),
    ...answers,
  }
  // Gives a function for whatever method is asked for, so a call without an answer is still
  // recorded and returns undefined. The recording comes first and therefore includes calls whose
  // answer throws.
  const noting = new Proxy(all, {
    get: (table, method: keyof MacCalls) => (argument: never) => {
      told.push([method, argument])
      return (table[method] as ((argument: never) => unknown) | undefined)?.(argument)
    },
  })
  const server = createServer((socket) => {
    sockets.push(socket)
    host = connectPeer<MacCalls, HostCalls>(socket, noting)
  })
  await new Promise<void>((resolve) => server.listen(socketPath, resolve))
  return {
    folder,
    socketPath,
    told,
    // Read at the time of the call, because `host` is unset until a connection arrives and changes
    // with each new one.
    host: () => host,
    close() {
      server.close()
      // Closing the server only stops new connections, so the open ones are ended here.
      for (const socket of sockets) socket.destroy()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** A fake Mac with this process as its host. */
export async function joinFakeMac(answers?: Partial<Answers<MacCalls>>) {
  const fake = await startFakeMac(answers)
  const mac = await connectMac(fake.socketPath, () => {})
  // Registered before joining, so that the server and its folder also go when `join` fails.
  onTestFinished(fake.close)
  await mac.join()
  return { fake, mac }
}
