import { readFileSync } from 'node:fs'
import type { AtlasEntry } from '../../../shared/atlas/document.ts'
import { atlasEntryKey } from '../../../shared/atlas/select.ts'
import { isAppVersion, isBundleId } from '../../../shared/atlas/validate/rules.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { DurableFile } from '../../storage/durable-file.ts'

const SUSPECTS_FILE_KIND = 'atlas-suspects'
const SUSPECTS_FILE_VERSION = 1
const MAX_SUSPECTS_BYTES = 2_000_000
const KEY_MAX_CHARS = 8192
const ATLAS_MAX_SUSPECTS = 200
export const ATLAS_SUSPECT_MAX_AGE_MS = 14 * 24 * 60 * 60_000

interface Suspect {
  at: number
  bundleId: string
  /** The version installed when the entry failed; "" when it was unknown. */
  appVersion: string
}

interface SuspectsDeps {
  path: string
  /** Returns "" for an unknown version. */
  installedVersion(bundleId: string): string
  now(): number
}

/** Remembers the entries whose action had no effect. The oldest come first. */
export function createSuspects({ path, installedVersion, now }: SuspectsDeps) {
  const file = new DurableFile(path, { store: 'atlas-suspects' })
  let loaded: Map<string, Suspect> | undefined
  const isOld = ({ at }: Suspect) => now() - at > ATLAS_SUSPECT_MAX_AGE_MS

  function read(): Map<string, Suspect> {
    let text = ''
    try {
      text = readFileSync(path, 'utf8')
    } catch {
      // Nothing was stored yet.
    }
    const stored = text.length <= MAX_SUSPECTS_BYTES ? asObject(parseJson(text)) : null
    if (stored?.kind !== SUSPECTS_FILE_KIND || stored.v !== SUSPECTS_FILE_VERSION) return new Map()
    const rows = objectsOf(stored.suspects).slice(0, ATLAS_MAX_SUSPECTS)
    return new Map(
      rows.flatMap(({ key, at, bundleId, appVersion }): [string, Suspect][] => {
        if (typeof key !== 'string' || !key || key.length > KEY_MAX_CHARS) return []
        if (typeof at !== 'number' || !Number.isFinite(at) || !isBundleId(bundleId)) return []
        const suspect = { at, bundleId, appVersion: isAppVersion(appVersion) ? appVersion : '' }
        return isOld(suspect) ? [] : [[key, suspect]]
      }),
    )
  }

  function all(): Map<string, Suspect> {
    loaded ??= read()
    return loaded
  }

  function save(): void {
    const suspects = Array.from(all(), ([key, suspect]) => ({ key, ...suspect }))
    file.write(JSON.stringify({ kind: SUSPECTS_FILE_KIND, v: SUSPECTS_FILE_VERSION, suspects }))
  }

  return {
    mark(entry: AtlasEntry): void {
      const key = atlasEntryKey(entry)
      if (all().has(key)) return
      const { bundleId } = entry.app
      const appVersion = installedVersion(bundleId)
      setNewest(all(), key, { at: now(), bundleId, appVersion }, ATLAS_MAX_SUSPECTS)
      save()
      console.log(
        `[jarn-atlas] marked suspect: ${bundleId}@${appVersion} ${entry.kind} (landed check failed)`,
      )
    },
    /** An entry is offered again after some time, or once another version of its application is installed. */
    has(entry: AtlasEntry): boolean {
      if (all().size === 0) return false
      const key = atlasEntryKey(entry)
      const suspect = all().get(key)
      if (!suspect) return false
      const installed = installedVersion(suspect.bundleId)
      const isOther = installed !== '' && suspect.appVersion !== '' && installed !== suspect.appVersion
      if (isOld(suspect) || isOther) {
        all().delete(key)
        save()
        return false
      }
      if (installed && !suspect.appVersion) {
        suspect.appVersion = installed
        save()
      }
      return true
    },
  }
}
