import { appendFile } from 'node:fs/promises'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { isDebugRun } from '../../../config/debug-run.ts'
import { restrictToCurrentUser } from './owner-only-file.ts'

interface SinkDeps {
  /** A release always opens the browser. */
  releaseLocked: boolean
  os: Pick<OperatingSystem, 'name' | 'path' | 'run'>
}

function signInSinkPath({ releaseLocked, os }: SinkDeps): string | undefined {
  const path = process.env.JARN_SIGNIN_URL_FILE?.trim()
  return path && !releaseLocked && isDebugRun() && os.path.isAbsolute(path) ? path : undefined
}

/**
 * Lets an automated run sign in without a browser window: each sign-in address becomes a line of the file that
 * `JARN_SIGNIN_URL_FILE` names. Returns false when there is no such file, and the browser has to open.
 */
export async function takeSignInAddress(address: string, deps: SinkDeps): Promise<boolean> {
  const path = signInSinkPath(deps)
  if (!path) return false
  const mode = 0o600
  await appendFile(path, '', { mode })
  await restrictToCurrentUser(path, deps.os)
  await appendFile(path, `${address}\n`, { mode })
  return true
}
