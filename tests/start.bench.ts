/*
 * Measures the time from `npm start` until both windows show, as the median of five starts after a
 * single build. The rounds run one after another, and each waits until the process before it has
 * exited. They share one practice folder, so only the first round finds it empty.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Person, sitDownWhenReady } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'

const ROUNDS = 5

/** A window shows itself once its page has painted. */
async function untilWindowsShow(person: Person): Promise<void> {
  const shown = `document.querySelectorAll('[data-app=Jarn]:not([inert]) > iframe').length`
  // The desktop may not answer yet, and a failed call counts as no windows.
  while ((await person.call('run', { script: shown }).catch(() => 0)) !== 2) await sleep(10)
}

async function measureStart(folder: string): Promise<number> {
  const began = performance.now()
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
  const npm = spawn('npm', ['start'], {
    cwd: projectRoot,
    env: { ...environment, JARN_PRACTICE_FOLDER: folder, JARN_SERVICE_PORT: '0' },
    stdio: 'ignore',
  })
  // Listens before the shutdown is asked for, because `exit` is emitted only once.
  const ended = once(npm, 'exit')
  const person = await sitDownWhenReady(folder, npm)
  await untilWindowsShow(person)
  const took = performance.now() - began
  person.tell('shutDown')
  await ended
  return took / 1000
}

export default async function measureStarts(): Promise<Figure[]> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-start-'))
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) times.push(await measureStart(folder))
  rmSync(folder, { recursive: true })
  // Sorted as numbers, five times have their median at index 2.
  const value = times.sort((a, b) => a - b)[ROUNDS >> 1]!
  return [{ name: 'From "npm start" to both windows', value, unit: 's', limit: 3 }]
}
