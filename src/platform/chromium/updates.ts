/*
 * Takes a release through three stages that share the variables of `createUpdateClient`. A check
 * sets `offered`, a download turns that into a verified file and sets `downloaded`, and an install
 * writes that version to a record on disk. Each stage needs the one before it: a download without
 * an offer and `quitAndInstall` without a download end in an error with a code. `installedVersion`
 * needs no client and reads only the record.
 */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { parse } from 'yaml'
import { z } from 'zod'
import type { Application } from '../application.ts'
import type { SystemName } from '../operating-system.ts'
import type { UpdateClient, UpdateEvents, UpdateRelease } from '../update-client.ts'
import { createEvents } from './events.ts'

const updateConfiguration = z.object({
  url: z.string(),
  publisherName: z.union([z.string(), z.array(z.string())]).optional(),
})
const releaseFile = z.object({ url: z.string(), sha512: z.string(), size: z.number().optional() })
/**
 * Unknown fields are kept and travel on with the release events. At least one file is required,
 * because `fetchRelease` falls back to the first.
 */
const feedRelease = z.looseObject({ version: z.string(), files: z.array(releaseFile).min(1) })
type ReleaseFile = z.infer<typeof releaseFile>

interface UpdateDeps {
  application: Pick<Application, 'version' | 'on' | 'relaunch' | 'quit'>
  systemName: SystemName
  /** Holds "app-update.yml". */
  resources: string
  /**
   * When set, it replaces the `url` of "app-update.yml". The publishers still come from that file.
   */
  feed: string | undefined
  /** Where downloads and the record of what is installed go. */
  folder: string
}

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })

/**
 * Reads the feed, downloads and verifies. This host has no application folder to replace, so installing only
 * records the release, and the next start reports its version.
 */
