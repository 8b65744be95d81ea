/*
 * Builds a temporary home folder with a real repository in it, and a doctor whose git calls run
 * against that home. Tests change the repository through `commit` or through a colleague's clone,
 * then ask the doctor about it. Both clones meet in one bare origin inside the same home folder.
 */
import { execFileSync } from 'node:child_process'
import { join, posix } from 'node:path'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { createUserFiles } from '../../storage/user-files.ts'
import { createDoctor } from './doctor.ts'

type Files = Record<string, string | Buffer>

/** A repository in a home folder, and the doctor over the real git. */
export function createPractice(files: Files = {}, onGit = (_args: readonly string[]) => {}) {
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', files)
  const runGit = runGitOf(home)
  const doctor = createDoctor({
    os: { name: 'linux', path: posix, homeFolder: home },
    runGit: async (cwd, args, options) => {
      // Sees only the doctor's calls, not the setup's. It runs before git does, so a callback that
      // throws makes the call reject and git never starts.
      onGit(args)
      return runGit(cwd, args, options)
    },
    env: {},
    writeFile: createUserFiles(join(home, '.unfinished')).write,
  })
  const commit = (message: string, changes: Files) => {
    writeFiles(root, changes)
    git('add', '-A')
    git('commit', '-q', '-m', message)
  }

  /** Gives the repository an origin with a second clone, from which a colleague pushes. */
  function createColleague() {
    const origin = join(home, 'origin.git')
    execFileSync('git', ['clone', '-q', '--bare', root, origin], { stdio: 'pipe' })
    git('remote', 'add', 'origin', origin)
    // The clone was made from `root`, so `root` itself has no `origin/main` until this fetch. The
    // next line needs it to link the branch.
    git('fetch', '-q')
    git('branch', '-q', '-u', 'origin/main')
    const other = join(home, 'colleague')
    execFileSync('git', ['clone', '-q', origin, other], { stdio: 'pipe' })
    const theirGit = userGit(home, other)
    return {
      origin,
      push(message: string, changes: Files) {
        writeFiles(other, changes)
        theirGit('add', '-A')
        theirGit('commit', '-q', '-m', message)
        theirGit('push', '-q')
      },
      takeBackLast() {
        // The branch is now one commit behind origin, so a plain push would be refused.
        theirGit('reset', '-q', '--hard', 'HEAD^')
        theirGit('push', '-q', '--force')
      },
    }
  }
  return { home, root, git, doctor, commit, createColleague }
}
