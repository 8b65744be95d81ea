import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { promisify } from 'node:util'
import type { MicrophoneUse } from '../../program/back.ts'

const CONSENTS =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone'
const REG_MS = 1500

/** Reads the programs that record now from the listing of "reg query": their last use has not ended. */
export function recordersIn(listing: string): string[] {
  return listing.split(/\r?\n(?=HKEY_)/).flatMap((entry) => {
    const [key = '', ...values] = entry.trim().split(/\r?\n/)
    // A path's backslashes are stored as "#".
    const program = key.slice(key.lastIndexOf('\\') + 1).replaceAll('#', '\\')
    return values.some((value) => /^\s*LastUsedTimeStop\s+REG_QWORD\s+0x0\s*$/.test(value)) ? [program] : []
  })
}

const listConsents = async () =>
  (await promisify(execFile)('reg.exe', ['query', CONSENTS, '/s'], { timeout: REG_MS, windowsHide: true }))
    .stdout

/** Tells which programs record, by the notes that Windows keeps for its privacy settings. */
export const createMicrophoneUse =
  (read = listConsents, helper = process.execPath): MicrophoneUse =>
  async () => {
    const programs = recordersIn(await read())
    // The helper is in a folder of the application.
    const own = `${win32.dirname(win32.dirname(helper))}\\`.toLowerCase()
    const others = programs.filter((program) => !program.toLowerCase().startsWith(own))
    // Windows doesn't tell the processes.
    return { device: programs.length > 0, recorders: others.map(() => ({ pid: 0, ancestors: [] })) }
  }
