import { spawn } from 'node:child_process'
import { devNull } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import { createAxDaemonMacClient } from './mac-daemon-client.ts'

const REQUESTS = 4000
const WARM_UP_REQUESTS = 500

/** Returns the usual time of a request beside what `ownMs` of it the helper or the system took, in milliseconds. */
async function measure(helper: string, ownMs: (reply: { ms: number }) => number): Promise<number> {
  const client = createAxDaemonMacClient({
    spawnDaemon: (path, args) =>
      spawn(process.execPath, [path, ...args], {
        stdio: ['pipe', 'pipe', 'inherit'],
        env: { ...process.env, JARN_LOG: devNull },
      }),
    shuttingDown: () => false,
  })
  const times: number[] = []
  try {
    for (let request = 0; request < REQUESTS; request++) {
      const start = performance.now()
      const reply = await client.call(helper, 0, 'focused', { args: ['focused'] })
      if (!reply.ok) throw new Error(reply.error.message)
      times.push(performance.now() - start - ownMs(reply))
    }
  } finally {
    client.stop()
  }
  const counted = times.slice(WARM_UP_REQUESTS).sort((a, b) => a - b)
  return counted[counted.length >> 1]!
}

export default async function measureDaemon(): Promise<Figure[]> {
  const fake = join(import.meta.dirname, 'fake-helper.testing.ts')
  // Its system answers at once, so all of the time is the program's.
  const program = join(import.meta.dirname, '../../../helper/program/simulated-helper.testing.ts')
  return [
    {
      name: 'A request over the daemon, beside the helper’s own time',
      value: await measure(fake, ({ ms }) => ms),
      unit: 'ms',
      limit: 0.5,
    },
    {
      name: 'A command through the running helper, beside the system’s own time',
      value: await measure(program, () => 0),
      unit: 'ms',
      limit: 5,
    },
  ]
}
