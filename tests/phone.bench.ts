/*
 * Measures what the live view on a phone costs Jarn's main process, and how often a picture
 * arrives. A probe inside that process tracks its longest stretch of processor time and prints it
 * at a signal. The bench pairs a practice phone, watches 30 seconds without the view and 30
 * seconds with it, and reports the second block against the first.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import { createPracticePhone } from '../practice/phone/phone.ts'
import type { Figure } from '../scripts/figure.ts'
import type { PhoneCompanionStatus } from '../src/shared/ipc/phone.ts'
import { inBenchWorld } from './bench-world.testing.ts'

const WATCH_MS = 30_000

/**
 * Loaded into Jarn's main process: prints the longest processor time between two turns of its event loop since the
 * last signal. Waits for a processor don't count, so that other programs don't change the figure.
 */
const BLOCK_PROBE = `
  import { isMainThread } from 'node:worker_threads'
  if (isMainThread) {
    const used = () => {
      const { user, system } = process.threadCpuUsage()
      return (user + system) / 1000
    }
    let [before, longest] = [used(), 0]
    setInterval(() => {
      const now = used()
      longest = Math.max(longest, now - before)
      before = now
    }, 1).unref()
    process.on('SIGUSR2', () => {
      console.log('longest-block', longest)
      longest = 0
    })
    console.log('main-pid', process.pid)
  }`

export default function measurePhone(): Promise<Figure[]> {
  return inBenchWorld(async ({ person, account, printed }) => {
    const jarn = controlJarn(() => person)
    // The probe prints its process id at launch. The signal must go to that process, as only there
    // does a handler answer it.
    const pid = Number(/main-pid (\d+)/.exec(printed())![1])
    async function longestBlock(): Promise<number> {
      const taken = () => [...printed().matchAll(/longest-block ([\d.e-]+)/g)]
      // The number of earlier results is the index of the next one. After two results,
      // `taken()[2]` is undefined and throws until the third is printed, which keeps `retry`
      // going.
      const before = taken().length
      process.kill(pid, 'SIGUSR2')
      return retry(async () => Number(taken()[before]![1]))
    }

    await jarn.run('island.html', 'jarnPhone.setEnabled(true)')
    const { code } = await retry(async () => {
      const status = await jarn.run<PhoneCompanionStatus>('island.html', 'jarnPhone.get()')
      if (!status.code) throw new Error(`Jarn shows no pairing code: the link is "${status.link}".`)
      return status
    })
    const phone = await createPracticePhone({ account })
    await phone.pair(code)
    phone.connect()
    await jarn.press('Allow', '.alert')
    // Throws until the phone has its acknowledgement, so the watch starts only after the pairing.
    await retry(async () => phone.last('pair.ack')!.machineName)

    // The result is dropped. Asking for it resets the probe, so that the work of launch and
    // pairing doesn't count as idle.
    await longestBlock()
    await sleep(WATCH_MS)
    const idle = await longestBlock()
    phone.send({ type: 'live.start', display: 'auto' })
    await sleep(WATCH_MS)
    // Sixty frames in the 30 seconds would give 500 ms. Without any frame the division gives
    // Infinity, which is over the limit.
    const frames = phone.events.filter(({ type }) => type === 'live.frame').length
    const block = await longestBlock()
    await phone.disconnect()
    return [
      {
        name: 'longest block of the main process during the live view',
        value: block,
        unit: 'ms',
        against: { name: 'without it', value: idle },
        limit: 50,
      },
      { name: 'time between two live pictures', value: WATCH_MS / frames, unit: 'ms', limit: 600 },
    ]
  }, BLOCK_PROBE)
}
