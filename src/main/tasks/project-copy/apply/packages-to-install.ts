import { existsSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { listWords } from '../../../../shared/util/words.ts'
import {
  detectPackageManager,
  hasLockfile,
  isLockfile,
} from '../../../desktop/toolchain/tasks/package-manager.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { isSameVersion, type Version, type Versions } from './kept-versions.ts'

const DEPENDENCIES = ['dependencies', 'devDependencies', 'optionalDependencies', 'peerDependencies']

const jsonIn = (version: Version): JsonObject =>
  asObject(parseJson(version?.bytes.toString('utf8') ?? '')) ?? {}

const dependenciesIn = (manifest: unknown) => DEPENDENCIES.map((field) => asObject(manifest)?.[field] ?? {})

/** What a lockfile of npm says of the packages to install. The project's own manifests, with their versions, are in it too. */
const lockedIn = ({ packages, dependencies }: JsonObject) => [
  dependencies,
  Object.entries(asObject(packages) ?? {}).map(([path, entry]) => [
    path,
    /(?:^|\/)node_modules\//.test(path) ? entry : dependenciesIn(entry),
  ]),
]

/** Whether other packages have to be installed for the one version than for the other. */
function needsInstall(path: string, before: Version, after: Version): boolean {
  const name = basename(path)
  if (isSameVersion(before, after)) return false
  const [was, is] = [jsonIn(before), jsonIn(after)]
  if (name === 'package.json') return !isDeepStrictEqual(dependenciesIn(was), dependenciesIn(is))
  if (!isLockfile(name)) return false
  return !name.endsWith('.json') || !isDeepStrictEqual(lockedIn(was), lockedIn(is))
}

/** The folder in which the packages of a manifest are installed. Undefined when the user has installed none. */
function installedIn(root: string, folder: string): string | undefined {
  const above: string[] = []
  for (let at = folder; at !== '.'; at = dirname(at)) above.push(join(root, at))
  above.push(root)
  const installed = above.find((at) => existsSync(join(at, 'node_modules')))
  return installed && (above.find((at) => hasLockfile(at)) ?? installed)
}

/** "`npm install` in shop" for each place whose packages differ between the versions. Empty when they are the same. */
export function installsFor(
  { sourceRoot, sourcePath }: Pick<TaskWorkspace, 'sourceRoot' | 'sourcePath'>,
  before: Versions,
  after: Versions,
): string {
  const changed = [...after].filter(([path, version]) =>
    needsInstall(path, before.get(path) ?? null, version),
  )
  const places = new Set(changed.map(([path]) => installedIn(sourceRoot, dirname(path))))
  places.delete(undefined)
  const named = (place: string) =>
    place === sourcePath ? basename(place) : relative(dirname(sourceRoot), place).replaceAll('\\', '/')
  return listWords(
    ([...places] as string[]).map(
      (place) => `\`${detectPackageManager(place, sourceRoot).manager} install\` in ${named(place)}`,
    ),
  )
}
