import type { ProcessUse } from '../application.ts'

/** Reports only the main process, because the pages' processes belong to the practice Mac. */
export function createProcessUse(): () => ProcessUse[] {
  let previous = { cpuMs: 0, atMs: 0 }
  return () => {
    const { user, system } = process.cpuUsage()
    const now = { cpuMs: (user + system) / 1000, atMs: performance.now() }
    const cpuPercent = (100 * (now.cpuMs - previous.cpuMs)) / Math.max(1, now.atMs - previous.atMs)
    previous = now
    const workingSetKb = process.memoryUsage.rss() / 1024
    return [{ pid: process.pid, type: 'Browser', cpuPercent, workingSetKb, pages: [] }]
  }
}
