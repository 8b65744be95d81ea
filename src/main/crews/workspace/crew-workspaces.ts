import { mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { isSameHolder, type LeaseHolder, type SurfaceLeases } from '../../leases/surface-leases.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import type { ProjectCopies, TaskWorkspace } from '../../tasks/contract/project-copies.ts'
import { CrewChangesError, type CrewPaths, type CrewWorkspaces } from '../contract/workspaces.ts'
import { artifactsFor, isPattern } from '../plan/artifact-names.ts'

const CHANGED_FILE_RE = /^diff --git /gm
const NO_COPY = 'This crew has no copy of the project any more, so there are no changes to show.'

interface WorkspacesDeps {
  /** Holds a folder for each crew. */
  folder: string
  copies: ProjectCopies
  leases: Pick<SurfaceLeases, 'holderOf'>
}

/** Keeps the copy of the project that all workers of a crew share, in the crew's folder. */
export function createCrewWorkspaces({ folder, copies, leases }: WorkspacesDeps): CrewWorkspaces {
  function savedIn({ workspaceJson }: CrewPaths): TaskWorkspace {
    try {
      const workspace = asObject(parseJson(readFileSync(workspaceJson, 'utf8'))) as TaskWorkspace | null
      if (workspace?.path && statSync(workspace.path).isDirectory()) return workspace
    } catch {
      // Handled like a damaged record.
    }
    throw new CrewChangesError(NO_COPY)
  }

  async function diff(paths: CrewPaths) {
    const text = await readFile(await copies.diff(savedIn(paths), paths.dir), 'utf8')
    return { text, files: text.match(CHANGED_FILE_RE)?.length ?? 0 }
  }

  function requireWriter(crewId: string, writer: LeaseHolder): void {
    const holder = leases.holderOf(`workspace-write:${crewId}`)
    if (!holder || !isSameHolder(holder, writer))
      throw new CrewChangesError("Only the crew's writer can change your project.")
  }

  const listArtifacts = (root: string): string[] => {
    try {
      return readdirSync(root, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile() && !entry.name.startsWith('.') && !/\.tmp(?:-|$)/.test(entry.name))
        .map(({ parentPath, name }) => join(parentPath, name).slice(root.length + 1))
        .sort()
    } catch {
      return []
    }
  }

  return {
    pathsOf(crewId) {
      const dir = join(folder, crewId)
      return {
        dir,
        crewJson: join(dir, 'crew.json'),
        workspaceJson: join(dir, 'workspace.json'),
        workspaceDir: join(dir, 'workspace'),
        artifactsRoot: join(dir, 'artifacts'),
        focusWatch: join(dir, 'focus-watch.jsonl'),
      }
    },

    async create(projectPath, { workspaceDir, workspaceJson, artifactsRoot }, workerIds) {
      for (const id of workerIds) mkdirSync(join(artifactsRoot, id), { recursive: true, mode: 0o700 })
      mkdirSync(workspaceDir, { recursive: true, mode: 0o700 })
      const workspace = await copies.create(projectPath, workspaceDir)
      writeFileAtomicSync(workspaceJson, JSON.stringify(workspace))
      return workspace
    },

    async load(paths) {
      try {
        return savedIn(paths)
      } catch {
        return null
      }
    },

    listArtifacts,
    isInPlace(root, name) {
      const files = listArtifacts(root)
      return isPattern(name) ? artifactsFor(name, files).length > 0 : files.includes(name)
    },

    diff,
    async apply(paths, crewId, writer) {
      requireWriter(crewId, writer)
      const { files } = await diff(paths)
      if (files === 0) return { files }
      requireWriter(crewId, writer)
      const { note } = await copies.apply(savedIn(paths), paths.dir)
      return { files, ...(note && { note }) }
    },
    async undo(paths, crewId, writer) {
      requireWriter(crewId, writer)
      const { merged = [] } = await copies.undo(savedIn(paths), paths.dir)
      return { merged }
    },
    settle: async (paths, action) => copies.settle(savedIn(paths), paths.dir, action),

    // Copies stay until their crew's folder is deleted.
    retire: async () => null,
    prune: async () => [],
  }
}
