import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { Writable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { createControlHelper } from './control-helper.ts'

function unstartable(): ChildProcess {
  throw new Error('spawn EBADARCH')
}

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
