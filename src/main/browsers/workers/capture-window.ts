/*
 * Captures one window with macOS's own tools and refuses without the permission or a picture,
 * whereas a failed resize leaves the picture at full size.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import { BrowserRefusal } from './contract.ts'
import { CAPTURE_FAILED } from './lines.ts'

const TIMEOUT_MS = 10_000
const LONGER_SIDE_PX = '1400'

/** Writes a picture of the window, also when it is behind others. */
export async function captureWindow(
  os: Pick<OperatingSystem, 'run'>,
  serverId: number,
  file: string,
): Promise<void> {
  if (!screenCaptureAllowed()) throw new BrowserRefusal(CAPTURE_FAILED)
  // A rejected run becomes null, which the check of `code` refuses like a failing exit.
  const run = (tool: string, args: string[]) =>
    os.run(tool, args, { timeoutMs: TIMEOUT_MS }).catch(() => null)
  const taken = await run('/usr/sbin/screencapture', ['-x', '-o', '-t', 'jpg', '-l', String(serverId), file])
  if (taken?.code !== 0) throw new BrowserRefusal(CAPTURE_FAILED)
  // Overwrites the file: 2800 × 1800 becomes 1400 × 900.
  await run('/usr/bin/sips', ['-Z', LONGER_SIDE_PX, file])
}
