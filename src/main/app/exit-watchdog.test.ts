import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, expect, it } from 'vitest'
import { armExitWatchdog, POLL_MS } from './exit-watchdog.ts'

const children: ChildProcess[] = []
function start(command: string, args: readonly string[] = []): ChildProcess {
  const child = spawn(command, args, { stdio: 'ignore' })
  children.push(child)
  return child
}
afterEach(() => {
  for (const child of children) child.kill('SIGKILL')
})

it('kills a hanging process, and exits once the process is gone', async () => {
  // This process ignores SIGTERM.
  const hanging = start('/bin/sh', ['-c', 'trap "" TERM; while :; do sleep 1; done'])
  const ending = start('/bin/sleep', ['60'])
  const watchdogs: ChildProcess[] = []
  const os = {
    name: 'darwin' as const,
    spawn(tool: string, args: readonly string[]) {
      watchdogs.push(start(tool, args))
      return watchdogs.at(-1)!
    },
  }
  const hangingEnd = once(hanging, 'exit')
  armExitWatchdog(os, { graceMs: 2 * POLL_MS, pid: hanging.pid })
  armExitWatchdog(os, { graceMs: 10 * 60_000, pid: ending.pid })
  const watchdogEnd = once(watchdogs[1]!, 'exit')
  ending.kill()
  expect(await hangingEnd).toEqual([null, 'SIGKILL'])
  expect(await watchdogEnd).toEqual([0, null])
})
