import { spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import { createAxDaemonMacClient } from './mac-daemon-client.ts'

const REQUESTS = 4000
const WARM_UP_REQUESTS = 500

export default async function measureDaemon(): Promise<Figure[]> {
  const client = createAxDaemonMacClient({
    spawnDaemon: (path, args) =>
      spawn(process.execPath, [path, ...args], { stdio: ['pipe', 'pipe', 'inherit'] }),
    shuttingDown: () => false,
  })
  const helper = join(import.meta.dirname, 'fake-helper.testing.ts')
  const times: number[] = []
  try {
    for (let request = 0; request < REQUESTS; request++) {
      const start = performance.now()
      const reply = await client.call(helper, 0, 'focused', { args: ['focused'] })
      if (!reply.ok) throw new Error(reply.error.message)
      times.push(performance.now() - start - reply.ms)
    }
  } finally {
    client.stop()
  }
  const counted = times.slice(WARM_UP_REQUESTS).sort((a, b) => a - b)
  const value = counted[counted.length >> 1]!
  return [{ name: 'A request over the daemon, beside the helper’s own time', value, unit: 'ms', limit: 0.5 }]
}
