import type { OperatingSystem } from '../../../platform/operating-system.ts'

const READ_TIMEOUT_MS = 3000

/** Whether the lid is closed. Null on a machine without one, and when it cannot be read. */
export async function readLidFromIoreg(os: Pick<OperatingSystem, 'run'>): Promise<boolean | null> {
  const args = ['-r', '-k', 'AppleClamshellState', '-d', '1']
  const listing = await os.run('/usr/sbin/ioreg', args, { timeoutMs: READ_TIMEOUT_MS }).catch(() => null)
  const answer = /"AppleClamshellState"\s*=\s*(Yes|No)/.exec(listing?.stdout ?? '')?.[1]
  return answer ? answer === 'Yes' : null
}
