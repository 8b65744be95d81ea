import type { Outage } from './control-protocol.ts'

const covers = (pattern: string, path: string) =>
  pattern.endsWith('*') ? path.startsWith(pattern.slice(0, -1)) : path === pattern

/** The simulated faults. */
export function createOutages() {
  let outages: Outage[] = []
  return {
    begin(outage: Outage) {
      outages.push({ ...outage })
    },

    /** Returns the outage that applies to this request, if any. The earliest one applies first. */
    meet(path: string): Outage | undefined {
      const outage = outages.find((each) => covers(each.path, path))
      if (outage?.times !== undefined && --outage.times <= 0)
        outages = outages.filter((each) => each !== outage)
      return outage
    },

    /** Ends those of one path, or all. */
    end(path?: string) {
      outages = path === undefined ? [] : outages.filter((each) => each.path !== path)
    },
  }
}

export type Outages = ReturnType<typeof createOutages>
