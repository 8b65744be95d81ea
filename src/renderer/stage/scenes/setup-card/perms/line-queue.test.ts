/*
 * Drives the queue with a fake `say` whose lines stay unfinished until the test ends them, so that
 * lines can pile up and be dropped.
 */
import { expect, it } from 'vitest'
import { lineQueue } from './line-queue.ts'

it('says no line that waits when a later one replaces it or the step ends', async () => {
  const said: unknown[] = []
  const lines: (() => void)[] = []
  const queue = lineQueue((line) => {
    said.push(line)
    return new Promise((resolve) => lines.push(resolve))
  })
  const endLine = async () => {
    lines.shift()?.()
    // The timeout lets the queue's pending promise callbacks run first.
    await new Promise((resolve) => setTimeout(resolve))
  }
  void queue.next('j0-intro')
  await endLine()
  void queue.after('j1-mic')
  void queue.next('j7-skip')
  await endLine()
  void queue.after('j3-ax')
  queue.clear()
  await endLine()
  await endLine()
  expect(said).toEqual(['j0-intro', 'j7-skip'])
})
