import { execFileSync } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { loggedAsk } from '../practice/action-log.ts'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { answerWith } from './asks.testing.ts'
import { inBenchWorld } from './bench-world.testing.ts'

const ASKS = 200
/** The asks that warm up, and those that are compared. */
const SPAN = 20
/** For two seconds after an act the focus guard would take the keyboard from the next ask. */
const AFTER_ACT_MS = 2200
/** Far longer than an ask takes, so that a busy machine does not end the run. */
const ASK_TIMEOUT_MS = 120_000
/** Lets the timers that an ask leaves for a short while run out. */
const REST_MS = 35_000

/** How often the census is printed on the way. */
const CENSUS_ASKS = 50
const PAGES = ['index.html', 'island.html']

interface Census {
  heapMb: number
  /** Buffers and other memory outside the heap. */
  externalMb: number
  rssMb: number
  timers: number
  listeners: number
}

/** Loaded into Jarn's main process: prints its process id, and a census at each signal. */
const CENSUS_PROBE = `
  import { EventEmitter } from 'node:events'
  import { queryObjects } from 'node:v8'
  import { isMainThread } from 'node:worker_threads'
  if (isMainThread) {
    const emitters = new Set()
    const { init } = EventEmitter
    EventEmitter.init = function (...args) {
      emitters.add(new WeakRef(this))
      return init.apply(this, args)
    }
    const Timeout = setTimeout(() => {}).constructor
    process.on('SIGUSR2', () => {
      // This query collects the garbage first.
      const timers = queryObjects(Timeout)
      let listeners = 0
      for (const reference of emitters) {
        const emitter = reference.deref()
        if (!emitter) emitters.delete(reference)
        for (const name of emitter?.eventNames() ?? []) listeners += emitter.listenerCount(name)
      }
      const { heapUsed, external, rss } = process.memoryUsage()
      const [heapMb, externalMb, rssMb] = [heapUsed, external, rss].map((bytes) => bytes / 2 ** 20)
      console.log('census', JSON.stringify({ heapMb, externalMb, rssMb, timers, listeners }))
    })
    console.log('main-pid', process.pid)
  }`

const sum = (numbers: number[]) => numbers.reduce((total, each) => total + each, 0)

export default function measureLongDay(): Promise<Figure[]> {
  return inBenchWorld(async ({ person, model, userData, printed }) => {
    const jarn = controlJarn(() => person)
    const pid = Number(/main-pid (\d+)/.exec(printed())![1])

    async function census() {
      const taken = () => [...printed().matchAll(/census (\{.*\})/g)]
      const before = taken().length
      process.kill(pid, 'SIGUSR2')
      const counts: Census = await retry(async () => JSON.parse(taken()[before]![1]!))
      const parents = execFileSync('ps', ['-axo', 'ppid='], { encoding: 'utf8' }).split('\n')
      const children = parents.filter((parent) => Number(parent) === pid).length
      const heaps = await Promise.all(PAGES.map((page) => person.call('pageHeapMb', { page })))
      const all = { ...counts, children, pagesMb: sum(heaps) }
      console.error(`After ${times.length} asks:`, all)
      return all
    }

    async function censusAtRest() {
      await sleep(REST_MS)
      return census()
    }

    /** Returns the time from the ask's start to its end, by the action log. */
    async function ask(number: number): Promise<number> {
      const acts = number % 4 >= 2
      const said = [
        `What is planet number ${number} made of?`,
        `Note that the code word of day ${number} is plum`,
        `Open ${number % 8 === 2 ? 'Calculator' : 'Chat'} then open Notes`,
        `Type w${number} into Notes`,
      ][number % 4]!
      model.reset()
      if (number % 4 === 0) model.queue(answerWith(`Planet ${number} is made of rock.`))
      const askedAt = Date.now()
      await jarn.ask(said)
      const typedAt = Date.now()
      const logged = () => loggedAsk(userData, said).filter(({ at }) => at >= askedAt)
      const endOf = () => entriesOf(logged(), 'end')[0]
      while (!endOf() && Date.now() < askedAt + ASK_TIMEOUT_MS) await sleep(200)
      const end = endOf()
      const status = end?.status ?? 'not ended'
      const tookMs = end ? end.at - logged()[0]!.at : ASK_TIMEOUT_MS
      if (status !== 'done') failed++
      console.error(`${number} ${status} in ${tookMs} ms, typed in ${typedAt - askedAt} ms: ${said}`)
      if (acts) await sleep(AFTER_ACT_MS)
      return tookMs
    }

    let failed = 0
    const times: number[] = []
    while (times.length < SPAN) times.push(await ask(times.length))
    const early = await censusAtRest()
    while (times.length < ASKS) {
      times.push(await ask(times.length))
      if (times.length % CENSUS_ASKS === 0) await census()
    }
    const late = await censusAtRest()

    const firstMs = sum(times.slice(SPAN, 2 * SPAN)) / SPAN
    const growth = (name: string, key: keyof typeof late, limit: number, unit = 'more'): Figure => ({
      name: `${name} after ${ASKS} asks`,
      value: late[key] - early[key],
      unit,
      limit,
    })
    return [
      {
        name: `An ask among the last ${SPAN} of ${ASKS}`,
        value: sum(times.slice(-SPAN)) / SPAN,
        unit: 'ms',
        limit: Math.round(1.2 * firstMs),
        against: { name: `the first ${SPAN} after warming up`, value: firstMs },
      },
      { name: `Asks of ${ASKS} that did not end as done`, value: failed, unit: 'asks', limit: 0 },
      growth('The growth of the main process’s heap', 'heapMb', 30, 'MB'),
      growth('The growth of its buffers', 'externalMb', 30, 'MB'),
      growth('The growth of the pages’ heaps', 'pagesMb', 10, 'MB'),
      growth('Timers', 'timers', 10),
      growth('Listeners', 'listeners', 20),
      growth('Child processes', 'children', 1),
    ]
  }, CENSUS_PROBE)
}
