/*
 * Finds a name for this computer, from the system's own setting where it can and the host name
 * otherwise, and remembers it.
 */
import { hostname } from 'node:os'
import type { OperatingSystem } from '../../platform/operating-system.ts'

const TIMEOUT_MS = 2000

async function readName(os: Pick<OperatingSystem, 'name' | 'run'>): Promise<string> {
  if (os.name !== 'darwin') return process.env.COMPUTERNAME || hostname()
  try {
    const { code, stdout } = await os.run('/usr/sbin/scutil', ['--get', 'ComputerName'], {
      timeoutMs: TIMEOUT_MS,
    })
    if (code === 0) return stdout.trim()
  } catch {
    // The host name serves as well.
  }
  // Turns "studio.local" into "studio".
  return hostname().replace(/\.local$/, '')
}

/** Returns the name that the user gave this computer. */
export function createMachineName(os: Pick<OperatingSystem, 'name' | 'run'>) {
  let known = ''
  return async function machineName(): Promise<string> {
    // Only a name that isn't empty is remembered, so after an empty result the next call asks
    // again.
    known ||= await readName(os)
    return known || 'This computer'
  }
}
