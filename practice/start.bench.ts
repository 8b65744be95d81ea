/*
 * Measures how long the program takes to start and how long a page's call to the main process
 * takes. `measure` builds once and then calls `startOnce` several times; each run has a temporary
 * folder of its own, waits for both windows, times the calls and shuts the program down. The best
 * values become two figures with their limits.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { sitDownWhenReady, untilPainted } from './person.ts'

/** The fastest one counts, since the machine may be busy with other work. */
const STARTS = 4

/** The median of what a call takes. Pages have a coarse clock, so many calls are timed together. */
const timeCalls = `(async () => {
  const times = []
  for (let round = 0; round < 51; round++) {
    const start = performance.now()
    for (let call = 0; call < 20; call++) await jarn.systemIdleSeconds()
    times.push((performance.now() - start) / 20)
  }
  return times.sort((a, b) => a - b)[25]
})()`

async function startOnce() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-bench-'))
  // Read before the spawn, so the time that npm itself needs counts too.
  const began = performance.now()
  const start = spawn('npm', ['start'], {
    cwd: projectRoot,
    stdio: 'ignore',
    env: { ...process.env, DISPLAY: '', JARN_PRACTICE_FOLDER: folder, JARN_SERVICE_PORT: '0' },
  })
  const person = await sitDownWhenReady(folder, start)
  for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
  // Taken before the calls are timed, so they do not count towards the start.
  const seconds = (performance.now() - began) / 1000
  const callMs = Number(await person.call('runInPage', { page: 'index.html', script: timeCalls }))
  // Listens before the program is told to shut down, since it could exit before a later listener
  // is there.
  const ended = once(start, 'exit')
  person.tell('shutDown')
  await ended
  // Waits for the exit, because a running program may still use the folder.
  rmSync(folder, { recursive: true, force: true })
  return { seconds, callMs }
}

export default async function measure(): Promise<Figure[]> {
  build()
  const runs: Awaited<ReturnType<typeof startOnce>>[] = []
  // One after another, since starts at the same time would slow each other down.
  for (let run = 0; run < STARTS; run++) runs.push(await startOnce())
  // Each figure takes its own minimum, so the two may come from different runs.
  return [
    {
      name: 'From "npm start" on a built tree to both windows painted',
      value: Math.min(...runs.map(({ seconds }) => seconds)),
      unit: 's',
      limit: 3,
    },
    {
      name: "A page's call to the main process and back",
      value: Math.min(...runs.map(({ callMs }) => callMs)),
      unit: 'ms',
      limit: 0.5,
    },
  ]
}
