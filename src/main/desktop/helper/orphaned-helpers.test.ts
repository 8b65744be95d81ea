import { expect, test, vi } from 'vitest'
import { listProcesses, reapOrphanedHelpers } from './orphaned-helpers.ts'

const helper = '/Applications/Jarn Beta.app/jarn-ax'
const list = `
    1     0 /sbin/launchd
  310     1 ${helper} ptt-monitor
  311     1 ${helper}
  312   900 ${helper} eyes
  313     1 ${helper}-old eyes
  314     1 /usr/bin/less ${helper}
  315     1 ${helper} watch
`

test('kills only helpers that lost their parent', async () => {
  const kill = vi.fn((pid: number) => {
    if (pid === 311) throw new Error('EPERM')
  })
  const log = vi.fn()
  const ps = async () => list
  expect(await reapOrphanedHelpers({ ps, helperPaths: [helper], selfPid: 900, kill, log })).toEqual([
    310, 315,
  ])
  expect(kill.mock.calls).toEqual([310, 311, 315].map((pid) => [pid, 'SIGTERM']))
  expect(log.mock.calls).toEqual([
    ['[jarn-desktop] helper-children: reaped 2 orphaned helper(s) from a previous run: 310, 315'],
  ])
})

test('does nothing without a process list or without orphans', async () => {
  const log = vi.fn()
  const failing = () => Promise.reject(new Error('no ps'))
  expect(await reapOrphanedHelpers({ ps: failing, helperPaths: [helper], log })).toEqual([])
  expect(await reapOrphanedHelpers({ ps: async () => 'PID TTY\n', helperPaths: [helper], log })).toEqual([])
  expect(log).not.toHaveBeenCalled()
})

test('reads the process list from the system', async () => {
  const run = vi.fn(async () => ({ code: 0, stdout: list, stderr: '' }))
  expect(await listProcesses({ run })).toBe(list)
})