export function createUpdateClient(deps: UpdateDeps): UpdateClient {
  const { application, systemName } = deps
  const events = createEvents<UpdateEvents>()
  const downloads = join(deps.folder, 'downloads')
  // Resolves to null to accept an installer, or to the reason for refusing it.
  let judgeInstaller: Parameters<UpdateClient['verifyInstaller']>[0] = async () => null
  let offered: z.infer<typeof feedRelease> | undefined
  let downloaded: string | undefined
  // The download in progress, if any, which further calls join.
  let downloading: Promise<void> | undefined

  const configuration = () =>
    updateConfiguration.parse(parse(readFileSync(join(deps.resources, 'app-update.yml'), 'utf8')))
  // The slash at the end keeps the last folder of the address: "latest.yml" on ".../feed/" gives
  // ".../feed/latest.yml", while on ".../feed" it would replace "feed".
  const feedAddress = (path: string) => new URL(path, `${deps.feed ?? configuration().url}/`)

  /** A failure is both thrown and emitted. */
  async function told<T>(work: () => Promise<T>): Promise<T> {
    try {
      return await work()
    } catch (error) {
      events.emit('error', error as Error)
      throw error
    }
  }

  async function readFeed() {
    const name = systemName === 'darwin' ? 'latest-mac.yml' : 'latest.yml'
    const response = await fetch(feedAddress(name), { cache: 'no-store' })
    if (response.status === 404) {
      throw failure('ERR_UPDATER_CHANNEL_FILE_NOT_FOUND', `the update feed has no ${name}`)
    }
    if (!response.ok)
      throw failure(`HTTP_ERROR_${response.status}`, `the update feed answers ${response.status}`)
    return feedRelease.parse(parse(await response.text()))
  }

  // Returns a pipeline stage that passes chunks on unchanged and counts them: 50 of 200 bytes give
  // 25 percent. If the total is unknown, it is 0 and no progress is emitted.
  const tellProgress = (total: number) =>
    async function* (chunks: AsyncIterable<Uint8Array>) {
      let received = 0
      for await (const chunk of chunks) {
        received += chunk.byteLength
        if (total) events.emit('download-progress', { percent: (received / total) * 100 })
        yield chunk
      }
    }

  // Leaves a verified file under its final name. Any failure throws before `downloaded` is set, so
  // an earlier value stays as it was.
  async function fetchRelease(release: z.infer<typeof feedRelease>) {
    const kind = systemName === 'darwin' ? '.zip' : '.exe'
    const file = release.files.find(({ url }) => url.endsWith(kind)) ?? release.files[0]!
    const address = feedAddress(file.url)
    // Decoding comes before `basename`, so an encoded slash can't lead out of the folder.
    // "Jarn%20Setup.exe" is stored as "Jarn Setup.exe".
    const path = join(downloads, basename(decodeURIComponent(address.pathname)))
    // A file from an earlier download that still matches size and hash is used without fetching it
    // again.
    if (!(await isFile(path, file))) {
      // Clears earlier releases and partial files, so the folder holds one download at most.
      await rm(downloads, { recursive: true, force: true })
      await mkdir(downloads, { recursive: true, mode: 0o700 })
      const response = await fetch(address)
      if (!response.ok || !response.body) {
        throw failure(`HTTP_ERROR_${response.status}`, `the update can't be downloaded: ${response.status}`)
      }
      const total = file.size ?? Number(response.headers.get('content-length'))
      await pipeline(
        Readable.fromWeb(response.body as ReadableStream),
        tellProgress(total),
        createWriteStream(`${path}.part`, { mode: 0o600 }),
      )
      // Checked under its temporary name, so that a broken or partial download never gets the
      // final one.
      if (!(await isFile(`${path}.part`, file))) {
        await rm(`${path}.part`)
        throw failure('ERR_CHECKSUM_MISMATCH', `the downloaded update is not the file that the feed names`)
      }
      await rename(`${path}.part`, path)
    }
    // Accepts one name, a list or none: "Jarn Ltd" becomes a list of one, and a missing name an
    // empty list. With an empty list, as on a Mac, the judge isn't asked.
    const publishers = systemName === 'win32' ? [configuration().publisherName ?? []].flat() : []
    const refusal = publishers.length ? await judgeInstaller(publishers, path) : null
    if (refusal !== null) {
      await rm(path)
      throw failure('ERR_UPDATER_INVALID_SIGNATURE', refusal)
    }
    downloaded = release.version
    events.emit('update-downloaded', { ...release, downloadedFile: path } satisfies UpdateRelease)
  }

  const client: UpdateClient = {
    autoDownload: true,
    autoInstallOnQuit: true,
    async check() {
      const release = await told(readFeed)
      // An equal or older version ends the check silently and leaves an earlier offer in place.
      if (!isNewer(release.version, application.version)) return
      offered = release
      events.emit('update-available', release)
      // `told` has already emitted the failure, so the rejection is dropped here to keep it from
      // going unhandled.
      if (client.autoDownload) client.download().catch(() => {})
    },
    download() {
      // Concurrent calls get the same promise. It is cleared when it settles, so a call after a
      // failure tries again.
      downloading ??= told(async () => {
        if (!offered) throw failure('ERR_UPDATER_NO_CHECKED_UPDATE', 'no check has found an update')
        await fetchRelease(offered)
      }).finally(() => {
        downloading = undefined
      })
      return downloading
    },
    downloadFolder: () => downloads,
    quitAndInstall() {
      if (!downloaded) {
        events.emit('error', failure('ERR_UPDATER_NO_DOWNLOAD', 'no update has been downloaded'))
        return
      }
      events.emit('quitting-to-install')
      // The record must be written before the application restarts, because the next start reads
      // its version from there. With `autoInstallOnQuit`, the "quit" handler then writes the same
      // record again.
      install()
      application.relaunch()
      application.quit()
    },
    // Nothing to arm: quitting reads `autoInstallOnQuit`.
    armInstallOnQuit: () => {},
    verifyInstaller(check) {
      judgeInstaller = check
    },
    on: events.on,
    emit: events.emit,
  }

  function install() {
    if (downloaded) writeFileSync(recordOf(deps.folder), JSON.stringify({ version: downloaded }))
  }
  // Registered once for the client's life. Without a download, `install` does nothing.
  application.on('quit', () => {
    if (client.autoInstallOnQuit) install()
  })
  return client
}

/**
 * Compares the size first, when the feed gives one, to spare hashing a file that can't match. A
 * missing file is simply no match.
 */
async function isFile(path: string, { size, sha512 }: ReleaseFile): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  if (!found || (size !== undefined && found.size !== size)) return false
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  return hash.digest('base64') === sha512
}

const recordOf = (folder: string) => join(folder, 'installed.json')

/** The version that runs: the build's own, or that of a newer release that was installed over it. */
export function installedVersion(folder: string, built: string): string {
  try {
    const { version } = JSON.parse(readFileSync(recordOf(folder), 'utf8'))
    // The record outlives a newer build: with 1.3.0 recorded and 1.4.0 built, the result is 1.4.0.
    // A missing or unreadable record also gives the built version.
    return isNewer(version, built) ? version : built
  } catch {
    return built
  }
}

function isNewer(version: string, than: string): boolean {
  // Splits at the first hyphen only: "1.2.1-beta.1" gives "1.2.1" and "beta.1". Without a hyphen,
  // `pre` is undefined.
  const [core = '', pre] = version.split(/-(.*)/s)
  const [otherCore = '', otherPre] = than.split(/-(.*)/s)
  // Numeric order compares digits as numbers, so 1.10.0 comes after 1.9.0.
  const order = core.localeCompare(otherCore, 'en', { numeric: true })
  if (order !== 0) return order > 0
  // A release is newer than its pre-releases.
  if (pre === undefined || otherPre === undefined) return pre === undefined && otherPre !== undefined
  // Both are pre-releases of the same version here. "beta.10" is newer than "beta.2", and equal
  // ones are not newer.
  return pre.localeCompare(otherPre, 'en', { numeric: true }) > 0
}
