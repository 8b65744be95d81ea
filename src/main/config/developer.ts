/*
 * Signs in at start-up with an account from the environment or the macOS keychain, and separately
 * reads a file's end and finds the newest run folder. The sign-in checks build and backend first,
 * then the session, then looks for an account, so a release never gets as far as the keychain. The
 * sign-in and the file helpers turn failures into a result, while the credential search leaves
 * them to its caller.
 */
import { closeSync, openSync, readdirSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { toolOutput } from '../../platform/tool-output.ts'
import { type DesktopConfig, type Environment, supabaseEnvOf } from './configuration.ts'

/** Held in memory for one sign-in, never stored or logged. */
interface DevCredential {
  email: string
  password: string
}

interface DevCredentialDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  environment?: Environment
}

interface DevSignInDeps extends DevCredentialDeps {
  locked: boolean
  hasSession(): boolean | Promise<boolean>
  signIn(email: string, password: string): Promise<{ ok: boolean; code?: string }>
  log?: (line: string) => void
}

const KEYCHAIN_SERVICE = 'jarn-dev-signin'

/** The developer's own account, from the environment or the Mac's keychain. */
export async function readDevCredential({
  os,
  environment = process.env,
}: DevCredentialDeps): Promise<DevCredential | undefined> {
  const email = environment.JARN_DEV_AUTOSIGNIN_EMAIL?.trim()
  const password = environment.JARN_DEV_AUTOSIGNIN_PASSWORD
  // Both values must be there. An email alone falls through to the keychain, which then supplies
  // the email too, so the two sources never mix.
  if (email && password) return { email, password }
  if (os.name !== 'darwin') return undefined

  // Called twice: first for the entry's attributes, which name the account, then for the password
  // of that account.
  const find = (...args: string[]) =>
    toolOutput(os, '/usr/bin/security', ['find-generic-password', '-s', KEYCHAIN_SERVICE, ...args])
  const account = /"acct"<blob>="([^"\n]*)"/.exec(await find())?.[1]?.trim()
  if (!account) return undefined
  // Only one final line break goes, because spaces may be part of the password: 'pass word \n'
  // becomes 'pass word '.
  const stored = (await find('-a', account, '-w')).replace(/\n$/, '')
  return stored ? { email: account, password: stored } : undefined
}

/** Never in a release, nor against the production backend. */
function devAutoSignInAllowed(config: DesktopConfig, locked: boolean): boolean {
  return !locked && supabaseEnvOf(config.supabaseUrl) !== 'production'
}

/** Signs a developer in at start-up. */
export async function maybeDevAutoSignIn(
  config: DesktopConfig,
  { locked, hasSession, signIn, log = (line) => console.log(line), ...source }: DevSignInDeps,
): Promise<'skipped' | 'signed_in' | 'failed'> {
  try {
    // The session is asked for only when the build and the backend allow a sign-in.
    if (!devAutoSignInAllowed(config, locked) || (await hasSession())) return 'skipped'
    const credential = await readDevCredential(source)
    if (!credential) return 'skipped'
    const { ok, code } = await signIn(credential.email, credential.password)
    log(
      ok
        ? `[jarn-desktop] dev auto sign-in: signed in as ${credential.email}`
        : `[jarn-desktop] dev auto sign-in failed (${code || 'error'})`,
    )
    return ok ? 'signed_in' : 'failed'
  } catch {
    // The error itself is left out of the log, since its message could contain the password.
    log('[jarn-desktop] dev auto sign-in failed (exception)')
    return 'failed'
  }
}

/** The end of a file; undefined when there is nothing to read. */
export function readTailBytes(filePath: string, maxBytes: number): Uint8Array | undefined {
  try {
    const found = statSync(filePath)
    if (!found.isFile()) return undefined
    const file = openSync(filePath, 'r')
    try {
      // For a file of 10 bytes and a limit of 4, the buffer has 4 bytes and reading starts at 6. A
      // limit of 100 gives 10 bytes from 0.
      const tail = Buffer.alloc(Math.min(found.size, maxBytes))
      const read = readSync(file, tail, 0, tail.length, found.size - tail.length)
      // The file may have shrunk since its size was taken, so the part of the buffer that was not
      // filled is cut off.
      return read > 0 ? tail.subarray(0, read) : undefined
    } finally {
      closeSync(file)
    }
  } catch {
    return undefined
  }
}

/** The folder of the loop's latest run. */
export function findLatestLoopDir(userDataPath: string): string | undefined {
  try {
    const loop = join(userDataPath, 'loop')
    const folders = readdirSync(loop, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => join(loop, entry.name))
    // The times are read once before sorting, so a run that is still writing can't upset the
    // order. A folder that has vanished meanwhile counts as 0 and sorts last.
    const changedAt = new Map(
      folders.map((path) => [path, statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0]),
    )
    return folders.sort((a, b) => changedAt.get(b)! - changedAt.get(a)!)[0]
  } catch {
    return undefined
  }
}
