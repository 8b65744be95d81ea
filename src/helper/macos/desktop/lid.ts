import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { LID_LISTING, parseClamshell } from '../../../shared/voice/lid.ts'

const READ_MS = 500

/** Resolves with false on a Mac without a lid, and when the system doesn't tell in time. */
export async function isLidClosed(): Promise<boolean> {
  const { file, args } = LID_LISTING
  const listing = await promisify(execFile)(file, args, { timeout: READ_MS }).catch(() => undefined)
  return parseClamshell(listing?.stdout ?? '') === true
}
