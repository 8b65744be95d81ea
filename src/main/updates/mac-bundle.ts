/*
 * Reads the version out of a downloaded application archive and decides whether it may be
 * installed. The archive's entry names are listed first, then the one property list is extracted
 * to memory and read as text, and only if that yields nothing does it go through a temporary file
 * to the system's tool. Any failure on the way becomes a null version, which never passes the
 * check.
 */
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { plistString } from '../../platform/info-plist.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { isNewerVersion } from './versions.ts'

export interface VersionCheckResult {
  ok: boolean
  /** The version that was read. */
  bundleVersion: string | null
}

type Tools = Pick<OperatingSystem, 'spawn'>

const TOOL_TIMEOUT_MS = 30_000
const TOOL_MAX_BYTES = 8 * 1024 * 1024
/**
 * Matches only an application at the top of the archive: "J.app/Contents/Info.plist" fits,
 * "x/J.app/Contents/Info.plist" does not.
 */
const INFO_PLIST = /^[^/]+\.app\/Contents\/Info\.plist$/
const VERSION_KEY = 'CFBundleShortVersionString'

/** Runs a tool until it exits and returns its raw output. */
export async function execBuffer(os: Tools, program: string, args: string[]): Promise<Buffer> {
  const child = os.spawn(program, args, {
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: TOOL_TIMEOUT_MS,
    killSignal: 'SIGKILL',
  })
  async function read() {
    const chunks: Buffer[] = []
    let size = 0
    for await (const chunk of child.stdout!) {
      size += chunk.length
      if (size > TOOL_MAX_BYTES) {
        child.kill('SIGKILL')
        throw new Error(`${program} wrote too much`)
      }
      chunks.push(chunk)
    }
    return Buffer.concat(chunks)
  }
  // Both waits start together, so a close during the reading is not missed. A program that cannot
  // be started emits an error, which makes once() reject.
  const [output, [code]] = await Promise.all([read(), once(child, 'close')])
  // A tool killed by a signal, as after the timeout, has a null code and therefore fails here too.
  if (code !== 0) throw new Error(`${program} ended with ${code}`)
  return output
}

/** The version of the application in a downloaded archive. */
async function downloadedBundleVersion(os: Tools, archive: string): Promise<string | null> {
  const unzip = (...args: string[]) => execBuffer(os, '/usr/bin/unzip', args)
  try {
    const names = (await unzip('-Z1', archive)).toString().split(/\r?\n/)
    const entry = names.find((name) => INFO_PLIST.test(name))
    if (!entry) return null
    const plist = await unzip('-p', archive, entry)
    const version = plistString(plist.toString(), VERSION_KEY) || (await readWithPlutil(os, plist))
    // The tool's output can end in a line break, which would break the exact comparison with the
    // feed's version.
    return version.trim() || null
  } catch {
    return null
  }
}

/** For the forms of a property list that only the system's own tool reads. */
async function readWithPlutil(os: Tools, plist: Buffer): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'jarn-update-plist-'))
  try {
    const file = join(folder, 'Info.plist')
    await writeFile(file, plist)
    const args = ['-extract', VERSION_KEY, 'raw', '-o', '-', file]
    return (await execBuffer(os, '/usr/bin/plutil', args)).toString()
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Whether the archive holds what the feed announced, and something newer than what runs. */
export async function checkDownloadedBundle(
  os: Tools,
  archive: string | undefined,
  feedVersion: string | undefined,
  runningVersion: string,
): Promise<VersionCheckResult> {
  const bundleVersion = archive ? await downloadedBundleVersion(os, archive) : null
  // With 1.4.0 in the bundle and 1.3.9 running, a feed version of 1.4.0 or undefined passes, and
  // 1.4.1 does not.
  const ok =
    bundleVersion !== null &&
    (feedVersion === undefined || bundleVersion === feedVersion) &&
    isNewerVersion(bundleVersion, runningVersion)
  return { ok, bundleVersion }
}
