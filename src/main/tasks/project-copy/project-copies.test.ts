/*
 * Runs the copies of projects against real git repositories in a temporary home folder. Most tests
 * follow one path: `setUp` makes the project and the task's folder, a copy is created, files in it
 * are changed as a task would, and the change is applied, undone, pruned or settled. What matters
 * is compared as whole file trees, with a snapshot taken before the step, so a stray write in the
 * user's project shows up as well. The copy, its base and the files kept in the task's folder
 * carry the state between the steps, so their order counts.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { SOURCES_FOLDER, type TaskWorkspace } from '../contract/project-copies.ts'
import { taskRecord } from '../records/task.testing.ts'
import { keptVersions, readVersions } from './apply/kept-versions.ts'
import { copiesFor, filesBelow } from './copies.testing.ts'
import { workspaceAfterMove } from './moved-home.ts'

const lines = (...changed: [line: number, text: string][]): string => {
  const all = Array.from({ length: 20 }, (_, at) => `line ${at + 1}`)
  for (const [line, text] of changed) all[line - 1] = text
  return `${all.join('\n')}\n`
}
/**
 * Writes one byte for each character. "ö" becomes a single byte that is not valid UTF-8, so a
 * change that passes through a decoded string would damage the file.
 */
const latin1 = (text: string) => Buffer.from(text, 'latin1')

/** A home folder with the repository "shop", and a task's folder. */
function setUp(files: Record<string, string | Buffer> = { 'a.txt': lines() }) {
  // The tasks folder lies beside the repository, not in it, so nothing that is kept for a task
  // turns up among the project's files.
  const home = tempFolder()
  const tasks = join(home, 'tasks')
  const folder = join(tasks, 'task-1')
  mkdirSync(folder, { recursive: true })
  const copies = copiesFor(home)
  const repository = createRepository(home, 'shop', files)
  /** Removes the finished task's copy, as the next start would. */
  const prune = (workspace: TaskWorkspace) => {
    // Pruning is handed just the tasks folder and the task records, so it has to learn of the
    // workspace from this file. A test can pass an altered workspace to see how pruning deals with
    // it.
    writeFileSync(join(folder, 'state.json'), JSON.stringify({ workspace }))
    return copies.pruneBackgroundWorkspaces(tasks, [
      taskRecord('task-1', { status: 'completed', applied: true }),
    ])
  }
  return { home, folder, copies, prune, ...repository }
}

