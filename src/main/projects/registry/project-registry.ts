import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { FolderAccess } from '../../safety/blocked-folders/folder-access.ts'
import { moveAside, writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { type FindOptions, findProjects, type RegisteredProject } from './find-projects.ts'

const PROJECTS_MAX = 100
const FILE_BYTES = 500_000
const PATH_CHARS = 4096

interface RegistryDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  /** Without it the list lives in memory only. */
  storagePath?: string
  documentsPath?: string
  folderAccess: FolderAccess
  isBlockedPath(path: string): boolean
}

/** The folders that the user has named as projects, oldest first. */
export class BackgroundProjectRegistry {
  readonly #deps: RegistryDeps
  readonly #documentsPath: string
  #projects: RegisteredProject[] = []
  #isSaveable = true

  constructor(deps: RegistryDeps) {
    this.#deps = deps
    this.#documentsPath = deps.documentsPath ?? deps.os.path.join(deps.os.homeFolder, 'Documents')
  }

  /** Reads the stored list. */
  load(): void {
    const { storagePath: file } = this.#deps
    if (!file) return
    let text: string
    try {
      text = readFileSync(file, 'utf8')
    } catch (error) {
      // A list that can't be read now must not be replaced by an empty one.
      this.#isSaveable = errorCode(error) === 'ENOENT'
      return
    }
    try {
      if (Buffer.byteLength(text) > FILE_BYTES) throw new Error('The file is too large.')
      const rows: unknown = JSON.parse(text)
      if (!Array.isArray(rows)) throw new Error('The file holds no list.')
      const found = rows.slice(-PROJECTS_MAX).flatMap((row) => {
        try {
          return [this.projectAt(asObject(row)?.projectPath)]
        } catch {
          return []
        }
      })
      const isFirst = ({ projectPath }: RegisteredProject, at: number) =>
        found.findIndex((row) => row.projectPath === projectPath) === at
      this.#projects = found.filter(isFirst)
    } catch {
      try {
        moveAside(file)
      } catch {
        this.#isSaveable = false
      }
      console.warn('[jarn-background] Invalid project registry was preserved; starting with an empty list.')
    }
  }

  list(): RegisteredProject[] {
    return structuredClone(this.#projects)
  }

  /** Returns the project of a folder. Throws when the path names no folder. */
  projectAt(path: unknown): RegisteredProject {
    const { os } = this.#deps
    if (typeof path !== 'string' || path.length > PATH_CHARS || !os.path.isAbsolute(path))
      throw new Error('Choose an absolute project folder.')
    const projectPath = existsSync(path) && realpathSync(path)
    if (!projectPath) throw new Error('There is no folder at that path.')
    if (!statSync(projectPath).isDirectory()) throw new Error('The project path must be a directory.')
    return { projectPath, projectName: os.path.basename(projectPath) || projectPath }
  }

  /** Registers a folder as the newest project. */
  add(path: unknown): RegisteredProject {
    const added = this.projectAt(path)
    const projects = [...this.#projects.filter(({ projectPath }) => projectPath !== added.projectPath), added]
    if (projects.length > PROJECTS_MAX) throw new Error('The project registry is full (100 folders).')
    const { storagePath } = this.#deps
    if (storagePath) {
      if (!this.#isSaveable)
        throw new Error('The project registry cannot be saved. Check its folder permissions.')
      writeFileAtomicSync(storagePath, JSON.stringify(projects))
    }
    this.#projects = projects
    return { ...added }
  }

  find(query: unknown, options: FindOptions = {}): Promise<RegisteredProject[]> {
    const { os, folderAccess, isBlockedPath } = this.#deps
    return findProjects(query, options, {
      os,
      folderAccess,
      isBlockedPath,
      documentsPath: this.#documentsPath,
      registered: this.#projects,
    })
  }
}
