/*
 * Measures how long the Connections window takes from the call that opens it to the first frame
 * with enough cards, and reports the median of several rounds. It starts a practice world in a
 * temporary folder and waits until its pages are painted. Each round opens the window, polls until
 * the page can run a script, and closes the window again, so that the next round starts from a
 * closed one.
 */
import { once } from 'node:events'
import { mkdtempSync, openSync, rmSync } from 'node:fs'
import { devNull, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { jarnCommand } from '../scripts/practice.ts'
import { build } from '../scripts/prepare.ts'

const ROUNDS = 7
const CARDS = 60
const SETTLE_MS = 1000
const POLL_MS = 20
const PAGE = 'connections.html'

/** Resolves to the time of the first frame with enough cards. */
const CARDS_DRAWN_AT = `new Promise((resolve) => {
  const check = () => {
    if (document.querySelectorAll('section li').length < ${CARDS}) return
    observer.disconnect()
    requestAnimationFrame(() => setTimeout(() => resolve(Date.now())))
  }
  const observer = new MutationObserver(check)
  observer.observe(document, { childList: true, subtree: true })
  check()
})`

async function measureOpening(person: Person): Promise<number> {
  // The comma gives back the time at once, without waiting for the window. Both times come from
  // Date.now() on one machine, so they can be subtracted.
  const script = 'jarnConnectors.openWindow().then(() => {}), Date.now()'
  const openedAt = (await person.call('runInPage', { page: 'island.html', script })) as number
  let drawnAt: number | undefined
  while (drawnAt === undefined) {
    // A script that arrives after the cards are drawn reports its own arrival, so a short pause
    // keeps that error small.
    await sleep(POLL_MS)
    // Fails until the window has its page.
    drawnAt = await (
      person.call('runInPage', { page: PAGE, script: CARDS_DRAWN_AT }) as Promise<number>
    ).catch(() => undefined)
  }
  await person.call('runInPage', { page: PAGE, script: 'void jarnConnectors.closeWindow()' })
  await sleep(SETTLE_MS)
  return drawnAt - openedAt
}

export default async function measureConnections(): Promise<Figure[]> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-connections-'))
  const world = startPractice({
    folder,
    jarn: jarnCommand,
    headless: true,
    ready: true,
    servicePort: 0,
    output: openSync(devNull, 'w'),
  })
  // Listens before the world is stopped, so that the exit cannot be missed.
  const ended = once(world, 'exit')
  try {
    const person = await sitDownWhenReady(folder, world)
    for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    await sleep(SETTLE_MS)
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) times.push(await measureOpening(person))
    // 7 >> 1 is 3, the middle of seven sorted times, so a single slow round does not count.
    const value = times.sort((a, b) => a - b)[ROUNDS >> 1]!
    return [{ name: `The Connections window with ${CARDS} cards`, value, unit: 'ms', limit: 500 }]
  } finally {
    world.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
}
