import { posix } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'

const EDITORS: readonly unknown[] = ['Cursor', 'Visual Studio Code']
const PATH_MAX = 4096

interface EditorDeps {
  platform: SystemName
  canonical(path: string): Promise<string>
  directory(path: string): Promise<boolean>
  /** Rejects when the editor does not start. */
  launch(editor: string, path: string): Promise<unknown>
}

const isProjectPath = (path: unknown): path is string =>
  typeof path === 'string' && path.length <= PATH_MAX && posix.isAbsolute(path) && !/[\0\r\n]/.test(path)

export async function openProjectInEditor(
  { editor, projectPath: given }: { editor: string; projectPath: unknown },
  deps: EditorDeps,
): Promise<{ ok: true; opened: true; projectPath: string } | { ok: false; error: string }> {
  if (deps.platform !== 'darwin') return { ok: false, error: 'unsupported-platform' }
  if (!EDITORS.includes(editor) || !isProjectPath(given))
    return { ok: false, error: 'invalid-project-target' }
  let projectPath: string
  try {
    projectPath = await deps.canonical(given)
    if (!(await deps.directory(projectPath))) return { ok: false, error: 'not-a-directory' }
  } catch {
    return { ok: false, error: 'project-unavailable' }
  }
  return deps.launch(editor, projectPath).then(
    () => ({ ok: true, opened: true, projectPath }),
    () => ({ ok: false, error: 'editor-launch-failed' }),
  )
}