it('carries every kind of file through a copy, its patch, an apply and an undo, whatever git settings the user has', async () => {
  // Has zero bytes, a byte that is invalid in UTF-8 and both line ending characters, so any
  // treatment as text would show.
  const binary = Buffer.from([0, 1, 2, 255, 0, 10, 13, 0])
  const { home, root, git, folder, copies } = setUp({
    'Übung (1).txt': lines(),
    'quote"tab\t.txt': lines(),
    'pages/[id].tsx': lines(),
    'logo.bin': binary,
    'alt.txt': latin1(lines([3, 'Größe'])),
    'windows.txt': lines().replaceAll('\n', '\r\n'),
    'start.bat': lines().replaceAll('\n', '\r\n'),
    'spaces.txt': lines([2, 'trailing  ']),
    'secret.md': lines(),
    'gone.txt': 'gone\n',
    'old name.txt': lines([1, 'a name']),
    tool: 'a file\n',
    '.gitattributes': '*.md diff=upper\nwindows.txt eol=crlf\n',
  })
  // The link is committed on its own because `setUp` writes plain files.
  symlinkSync('alt.txt', join(root, 'link'))
  git('add', 'link')
  git('commit', '-qm', 'Add a link')
  // Each setting would spoil a patch if it got through: no `a/` and `b/` prefixes, no context
  // lines, converted text, colour codes, trailing spaces removed, or escaped names.
  for (const [key, value] of Object.entries({
    'diff.noprefix': 'true',
    'diff.context': '0',
    'diff.upper.textconv': 'tr a-z A-Z <',
    'color.ui': 'always',
    'apply.whitespace': 'fix',
    'core.quotePath': 'true',
  }))
    git('config', '--global', key, value)
  // A committed file gives way to a folder of the same name. The old file must go before the new
  // one can be written, both in the copy and when a patch is applied.
  unlinkSync(join(root, 'tool'))
  writeFiles(root, {
    'Übung (1).txt': lines([1, 'my edit']),
    'new.txt': 'my new file\n',
    'tool/run.txt': 'a folder now\n',
  })
  // Taken after the user's uncommitted edits, because those belong to the state that the copy
  // starts from and that an undo must bring back.
  const before = filesBelow(root)

  const workspace = await copies.createBackgroundWorkspace(root, folder)
  expect(workspace.contract).toMatchObject({ kind: 'git', source: root, includesUncommitted: true })
  expect(filesBelow(workspace.path)).toEqual(before)
  // The user's own edits are part of the base, so a fresh copy counts as unchanged.
  expect(await copies.workspaceHasChanges(workspace)).toBe(false)

  const { path } = workspace
  writeFiles(path, {
    'Übung (1).txt': lines([1, 'my edit'], [10, 'ändern']),
    'quote"tab\t.txt': lines([2, 'changed']),
    'pages/[id].tsx': lines([2, 'changed']),
    'logo.bin': Buffer.concat([binary, binary]),
    'alt.txt': latin1(lines([3, 'Größe'], [4, 'Maß'])),
    'windows.txt': lines([5, 'changed']).replaceAll('\n', '\r\n'),
    'start.bat': lines([5, 'changed']).replaceAll('\n', '\r\n'),
    'spaces.txt': lines([2, 'trailing  '], [3, 'more  ']),
    'secret.md': lines([1, 'changed']),
    'tief/neü.txt': 'new\n',
  })
  // Together with the edits above, this covers a deletion, a link with a new target and a rename.
  unlinkSync(join(path, 'gone.txt'))
  unlinkSync(join(path, 'link'))
  symlinkSync('logo.bin', join(path, 'link'))
  renameSync(join(path, 'old name.txt'), join(path, 'new name.txt'))
  const after = filesBelow(path)
  expect(await copies.workspaceHasChanges(workspace)).toBe(true)
  const patch = readFileSync(await copies.workspaceDiff(workspace, folder), 'utf8')
  // The removed line stands directly before the added one, with no colour codes between them and
  // the umlaut intact.
  expect(patch).toContain('-line 10\n+ändern')
  // What the user had not committed must not appear as the task's work, or applying the patch
  // would add it a second time.
  expect(patch).not.toMatch(/my edit\n\+|my new file/)
  // Asking for the patch leaves the project as it was.
  expect(filesBelow(root)).toEqual(before)

  expect(await copies.applyBackgroundWorkspace(workspace, folder)).toEqual({ openIn: [] })
  expect(filesBelow(root)).toEqual(after)
  // `merged` is empty because the user has edited nothing since the apply, so each file can simply
  // go back.
  expect(await copies.undoBackgroundWorkspace(workspace, folder)).toEqual({ merged: [] })
  expect(filesBelow(root)).toEqual(before)
  expect(existsSync(join(home, 'tasks/task-1/.undo-merge'))).toBe(false)
})

it('undoes a change after the copy is gone, and keeps what the user has edited since', async () => {
  // The first file is in Latin-1 and has an umlaut in its name too, so the merge further down must
  // keep both the bytes and the path.
  const { root, folder, copies, prune } = setUp({
    'Größe.txt': latin1(lines([1, 'Maß'])),
    'b.txt': lines(),
    tool: 'a file\n',
  })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  unlinkSync(join(workspace.path, 'tool'))
  writeFiles(workspace.path, { 'tool/run.txt': 'a folder now\n' })
  writeFiles(workspace.path, { 'Größe.txt': latin1(lines([1, 'Maß'], [4, 'task'])), 'added/c.txt': 'task\n' })
  // The apply has to come before the pruning: afterwards the copy is gone, and the undo depends on
  // what the task's folder holds.
  await copies.applyBackgroundWorkspace(workspace, folder)
  expect(await prune(workspace)).toEqual([{ id: 'task-1', patch: join(folder, 'changes.patch') }])
  expect(existsSync(workspace.path)).toBe(false)

  writeFileSync(join(root, 'Größe.txt'), latin1(lines([1, 'Maß'], [4, 'task'], [6, 'für mich'])))
  expect(await copies.undoBackgroundWorkspace(workspace, folder)).toEqual({ merged: ['Größe.txt'] })
  expect(filesBelow(root)).toEqual({
    'Größe.txt': lines([1, 'Maß'], [6, 'für mich']),
    'b.txt': lines(),
    tool: 'a file\n',
  })
  // `filesBelow` reports files, so the folder that the task added needs a check of its own: it
  // must not stay behind empty.
  expect(existsSync(join(root, 'added'))).toBe(false)
})

