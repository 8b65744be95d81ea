import type { SpawnOptions } from 'node:child_process'
import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { createSpawnApart } from './spawn-apart.ts'

const PIPES: SpawnOptions = { detached: true, stdio: ['pipe', 'pipe', 'pipe'] }

test('carries input, all output and the end of a program', async () => {
  // `cat` copies the input until it ends, so "hello" comes before the numbers. These are more than
  // a pipe usually buffers, so lost or cut output would show.
  const script = 'cat; seq 100000; echo late >&2; exit 3'
  const child = createSpawnApart()('sh', ['-c', script], PIPES)
  const [printed, complained, ended] = [text(child.stdout!), text(child.stderr!), once(child, 'close')]
  child.stdin!.end('hello\n')
  await once(child, 'spawn')
  // It leads a process group of its own.
  expect(process.kill(-child.pid!, 0)).toBe(true)
  expect(await ended).toEqual([3, null])
  const numbers = Array.from({ length: 100_000 }, (_, index) => `${index + 1}\n`).join('')
  expect(await printed).toBe(`hello\n${numbers}`)
  expect(await complained).toBe('late\n')
})

test('reports a program that is missing, and one that was killed', async () => {
  const spawn = createSpawnApart()
  const missing = spawn('no-such-program', [], PIPES)
  // `once` also rejects on "error", which comes before "close" here. The catch keeps that
  // rejection from going unhandled.
  const closed = once(missing, 'close').catch(() => {})
  await expect(once(missing, 'spawn')).rejects.toMatchObject({ code: 'ENOENT' })
  await closed

  const sleeping = spawn('sleep', ['1000'], { ...PIPES, stdio: ['ignore', 'pipe', 'ignore'] })
  expect(sleeping.stdin).toBeNull()
  await once(sleeping, 'spawn')
  // A negative id signals the whole process group, which the program leads because it was started
  // detached.
  process.kill(-sleeping.pid!, 'SIGTERM')
  expect(await once(sleeping, 'close')).toEqual([null, 'SIGTERM'])
})
