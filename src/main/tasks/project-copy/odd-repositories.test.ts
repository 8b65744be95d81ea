/*
 * Takes a table of unusual repositories through a full round trip of the private copy; in many of
 * them the files on the disk differ from what git has stored. Each case starts from the same small
 * repository, which its prepare function makes odd before the first snapshot. The copy must equal
 * that snapshot and count as unchanged. Then its files grow, the change is applied to the project,
 * and the undo must bring the first snapshot back.
 */
import { chmodSync, existsSync, lstatSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { copiesFor, filesBelow } from './copies.testing.ts'

const SCRIPT = '#!/bin/sh\necho one\necho two\n'
const windows = (text: string) => text.replaceAll('\n', '\r\n')
const utf16 = (text: string) => Buffer.from(`\ufeff${text}`, 'utf16le')
const POINTER = 'version https://git-lfs.github.com/spec/v1\noid sha256:1234\nsize 4\n'

interface Place {
  home: string
  root: string
  git(...args: string[]): string
}

/** Every file with its content, and whether it can be run. */
const stateOf = (root: string) =>
  Object.entries(filesBelow(root)).map(([path, content]) => [
    path,
    content,
    (lstatSync(join(root, path)).mode & 0o111) !== 0,
  ])

const addSubmodule = ({ git }: Place, from: string, path: string) => {
  // Git refuses to clone a submodule from a local path by default, so this one command allows it.
  git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', from, path)
  git('commit', '-qm', 'Add a submodule')
}

it.each<[what: string, prepare: (place: Place) => void]>([
  [
    'core.autocrlf=true',
    ({ root, git }) => {
      git('config', '--global', 'core.autocrlf', 'true')
      writeFiles(root, { 'windows.txt': windows('one\ntwo\n') })
      git('add', '-A')
      git('commit', '-qm', 'Add a file')
    },
  ],
  [
    'core.fileMode=false',
    ({ root, git }) => {
      git('config', 'core.fileMode', 'false')
      // With core.fileMode off, git doesn't notice a chmod, so the index is told directly. The
      // file then stays executable on the disk while the commit says that it isn't.
      git('update-index', '--chmod=-x', 'run.sh')
      git('commit', '-qm', 'Lose the mode')
      chmodSync(join(root, 'run.sh'), 0o755)
    },
  ],
  [
    'attributes that convert files',
    ({ root, git }) => {
      // Git stores "mixed.txt" with plain line feeds, so a checkout could not bring back its one
      // CRLF beside one LF.
      writeFiles(root, {
        '.gitattributes':
          '* text=auto\n*.bat eol=crlf\n*.csv working-tree-encoding=UTF-16LE-BOM\n*.id ident\n',
        'start.bat': windows('one\ntwo\n'),
        'mixed.txt': 'one\r\ntwo\n',
        'table.csv': utf16('one\ntwo\n'),
        'a.id': '$Id$\n',
      })
      git('add', '-A')
      git('commit', '-qm', 'Add files')
    },
  ],
  [
    'Git LFS without its server',
    ({ root, git }) => {
      writeFiles(root, {
        '.gitattributes': '*.psd filter=lfs diff=lfs merge=lfs -text\n',
        'left-out.psd': POINTER,
      })
      git('add', '-A')
      git('commit', '-qm', 'Add a picture')
      // Like the real filter, it leaves a pointer as it is.
      const clean = "perl -0777 -pe 'tr/a-z/A-Z/ unless /^version /'"
      // The smudge program is `false`, which always fails, and the filter is required. A checkout
      // that runs it therefore fails too.
      for (const [key, value] of Object.entries({ clean, smudge: 'false', required: 'true' }))
        git('config', '--global', `filter.lfs.${key}`, value)
      // Git stores this as "A PICTURE", so the original bytes exist only on the disk.
      writeFiles(root, { 'mine.psd': 'a picture\n' })
      git('add', '-A')
      git('commit', '-qm', 'Add another')
    },
  ],
  [
    'a program of its own that encrypts files',
    ({ root, git }) => {
      // Each letter moves on by one: "abc" on the disk is stored as "bcd".
      git('config', 'filter.crypt.clean', 'tr a-z b-za')
      git('config', 'filter.crypt.smudge', 'tr b-za a-z')
      writeFiles(root, { '.gitattributes': '*.key filter=crypt\n', 'a.key': 'abc\n' })
      git('add', '-A')
      git('commit', '-qm', 'Add a key')
    },
  ],
  [
    'a sparse checkout',
    ({ root, git }) => {
      writeFiles(root, { 'app/main.ts': 'one\n', 'docs/a.md': 'one\n' })
      git('add', '-A')
      git('commit', '-qm', 'Add folders')
      // This takes "docs/a.md" off the disk but leaves it in the index. The copy must not report
      // it as deleted.
      git('sparse-checkout', 'set', 'app')
      writeFiles(root, { 'mine/new.txt': 'mine\n' })
    },
  ],
  [
    'a file whose local changes git ignores',
    ({ root, git }) => {
      // Git status stays silent about the edit below, yet the copy has to hold the edited text.
      git('update-index', '--skip-worktree', 'a.txt')
      writeFiles(root, { 'a.txt': 'my own settings\n' })
    },
  ],
  [
    "a submodule's submodule",
    (place) => {
      const { home, git } = place
      const inner = createRepository(home, 'inner', { 'inner.txt': 'one\ntwo\n' })
      const lib = createRepository(home, 'lib', { 'lib.txt': 'one\ntwo\n' })
      addSubmodule({ home, ...lib }, inner.root, 'inner')
      addSubmodule(place, lib.root, 'lib')
      // Adding "lib" doesn't check out the submodule inside it, so this fetches "inner" as well.
      git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'update', '--init', '--recursive')
    },
  ],
])('applies and undoes a change byte for byte in a repository with %s', async (_what, prepare) => {
  const home = tempFolder()
  mkdirSync(join(home, 'template'))
  const root = join(home, 'shop')
  writeFiles(root, { 'run.sh': SCRIPT, 'a.txt': 'one\ntwo\n' })
  chmodSync(join(root, 'run.sh'), 0o755)
  const git = userGit(home, root)
  git('init', '-q', '-b', 'main')
  git('add', '-A')
  git('commit', '-qm', 'Start')
  prepare({ home, root, git })
  const before = stateOf(root)
  const status = git('status', '--porcelain')
  const folder = join(home, 'tasks/task-1')
  mkdirSync(folder, { recursive: true })
  const copies = copiesFor(home)

  const workspace = await copies.createBackgroundWorkspace(root, folder)
  expect(stateOf(workspace.path)).toEqual(before)
  expect(await copies.workspaceHasChanges(workspace)).toBe(false)

  // One latin1 character stands for one byte, so any encoding survives. The UTF-16 table grows
  // from 18 to 23 bytes and is no longer valid text, which must not matter.
  const changed = Object.entries(filesBelow(workspace.path))
    .filter(([path]) => path !== '.gitattributes' && path !== '.gitmodules')
    .map(([path, content]) => [path, Buffer.from(`${content}more\n`, 'latin1')])
  writeFiles(workspace.path, { ...Object.fromEntries(changed), 'made/new.txt': 'made\n' })
  const after = stateOf(workspace.path)
  await copies.applyBackgroundWorkspace(workspace, folder)
  expect(stateOf(root)).toEqual(after)
  await copies.undoBackgroundWorkspace(workspace, folder)
  expect(stateOf(root)).toEqual(before)
  // Equal files are not enough: git must also see the same staged, changed and untracked files as
  // before.
  expect(git('status', '--porcelain')).toBe(status)
  expect(existsSync(join(folder, '.apply'))).toBe(false)
})
