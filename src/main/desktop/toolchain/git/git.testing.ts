import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { runTool } from '../../../../platform/run-tool.ts'
import { childEnvironment } from '../child-environment.ts'
import { createRunGit, type RunGit } from './run-git.ts'

/** Apple's git has a settings file of its own, whose entries it lists like this. */
const APPLE_SETTINGS = 'unknown\0credential.helper\nosxkeychain\0'

/** The runner over the real git, for a user whose home folder this is. It lists settings as Apple's git does. */
export const runGitOf = (home: string): RunGit =>
  createRunGit({
    os: {
      async run(tool, args, options) {
        // A busy machine must fail no test.
        const result = await runTool(tool, args, { ...options, timeoutMs: 120_000 })
        return args.includes('--show-scope') ? { ...result, stdout: APPLE_SETTINGS + result.stdout } : result
      },
    },
    toolchain: {
      primeLoginPath: async () => {},
      resolveExecutable: (command) => command,
      backgroundEnvironment: () => childEnvironment({ HOME: home }, process.env.PATH!),
    },
  })

export function writeFiles(root: string, files: Record<string, string | Buffer>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), content)
  }
}

/** Runs git as the user would in their own terminal. */
export function userGit(home: string, cwd: string, variables: Record<string, string> = {}) {
  const env = {
    PATH: process.env.PATH,
    HOME: home,
    GIT_AUTHOR_NAME: 'Ada',
    GIT_AUTHOR_EMAIL: 'ada@example.com',
    GIT_COMMITTER_NAME: 'Ada',
    GIT_COMMITTER_EMAIL: 'ada@example.com',
    ...variables,
  }
  return (...args: string[]) => execFileSync('git', args, { cwd, env, encoding: 'utf8', stdio: 'pipe' })
}

/** A repository with one commit of these files, and the user's git in it. */
export function createRepository(home: string, name: string, files: Record<string, string | Buffer>) {
  const root = join(home, name)
  mkdirSync(root, { recursive: true })
  writeFiles(root, files)
  const git = userGit(home, root)
  git('init', '-q', '-b', 'main')
  git('add', '-A')
  git('commit', '-q', '--allow-empty', '-m', 'Start')
  return { root, git }
}
