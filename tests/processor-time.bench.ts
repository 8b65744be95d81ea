// The end-to-end tests take most of the processor time of `npm test`: a start for each file, and then asks.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import { answerWith } from './asks.testing.ts'
import { inBenchWorld } from './bench-world.testing.ts'

const ASKS = 5
/** The unit of /proc/PID/stat. */
const TICKS_PER_SECOND = 100

/** The processor time, in seconds, of all processes that name the folder and of their children that have ended. */
function processorTime(folder: string): number {
  let ticks = 0
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name)))
    try {
      const read = (file: string) => readFileSync(`/proc/${pid}/${file}`, 'utf8')
      if (!`${read('cmdline')}${read('environ')}`.includes(folder)) continue
      // The times are the 14th to 17th fields. The second one, the name in brackets, can contain spaces.
      const fields = read('stat').split(') ').at(-1)!.split(' ')
      for (const field of fields.slice(11, 15)) ticks += Number(field)
    } catch {
      // It has ended.
    }
  return ticks / TICKS_PER_SECOND
}

export default (): Promise<Figure[]> =>
  inBenchWorld(async ({ person, model, userData }) => {
    const jarn = controlJarn(() => person)
    const world = dirname(dirname(userData))
    const started = processorTime(world)
    for (let ask = 1; ask <= ASKS; ask++) {
      model.queue(answerWith(`Answer number ${ask}.`))
      await jarn.ask(`What is number ${ask} on my list?`)
      await retry(async () => {
        if (!(await jarn.island()).includes(`Answer number ${ask}.`))
          throw new Error('There is no answer yet.')
      })
    }
    const asked = processorTime(world) - started
    return [
      {
        name: 'Processor time of the start of the practice Mac and Jarn',
        value: started,
        unit: 's',
        limit: 20,
      },
      {
        name: 'Processor time of a typed ask in an end-to-end test',
        value: asked / ASKS,
        unit: 's',
        limit: 8,
      },
    ]
  })
