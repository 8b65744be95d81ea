/*
 * Checks the transport with fake child processes: a request that reached no helper gives null, and
 * a replacement helper is told again what to watch. The fakes never answer, so a replayed watch
 * ends only by its timeout.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { Writable } from 'node:stream'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createControlHelper } from './control-helper.ts'

function unstartable(): ChildProcess {
  throw new Error('spawn EBADARCH')
}

/**
 * Starts with a pid, but its writes fail, so null has to come from the write callback and not from
 * the spawn.
 */
function deaf(): ChildProcess {
  const stdin = new Writable({ write: (_chunk, _encoding, done) => done(new Error('write EPIPE')) })
  return Object.assign(new EventEmitter(), { pid: 5, stdin, kill: () => true }) as unknown as ChildProcess
}

test.each([unstartable, deaf])('treats a request that reached no helper as not sent: %o', async (spawn) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { helperTransport } = createControlHelper({
    os: { spawn },
    axBinaryPath: () => '/jarn-ax',
    trackHelperChild: (child) => child,
    helperShutdownBegun: () => false,
  })
  expect(await helperTransport({ kind: 'window-inspect', pid: 7, windowId: 3 }, 20_000)).toBeNull()
})

test('repeats the watch to a new helper that starts slowly, but not after a newer watch', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const children: ChildProcess[] = []
  let watches: number[][] = []
  const { helperTransport } = createControlHelper({
    os: {
      spawn() {
        const stdin = new Writable({
          write(line, _encoding, done) {
            const { request } = JSON.parse(String(line))
            if (request.kind === 'control-watch') watches.push(request.pids)
            done()
          },
        })
        const child = Object.assign(new EventEmitter(), { pid: 5, stdin, kill: () => true })
        children.push(child as unknown as ChildProcess)
        return children.at(-1)!
      },
    },
    axBinaryPath: () => '/jarn-ax',
    trackHelperChild: (child) => child,
    helperShutdownBegun: () => false,
  })
  void helperTransport({ kind: 'control-watch', pids: [1] }, 20_000)
  // The exit drops the child but keeps the watched list [1], so the next request starts a second
  // helper and replays the list.
  children[0]!.emit('exit', 1, null)
  // Forgets the watch sent to the first helper, so that only those sent to the second are
  // compared.
  watches = []
  void helperTransport({ kind: 'window-inspect', pid: 1, windowId: 3 }, 20_000)
  // A replay waits 2000 ms for its answer, so within 3000 ms [1] is sent at 0 and again at 2000.
  await vi.advanceTimersByTimeAsync(3000)
  void helperTransport({ kind: 'control-watch', pids: [2] }, 20_000)
  // The pending replay times out at 4000, finds that the list is now [2] and stops. The total of
  // 9000 stays below the 20 seconds after which an unanswered request would stop the helper.
  await vi.advanceTimersByTimeAsync(6000)
  expect(watches).toEqual([[1], [1], [2]])
})
