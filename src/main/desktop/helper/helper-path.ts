import { existsSync } from 'node:fs'
import type { Application } from '../../../platform/application.ts'
import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'

export const MISS_TTL_MS = 30_000

/** Files inside the archive can't be executed, so executables are in an unpacked folder beside it. */
const ARCHIVE = 'app.asar'
const UNPACKED = `${ARCHIVE}.unpacked`

interface HelperPathDeps {
  os: Pick<OperatingSystem, 'name' | 'path'>
  application: Pick<Application, 'packaged'> & {
    paths: Pick<Application['paths'], 'application' | 'resources'>
  }
  /** Where a development build's helper is (JARN_AX_PATH); packaged builds run only their own. */
  developmentPath?: string | undefined
  reportError(error: string, context: { where: string; data: Record<string, unknown> }): void
  workingFolder?(): string
  exists?(path: string): boolean
  now?(): number
}

export interface HelperPath {
  /** The native helper's executable; null when there is none. */
  axBinaryPath(): string | null
  /** Clears the cached lookup. */
  resetAxBinaryCache(): void
}

function axBinaryName(system: SystemName): string | undefined {
  return { darwin: 'jarn-ax', win32: 'jarn-ax-win.exe', linux: undefined }[system]
}

export function createHelperPath(deps: HelperPathDeps): HelperPath {
  const { os, application, developmentPath, reportError } = deps
  const { workingFolder = process.cwd, exists = existsSync, now = Date.now } = deps
  const { join, sep } = os.path
  const name = axBinaryName(os.name)
  let found: string | undefined
  let missedAt = Number.NEGATIVE_INFINITY
  let told = false

  function candidates(file: string): string[] {
    const { application: own, resources } = application.paths
    const unpacked = own
      .split(sep)
      .map((segment) => (segment === ARCHIVE ? UNPACKED : segment))
      .join(sep)
    const places = [
      join(unpacked, 'resources', file),
      join(resources, UNPACKED, 'resources', file),
      join(own, '..', 'resources', file),
      join(resources, 'resources', file),
      join(resources, file),
    ]
    if (application.packaged) return places
    if (developmentPath) places.unshift(developmentPath)
    try {
      places.push(join(workingFolder(), 'resources', file))
    } catch {
      // The working folder was deleted.
    }
    return places
  }

  function isThere(path: string): boolean {
    try {
      return !path.split(sep).includes(ARCHIVE) && exists(path)
    } catch {
      return false
    }
  }

  return {
    axBinaryPath() {
      if (found) return found
      if (!name || now() - missedAt < MISS_TTL_MS) return null
      const tried = candidates(name)
      found = tried.find(isThere)
      if (found) return found
      missedAt = now()
      if (!told) {
        told = true
        const list = tried.map((path) => `\n    ${path}`).join('')
        console.warn(
          `[jarn-desktop] a11y: jarn-ax helper NOT FOUND — AX reads, input synthesis and push-to-talk are all disabled. Tried:${list}`,
        )
        reportError('jarn-ax helper not found at any candidate path', {
          where: 'ax.binary_missing',
          data: { candidates: tried.length, packaged: application.packaged, arch: process.arch },
        })
      }
      return null
    },
    resetAxBinaryCache() {
      found = undefined
      missedAt = Number.NEGATIVE_INFINITY
    },
  }
}
