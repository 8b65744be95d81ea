import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { plistString } from '../../../platform/info-plist.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { cleanName, endsWithWord } from './app-names.ts'

const BUNDLE_TTL_MS = 5 * 60_000
const BUNDLE_CACHE_MAX = 200
const FOLDERS_MAX = 64
/** The limit for one application folder. */
const BUNDLES_MAX = 2000
const PLIST_TIMEOUT_MS = 1500
const PLIST_MAX_BYTES = 2 * 1024 * 1024

/** An application's own metadata. One of the two may be empty. */
export interface InstalledBundleInfo {
  id: string
  name: string
}

interface InstalledBundleDeps {
  /** The folders that hold applications. */
  roots(): readonly string[]
  isFile(path: string): Promise<boolean>
  /** Lists a folder's subfolders, separating applications from the others. */
  folders(root: string): Promise<string[]>
  bundles(root: string): Promise<string[]>
  plistXml(path: string): Promise<string>
  now?(): number
}

export function installedBundleDeps(
  installedAppRoots: () => readonly string[],
  os: Pick<OperatingSystem, 'name' | 'run'>,
): InstalledBundleDeps {
  const entries = (root: string): Promise<Dirent[]> => readdir(root, { withFileTypes: true }).catch(() => [])
  const isApp = (name: string) => /\.app$/i.test(name)
  return {
    roots: () => (os.name === 'darwin' ? installedAppRoots() : []),
    isFile: (path) =>
      stat(path).then(
        (facts) => facts.isFile(),
        () => false,
      ),
    folders: async (root) =>
      (await entries(root))
        .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && !isApp(entry.name))
        .slice(0, FOLDERS_MAX)
        .map(({ name }) => name),
    bundles: async (root) =>
      (await entries(root))
        .slice(0, BUNDLES_MAX)
        .filter((entry) => entry.isDirectory() && isApp(entry.name))
        .map(({ name }) => name),
    plistXml: (path) => {
      const options = { timeoutMs: PLIST_TIMEOUT_MS, maxBytes: PLIST_MAX_BYTES }
      return toolOutput(os, '/usr/bin/plutil', ['-convert', 'xml1', '-o', '-', path], options)
    },
  }
}

/** Returns a cached lookup of installed applications by name. */
export function createInstalledBundleInfo(deps: InstalledBundleDeps) {
  const { roots, isFile, folders, bundles, plistXml, now = Date.now } = deps
  const cache = new Map<string, { at: number; info: InstalledBundleInfo | null }>()

  async function findPlist(name: string): Promise<string | undefined> {
    const plistOf = (folder: string, bundle = `${name}.app`) => `${folder}/${bundle}/Contents/Info.plist`
    for (const root of roots()) if (await isFile(plistOf(root))) return plistOf(root)
    for (const root of roots()) {
      for (const folder of await folders(root)) {
        const path = plistOf(`${root}/${folder}`)
        if (await isFile(path)) return path
      }
    }
    const alike: string[] = []
    for (const root of roots()) {
      const found = (await bundles(root)).filter((bundle) =>
        endsWithWord(bundle.slice(0, -'.app'.length), name),
      )
      alike.push(...found.map((bundle) => plistOf(root, bundle)))
    }
    return alike.length === 1 && (await isFile(alike[0]!)) ? alike[0] : undefined
  }

  async function lookUp(name: string): Promise<InstalledBundleInfo | null> {
    const path = await findPlist(name)
    const xml = path ? await plistXml(path).catch(() => '') : ''
    const id = plistString(xml, 'CFBundleIdentifier')
    const shown = plistString(xml, 'CFBundleDisplayName') || plistString(xml, 'CFBundleName')
    return id || shown ? { id, name: shown } : null
  }

  return async function bundleInfo(asked: string): Promise<InstalledBundleInfo | null> {
    const name = cleanName(asked).replace(/\.app$/i, '')
    // A name must not escape the application folders.
    if (!name || /^\.|[/\\:\0]/.test(name)) return null
    const key = name.toLowerCase()
    const known = cache.get(key)
    if (known && now() - known.at < BUNDLE_TTL_MS) return known.info
    const info = await lookUp(name)
    setNewest(cache, key, { at: now(), info }, BUNDLE_CACHE_MAX)
    return info
  }
}
