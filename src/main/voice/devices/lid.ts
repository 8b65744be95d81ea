import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { LID_LISTING, parseClamshell } from '../../../shared/voice/lid.ts'

const READ_TIMEOUT_MS = 3000

/** Whether the lid is closed. Null on a machine without one, and when it cannot be read. */
export async function readLidFromIoreg(os: Pick<OperatingSystem, 'run'>): Promise<boolean | null> {
  const { file, args } = LID_LISTING
  const listing = await os.run(file, [...args], { timeoutMs: READ_TIMEOUT_MS }).catch(() => null)
  return parseClamshell(listing?.stdout ?? '')
}
