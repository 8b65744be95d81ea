/*
 * Checks how long taking the single-instance lock waits for an earlier process, against a real
 * symlink in a fresh temporary directory but with a fake clock and a fake liveness check. The
 * injected sleep advances the clock, so the 600 ms limit is reached without real waiting.
 */
import { mkdtempSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { acquireSingleInstanceLock } from './instance-lock.ts'

afterEach(() => vi.restoreAllMocks())

it.each([
  { name: 'nobody', waits: 0, logged: false },
  { name: 'a dead process', link: 'host-41', waits: 0, logged: false },
  { name: 'an instance that is about to end', link: 'my-host-42', endsAt: 120, waits: 150, logged: true },
  { name: 'an instance that runs on', link: 'host-42', waits: 600, granted: false, logged: false },
  { name: 'process 0', link: 'host-0', waits: 600, logged: true },
  { name: 'no number', link: 'host-x1', waits: 600, logged: true },
  { name: 'nothing after the dash', link: 'host-', waits: 600, logged: true },
])(
  'waits only for an instance that may still end: $name',
  ({ link, endsAt, waits, granted = true, logged }) => {
    const log = vi.spyOn(console, 'log').mockReturnValue()
    const userData = mkdtempSync(join(tmpdir(), 'jarn-lock-'))
    // The link's target need not exist, because only its text is read. The last dash-separated
    // part is the process id, so "my-host-42" gives 42, while "host-" gives 0 and counts as held.
    if (link) symlinkSync(link, join(userData, 'SingletonLock'))
    let now = 0
    const requestSingleInstanceLock = vi.fn(() => granted)
    const identity = { bundle: '/Applications/Jarn.app', version: '1.4.0' }
    const taken = acquireSingleInstanceLock({
      application: { paths: { userData } as never, requestSingleInstanceLock },
      identity,
      // With `endsAt` 120 the looks at 0, 50 and 100 find process 42 alive and the one at 150 does
      // not, hence a wait of 150.
      isAlive: (pid) => pid === 42 && now < (endsAt ?? Number.POSITIVE_INFINITY),
      now: () => now,
      sleep(ms) {
        now += ms
      },
    })
    expect([taken, now]).toEqual([granted, waits])
    expect(requestSingleInstanceLock).toHaveBeenCalledWith(identity)
    const line = expect.stringContaining(`acquired after waiting ${waits}ms`)
    expect(log.mock.calls).toEqual(logged ? [[line]] : [])
  },
)
