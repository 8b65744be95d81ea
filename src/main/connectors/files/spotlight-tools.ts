import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunHelper } from '../../desktop/helper/run-result.ts'
import type { FindFilesDeps } from './find-files.ts'

const MAX_OUTPUT_BYTES = 8 * 1024 * 1024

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
    async mdfind(query, scopes, timeoutMs) {
      if (os.name !== 'darwin') return undefined
      const runs = scopes.map((scope) =>
        os
          .run('/usr/bin/mdfind', ['-onlyin', scope, query], { timeoutMs, maxBytes: MAX_OUTPUT_BYTES })
          .catch(() => undefined),
      )
      const done = (await Promise.all(runs)).filter((run) => run?.code === 0)
      if (done.length === 0) return undefined
      return done.flatMap((run) => run!.stdout.split('\n').filter(Boolean))
    },
  }
}
