import { basename, join, sep } from 'node:path'
import type { TaskWorkspace } from '../contract/project-copies.ts'

/** Returns what paths of a home folder are called since it got another name, as on a new Mac. `was` and `is` name one folder in it. */
export function pathsAfterMove(was: string, is: string): (path: string) => string {
  const [before, after] = [was.split(sep), is.split(sep)]
  while (before.length > 1 && after.length > 1 && before.at(-1) === after.at(-1)) {
    before.pop()
    after.pop()
  }
  const [oldHome, newHome] = [before.join(sep), after.join(sep)]
  return (path) =>
    path === oldHome || path.startsWith(`${oldHome}${sep}`) ? newHome + path.slice(oldHome.length) : path
}

/** The earlier place of the folder that holds the copy. Undefined when it has not moved. */
function folderBeforeMove(copy: string, folder: string): string | undefined {
  const inner = join(sep, basename(folder), 'checkout')
  const at = `${copy}${sep}`.lastIndexOf(`${inner}${sep}`)
  const was = at < 0 ? folder : copy.slice(0, at + inner.length - join(sep, 'checkout').length)
  return was === folder ? undefined : was
}

/** Returns the function that brings a record's paths up to date. `copy` is where the copy in `folder` was recorded. */
export function pathsSince(copy: string, folder: string): (path: string) => string {
  const was = folderBeforeMove(copy, folder)
  return was ? pathsAfterMove(was, folder) : (path) => path
}

/** The record of a copy whose folder may have moved since. `folder` holds the folder "checkout". */
export function workspaceAfterMove(folder: string, workspace: TaskWorkspace): TaskWorkspace {
  const movedFrom = folderBeforeMove(workspace.path, folder)
  return movedFrom
    ? { ...workspace, path: join(folder, workspace.path.slice(movedFrom.length)), movedFrom }
    : workspace
}