it.each([
  ['the same line', { 'a.txt': lines([4, 'mine']) }, /changed the same lines the task changed in a\.txt/],
  ['a file that the task added', { 'new.txt': 'mine\n' }, /new\.txt was added, deleted or renamed/],
])('undoes nothing when the user has edited %s since', async (_what, edit, message) => {
  const { root, folder, copies } = setUp({ 'a.txt': lines(), 'b.txt': lines() })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, {
    'a.txt': lines([4, 'task']),
    'b.txt': lines([4, 'task']),
    'new.txt': 'task\n',
  })
  await copies.applyBackgroundWorkspace(workspace, folder)
  writeFiles(root, edit)
  // Holds the task's version of `b.txt`, which the user did not touch. It must stay applied, since
  // an undo takes back the whole change or nothing.
  const before = filesBelow(root)
  await expect(copies.undoBackgroundWorkspace(workspace, folder)).rejects.toThrow(message)
  expect(filesBelow(root)).toEqual(before)
})

it('shows both versions and writes nothing when the user has changed the same lines', async () => {
  const { root, folder, copies } = setUp({ 'pages/[id].tsx': lines(), 'b.txt': lines() })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  // In a patch the added line `++task` reads `+++task`, much like the header of a file, so a
  // reader of patches must not mistake it for one. The brackets in the path would be a pattern to
  // git if it were not taken literally.
  writeFiles(workspace.path, { 'pages/[id].tsx': lines([4, '++task']), 'b.txt': lines([4, 'task']) })
  writeFiles(root, { 'pages/[id].tsx': lines([4, 'mine']) })
  const before = filesBelow(root)
  await expect(copies.applyBackgroundWorkspace(workspace, folder)).rejects.toMatchObject({
    name: 'WorkspaceConflictError',
    files: [{ path: 'pages/[id].tsx', yours: expect.stringContaining('\nmine\n'), task: '++task' }],
  })
  // The change to `b.txt` would have fitted, but one conflict holds back the whole change.
  expect(filesBelow(root)).toEqual(before)
  // Without this file nothing claims later that the change was applied.
  expect(existsSync(join(folder, 'applied.patch'))).toBe(false)
})

it('changes nothing behind a link that the user has put in the place of a folder', async () => {
  const { home, root, folder, copies } = setUp({ 'notes/a.txt': 'one\n' })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, { 'notes/a.txt': 'task\n' })
  // The file behind the link still has the text that the task started from, so the patch would fit
  // it. The link alone is the reason to refuse: the write would land outside the project.
  renameSync(join(root, 'notes'), join(home, 'elsewhere'))
  symlinkSync(join(home, 'elsewhere'), join(root, 'notes'))
  await expect(copies.applyBackgroundWorkspace(workspace, folder)).rejects.toMatchObject({
    name: 'WorkspaceConflictError',
    files: [{ path: 'notes/a.txt' }],
  })
  expect(readFileSync(join(home, 'elsewhere/a.txt'), 'utf8')).toBe('one\n')
})

it('puts the project back when a file cannot be written', async () => {
  const { home, root, folder } = setUp({ 'a.txt': lines(), 'b.txt': lines() })
  const runGit = runGitOf(home)
  const copies = copiesFor(home, {
    // Steps in at the real apply and lets the run with `--check` pass. A folder made any earlier
    // would be found by that check, and the failure halfway through would not be reached.
    async runGit(cwd, args, options) {
      // The user makes a folder with the name of the task's new file, after the check.
      if (args[0] === 'apply' && !args.includes('--check')) writeFiles(root, { 'new.txt/mine.txt': 'mine' })
      return runGit(cwd, args, options)
    },
  })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']), 'new.txt': 'task\n' })
  await expect(copies.applyBackgroundWorkspace(workspace, folder)).rejects.toThrow('Not applied: ')
  // `a.txt` has its old text again, and the user's folder that was in the way is still there.
  expect(filesBelow(root)).toEqual({ 'a.txt': lines(), 'b.txt': lines(), 'new.txt/mine.txt': 'mine' })
})

