import { basename, dirname, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'

const LIMITS = { timeoutMs: 2000, maxBytes: 4_000_000 }
const RESULTS: Record<string, string> = {
  S: 'succeeded',
  W: 'succeeded with warnings',
  E: 'failed with errors',
}

/** The result that Xcode's list of logs states for one of them. Empty when it states none, as during the build. */
export async function recordedResult(os: Pick<OperatingSystem, 'run'>, logPath: string): Promise<string> {
  const list = join(dirname(logPath), 'LogStoreManifest.plist')
  const read = await os
    .run('/usr/bin/plutil', ['-convert', 'json', '-o', '-', list], LIMITS)
    .catch(() => null)
  const logs = Object.values(asObject(asObject(parseJson(read?.stdout ?? ''))?.logs) ?? {}).map(asObject)
  const log = logs.find((each) => each?.fileName === basename(logPath))
  return RESULTS[String(asObject(log?.primaryObservable)?.highLevelStatus)] ?? ''
}
