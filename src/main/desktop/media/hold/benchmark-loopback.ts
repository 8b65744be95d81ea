import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'

const TOOLS = ['/opt/homebrew/bin/SwitchAudioSource', '/usr/local/bin/SwitchAudioSource']

/** Whether a benchmark (JARN_BENCH_LOOPBACK=1) routes the output to the BlackHole loopback device. */
export async function isBenchmarkLoopback(os: Pick<OperatingSystem, 'run'>): Promise<boolean> {
  if (process.env.JARN_BENCH_LOOPBACK !== '1') return false
  for (const tool of TOOLS) {
    const run = await os
      .run(tool, ['-c', '-t', 'output', '-f', 'json'], { timeoutMs: 1000 })
      .catch(() => null)
    const device = asObject(parseJson(run?.stdout ?? ''))
    if (device) return /blackhole/i.test(textOr(device.name, ''))
  }
  return false
}
