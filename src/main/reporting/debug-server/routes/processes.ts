/*
 * Takes one reading of the application's processes per request and turns it into rounded figures,
 * with a label for each page that a process draws.
 */
import type { Application, DrawnPage } from '../../../../platform/application.ts'
import type { DebugRoute } from '../route.ts'

const ADDRESS_MAX = 40

/**
 * For example, 12.34 becomes 123.4, then 123, then 12.3.
 */
const tenths = (value: number) => Math.round(value * 10) / 10

function pageLabel({ window, address }: DrawnPage): string {
  const owner = window
    ? `${window.title || 'window'} [${window.visible ? 'visible' : 'hidden'}]`
    : 'devtools/frame'
  // Keeps what follows the last slash, so a/b/island.html gives island.html. Without a slash,
  // lastIndexOf returns -1 and the whole address is kept, up to the limit.
  return `${owner} url=${address.slice(address.lastIndexOf('/') + 1).slice(0, ADDRESS_MAX)}`
}

/** The CPU and memory use of each of the application's processes, the busiest first. */
export function processesRoute(application: Pick<Application, 'processUse'>): DebugRoute {
  return () => {
    const processes = application
      .processUse()
      .map(({ pid, type, cpuPercent, workingSetKb, pages }) => ({
        pid,
        type,
        cpuPercent: tenths(cpuPercent),
        memoryMB: tenths(workingSetKb / 1024),
        drives: pages.map(pageLabel),
      }))
      .sort((a, b) => b.cpuPercent - a.cpuPercent)
    // Adds the rounded figures, so the total can differ slightly from the sum of the raw ones.
    const total = (field: 'cpuPercent' | 'memoryMB') => processes.reduce((sum, each) => sum + each[field], 0)
    return {
      body: {
        ok: true,
        totalCpuPercent: tenths(total('cpuPercent')),
        totalMemoryMB: Math.round(total('memoryMB')),
        processes,
      },
    }
  }
}
