import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'

const JARN = {
  GIT_AUTHOR_NAME: 'Jarn',
  GIT_AUTHOR_EMAIL: 'jarn@localhost',
  GIT_COMMITTER_NAME: 'Jarn',
  GIT_COMMITTER_EMAIL: 'jarn@localhost',
}

/** Commits what the index of a copy holds, by default as the files that the task found. `index` names another index file. */
export async function commitFound(
  git: RunGit,
  copy: string,
  parents: readonly string[],
  index?: string,
  message = 'The project as the task found it',
): Promise<string> {
  const environment = { ...JARN, ...(index && { GIT_INDEX_FILE: index }) }
  const tree = (await git(copy, ['write-tree'], { environment })).trim()
  const args = [...parents.flatMap((parent) => ['-p', parent]), '-m', message]
  return (await git(copy, ['commit-tree', tree, ...args], { environment })).trim()
}
