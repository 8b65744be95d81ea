import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'

/** Pinned as a lock file does: an archive with any other content is refused. */
const VERSION = '16.12.7'
const SHA512 = 'dmnH00b2Xe8Ssjwcpo603tFgM3UWtj2LOIH29S0jzDTKx1XkjkWEdH6my/TCsoMkLsF73V8VqmGi4kxZYT8ePA=='
const ADDRESS = `https://registry.npmjs.org/appium-webdriveragent/-/appium-webdriveragent-${VERSION}.tgz`
const TIMEOUT_MS = 120_000
const UNPACK_TIMEOUT_MS = 30_000

/** `folder` keeps the source for all tasks. */
export const agentProject = (folder: string): string => join(folder, VERSION, 'WebDriverAgent.xcodeproj')

interface AgentSourceDeps {
  os: Pick<OperatingSystem, 'run'>
  folder: string
  /** Of the archive, when it is not the pinned one. */
  sha512?: string
}

export type AgentSource = ReturnType<typeof createAgentSource>

/**
 * The source of WebDriverAgent, the program that taps and types on a simulated iPhone. Xcode builds it there. It is not
 * shipped with the application, because few users need it.
 */
export function createAgentSource({ os, folder, sha512 = SHA512 }: AgentSourceDeps) {
  const project = agentProject(folder)
  const home = dirname(project)

  async function download(): Promise<void> {
    const response = await fetch(ADDRESS, { signal: AbortSignal.timeout(TIMEOUT_MS) })
    if (!response.ok) throw new Error(`The npm registry answered with ${response.status}.`)
    const archive = Buffer.from(await response.arrayBuffer())
    if (createHash('sha512').update(archive).digest('base64') !== sha512)
      throw new Error('The download is not the expected one, so it was not used.')
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const unpacked = await mkdtemp(join(folder, 'new-'))
    try {
      const file = join(unpacked, 'agent.tgz')
      await writeFile(file, archive)
      const args = ['-xzf', file, '-C', unpacked]
      const { code, stderr } = await os.run('/usr/bin/tar', args, { timeoutMs: UNPACK_TIMEOUT_MS })
      if (code !== 0) throw new Error(stderr.trim())
      await rm(home, { recursive: true, force: true })
      await rename(join(unpacked, 'package'), home)
    } finally {
      await rm(unpacked, { recursive: true, force: true })
    }
  }

  let downloading: Promise<void> | undefined
  return {
    isThere: () => existsSync(project),
    /** Resolves to the path of the Xcode project. */
    async get(): Promise<string> {
      if (existsSync(project)) return project
      downloading ??= download().finally(() => {
        downloading = undefined
      })
      await downloading
      return project
    },
  }
}