it('leaves blocked folders and keys out of the copy of a repository, and in the project', async () => {
  const { home, root, folder } = setUp({ 'a.txt': lines(), 'private/pin.txt': '1234' })
  // One file for each rule: a key, a new file in the blocked folder, a file in a nested
  // repository, and a plain untracked file that should be copied.
  writeFiles(root, { 'server.pem': 'key', 'private/new.txt': '1', 'other/b.txt': 'b', 'notes.txt': 'mine' })
  userGit(home, join(root, 'other'))('init', '-q')
  const before = filesBelow(root)
  const copies = copiesFor(home, { blocked: [join(root, 'private')] })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  // `private/pin.txt` is missing although it is committed, so blocking holds for tracked files
  // too.
  expect(Object.keys(filesBelow(workspace.path))).toEqual(['a.txt', 'notes.txt'])
  expect(workspace.contract?.note).toMatch(/repositories of their own: other\.$/)
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']) })
  await copies.applyBackgroundWorkspace(workspace, folder)
  // What was left out of the copy must not be taken for deleted by the task, or the apply would
  // remove it from the project.
  expect(filesBelow(root)).toEqual({ ...before, 'a.txt': lines([4, 'task']) })
})

it('copies and changes nothing of a project in a blocked folder, also through a link', async () => {
  const { home, root, folder, copies } = setUp({ 'pin.txt': '1234' })
  const link = join(home, 'link')
  // The link has a path that is not blocked itself, so the refusal depends on where it leads.
  symlinkSync(root, link)
  const afterBlock = copiesFor(home, { blocked: [root] })
  for (const path of [root, link])
    await expect(afterBlock.createBackgroundWorkspace(path, folder)).rejects.toThrow('folder is blocked')
  // The refusal comes before a checkout is made.
  expect(existsSync(join(folder, 'checkout'))).toBe(false)

  // This copy is made without the block, which stands for a folder that the user blocks while the
  // task is at work. The apply has to ask again.
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, { 'pin.txt': '4321' })
  await expect(afterBlock.applyBackgroundWorkspace(workspace, folder)).rejects.toThrow('folder is blocked')
  expect(filesBelow(root)).toEqual({ 'pin.txt': '1234' })
})

it('copies a plain folder without keys, links and what can be installed again', async () => {
  const { home, folder, copies } = setUp()
  const source = join(home, 'notes')
  // The nested `.git` is left out while `inner/b.txt` is kept. The video is the one file whose
  // absence the contract reports, with its size and a reason.
  writeFiles(source, {
    'a.txt': lines().replaceAll('\n', '\r\n'),
    '.env': 'TOKEN=1',
    id_rsa: 'key',
    'node_modules/x/index.js': '1',
    'inner/.git/HEAD': 'ref: refs/heads/main',
    'inner/b.txt': 'b\n',
    'video.mp4': Buffer.alloc(20_000_001),
  })
  symlinkSync('a.txt', join(source, 'link'))
  // With this setting git would turn CRLF into LF when it stores a file. The fresh copy must still
  // count as unchanged, and the applied file must keep its CRLF endings.
  userGit(home, home)('config', '--global', 'core.autocrlf', 'true')
  const workspace = await copies.createBackgroundWorkspace(source, folder)
  expect(workspace.contract).toEqual({
    kind: 'folder',
    source,
    skipped: [{ path: 'video.mp4', bytes: 20_000_001, reason: 'too-large' }],
    dependencies: 'linked',
  })
  expect(Object.keys(filesBelow(workspace.path))).toEqual(['.env', 'a.txt', 'inner/b.txt'])
  expect(await copies.workspaceHasChanges(workspace)).toBe(false)
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']).replaceAll('\n', '\r\n'), 'inner/b.txt': 'c\n' })
  await copies.applyBackgroundWorkspace(workspace, folder)
  // Compares just these files, because the source still has the key, the video and the others that
  // were not copied.
  expect(filesBelow(source)).toMatchObject({
    'a.txt': lines([4, 'task']).replaceAll('\n', '\r\n'),
    'inner/b.txt': 'c\n',
  })
})

