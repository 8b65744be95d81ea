import type { OperatingSystem } from '../../../platform/operating-system.ts'

const XCRUN = '/usr/bin/xcrun'
const TIMEOUT_MS = 60_000
/** A new device prepares its data at its first boot. */
const BOOT_TIMEOUT_MS = 5 * 60_000
const LIST_BYTES = 20_000_000

export interface DeviceType {
  name: string
  identifier: string
}

export interface Runtime {
  identifier: string
  version: string
}

export type Simctl = ReturnType<typeof createSimctl>

/** Xcode's tool for simulated devices. A rejection has the tool's own words. */
export function createSimctl(os: Pick<OperatingSystem, 'run' | 'spawn'>) {
  async function run(args: readonly string[], timeoutMs = TIMEOUT_MS): Promise<string> {
    const options = { timeoutMs, maxBytes: LIST_BYTES }
    const { code, stdout, stderr } = await os.run(XCRUN, ['simctl', ...args], options)
    if (code !== 0) throw new Error(stderr.trim() || `simctl ${args[0]} failed.`)
    return stdout.trim()
  }

  return {
    list: () => run(['list', '-j']),
    /** Resolves to the id of the new device. */
    create: (name: string, type: string, runtime: string) => run(['create', name, type, runtime]),
    async boot(id: string): Promise<void> {
      await run(['boot', id])
      await run(['bootstatus', id, '-b'], BOOT_TIMEOUT_MS)
    },
    install: (id: string, app: string) => run(['install', id, app], BOOT_TIMEOUT_MS),
    launch: (id: string, bundleId: string) => run(['launch', id, bundleId]),
    /** Never rejects. */
    async remove(id: string): Promise<void> {
      await run(['shutdown', id]).catch(() => {})
      await run(['delete', id]).catch(() => {})
    },
    /** For the end of the application, which the tool outlives. */
    shutdownNow(id: string): void {
      const child = os.spawn(XCRUN, ['simctl', 'shutdown', id], { detached: true, stdio: 'ignore' })
      child.on('error', () => {})
      child.unref()
    },
  }
}
