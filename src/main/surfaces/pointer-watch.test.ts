import type { ChildProcess } from 'node:child_process'
import { PassThrough } from 'node:stream'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { watchPointer } from './pointer-watch.ts'

it('reports scrolls and well-formed clicks, also when split over chunks, until it is stopped', async () => {
  const child = { stdout: new PassThrough(), kill: vi.fn() }
  const [onClick, onScroll] = [vi.fn(), vi.fn()]
  const os = { spawn: () => child as unknown as ChildProcess }
  const stop = watchPointer({ os, axBinaryPath: () => 'helper', trackHelperChild() {} }, 'test', {
    onClick,
    onScroll,
  })
  for (const chunk of [
    'scroll\nclick 5\nclick -5',
    ' 20\r\nclick 1.5 2\n',
    'x'.repeat(2000),
    'click 7 8\n',
  ]) {
    child.stdout.write(chunk)
    await nextTurn()
  }
  stop()
  child.stdout.write('click 1 1\n')
  await nextTurn()
  expect(onClick.mock.calls.flat()).toEqual([
    { x: -5, y: 20 },
    { x: 7, y: 8 },
  ])
  expect(onScroll).toHaveBeenCalledOnce()
  expect(child.kill).toHaveBeenCalledOnce()
})
