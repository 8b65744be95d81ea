import { lstat } from 'node:fs/promises'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import { isEnvironmentFile, isProtectedName } from '../../../projects/files/protected-names.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { CrewHooks } from '../../contract/crew-hooks.ts'
import { isInside } from '../../is-inside.ts'

const PATH_MAX = 1024

interface PathsDeps {
  /** The folder in which the worker works. */
  root: string
  /** The user's folder that it mirrors. */
  sourcePath: string
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
  /** For a worker of a crew, whose "@crew" paths lie outside its folder. */
  crew?: Pick<CrewHooks, 'artifactsRoot' | 'artifactPath'>
}

export interface ProjectPath {
  absolute: string
  /** Relative to the worker's folder, with "/". Empty for the folder itself. */
  display: string
}

export type ProjectPaths = ReturnType<typeof createProjectPaths>

const CREW_PATH = /^@crew(?:\/|$)/

/** Returns the "@crew" path. A worker is told the absolute paths too, for its commands. */
function withinArtifacts(path: string, artifactsRoot: string): string | undefined {
  if (CREW_PATH.test(path)) return path
  return isAbsolute(path) && isInside(artifactsRoot, path)
    ? ['@crew', ...relative(artifactsRoot, path).split(sep)].join('/')
    : undefined
}

/** A link could lead out of the folder. */
async function refuseLinks(folder: string, parts: readonly string[]): Promise<void> {
  let step = folder
  for (const part of parts) {
    step = join(step, part)
    const stats = await lstat(step).catch((error) => {
      if (errorCode(error) === 'ENOENT') return null
      throw error
    })
    if (stats?.isSymbolicLink()) throw new Error('Symbolic links are not available to background workers.')
    if (!stats) return
  }
}

/** Checks the paths that a model names. Each must lie in the worker's folder and away from what is private. */
export function createProjectPaths({ root, sourcePath, assertNotBlocked, crew }: PathsDeps) {
  /** Models like to name files by the user's own path, or by that of the copy. */
  function withinProject(path: string): string {
    if (!isAbsolute(path)) return path
    const folder = [root, sourcePath].find((each) => each && isInside(each, path))
    return folder ? relative(folder, path) || '.' : path
  }

  return {
    /** `environment` also allows a file of environment variables, whose values the caller then hides. */
    async pathFor(value: unknown, { environment = false, write = false } = {}): Promise<ProjectPath> {
      const crewPath = crew && typeof value === 'string' && withinArtifacts(value, crew.artifactsRoot)
      if (crew && crewPath) {
        const target = crew.artifactPath(crewPath, write ? 'write' : 'read')
        await refuseLinks(crew.artifactsRoot, relative(crew.artifactsRoot, target).split(sep).filter(Boolean))
        return { absolute: target, display: crewPath }
      }
      const path = typeof value === 'string' ? withinProject(value) : ''
      if (!path || path.length > PATH_MAX || path.includes('\0') || isAbsolute(path))
        throw new Error('Use a relative project path.')
      const absolute = resolve(root, path)
      const way = relative(root, absolute)
      const parts = way.split(sep).filter(Boolean)
      const isAllowed = (part: string, index: number) =>
        !isProtectedName(part) || (environment && index === parts.length - 1 && isEnvironmentFile(part))
      if (!isInside(root, absolute) || !parts.every(isAllowed))
        throw new Error('Path is outside the allowed project files.')
      assertNotBlocked(absolute)
      if (sourcePath) assertNotBlocked(join(sourcePath, way))

      await refuseLinks(root, parts)
      return { absolute, display: parts.join('/') }
    },

    /** Whether a listing or a search leaves out the entry of the worker's folder. */
    isHidden(path: string): boolean {
      const name = path.split('/').at(-1)!
      if (isProtectedName(name) && !isEnvironmentFile(name)) return true
      try {
        assertNotBlocked(join(root, path))
        if (sourcePath) assertNotBlocked(join(sourcePath, path))
        return false
      } catch {
        return true
      }
    },
  }
}