it('leaves out of the changes what Jarn puts into the copy', async () => {
  const { root, folder, copies } = setUp({
    'package.json': '{}',
    '.gitignore': '.env\n',
    'packages/web/a.txt': lines(),
    'packages/api/a.txt': lines(),
  })
  // `.gitignore` names `.env` but not `.env.local`, so ignoring alone does not explain why that
  // one stays out of the changes.
  writeFiles(root, {
    'packages/api/.env': 'TOKEN=4',
    'packages/api/node_modules/x/index.js': '1',
    '.env': 'TOKEN=1',
    'packages/web/.env': 'TOKEN=3',
    'packages/web/.env.local': 'TOKEN=2',
    'node_modules/x/index.js': '1',
  })
  const whole = await copies.createBackgroundWorkspace(root, folder)
  expect(readFileSync(join(whole.path, 'packages/api/.env'), 'utf8')).toBe('TOKEN=4')
  expect(await copies.workspaceHasChanges(whole)).toBe(false)
  // The project is now a folder inside the repository. `workspace.path` therefore points into the
  // checkout at `packages/web`, while the checks below look at the checkout's root.
  const workspace = await copies.createBackgroundWorkspace(join(root, 'packages/web'), folder)
  expect(workspace.contract).toMatchObject({ dependencies: 'linked' })
  // Sources that are put into the copy for the task are not its work, so the patch must stay
  // empty.
  writeFiles(workspace.path, { [`${SOURCES_FOLDER}/brief.pdf`]: 'brief' })
  expect(readFileSync(join(workspace.path, '.env.local'), 'utf8')).toBe('TOKEN=2')
  expect(await copies.workspaceHasChanges(workspace)).toBe(false)
  expect(readFileSync(await copies.workspaceDiff(workspace, folder), 'utf8')).toBe('')

  // Both lie outside `packages/web`, yet they are linked, as the checkout holds the whole
  // repository.
  const linked = ['node_modules', 'packages/api/node_modules']
  for (const name of linked) expect(lstatSync(join(folder, 'checkout', name)).isSymbolicLink()).toBe(true)
  // Up to here a write below `node_modules` would go through the link into the user's project.
  // After this call the copy has folders of its own, and the project still reads "1".
  await copies.ownDependencies(workspace)
  for (const name of linked) {
    writeFiles(join(folder, 'checkout', name), { 'x/index.js': '2' })
    expect(readFileSync(join(root, name, 'x/index.js'), 'utf8')).toBe('1')
  }
})

it("keeps what a task does with git away from the user's repository", async () => {
  const { home, root, git, folder, copies } = setUp({ 'a.txt': lines(), '.gitattributes': '*.txt -text\n' })
  git('branch', 'feature/x')
  git('tag', 'v1')
  git('config', 'user.email', 'ada@shop.example')
  git('config', 'branch.main.description', 'A "quoted" \\ text')
  git('remote', 'add', 'origin', 'https://example.com/shop.git')
  // Makes the remote's refs by hand, so the test needs no network.
  git('update-ref', 'refs/remotes/origin/main', 'HEAD')
  git('symbolic-ref', 'refs/remotes/origin/HEAD', 'refs/remotes/origin/main')
  // The exclude file is no part of any commit, so the copy has to take it over separately. The
  // edit of `a.txt` goes into the stash on the next line.
  writeFiles(root, { '.git/info/exclude': 'mine.log\n', 'a.txt': lines([2, 'stashed']) })
  git('stash')
  // The refs, the local settings and the stash are what a worktree would share with its
  // repository, so a leak would show here.
  const state = () => [git('for-each-ref'), git('config', '--list', '--local'), git('stash', 'list')]
  const before = state()

  const workspace = await copies.createBackgroundWorkspace(root, folder)
  const own = userGit(home, workspace.path)
  expect(own('branch', '--all', '--format=%(refname)').trim().split('\n')).toEqual(
    expect.arrayContaining(['refs/heads/feature/x', 'refs/heads/main', 'refs/remotes/origin/HEAD']),
  )
  expect(own('log', '--format=%s', 'v1').trim()).toBe('Start')
  expect(own('config', 'branch.main.description').trim()).toBe('A "quoted" \\ text')
  expect(own('config', '--list', '--local')).not.toContain('credential.helper')
  expect(own('remote', 'get-url', 'origin').trim()).toBe('https://example.com/shop.git')
  // `mine.log` is ignored by the user's exclude file, so it must not reach the project in the end.
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']), 'mine.log': '1' })
  own('stash')
  own('stash', 'pop')
  // Git does not delete the branch that is checked out, so the task leaves `main` before it
  // removes it below.
  own('checkout', '-q', '-b', 'task')
  // Once committed, the change no longer shows against the copy's own HEAD. It can be found only
  // by comparing with the base.
  own('commit', '-qam', 'Change')
  own('branch', '-D', 'main')
  own('branch', '-m', 'feature/x', 'y')
  own('tag', 'v2')
  own('config', 'user.email', 'worker@example.com')
  own('gc', '-q')

  // Drops the objects that nothing in the user's repository refers to. The apply afterwards must
  // still find all it needs.
  git('gc', '-q', '--prune=now')
  expect(state()).toEqual(before)
  await copies.applyBackgroundWorkspace(workspace, folder)
  expect(filesBelow(root)).toMatchObject({ 'a.txt': lines([4, 'task']) })
  expect(existsSync(join(root, 'mine.log'))).toBe(false)
})

