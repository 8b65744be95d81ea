import { execFileSync } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import type { BenchWorld } from './bench-world.testing.ts'

/** Lets the timers that an ask leaves for a short while run out. */
const REST_MS = 35_000
const PAGES = ['index.html', 'island.html']

/** Loaded into Jarn's main process: prints its process id, and a census at each signal. */
export const CENSUS_PROBE = `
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
        // A pool keeps connections open, and Linux has a watcher for each file below a watched folder.
        if (!emitter || emitter.remotePort || emitter.constructor.name === 'FSWatcher') continue
        for (const name of emitter.eventNames()) listeners += emitter.listenerCount(name)
      }
      const { heapUsed, external, rss } = process.memoryUsage()
      const [heapMb, externalMb, rssMb] = [heapUsed, external, rss].map((bytes) => bytes / 2 ** 20)
      console.log('census', JSON.stringify({ heapMb, externalMb, rssMb, timers, listeners }))
    })
    console.log('main-pid', process.pid)
  }`

/** What may grow, with the most by which it may, and the unit. */
const GROWTHS = {
  heapMb: ['The growth of the main process’s heap', 30, 'MB'],
  externalMb: ['The growth of its buffers', 30, 'MB'],
  pagesMb: ['The growth of the pages’ heaps', 10, 'MB'],
  timers: ['Timers', 10, 'more'],
  listeners: ['Listeners', 20, 'more'],
  children: ['Child processes', 1, 'more'],
} as const

type Census = Record<keyof typeof GROWTHS, number>

/** Counts what Jarn holds, and prints it. The world needs `CENSUS_PROBE`. */
export function createCensus({ person, printed }: BenchWorld) {
  const pid = Number(/main-pid (\d+)/.exec(printed())![1])

  async function census(when: string): Promise<Census> {
    const taken = () => [...printed().matchAll(/census (\{.*\})/g)]
    const before = taken().length
    process.kill(pid, 'SIGUSR2')
    const counts = await retry(async () => JSON.parse(taken()[before]![1]!))
    const processes = execFileSync('ps', ['-axo', 'ppid=,args='], { encoding: 'utf8' }).split('\n')
    // Only on the simulated Mac, a small Node process starts the commands of tasks, and stays for the next.
    const children = processes.filter(
      (line) => Number.parseInt(line, 10) === pid && !line.includes('serveStarts'),
    ).length
    const heaps = await Promise.all(PAGES.map((page) => person.call('pageHeapMb', { page })))
    const all = { ...counts, children, pagesMb: heaps.reduce((total, each) => total + each, 0) }
    console.error(`${when}:`, all)
    return all
  }

  return {
    census,
    async censusAtRest(when: string): Promise<Census> {
      await sleep(REST_MS)
      return census(when)
    },
  }
}

export const growthFigures = (early: Census, late: Census, when: string): Figure[] =>
  Object.entries(GROWTHS).map(([key, [name, limit, unit]]) => {
    const value = late[key as keyof Census] - early[key as keyof Census]
    return { name: `${name} ${when}`, value, unit, limit }
  })
