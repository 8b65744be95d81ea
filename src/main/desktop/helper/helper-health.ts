import { accessSync, chmodSync, constants, statSync } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { HelperPath } from './helper-path.ts'

/**
 * "not-included": the application was built without a helper. "missing": this copy has lost it. "unsigned": macOS does
 * not keep the grants of a helper whose signature is invalid.
 */
export type HelperState = 'ok' | 'not-included' | 'missing' | 'not-executable' | 'unsigned' | 'unknown'

export const HELPER_QUIET_MS = 30_000
const SIGNATURE_CHECK_TIMEOUT_MS = 5000
const EXECUTE_MODE = 0o755
const CODESIGN = '/usr/bin/codesign'

/** What it means when the helper can't be started for this reason. */
const UNRUNNABLE: Record<string, HelperState> = {
  EACCES: 'not-executable',
  EPERM: 'not-executable',
  ENOEXEC: 'not-executable',
  EBADARCH: 'not-executable',
  ENOENT: 'missing',
  ENOTDIR: 'missing',
}

/** Node's message for an unnamed error: on macOS, a program built for another processor. */
const BAD_ARCHITECTURE = 'Unknown system error -86'

export interface HelperFile {
  exists(path: string): boolean
  isExecutable(path: string): boolean
  /** False when the system refuses. */
  makeExecutable(path: string): boolean
}

const helperFile: HelperFile = {
  exists(path) {
    try {
      return statSync(path).isFile()
    } catch {
      return false
    }
  },
  isExecutable(path) {
    try {
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  },
  makeExecutable(path) {
    try {
      chmodSync(path, EXECUTE_MODE)
      return true
    } catch {
      return false
    }
  },
}

interface HelperHealthDeps extends HelperPath {
  os: Pick<OperatingSystem, 'name' | 'run'>
  /** Whether the application was built with a helper. */
  included: boolean
  file?: HelperFile
  now?(): number
}

export interface HelperHealth {
  /** Checks the helper once at start-up and repairs a lost execute bit. */
  verifyHelperAtLaunch(): HelperState
  /** Records the code of a failed start. Returns false when the code is not about the helper itself. */
  noteHelperExecFailure(code: string): boolean
  noteHelperOk(): void
  helperState(): HelperState
  /** True for a while after the helper failed to run. Callers don't start it then. */
  helperQuiet(): boolean
  /** Changes whenever the helper is signed again; empty when it can't be read. */
  helperSignatureId(): Promise<string>
}

function parseCdHash(description: string): string {
  return /^CDHash=([0-9a-f]+)$/m.exec(description)?.[1] ?? ''
}

export function createHelperHealth(deps: HelperHealthDeps): HelperHealth {
  const { os, included, axBinaryPath, resetAxBinaryCache, file = helperFile, now = Date.now } = deps
  let state: HelperState = 'unknown'
  let quietUntil = 0
  /** The last code logged in this outage. */
  let loggedCode: string | undefined
  let signatureId: Promise<string> | undefined

  function repair(path: string): boolean {
    return !file.isExecutable(path) && file.makeExecutable(path) && file.isExecutable(path)
  }

  async function verifySignature(path: string): Promise<void> {
    const { code } = await os.run(CODESIGN, ['--verify', '--strict', path], {
      timeoutMs: SIGNATURE_CHECK_TIMEOUT_MS,
    })
    if (code === 0 || state !== 'ok') return
    state = 'unsigned'
    console.warn(
      `[jarn-helper] helper signature does not verify (${path}). macOS ties Accessibility and Screen Recording to the signature, so grants will not stick until it is re-signed with the app identity (codesign --force --sign <identity>).`,
    )
  }

  async function readSignatureId(): Promise<string> {
    const path = os.name === 'darwin' ? axBinaryPath() : null
    if (!path) return ''
    const { stderr } = await os.run(CODESIGN, ['--display', '--verbose=4', path], {
      timeoutMs: SIGNATURE_CHECK_TIMEOUT_MS,
    })
    return parseCdHash(stderr)
  }

  return {
    verifyHelperAtLaunch() {
      if (os.name === 'linux') return state
      let path = axBinaryPath()
      if (!path) {
        resetAxBinaryCache()
        path = axBinaryPath()
      }
      if (!path && !included) {
        state = 'not-included'
        return state
      }
      if (!path || !file.exists(path)) {
        console.warn(
          '[jarn-helper] helper binary is MISSING from this copy of Jarn; clicks, typing and push-to-talk cannot run. Reinstall the app.',
        )
        state = 'missing'
        return state
      }
      if (os.name === 'darwin' && !file.isExecutable(path)) {
        if (!repair(path)) {
          console.warn(
            `[jarn-helper] helper is not executable and could not be repaired (${path}); reinstall the app`,
          )
          state = 'not-executable'
          return state
        }
        console.warn(`[jarn-helper] helper had lost its executable bit; restored it (${path})`)
      }
      state = 'ok'
      // A check that can't run says nothing about the signature.
      if (os.name === 'darwin') verifySignature(path).catch(() => {})
      return state
    },

    noteHelperExecFailure(startCode) {
      const code = startCode === BAD_ARCHITECTURE ? 'EBADARCH' : startCode
      if (!Object.hasOwn(UNRUNNABLE, code)) return false
      resetAxBinaryCache()
      const path = axBinaryPath()
      if (code === 'EACCES' && path && os.name !== 'win32' && repair(path)) {
        console.warn(`[jarn-helper] helper spawn hit EACCES; restored the executable bit (${path})`)
        state = 'ok'
        quietUntil = 0
        return true
      }
      state = UNRUNNABLE[code]!
      quietUntil = now() + HELPER_QUIET_MS
      if (code !== loggedCode) {
        loggedCode = code
        console.warn(
          `[jarn-helper] helper cannot run (${code}); pausing helper calls for ${HELPER_QUIET_MS / 1000}s at a time and showing one notice instead of failing every call. Reinstall the app if this persists.`,
        )
      }
      return true
    },

    noteHelperOk() {
      quietUntil = 0
      loggedCode = undefined
      if (state !== 'unsigned') state = 'ok'
    },

    helperState: () => state,
    helperQuiet: () => now() < quietUntil,
    helperSignatureId() {
      signatureId ??= readSignatureId().catch(() => '')
      return signatureId
    },
  }
}
