import type { Situation } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

type Means = NonNullable<Situation['means']>

const LINE_MAX = 90
/** On Windows the terminal line also explains which shell syntax to use. */
const WINDOWS_TERMINAL_LINE_MAX = 280

/** The route id that heads a means line; empty when the line has none. */
export const meansId = (line: string): string => line.slice(0, Math.max(0, line.indexOf(':'))).trim()

const shorten = (line: string, max: number): string =>
  line.length <= max ? line : `${cutCharsSafe(line, max - 3)}...`

/** The same lines, shortened. A route that was already described is only referred to. */
export function compactMeans({ read, act, budget_s }: Means): Means {
  const isWindowsTerminal = (line: string) => meansId(line) === 'terminal' && line.includes('Windows')
  const described = new Set(read.map(meansId))
  return {
    read: read.map((line) => shorten(line, isWindowsTerminal(line) ? WINDOWS_TERMINAL_LINE_MAX : LINE_MAX)),
    act: act.map((line) => {
      const id = meansId(line)
      if (id && described.has(id)) return `${id}: see read`
      described.add(id)
      return shorten(line, LINE_MAX)
    }),
    budget_s,
  }
}
