/*
 * Measures how long it takes from Enter on "open Notes" until the menu bar names Notes, and
 * reports the median of the rounds. Each round brings Calculator to the front, sets up the
 * watcher, types the ask and subtracts two `Date.now()` readings taken in two pages. The watcher
 * must be there before the ask, or it could miss a quick switch.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Person } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { untilAborted } from '../src/shared/util/until-aborted.ts'
import { inBenchWorld, median, typeAsk } from './bench-world.testing.ts'

const ASKS = 9
const ASK_TIMEOUT_MS = 30_000

const NOTE_ENTER = `addEventListener('keydown', ({ key }) => { if (key === 'Enter') window.enterAt = Date.now() }, { capture: true })`

/** The menu bar names the app that is in front. */
const WATCH_FRONT = `void (window.notesInFront = new Promise((resolve) => {
  const titles = document.querySelector('.menu-titles')
  const observer = new MutationObserver(() => {
    if (titles.children[1]?.textContent !== 'Notes') return
    observer.disconnect()
    resolve(Date.now())
  })
  observer.observe(titles, { childList: true })
}))`

async function timeOpen(person: Person, hasEnded: () => boolean): Promise<number> {
  await person.call('openApp', { name: 'Calculator' })
  // The script starts with `void`, so this call does not wait for Notes. The later read of
  // `window.notesInFront` does.
  await person.call('run', { script: WATCH_FRONT })
  await typeAsk(person, 'open Notes', NOTE_ENTER)
  const frontAt = await person.call('run', { script: 'window.notesInFront' })
  const enterAt = await person.call('runInPage', { page: 'island.html', script: 'window.enterAt' })
  // Not part of the figure. It keeps the rest of this ask out of the next round.
  while (!hasEnded()) await sleep(50)
  return Number(frontAt) - Number(enterAt)
}

export default function measureOpen(): Promise<Figure[]> {
  return inBenchWorld(async ({ person, printed }) => {
    // Notes already runs before the first round, so the rounds time a switch and not a launch.
    await person.call('openApp', { name: 'Notes' })
    const times = []
    for (let round = 1; round <= ASKS; round++) {
      // Splitting gives one part more than there are metrics lines, so round 1 ends at the first
      // line, with 2 parts.
      const hasEnded = () => printed().split('[jarn-loop-metrics]').length > round
      times.push(await untilAborted(timeOpen(person, hasEnded), AbortSignal.timeout(ASK_TIMEOUT_MS)))
    }
    return [
      {
        name: 'From Enter on “open Notes” to its window in front',
        value: median(times),
        unit: 'ms',
        limit: 300,
      },
    ]
  })
}
