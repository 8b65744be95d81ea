import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import type { RunHelper } from '../../desktop/helper/run-result.ts'
import type { FindFilesDeps } from './find-files.ts'
import { DATE_ATTRIBUTE } from './search/query.ts'
import { DATE_FIELD } from './search/rank.ts'

const MAX_OUTPUT_BYTES = 8 * 1024 * 1024

/** "/Users/ada/a.pdf   kMDItemDateAdded = 2026-10-09 22:51:04 +0000", or the path alone. */
const FOUND_LINE = /^(?<path>.+?)(?: {3}kMDItem\w+ = (?<date>.*))?$/

/** The helper's search, and the system's own tool in its place. */
export function createSpotlightTools(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  runHelperOnce: RunHelper,
): Pick<FindFilesDeps, 'helper' | 'mdfind'> {
  return {
    async helper(input, timeout, signal) {
      if (os.name !== 'darwin' || signal.aborted) return undefined
      const run = { input: JSON.stringify(input), timeout, signal, maxBuffer: MAX_OUTPUT_BYTES }
      const { stdout } = await runHelperOnce(['filefind'], run)
      return asObject(parseJson(stdout)) ?? undefined
    },
    async mdfind(query, scopes, date, timeoutMs) {
      if (os.name !== 'darwin') return undefined
      // A run that is cut off rejects: what the other folders hold is not the whole answer then.
      const runs = await Promise.all(
        scopes.map((scope) =>
          os.run('/usr/bin/mdfind', ['-attr', DATE_ATTRIBUTE[date], '-onlyin', scope, query], {
            timeoutMs,
            maxBytes: MAX_OUTPUT_BYTES,
          }),
        ),
      )
      // Many Macs have no cloud folders, for which the tool ends with an error.
      const done = runs.filter(({ code }) => code === 0)
      if (done.length === 0) return undefined
      const lines = done.flatMap(({ stdout }) => stdout.split('\n'))
      return lines.flatMap((line): JsonObject[] => {
        const found = FOUND_LINE.exec(line)?.groups
        return found ? [{ path: found.path, [DATE_FIELD[date]]: found.date }] : []
      })
    },
  }
}
