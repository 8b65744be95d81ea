/*
 * Keeps a list of real, existing folders in memory and, when a storage path is given, in a file.
 * One check serves both ways in: load passes each stored row through projectAt and drops the ones
 * that throw, while add lets the error reach its caller. The list is held in registration order,
 * and the newest entry is last. It starts empty, so load has to run before list, find or add can
 * take the stored folders into account.
 */
import { existsSync, realpathSync, statSync } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { FolderAccess } from '../../safety/blocked-folders/folder-access.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { type FindOptions, findProjects, type RegisteredProject } from './find-projects.ts'

const PROJECTS_MAX = 100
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
  readonly #stored: StoredList | undefined
  #projects: RegisteredProject[] = []

  constructor(deps: RegistryDeps) {
    this.#deps = deps
    this.#documentsPath = deps.documentsPath ?? deps.os.path.join(deps.os.homeFolder, 'Documents')
    this.#stored = deps.storagePath ? new StoredList(deps.storagePath, 'project folders') : undefined
  }

  /** Reads the stored list. */
  load(): void {
    // Since add appends, the slice keeps the newest 100 rows. A folder that has gone since the
    // last run is dropped from memory here, and from the file with the next successful add.
    const found = (this.#stored?.read() ?? []).slice(-PROJECTS_MAX).flatMap((row) => {
      try {
        return [this.projectAt(asObject(row)?.projectPath)]
      } catch {
        return []
      }
    })
    const isFirst = ({ projectPath }: RegisteredProject, at: number) =>
      found.findIndex((row) => row.projectPath === projectPath) === at
    // Two stored paths can resolve to the same real folder, so duplicates are removed after
    // projectAt, and the older position wins.
    this.#projects = found.filter(isFirst)
  }

  list(): RegisteredProject[] {
    return structuredClone(this.#projects)
  }

  /** Returns the project of a folder. Throws when the path names no folder. */
  projectAt(path: unknown): RegisteredProject {
    const { os } = this.#deps
    if (typeof path !== 'string' || path.length > PATH_CHARS || !os.path.isAbsolute(path))
      throw new Error('Choose an absolute project folder.')
    // Symbolic links are resolved, so a folder reached by two routes has one path to compare by.
    const projectPath = existsSync(path) && realpathSync(path)
    if (!projectPath) throw new Error('There is no folder at that path.')
    if (!statSync(projectPath).isDirectory()) throw new Error('The project path must be a directory.')
    // The top of a disk has an empty base name, so its path serves as the name.
    return { projectPath, projectName: os.path.basename(projectPath) || projectPath }
  }

  /** Registers a folder as the newest project. */
  add(path: unknown): RegisteredProject {
    const added = this.projectAt(path)
    // Adding a known folder again moves it to the end. The count stays the same, so this works
    // even with 100 folders.
    const projects = [...this.#projects.filter(({ projectPath }) => projectPath !== added.projectPath), added]
    if (projects.length > PROJECTS_MAX) throw new Error('The project registry is full (100 folders).')
    if (this.#stored && !this.#stored.write(projects).ok) {
      // Otherwise the refused list would be saved by a later attempt.
      this.#stored.write(this.#projects)
      throw new Error('The project registry cannot be saved. Check its folder permissions.')
    }
    // Memory changes only after the write has succeeded, so a refused folder is never listed.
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
