import { setTimeout as sleep } from 'node:timers/promises'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import { untilAborted } from '../src/shared/util/until-aborted.ts'
import { inBenchWorld, median } from './bench-world.testing.ts'

const HOLDS = 7
const HOLD_TIMEOUT_MS = 30_000
const ASK = 'open the calculator'

/** Reads the gap before the first kept sample from the line that the character page logs. */
const WATCH_FIRST_SAMPLE = `void (window.benchGap = new Promise((resolve) => {
  const log = console.log
  console.log = (line, ...rest) => {
    const gap = /first kept sample (\\d+)ms/.exec(line)
    log(line, ...rest)
    if (!gap) return
    console.log = log
    resolve(Number(gap[1]))
  }
}))`

/** Notes in the island when a frame with the final words has been drawn. A caption has the same words. */
const WATCH_HEARD = `void (window.benchHeardAt = new Promise((resolve) => {
  const stop = jarnIsland.onUpdate(({ heard, transcript }) => {
    if (!heard || !transcript) return
    stop()
    requestAnimationFrame(() => setTimeout(() => resolve(Date.now())))
  })
}))`

export default function measureSpokenAsks(): Promise<Figure[]> {
  return inBenchWorld(async ({ person, speech }) => {
    const jarn = controlJarn(() => person)
    speech.addPhrases(ASK)
    await retry(async () => {
      if ((await jarn.keysHealth()) !== 'ok') throw new Error('The push-to-talk keys do not work.')
    })

    async function timeHold() {
      await jarn.run('index.html', WATCH_FIRST_SAMPLE)
      await jarn.run('island.html', WATCH_HEARD)
      await jarn.holdKeys()
      await person.call('say', { text: ASK })
      const releasedAt = Date.now()
      await jarn.releaseKeys()
      // Not while the hold is being transcribed, whose time this would add to.
      await sleep(2500)
      const heardAt = await jarn.run<number>('island.html', 'benchHeardAt')
      const gapMs = await jarn.run<number>('index.html', 'benchGap')
      return { gapMs, overheadMs: heardAt - releasedAt - speech.transcriptions().at(-1)!.ms }
    }

    const holds = []
    while (holds.length < HOLDS)
      holds.push(await untilAborted(timeHold(), AbortSignal.timeout(HOLD_TIMEOUT_MS)))
    return [
      {
        name: 'From key down to the first kept sample',
        value: median(holds.map(({ gapMs }) => gapMs)),
        unit: 'ms',
        limit: 50,
      },
      {
        name: 'From release to the heard words, over the recogniser’s time',
        value: median(holds.map(({ overheadMs }) => overheadMs)),
        unit: 'ms',
        limit: 100,
      },
    ]
  })
}
