/*
 * Runs real git in a temporary repository whose hooks and settings name programs that each leave a
 * trace file, and checks which of them start under `childEnvironment`. Traces are never removed,
 * so the order matters: `git status` has to come first, while the folder is still empty.
 */
import { chmodSync, mkdirSync, readdirSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { childEnvironment } from './child-environment.ts'
import { createRepository, userGit, writeFiles } from './git/git.testing.ts'

it('lets "git status" start no program of the project, and a commit run its hook and its filter', () => {
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', { 'a.txt': 'a\n', 'b.txt': 'b\n' })
  const traces = join(home, 'traces')
  mkdirSync(traces)
  const trace = (name: string) => `touch ${join(traces, name)}`
  for (const hook of ['post-index-change', 'pre-commit']) {
    writeFiles(root, { [`.git/hooks/${hook}`]: `#!/bin/sh\n${trace(hook)}\n` })
    chmodSync(join(root, '.git/hooks', hook), 0o755)
  }
  // Git adds arguments of its own to this command; the `#` makes the shell ignore them, so that
  // `touch` creates no other files.
  git('config', 'core.fsmonitor', `${trace('monitor')} #`)
  // Git would refresh its index for this file.
  utimesSync(join(root, 'a.txt'), 1, 1)
  writeFiles(root, { 'b.txt': 'changed\n' })
  const childGit = userGit(
    home,
    root,
    childEnvironment({ HOME: home }, process.env.PATH!) as Record<string, string>,
  )
  const started = () => readdirSync(traces).sort()

  expect(childGit('status', '--short')).toBe(' M b.txt\n')
  expect(started()).toEqual([])
  // Git stores what a clean filter prints, so `cat` has to pass the content on after the trace.
  git('config', 'filter.big.clean', `${trace('filter')}; cat`)
  writeFiles(root, { '.gitattributes': '*.txt filter=big\n' })
  childGit('commit', '-qam', 'Change')
  expect(started()).toEqual(['filter', 'post-index-change', 'pre-commit'])
  // The same call by the user does start it.
  git('status')
  expect(started()).toContain('monitor')
})
