/*
 * Measures what Jarn costs while nobody uses the computer: wake-ups, started processes and
 * processor time. A probe in its main process keeps running totals and prints them when it gets a
 * signal. The bench lets Jarn settle, takes one census, rests, takes another, and reports the
 * differences as rates, so the work of starting does not count. The most frequent causes go to the
 * error output, to show what lies behind a figure.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import { inBenchWorld } from './bench-world.testing.ts'

/** The work of the start ends meanwhile, and the user counts as away. */
const SETTLE_MS = 240_000
const REST_MS = 300_000
/**
 * Shortens only the printed list. The figures are taken from the full totals.
 */
const LISTED_CAUSES = 30

/**
 * Totals since the probe was loaded, so one census alone says nothing about the time at rest. Only
 * the difference between two does.
 */
interface Census {
  at: number
  /**
   * Turns of the event loop, as libuv counts them.
   */
  wakeUps: number
  /**
   * User and system time of the whole process together, converted from microseconds.
   */
  processorMs: number
  /**
   * Counts process handles made on the main thread and the calls that it posts to workers.
   */
  processes: number
  /** How often each timer, request, process and other event has occupied the main process. */
  causes: Record<string, number>
}

/** Loaded into Jarn's main process: prints its process id, and a census at each signal. */
const REST_PROBE = `
  import { createHook } from 'node:async_hooks'
  import { subscribe } from 'node:diagnostics_channel'
  import { performance } from 'node:perf_hooks'
  import { isMainThread, Worker } from 'node:worker_threads'
  if (isMainThread) {
    Error.stackTraceLimit = 30
    const causes = {}
    let processes = 0
    const count = (cause) => (causes[cause] = (causes[cause] ?? 0) + 1)

    const callers = () =>
      new Error().stack
        .split('\\n')
        .filter((line) => line.includes('/out/'))
        .slice(0, 4)
        .map((line) => /at (?:async )?(?:new )?(\\S+) \\(/.exec(line)?.[1] ?? line.replace(/.*\\/|\\)/g, ''))
        .join(' < ')

    function noteProcess(...command) {
      processes++
      count(('process ' + command.join(' ')).slice(0, 120) + ' ' + callers())
    }

    const resources = new Map()
    createHook({
      init(id, type) {
        if (type === 'PROCESSWRAP') noteProcess()
        resources.set(id, type === 'Timeout' ? 'timer ' + callers() : type)
      },
      before: (id) => resources.has(id) && count(resources.get(id)),
      destroy: (id) => resources.delete(id),
    }).enable()

    // A worker starts most programs, on a message with the call.
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = function (message, ...rest) {
      if (Array.isArray(message?.call)) noteProcess(message.call[0], ...message.call[1])
      return postMessage.call(this, message, ...rest)
    }
    subscribe('undici:request:create', ({ request }) =>
      count('request ' + request.method + ' ' + request.path.replace(/\\?.*/, '')),
    )

    process.on('SIGUSR2', () => {
      const { user, system } = process.cpuUsage()
      const wakeUps = performance.nodeTiming.uvMetricsInfo.loopCount
      const processorMs = (user + system) / 1000
      console.log('census', JSON.stringify({ at: Date.now(), wakeUps, processorMs, processes, causes }))
    })
    console.log('main-pid', process.pid)
  }`

export default (): Promise<Figure[]> =>
  inBenchWorld(async ({ printed, person }) => {
    // The probe prints this line as soon as it is loaded. If it is missing, the bench throws here
    // and does not first wait through the long pauses.
    const pid = Number(/main-pid (\d+)/.exec(printed())![1])
    // Jarn looks for meetings in a calendar that it may read.
    await person.call('setPermission', { permission: 'calendar', word: 'granted' })
    await person.call('runInPage', { page: 'island.html', script: 'jarnDaily.headsUpMinutes(5)' })

    // Sends the signal and waits for the line that it causes. If one census was printed before,
    // `before` is 1 and taken()[1] is the new one. Until that has arrived, reading it throws, and
    // retry tries again.
    async function census(): Promise<Census> {
      const taken = () => [...printed().matchAll(/census (\{.*\})/g)]
      const before = taken().length
      process.kill(pid, 'SIGUSR2')
      return retry(async () => JSON.parse(taken()[before]![1]!))
    }

    await sleep(SETTLE_MS)
    const start = await census()
    await sleep(REST_MS)
    const end = await census()

    // Uses the times of the two censuses, since a sleep can last longer than asked.
    const seconds = (end.at - start.at) / 1000
    // A cause that first occurs during the rest has no earlier count and starts from 0. One that
    // goes from 40 to 65 in 300 seconds occurs 5 times a minute.
    const perMinute = Object.entries(end.causes)
      .map(([cause, count]) => ({ cause, times: ((count - (start.causes[cause] ?? 0)) / seconds) * 60 }))
      .filter(({ times }) => times > 0)
      .sort((one, other) => other.times - one.times)
    for (const { cause, times } of perMinute.slice(0, LISTED_CAUSES))
      console.error(`${times.toFixed(1)} a minute: ${cause}`)

    // Milliseconds per second divided by 10 give percent of a core: 1500 ms of processor time in
    // 300 seconds are 5 ms a second, or 0.5%.
    return [
      {
        name: 'Wake-ups of the main process while nobody uses the computer',
        value: (end.wakeUps - start.wakeUps) / seconds,
        unit: 'a second',
        limit: 5,
      },
      {
        name: 'Processes that it starts',
        value: ((end.processes - start.processes) / seconds) * 60,
        unit: 'a minute',
        limit: 1,
      },
      {
        name: 'Its processor time',
        value: (end.processorMs - start.processorMs) / seconds / 10,
        unit: '% of a core',
        limit: 0.5,
      },
    ]
  }, REST_PROBE)
