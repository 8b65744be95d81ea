/*
 * Drives the Simulator application through command-line tools: finds its processes, starts it,
 * ends it and looks up a device's name. Nothing is remembered between calls, so each answer
 * reflects the moment it was asked, and each command has a limit of ten seconds.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { toolOutput } from '../../../../platform/tool-output.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'

const TIMEOUT_MS = 10_000
const NAME = 'Simulator'

export const isSimulatorApp = (name: string): boolean => name.toLowerCase() === NAME.toLowerCase()

/** The application that shows the windows of the simulated devices. */
export function createSimulatorApp(os: Pick<OperatingSystem, 'run'>) {
  const options = { timeoutMs: TIMEOUT_MS }
  async function pids(): Promise<number[]> {
    // Output such as "90\n" splits into "90" and "". The empty part becomes 0, which the filter
    // drops along with anything that is not a number.
    const printed = await toolOutput(os, '/usr/bin/pgrep', ['-x', NAME], options)
    return printed
      .split(/\s+/)
      .map(Number)
      .filter((pid) => Number.isSafeInteger(pid) && pid > 0)
  }

  return {
    isRunning: async (): Promise<boolean> => (await pids()).length > 0,

    /** Starts it behind the other applications. */
    async open(deviceId: string): Promise<boolean> {
      const args = ['-g', '-a', NAME, '--args', '-CurrentDeviceUDID', deviceId]
      const result = await os.run('/usr/bin/open', args, options).catch(() => null)
      return result?.code === 0
    },

    async quit(): Promise<void> {
      // A failed signal is ignored, so the remaining processes still get theirs.
      for (const pid of await pids())
        await os.run('/bin/kill', ['-TERM', String(pid)], options).catch(() => {})
    },

    /** Empty when the device is not listed. */
    async deviceName(deviceId: string): Promise<string> {
      const printed = await toolOutput(os, '/usr/bin/xcrun', ['simctl', 'list', 'devices', '-j'], options)
      // Devices are grouped in lists by runtime, so these are flattened before the search. Output
      // that cannot be read leaves an empty name.
      const listed = asObject(asObject(parseJson(printed))?.devices) ?? {}
      const device = Object.values(listed)
        .flat()
        .map(asObject)
        .find((each) => textOr(each?.udid, '').toLowerCase() === deviceId.toLowerCase())
      return textOr(device?.name, '').trim()
    },
  }
}
