import { textOr } from '../../../shared/util/json.ts'
import { type Observation, routeKey, stepKey } from './calls/call-keys.ts'

const REPAIRS_MAX = 2
const FAILURES_MAX = 3

interface RepairsDeps {
  repairOf?(command: string, args: readonly string[]): string | undefined
}

/**
 * Notices when the worker goes in circles: the same repair of the environment again and again, or the same command that
 * keeps failing.
 */
export function createRepairs({ repairOf }: RepairsDeps, known: Record<string, number> = {}) {
  let counts = new Map(Object.entries(known))
  const failures = new Map<string, number>()

  function noteOf(call: Observation): string | undefined {
    const { input, failed } = call
    const args = Array.isArray(input.args) ? input.args.filter((arg) => typeof arg === 'string') : []
    const repair = stepKey(call) && repairOf?.(textOr(input.command, ''), args)
    if (repair) {
      const count = (counts.get(repair) ?? 0) + 1
      counts.set(repair, count)
      if (count > REPAIRS_MAX)
        return `You have run "${repair}" ${count} times in this task. Once more will not help: find out what is really wrong, or report it.`
    }
    const route = routeKey(call)
    if (!route) return undefined
    const failedTimes = failed ? (failures.get(route) ?? 0) + 1 : 0
    failures.set(route, failedTimes)
    return failedTimes === FAILURES_MAX
      ? `That command has failed ${failedTimes} times in a row. Stop repeating it, and take another way.`
      : undefined
  }

  return {
    /** Returns what the model is told about its latest calls. */
    observe: (calls: readonly Observation[]): string[] => [
      ...new Set(calls.flatMap((call) => noteOf(call) ?? [])),
    ],
    /** The user has given a new instruction, so that the same repair may make sense again. */
    reset(): void {
      counts = new Map()
      failures.clear()
    },
    counts: (): Record<string, number> | undefined =>
      counts.size > 0 ? Object.fromEntries(counts) : undefined,
  }
}