it('applies changes inside a submodule, and in repositories that the task made', async () => {
  const { home, root, git, folder, copies } = setUp()
  createRepository(home, 'lib', { 'lib.txt': lines() })
  // Git refuses to clone a submodule from a local path by default, so the test allows it for this
  // one command.
  git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', join(home, 'lib'), 'vendor/lib')
  git('commit', '-qm', 'Add the library')
  writeFiles(root, { 'vendor/lib/lib.txt': lines([9, 'mine']) })
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  expect(workspace.contract?.includesUncommitted).toBe(true)
  expect(await copies.workspaceHasChanges(workspace)).toBe(false)
  writeFiles(workspace.path, {
    'vendor/lib/lib.txt': lines([4, 'task'], [9, 'mine']),
    'app/main.ts': 'made\n',
  })
  // `app` has no commit and `tool` has one. Git does not track the files of a nested repository in
  // the outer one, and records at most its commit, so both need their files collected from within.
  userGit(home, join(workspace.path, 'app'))('init', '-q')
  writeFiles(workspace.path, { 'tool/main.ts': 'made\n' })
  const tool = userGit(home, join(workspace.path, 'tool'))
  tool('init', '-q')
  tool('add', '-A')
  tool('commit', '-qm', 'Start')
  expect(await copies.workspaceHasChanges(workspace)).toBe(true)
  await copies.applyBackgroundWorkspace(workspace, folder)
  expect(filesBelow(root)).toMatchObject({
    'vendor/lib/lib.txt': lines([4, 'task'], [9, 'mine']),
    'app/main.ts': 'made\n',
    'tool/main.ts': 'made\n',
  })

  // Blocking the parent folder also keeps out a submodule below it.
  const others = copiesFor(home, { blocked: [join(root, 'vendor')] })
  const { path } = await others.createBackgroundWorkspace(root, join(home, 'tasks/task-2'))
  expect(existsSync(join(path, 'vendor'))).toBe(false)
})

it("starts no program that the repository's settings name for its worktrees", async () => {
  const { home, root, git, folder, copies } = setUp({
    'a.txt': lines(),
    '.gitattributes': '*.txt filter=spy\n',
  })
  // The filter hands the text on through `cat`, so `a.txt` would look right even if the program
  // ran. Only the file `started` gives it away.
  writeFiles(root, { '.git/more': `[filter "spy"]\nsmudge = touch ${home}/started; cat\n` })
  // The condition matches a git folder below `worktrees`. The filter is thus off in the repository
  // itself and would come on if git checked the files out in a worktree of it.
  git('config', 'includeIf.gitdir:**/worktrees/**.path', 'more')
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  expect(filesBelow(workspace.path)['a.txt']).toBe(lines())
  expect(existsSync(join(home, 'started'))).toBe(false)
})

