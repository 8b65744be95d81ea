/*
 * Plays a task and a user who change the same project, then checks what an apply, an undo or a
 * clash leaves on the disk. `changedBy` commits the starting files, makes the private copy and
 * lets the task edit it. The test then edits `root` as the user, so the starting files are what
 * both sides have in common. Most checks compare all files below a folder, which also catches
 * files that should not be there. The later groups cover work that goes on after a clash, a save
 * during an apply and the notes about packages.
 */
import { chmodSync, lstatSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import {
  createRepository,
  runGitOf,
  userGit,
  writeFiles,
} from '../../../desktop/toolchain/git/git.testing.ts'
import { copiesFor, filesBelow } from '../copies.testing.ts'

const lines = (...changed: [line: number, text: string][]): string => {
  const all = Array.from({ length: 20 }, (_, at) => `line ${at + 1}`)
  for (const [line, text] of changed) all[line - 1] = text
  return `${all.join('\n')}\n`
}
/**
 * The zero bytes make git take it for a binary file, which it can't merge line by line. The `\0`
 * in the other pictures does the same.
 */
const PICTURE = Buffer.from([0, 1, 2, 255, 0, 10, 13, 0])
/**
 * It has a single `1`, so `replace('1', '2')` changes the returned value and nothing else.
 */
const MOVED = 'function price() {\n  a()\n  b()\n  return 1\n  c()\n  d()\n}\n'

/** A task has changed files of the repository "shop". */
async function changedBy(
  files: Record<string, string | Buffer>,
  task: (copy: string) => void,
  options?: Parameters<typeof copiesFor>[1],
) {
  const home = tempFolder()
  const folder = join(home, 'tasks/task-1')
  mkdirSync(folder, { recursive: true })
  const { root, git } = createRepository(home, 'shop', files)
  const copies = copiesFor(home, options)
  // The copy is made before either side edits. A change to `root` ahead of this call would become
  // part of what the task found.
  const workspace = await copies.createBackgroundWorkspace(root, folder)
  task(workspace.path)
  return {
    home,
    root,
    git,
    folder,
    workspace,
    copies,
    apply: () => copies.applyBackgroundWorkspace(workspace, folder),
    undo: () => copies.undoBackgroundWorkspace(workspace, folder),
    note: () => copies.baseFreshness(workspace, folder),
  }
}

// One file for each kind of change: lines near each other, a file only the task touched, a rename,
// a mode, a moved function and a new file.
it('merges a change with what the user has written next to it, and undoes it byte for byte', async () => {
  const files = {
    'a.txt': lines(),
    'b.txt': lines(),
    'old.txt': lines([1, 'a name']),
    'run.sh': lines(),
    'moved.ts': `${lines()}${MOVED}${lines()}`,
  }
  const { root, git, folder, apply, undo, note } = await changedBy(files, (copy) => {
    writeFiles(copy, {
      'a.txt': lines([7, 'task']),
      'b.txt': lines([4, 'task']),
      'old.txt': lines([1, 'a name'], [9, 'task']),
      'run.sh': lines([9, 'task']),
      'moved.ts': `${lines()}${MOVED.replace('1', '2')}${lines()}`,
      'new.txt': 'task\n',
    })
    renameSync(join(copy, 'old.txt'), join(copy, 'new name.txt'))
    chmodSync(join(copy, 'run.sh'), 0o755)
  })
  // In `moved.ts` the user has moved the function from the middle to the top. The task's `return
  // 2` must follow it there, although the lines around it are now different.
  writeFiles(root, {
    'a.txt': `mine\n${lines([5, 'mine'])}`,
    'old.txt': lines([1, 'a name'], [7, 'mine']),
    'run.sh': lines([7, 'mine']),
    'moved.ts': `${MOVED}${lines()}${lines()}`,
  })
  chmodSync(join(root, 'run.sh'), 0o640)
  git('commit', '-qam', 'Mine')
  const before = filesBelow(root)
  expect(await note()).toContain("the task's changes still apply cleanly")
  expect(await apply()).toEqual({ openIn: [] })
  const applied = {
    'a.txt': `mine\n${lines([5, 'mine'], [7, 'task'])}`,
    'b.txt': lines([4, 'task']),
    'moved.ts': `${MOVED.replace('1', '2')}${lines()}${lines()}`,
    'new name.txt': lines([1, 'a name'], [7, 'mine'], [9, 'task']),
    'new.txt': 'task\n',
    'run.sh': lines([7, 'mine'], [9, 'task']),
  }
  expect(filesBelow(root)).toEqual(applied)
  // The user's 0640 gains execution only for those who may read, which gives 0750. Taking over the
  // task's 0755 would open the file to others.
  expect(lstatSync(join(root, 'run.sh')).mode & 0o777).toBe(0o750)
  expect(await note()).toBe('')

  // Jarn ended before it noted that the changes are applied.
  expect(await apply()).toEqual({ openIn: [] })
  expect(filesBelow(root)).toEqual(applied)
  // The project now differs from the files kept at the apply, so the shortcut for a repeated apply
  // doesn't hold. The merge finds the task's changes there, and the call still succeeds without
  // writing.
  writeFiles(root, { 'b.txt': lines([4, 'task'], [18, 'later']) })
  expect(await apply()).toEqual({ openIn: [] })
  expect(await undo()).toEqual({ merged: ['b.txt'] })
  expect(filesBelow(root)).toEqual({ ...before, 'b.txt': lines([18, 'later']) })
  // No scratch folder may be left in the task's folder after all these runs.
  expect(Object.keys(filesBelow(folder)).filter((path) => /^\.(?:apply|base)/.test(path))).toEqual([])
})

it('applies the rest once the user has taken over what clashed, and nothing when that is all', async () => {
  const files = { 'a.txt': lines(), 'b.txt': lines(), 'gone.txt': lines(), 'logo.png': PICTURE }
  const { root, git, apply, undo, note } = await changedBy(files, (copy) => {
    writeFiles(copy, { 'a.txt': lines([4, 'task']), 'b.txt': lines([4, 'task']), 'logo.png': 'new\0' })
    rmSync(join(copy, 'gone.txt'))
  })
  writeFiles(root, { 'a.txt': lines([4, 'mine'], [5, 'mine']) })
  git('commit', '-qam', 'Mine')
  expect(await note()).toContain('no longer apply cleanly')
  await expect(apply()).rejects.toMatchObject({ files: [{ path: 'a.txt', task: 'task\nline 5' }] })
  // What the user has changed above the clash doesn't move the lines that are shown.
  writeFiles(root, { 'a.txt': `${'mine\n'.repeat(30)}${lines([4, 'clash\nof two lines'])}` })
  const yours = 'line 1\nline 2\nline 3\nclash\nof two lines\nline 5\nline 6\nline 7'
  await expect(apply()).rejects.toMatchObject({ files: [{ path: 'a.txt', yours }] })

  writeFiles(root, { 'a.txt': lines([2, 'mine'], [4, 'task']), 'logo.png': 'new\0' })
  rmSync(join(root, 'gone.txt'))
  const before = filesBelow(root)
  await apply()
  expect(filesBelow(root)).toEqual({ ...before, 'b.txt': lines([4, 'task']) })
  await undo()
  // What the user took over by hand was there before the apply, so the undo must leave it in
  // place.
  expect(filesBelow(root)).toEqual(before)

  // With `b.txt` done as well, nothing is left to apply. The undo has cleared the kept files, so
  // this doesn't pass as a repeat of the earlier apply and is refused.
  writeFiles(root, { 'b.txt': lines([2, 'mine'], [4, 'task']) })
  await expect(apply()).rejects.toThrow('Not applied: your project has these changes already.')
})

it.each<[what: string, mine: (root: string) => void, clash: string]>([
  ['the same line', (root) => writeFiles(root, { 'a.txt': lines([7, 'mine']) }), 'a.txt'],
  ['the next line', (root) => writeFiles(root, { 'a.txt': lines([8, 'mine']) }), 'a.txt'],
  ['the line ends', (root) => writeFiles(root, { 'a.txt': lines().replaceAll('\n', '\r\n') }), 'a.txt'],
  ['a picture', (root) => writeFiles(root, { 'logo.png': Buffer.concat([PICTURE, PICTURE]) }), 'logo.png'],
  ['a file by deleting it', (root) => rmSync(join(root, 'a.txt')), 'a.txt'],
  [
    'a file that the task deleted',
    (root) => writeFiles(root, { 'docs/gone.txt': 'mine\n' }),
    'docs/gone.txt',
  ],
  ['a file that the task added', (root) => writeFiles(root, { 'new.txt': 'mine\n' }), 'new.txt'],
  [
    'a folder into a link',
    (root) => {
      // The file that the task deleted can still be reached through the link. The apply must
      // report it instead of deleting it in a folder outside the project.
      renameSync(join(root, 'docs'), join(root, '../elsewhere'))
      symlinkSync('../elsewhere', join(root, 'docs'))
    },
    'docs/gone.txt',
  ],
  [
    'a folder into a file',
    (root) => {
      // With a plain file in place of the folder, the path `docs/gone.txt` can no longer exist.
      rmSync(join(root, 'docs'), { recursive: true })
      writeFileSync(join(root, 'docs'), 'mine\n')
    },
    'docs/gone.txt',
  ],
])('writes nothing when the user has changed %s', async (_what, mine, clash) => {
  const files = { 'a.txt': lines(), 'b.txt': lines(), 'docs/gone.txt': lines(), 'logo.png': PICTURE }
  const { home, root, apply } = await changedBy(files, (copy) => {
    writeFiles(copy, {
      'a.txt': lines([7, 'task']),
      'b.txt': lines([7, 'task']),
      'new.txt': 'task\n',
      'logo.png': 'new\0',
    })
    rmSync(join(copy, 'docs/gone.txt'))
  })
  // This alone would merge.
  writeFiles(root, { 'b.txt': lines([5, 'mine']) })
  mine(root)
  // Taken from `home` and not just from the project, so kept files, a saved patch or a scratch
  // folder left behind by the refusal would show as well.
  const before = filesBelow(home)
  await expect(apply()).rejects.toMatchObject({ name: 'WorkspaceConflictError', files: [{ path: clash }] })
  const after = filesBelow(home)
  // The task's patch is written before anything is checked, so it is the one new file that a
  // refused apply may leave.
  delete after['tasks/task-1/changes.patch']
  expect(after).toEqual(before)
})

/**
 * There is no line break at the end, so adding a line below also changes the bytes of the last
 * line.
 */
const REQUIREMENTS = 'django==4.1\ngunicorn==20.1\nrequests==2.28\npillow==9.5'
/**
 * These five lines are the same in every service. A patch that goes by the lines around a change
 * could land in the wrong block.
 */
const LOGGING =
  '    logging:\n      driver: json-file\n      options:\n        max-size: 10m\n        max-file: "3"\n'
const SERVICES = ['web', 'api', 'db'].map((name) => `  ${name}:\n    image: ${name}\n${LOGGING}`)
const compose = (...services: string[]) => `services:\n${services.join('')}`
const sized = (service: string, size: string) => service.replace('10m', size)
const [WEB, API, DB] = SERVICES as [string, string, string]

// The columns are the file as the task found it, the task's version, the user's version and the
// merge of both. In the rows with services, the task sets 50m for `api`, and neither a changed
// block below nor a new one above may draw that change to another service.
it.each<[what: string, found: string, task: string, mine: string, applied: string]>([
  [
    'a line below a file that has no last line break',
    REQUIREMENTS,
    REQUIREMENTS.replace('20.1', '21.0'),
    `${REQUIREMENTS}\nflask==3.0`,
    `${REQUIREMENTS.replace('20.1', '21.0')}\nflask==3.0`,
  ],
  [
    'the same line of the next equal block',
    compose(WEB, API, DB),
    compose(WEB, sized(API, '50m'), DB),
    compose(WEB, API, sized(DB, '20m')),
    compose(WEB, sized(API, '50m'), sized(DB, '20m')),
  ],
  [
    'an equal block above the one of the task',
    compose(WEB, API, DB),
    compose(WEB, sized(API, '50m'), DB),
    compose(WEB, WEB.replaceAll('web', 'cache'), API, DB),
    compose(WEB, WEB.replaceAll('web', 'cache'), sized(API, '50m'), DB),
  ],
])('merges a change where the user has written %s', async (_what, found, task, mine, applied) => {
  const { root, apply, undo } = await changedBy({ a: found }, (copy) => writeFiles(copy, { a: task }))
  writeFiles(root, { a: mine })
  await apply()
  expect(filesBelow(root)).toEqual({ a: applied })
  // The undo has to give back exactly the user's version, including a missing last line break.
  await undo()
  expect(filesBelow(root)).toEqual({ a: mine })
})

it.each<[what: string, found: string, task: string, mine: string, shown: { yours: string; task: string }]>([
  [
    'a line that stands there several times',
    compose(WEB, API, DB),
    compose(WEB, sized(API, '50m'), DB),
    compose(WEB, sized(API, '20m'), DB),
    {
      yours: `${sized(LOGGING, '20m')}  db:\n    image: db`,
      task: '        max-size: 50m',
    },
  ],
  [
    'a function, by moving it',
    `${MOVED}\n${MOVED.replace('price', 'tax')}`,
    `${MOVED.replace('1', '2')}\n${MOVED.replace('price', 'tax')}`,
    `${MOVED.replace('price', 'tax')}\n${MOVED}`,
    { yours: expect.any(String), task: expect.stringContaining('return 2') },
  ],
  [
    'one of several lines that the task has changed and added',
    lines(),
    lines([6, 'added\nline 6'], [8, 'task'], [10, 'task'], [12, 'line 12\nadded']),
    lines([10, 'mine']),
    { yours: 'line 9\nmine\nline 11\nline 12', task: 'task' },
  ],
  [
    'the last line, which has no line break, in a file of Windows',
    'one\r\ntwo\r\nthree',
    'one\r\ntwo\r\ntask',
    'one\r\ntwo\r\nmine',
    { yours: 'one\r\ntwo\r\nmine\r', task: 'task\r' },
  ],
])('shows both versions when the user has changed %s', async (_what, found, task, mine, shown) => {
  const { root, apply } = await changedBy({ a: found }, (copy) => writeFiles(copy, { a: task }))
  writeFiles(root, { a: mine })
  await expect(apply()).rejects.toMatchObject({ files: [{ path: 'a', ...shown }] })
  // Showing a clash is all that happens: the file keeps the user's text without any of git's
  // marks.
  expect(filesBelow(root)).toEqual({ a: mine })
})

// The file has no common version, so the user's side may be something private. Its second line
// must not appear in the clash, while the task's own version is shown whole.
it('shows only the first line of a file that the user has added too', async () => {
  const { root, apply } = await changedBy({}, (copy) => writeFiles(copy, { 'a.pem': 'Sample\nkey\n' }))
  writeFiles(root, { 'a.pem': 'Private\nsecret\nkey\n' })
  await expect(apply()).rejects.toMatchObject({
    files: [{ path: 'a.pem', yours: 'Private', task: 'Sample\nkey' }],
  })
})

describe('work that goes on after a clash', () => {
  const mine = lines([2, 'mine'], [7, 'mine'])

  /** The task has changed lines 7 and 15, and the user lines 2 and 7. */
  async function afterClash(worker: (copy: string, home: string) => void = () => {}) {
    // Apart from `a.txt`, the files can't be joined by lines: the user deletes one, replaces a
    // picture, and adds a file that the task has added too.
    const files = { 'a.txt': lines(), 'gone.txt': lines(), 'logo.png': PICTURE }
    const project = await changedBy(files, (copy) =>
      writeFiles(copy, {
        'a.txt': lines([7, 'task'], [15, 'task']),
        'gone.txt': lines([7, 'task']),
        'logo.png': 'task\0',
        'new.txt': 'task\n',
      }),
    )
    const { home, root, folder, workspace, copies } = project
    // Runs in the copy after the task's edits and before the user's, for tests in which the worker
    // has done something with git by then.
    worker(workspace.path, home)
    writeFiles(root, { 'a.txt': mine, 'logo.png': 'mine\0', 'new.txt': 'mine\n' })
    rmSync(join(root, 'gone.txt'))
    const clashing = ['a.txt', 'gone.txt', 'logo.png', 'new.txt']
    const { base, taken } = await copies.takeUserVersions(workspace, folder, clashing)
    // Only the text file that both have edited is taken over. The other three stay in the copy as
    // the task left them and go on clashing.
    expect(taken).toEqual(['a.txt'])
    // The new base comes back as a value, and the `apply` and `undo` of `changedBy` still hold the
    // workspace with the old one. Tests that go on from here must pass this workspace to `copies`
    // themselves.
    return { ...project, workspace: { ...workspace, base } }
  }

  it("has the user's lines, and applies what it makes of both", async () => {
    const { root, folder, workspace, copies } = await afterClash()
    const { path } = workspace
    expect(filesBelow(path)).toEqual({
      'a.txt': lines([2, 'mine'], [7, 'mine'], [15, 'task']),
      'gone.txt': lines([7, 'task']),
      'logo.png': 'task\0',
      'new.txt': 'task\n',
    })
    writeFiles(path, { 'a.txt': lines([2, 'mine'], [7, 'mine and task'], [15, 'task']) })
    const apply = () => copies.applyBackgroundWorkspace(workspace, folder)
    await expect(apply()).rejects.toMatchObject({
      files: [{ path: 'gone.txt' }, { path: 'logo.png' }, { path: 'new.txt' }],
    })
    // The user puts the three remaining files back as the task found them, so nothing stands in
    // the way of the apply.
    writeFiles(root, { 'gone.txt': lines(), 'logo.png': PICTURE })
    rmSync(join(root, 'new.txt'))
    await apply()
    expect(filesBelow(root)['a.txt']).toBe(lines([2, 'mine'], [7, 'mine and task'], [15, 'task']))
    await copies.undoBackgroundWorkspace(workspace, folder)
    expect(filesBelow(root)['a.txt']).toBe(mine)
  })

  it("keeps the task's own version in git, also when a crash or a later clash has the user's merged again", async () => {
    const { home, root, folder, workspace, copies } = await afterClash()
    const git = userGit(home, workspace.path)
    // Passes the base by hand, so that a test can go on from an older one.
    const takeAgain = (base: string) => copies.takeUserVersions({ ...workspace, base }, folder, ['a.txt'])
    const own = lines([7, 'task'], [15, 'task'])
    expect(git('show', 'refs/jarn/task:a.txt')).toBe(own)
    // Jarn ended before it stored the new commit.
    const { base } = await takeAgain(git('rev-parse', `${workspace.base}^`).trim())
    expect(git('show', 'refs/jarn/task:a.txt')).toBe(own)

    const joined = lines([2, 'mine'], [7, 'mine and task'], [15, 'task'])
    writeFiles(workspace.path, { 'a.txt': joined })
    writeFiles(root, { 'a.txt': lines([2, 'mine'], [7, 'mine again']) })
    await takeAgain(base)
    // Removes whatever no ref or other root of git reaches. The versions read below must therefore
    // be held by the ref and not just be left over.
    git('gc', '-q', '--prune=now')
    expect(filesBelow(workspace.path)['a.txt']).toBe(lines([2, 'mine'], [7, 'mine again'], [15, 'task']))
    // The newest commit has the text the worker had joined, and its parent has the task's first
    // version. A second clash adds to this history without losing what came before.
    expect(['', '^'].map((parent) => git('show', `refs/jarn/task${parent}:a.txt`))).toEqual([joined, own])
  })

  it('applies its versions of files that no merge can join once it has saved them under other names', async () => {
    const { home, root, folder, workspace, copies } = await afterClash()
    const { path } = workspace
    // Under new names, the task's versions no longer meet the user's files.
    for (const name of ['gone.txt', 'logo.png', 'new.txt'])
      renameSync(join(path, name), join(path, `task-${name}`))
    // Brings back the two files that the base has, so the task no longer counts as having deleted
    // or changed them. `new.txt` was never in the base, so moving it away is enough. The apply
    // then leaves the user's deletion, picture and new file alone.
    userGit(home, path)('checkout', '-q', '--', 'gone.txt', 'logo.png')
    await copies.applyBackgroundWorkspace(workspace, folder)
    expect(filesBelow(root)).toEqual({
      'a.txt': lines([2, 'mine'], [7, 'mine'], [15, 'task']),
      'logo.png': 'mine\0',
      'new.txt': 'mine\n',
      'task-gone.txt': lines([7, 'task']),
      'task-logo.png': 'task\0',
      'task-new.txt': 'task\n',
    })
  })

  it("still clashes when a full disk keeps the user's version from the copy", async () => {
    const { home, root, folder, workspace, apply } = await changedBy({ 'a.txt': lines() }, (copy) =>
      writeFiles(copy, { 'a.txt': lines([7, 'task']) }),
    )
    writeFiles(root, { 'a.txt': mine })
    const runGit = runGitOf(home)
    const onFullDisk = copiesFor(home, {
      async runGit(cwd, args, options) {
        // Only this one git command fails, and the rest run for real, so the work stops partway.
        if (args[0] === 'update-ref') throw new Error('No space left on device')
        return runGit(cwd, args, options)
      },
    })
    await expect(onFullDisk.takeUserVersions(workspace, folder, ['a.txt'])).rejects.toThrow('No space')
    await expect(apply()).rejects.toMatchObject({ files: [{ path: 'a.txt' }] })
  })

  it.each<[what: string, before: (copy: string, home: string) => void]>([
    ['has committed nothing', () => {}],
    ['has committed its change', (copy, home) => userGit(home, copy)('commit', '-qam', 'Change')],
  ])("leaves the user's edits when a worker that %s takes its own back", async (_what, before) => {
    const { home, workspace } = await afterClash(before)
    const git = userGit(home, workspace.path)
    // The first form restores the file from git's index, the second from the last commit. Both
    // must hold the user's version, or a worker dropping its own edits would also drop the user's,
    // and the next apply would take them out of the project.
    for (const restore of [['--'], ['HEAD', '--']]) {
      writeFiles(workspace.path, { 'a.txt': 'task\n' })
      git('checkout', '-q', ...restore, 'a.txt')
      expect(filesBelow(workspace.path)['a.txt']).toBe(mine)
    }
    // The user's version must also outlast a cleanup by git, since later merges start from this
    // base.
    git('gc', '-q', '--prune=now')
    expect(git('show', `${workspace.base}:a.txt`)).toBe(mine)
  })
})

it('keeps what the user saves while Jarn looks for the apps that have a file open', async () => {
  // Declared first because the hook below needs the path, and `changedBy` returns it only after
  // the hook has been passed in. The hook doesn't run before the apply.
  let root = ''
  const project = await changedBy(
    { 'a.txt': lines() },
    (copy) => writeFiles(copy, { 'a.txt': lines([4, 'task']) }),
    { beforeLsof: () => writeFiles(root, { 'a.txt': lines([12, 'saved']) }) },
  )
  root = project.root
  await project.apply()
  expect(filesBelow(root)).toEqual({ 'a.txt': lines([4, 'task'], [12, 'saved']) })
})

const manifest = (fields: object) =>
  `${JSON.stringify({ name: 'shop', version: '1.0.0', ...fields }, null, 2)}\n`
/**
 * The entry with the empty name is the project itself and repeats its version. A new version there
 * changes the lockfile without any package to install.
 */
const locked = (version: string, left: string) =>
  JSON.stringify({
    version,
    packages: { '': { version, license: 'MIT' }, 'node_modules/left': { version: left } },
  })
/**
 * `packages/web` has no lockfile of its own, so its packages are installed from the top. `site`
 * has one, and is a project of its own with another package manager.
 */
const BEFORE = {
  'package.json': manifest({ dependencies: { left: '1.0.0' } }),
  'package-lock.json': locked('1.0.0', '1.0.0'),
  'packages/web/package.json': manifest({}),
  'site/package.json': manifest({}),
  'site/yarn.lock': 'left@1\n',
}

// `installed` is the folder that gets a `node_modules`, where an empty text means the top of the
// project and `no` means none at all. Where `places` is empty, no note may appear: for a script,
// for the project's own version, and where nothing has ever been installed.
it.each<[what: string, change: Record<string, string>, installed: string, places: string]>([
  [
    'a dependency',
    { 'package.json': manifest({ dependencies: { left: '2.0.0' } }) },
    '',
    '`npm install` in shop',
  ],
  ['only a lockfile', { 'package-lock.json': locked('1.0.0', '1.0.1') }, '', '`npm install` in shop'],
  [
    'a package of the project',
    { 'packages/web/package.json': manifest({ devDependencies: { left: '1' } }) },
    '',
    '`npm install` in shop',
  ],
  ['a project inside', { 'site/yarn.lock': 'left@2\n' }, 'site', '`yarn install` in shop/site'],
  [
    'a script',
    { 'package.json': manifest({ dependencies: { left: '1.0.0' }, scripts: { go: 'x' } }) },
    '',
    '',
  ],
  [
    "the project's own version",
    {
      'package.json': manifest({ version: '1.1.0', dependencies: { left: '1.0.0' } }),
      'package-lock.json': locked('1.1.0', '1.0.0'),
    },
    '',
    '',
  ],
  ['a dependency of a project without packages', { 'package-lock.json': locked('1.0.0', '2') }, 'no', ''],
])('says what to install after an apply and an undo of %s', async (_what, change, installed, places) => {
  const { root, apply, undo } = await changedBy(BEFORE, (copy) => writeFiles(copy, change))
  if (installed !== 'no') mkdirSync(join(root, installed, 'node_modules'), { recursive: true })
  expect(await apply()).toEqual({
    openIn: [],
    ...(places && { note: `Its packages have changed: run ${places}.` }),
  })
  // The undo names the same places as the apply, since packages installed in between no longer
  // match the restored files.
  expect(await undo()).toEqual({
    merged: [],
    ...(places && { note: `If you have installed its new packages, run ${places} again.` }),
  })
})
