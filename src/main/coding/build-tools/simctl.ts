import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'

const LIMITS = { timeoutMs: 4000, maxBytes: 4_000_000 }

interface SimctlDeps {
  os: Pick<OperatingSystem, 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'commandLineToolsSync'>
}

export type RunSimctl = (...args: string[]) => Promise<string>

/** Returns a function that runs simctl and rejects when it fails, so that nothing is concluded from missing output. */
export const createSimctl =
  ({ os, toolchain }: SimctlDeps): RunSimctl =>
  async (...args) => {
    await toolchain.primeLoginPath()
    // Without Apple's developer tools, xcrun opens a dialog that offers to install them.
    if (toolchain.commandLineToolsSync() === false) throw new Error('The developer tools are not installed.')
    const { code, stdout } = await os.run('/usr/bin/xcrun', ['simctl', ...args], LIMITS)
    if (code !== 0) throw new Error('simctl failed')
    return stdout
  }