describe('after a crash', () => {
  async function applied() {
    const files = {
      'a.txt': lines(),
      'b.txt': lines(),
      'c.txt': lines(),
      'd.txt': lines(),
      'gone.txt': 'mine',
    }
    const all = setUp(files)
    const { root, folder, copies } = all
    const workspace = await copies.createBackgroundWorkspace(root, folder)
    const settle = (action: 'apply' | 'undo') => copies.settle(workspace, folder, action)
    // Before any apply there is nothing to settle.
    expect(await settle('apply')).toMatchObject({ applied: false })
    const changed = Object.fromEntries(
      ['a.txt', 'b.txt', 'c.txt', 'd.txt', 'new.txt'].map((name) => [name, lines([4, 'task'])]),
    )
    writeFiles(workspace.path, changed)
    unlinkSync(join(workspace.path, 'gone.txt'))
    await copies.applyBackgroundWorkspace(workspace, folder)
    return { ...all, workspace, settle, files, changed }
  }

  it('takes back an apply that was cut off, and leaves what the user has edited since', async () => {
    const { root, settle, files, changed } = await applied()
    // A complete apply is recognised as such and left in place.
    expect(await settle('apply')).toMatchObject({ applied: true })
    expect(filesBelow(root)).toEqual(changed)
    writeFiles(root, {
      'a.txt': lines(),
      'b.txt': lines([4, 'task']).slice(0, 30),
      'd.txt': lines([4, 'mine']),
    })
    expect(await settle('apply')).toEqual({
      applied: false,
      note: expect.stringContaining('Compare d.txt with'),
    })
    // Half-written and finished files both go back, while `d.txt` matches neither version and is
    // left for the user to compare.
    expect(filesBelow(root)).toEqual({ ...files, 'd.txt': lines([4, 'mine']) })
  })

  it('finishes an undo that was cut off, from the files that were kept before it', async () => {
    const { root, folder, copies, workspace, settle, files, changed } = await applied()
    // No undo has begun, so the change still counts as applied.
    expect(await settle('undo')).toMatchObject({ applied: true })
    expect(filesBelow(root)).toEqual(changed)
    // `gone.txt` is added by hand since `changed` lists the files that exist after the task, and
    // this one was deleted.
    const paths = [...Object.keys(changed), 'gone.txt']
    const before = await readVersions(
      folder,
      paths.map((path) => `applied-files/before/${path}`),
    )
    // Gives the versions the same keys as the project's files, without the folder in front, so
    // that `keep` gets matching paths for now and next.
    const next = new Map(paths.map((path) => [path, before.get(`applied-files/before/${path}`)!]))
    // Records the undo before a file changes, which is what allows it to be finished after a
    // crash.
    await keptVersions(folder, 'undo').keep(await readVersions(root, paths), next)
    // An undo that stopped midway: `a.txt` is done, `b.txt` is cut off, `c.txt` is empty and
    // `d.txt` is missing. `new.txt` and `gone.txt` have not been handled yet.
    writeFiles(root, { 'a.txt': lines(), 'b.txt': lines().slice(0, 30), 'c.txt': '' })
    unlinkSync(join(root, 'd.txt'))
    expect(await settle('undo')).toEqual({
      applied: false,
      note: 'Jarn closed while it undid these changes, and has finished that now. Your project is as it was before the task.',
    })
    // An undo is carried to its end, whereas an apply that was cut off is taken back. Both lead to
    // the project as it was before the task.
    expect(filesBelow(root)).toEqual(files)
    expect(await settle('undo')).toMatchObject({ applied: false })
    // The finished undo leaves nothing behind that would stop the same change from being applied
    // again.
    await copies.applyBackgroundWorkspace(workspace, folder)
    expect(filesBelow(root)).toEqual(changed)
  })
})

it('applies a change once, and undoes one whose files an earlier version of Jarn did not keep', async () => {
  const { root, folder, copies } = setUp()
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']), 'new.txt': 'task\n' })
  await copies.applyBackgroundWorkspace(workspace, folder)
  // A second apply succeeds without doing anything, as the kept files show that the change is in
  // the project.
  expect(await copies.applyBackgroundWorkspace(workspace, folder)).toEqual({ openIn: [] })
  // Without the kept files a repeated apply is refused, and the undo has to manage without them.
  rmSync(join(folder, 'applied-files'), { recursive: true })
  await expect(copies.applyBackgroundWorkspace(workspace, folder)).rejects.toThrow(
    'your project has these changes already',
  )
  await copies.undoBackgroundWorkspace(workspace, folder)
  expect(filesBelow(root)).toEqual({ 'a.txt': lines() })
})

