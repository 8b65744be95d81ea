/*
 * Holds the actions that copy a project onto this computer and that look for uncommitted or
 * conflicting work. None of them needs an existing project, so the tool skips its folder lookup
 * and each works from its input, the registered projects or the open sessions. Importing asks the
 * user first; the two scans have no question and run directly. Paths are expanded with the home
 * folder on the way in, and some are shortened with tilde on the way out.
 */
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { Projects } from '../../../projects/install.ts'
import type { Home } from '../files/paths/home.ts'
import type { ProjectOperations, ProjectStep } from './operation.ts'

const SHOWN_FILES = 10

/** Brings projects onto this computer, and finds those that are stuck. */
export function importOperations(
  {
    importProject,
    scanForConflicts,
    scanForUncommitted,
    registered,
  }: Pick<Projects, 'importProject' | 'scanForConflicts' | 'scanForUncommitted' | 'registered'>,
  { folder: home, tilde }: Pick<Home, 'folder' | 'tilde'>,
): ProjectOperations {
  // The question and the run both build their request here, so the user agrees to the same paths
  // that are then used. A blank into becomes ~/Documents. With git set to false, checkpoint is
  // false too, even if the input asks for it.
  const requestOf = ({ step: { target = '', input } }: ProjectStep) => ({
    source: expandHome(target.trim(), home),
    into: expandHome(textOr(input.into, '').trim() || '~/Documents', home),
    name: textOr(input.name, undefined),
    // Without git there is nothing to save into either.
    initGit: input.git !== false,
    checkpoint: input.git !== false && input.checkpoint !== false,
  })

  return {
    import: {
      withoutProject: true,
      question: (step) => {
        const { source, into } = requestOf(step)
        return `Copy ${tilde(source)} as a project into ${tilde(into)}?`
      },
      async run(step) {
        const imported = await importProject({ ...requestOf(step), signal: step.signal })
        // The default error applies when a failed import names none of its own.
        const { ok, message, error = 'import_failed', path, remoteUrl } = imported
        const remote = remoteUrl ? `\nIt is linked to ${remoteUrl}` : ''
        return ok
          ? { ok, out: `${message}\nIts folder is ${path}${remote}`, data: { path } }
          : { ok, error, out: message }
      },
    },
    uncommitted: {
      withoutProject: true,
      async run() {
        const { repositories, accessLine } = await scanForUncommitted()
        // Zero files drops the repository from the list, but null means that the count is unknown,
        // so that row stays and says so.
        const rows = repositories.flatMap(({ root, files }) => {
          if (files === 0) return []
          return `${tilde(root)}: ${files === null ? 'unknown' : countOf(files, 'uncommitted file')}`
        })
        // Counts every repository of the scan, also those that got no row.
        const looked = `Looked at ${countOf(repositories.length, 'project')}.`
        return {
          ok: true,
          out: [rows.join('\n') || 'No project has uncommitted work.', looked, accessLine]
            .filter(Boolean)
            .join('\n'),
        }
      },
    },
    conflicts: {
      withoutProject: true,
      async run({ situation }) {
        const open = (situation.sessions ?? []).flatMap(({ cwd }) => (cwd ? expandHome(cwd, home) : []))
        const known = registered().map(({ projectPath }) => projectPath)
        // Session folders are expanded before the merge, so a folder that is both open and
        // registered is scanned once.
        const { repositories, accessLine } = await scanForConflicts([...new Set([...open, ...known])])
        const rows = repositories.map(({ root, conflictFiles, since }) => {
          const when = since ? `, since ${new Date(since).toISOString()}` : ''
          const files = conflictFiles.slice(0, SHOWN_FILES).join(', ')
          // The count covers all files while the names stop at SHOWN_FILES: 12 conflicts give "12
          // files" and ten names.
          return `${root}: ${countOf(conflictFiles.length, 'file')} in conflict${when}: ${files}`
        })
        // Without rows, accessLine takes precedence over the statement that nothing is in
        // conflict.
        return { ok: true, out: rows.join('\n') || accessLine || 'No project is in a conflict.' }
      },
    },
  }
}
