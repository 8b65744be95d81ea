import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { SystemName } from '../operating-system.ts'
import type { PracticeSites } from './world-network.ts'

/** This host's settings from the environment, and the folders derived from them. */
export interface Settings {
  /** The folder that holds `main`, `preload` and `renderer`. */
  build: string
  application: string
  resources: string
  userData: string
  /** Holds what all user data folders on one practice Mac share: the key store and installed updates. */
  macFolder: string
  /** The practice Mac's own temporary folder. The machine's is not used, because a test's home lies in it. */
  temporary: string
  sites: PracticeSites
  system: SystemName
  packaged: boolean
  secretsAvailable: boolean
  /** The address of the update feed, in place of the one in "app-update.yml". */
  updateFeed: string | undefined
}

export function readSettings(environment: NodeJS.ProcessEnv, entry: string, socketPath: string): Settings {
  const build = dirname(dirname(entry))
  const application = folderWith('package.json', build) ?? build
  const macFolder = join(dirname(socketPath), 'jarn')
  const userData = resolve(environment.JARN_USER_DATA ?? join(macFolder, 'user-data'))
  const temporary = join(dirname(socketPath), 'tmp')
  for (const folder of [macFolder, userData, temporary]) mkdirSync(folder, { recursive: true, mode: 0o700 })
  return {
    build,
    application,
    resources: environment.JARN_RESOURCES ?? join(application, 'resources'),
    userData,
    macFolder,
    temporary,
    sites: {
      names: environment.JARN_PRACTICE_NAMES?.split(',') ?? [],
      port: Number(environment.JARN_PRACTICE_HTTPS_PORT),
    },
    system: (environment.JARN_SYSTEM as SystemName | undefined) ?? 'darwin',
    packaged: environment.JARN_PACKAGED === '1',
    secretsAvailable: environment.JARN_SECRETS !== 'off',
    updateFeed: environment.JARN_UPDATE_FEED,
  }
}

function folderWith(file: string, from: string): string | undefined {
  if (existsSync(join(from, file))) return from
  return dirname(from) === from ? undefined : folderWith(file, dirname(from))
}