it('keeps a copy whose changes cannot be saved', async () => {
  const { root, folder, copies, prune } = setUp()
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  writeFiles(workspace.path, { 'a.txt': 'task\n' })
  // The altered base has the form of a commit id but names no commit here, so no patch can be
  // written. Removing the copy would then lose the task's work.
  expect(await prune({ ...workspace, base: '1'.repeat(40) })).toEqual([])
  expect(readFileSync(join(workspace.path, 'a.txt'), 'utf8')).toBe('task\n')
})

it('finds a repository that was renamed, and says how far it has moved on', async () => {
  const { home, root, git, folder, copies } = setUp()
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  // Null means that the project is still where the workspace says.
  expect(await copies.relocateSourceRoot(workspace)).toBeNull()
  writeFiles(workspace.path, { 'a.txt': lines([4, 'task']) })
  writeFiles(root, { 'a.txt': lines([4, 'mine']) })
  git('commit', '-qam', 'Mine')
  const moved = join(home, 'store')
  renameSync(root, moved)
  // The methods are called apart from their object, so they must not depend on `this`.
  for (const needsProject of [copies.workspaceDiff, copies.applyBackgroundWorkspace])
    await expect(needsProject(workspace, folder)).rejects.toThrow('Your project is not in')
  const found = await copies.relocateSourceRoot(workspace)
  expect(found).toMatchObject({ sourceRoot: moved, sourcePath: moved, contract: { source: moved } })
  expect(await copies.baseFreshness(found!, folder)).toMatch(
    /^Your project moved on by 1 commit .* no longer apply/,
  )
  // A base that cannot be found leads to a note, not to an error.
  expect(await copies.baseFreshness({ ...found!, base: '1'.repeat(40) }, folder)).toMatch(
    /could not be checked\.$/,
  )
  // Puts the old text back without a commit. The apply looks at the files as they are now, so it
  // fits again although the history has moved on.
  writeFiles(moved, { 'a.txt': lines() })
  await copies.applyBackgroundWorkspace(found!, folder)
  expect(await copies.baseFreshness(found!, folder)).toBe('')
})

it.each(['git', 'folder'])(
  'applies a change of a %s project after the home folder got another name',
  async (kind) => {
    const { home, root, folder, copies } = setUp()
    // Without `.git` the same files are a plain folder, which has no repository to recognise it
    // by.
    if (kind === 'folder') rmSync(join(root, '.git'), { recursive: true })
    const workspace = await copies.createBackgroundWorkspace(root, folder)
    writeFiles(workspace.path, { 'a.txt': lines([4, 'task']) })
    const newHome = `${home}-new`
    renameSync(home, newHome)
    // The rename made the task's own paths stale as well as the project's. The copy's place is
    // corrected first, and then the project is looked for.
    const moved = workspaceAfterMove(join(newHome, 'tasks/task-1'), workspace)
    const found = (await copies.relocateSourceRoot(moved))!
    expect(found).toMatchObject({ sourceRoot: join(newHome, 'shop'), sourcePath: join(newHome, 'shop') })
    expect(found.movedFrom).toBeUndefined()
    // `copies` was made for the old home folder, so the apply uses one for the new name.
    await copiesFor(newHome).applyBackgroundWorkspace(found, join(newHome, 'tasks/task-1'))
    expect(filesBelow(join(newHome, 'shop'))).toEqual({ 'a.txt': lines([4, 'task']) })
  },
)

it("copies only the project's folder when the home folder is a repository", async () => {
  const { home, folder, copies } = setUp()
  // `site` is never committed and `private.txt` is, so the copy must take in the untracked project
  // and leave out the rest of the repository around it.
  writeFiles(home, { 'private.txt': 'mine', 'site/index.html': '<p>' })
  const git = userGit(home, home)
  git('init', '-q')
  git('add', 'private.txt')
  git('commit', '-qm', 'Start')
  const workspace = await copies.createBackgroundWorkspace(join(home, 'site'), folder)
  expect(filesBelow(workspace.path)).toEqual({ 'index.html': '<p>' })
  writeFiles(workspace.path, { 'index.html': '<b>' })
  await copies.applyBackgroundWorkspace(workspace, folder)
  expect(filesBelow(join(home, 'site'))).toEqual({ 'index.html': '<b>' })
})
