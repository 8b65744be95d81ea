/*
 * Runs repairs by name through the doctor against practice repositories and checks both the
 * returned outcome and what is left behind: commits, index, stash, remote and files on disk. A
 * practice repository comes with its own git runner and, where a test needs a remote, a colleague
 * whose pushes move that remote on, so pulls and pushes meet real divergence. Some tests hook into
 * git commands to stop or break a repair at a chosen step. Refusals and failures are expected as
 * outcomes with ok false, not as exceptions. A few tables check the pure helpers for names,
 * addresses, error texts and messages without a repository.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { expect, it } from 'vitest'
import { createRepository, userGit, writeFiles } from '../../../desktop/toolchain/git/git.testing.ts'
import { GitError } from '../../../desktop/toolchain/git/run-git.ts'
import { createPractice } from '../doctor.testing.ts'
import { isRefName, isRepositoryAddress, obstacle } from './repair.ts'
import { checkpointMessage } from './save.ts'

it('starts a repository of its own, also inside another one', async () => {
  const { root, git, doctor } = createPractice()
  const inner = join(root, 'web')
  mkdirSync(inner)
  expect(await doctor.runGitRepair('init', inner)).toMatchObject({
    ok: true,
    message: expect.stringContaining('added a safe .gitignore'),
  })
  // The line breaks on both sides require .env to be a whole line of the file, so an entry such as
  // .env.local would not satisfy this.
  expect(readFileSync(join(inner, '.gitignore'), 'utf8')).toContain('\n.env\n')
  expect(git('-C', inner, 'symbolic-ref', 'HEAD')).toBe('refs/heads/main\n')
  expect(await doctor.runGitRepair('init', inner)).toMatchObject({
    message: expect.stringContaining('already'),
  })
  // Running init again on an existing repository is not a plain no-op: it reports that git is
  // there already, yet restores a missing .gitignore.
  rmSync(join(inner, '.gitignore'))
  await doctor.runGitRepair('init', inner)
  expect(existsSync(join(inner, '.gitignore'))).toBe(true)

  // Git takes a folder with such a HEAD for no repository.
  const head = join(inner, '.git/HEAD')
  writeFileSync(head, '')
  expect(await doctor.runGitRepair('init', inner)).toMatchObject({
    ok: false,
    message: expect.stringContaining('cannot read'),
  })
  // The refusal has to leave the damaged HEAD exactly as found. It is still empty, so nothing was
  // written over it.
  expect(readFileSync(head, 'utf8')).toBe('')
})

it('says which folders a checkpoint leaves out because they are repositories', async () => {
  const { root, git, doctor } = createPractice()
  // The two nested repositories differ on purpose. This one has a commit, so git add would record
  // it as a link to that commit, while the next one is only initialised, and git add fails on a
  // repository without commits.
  createRepository(root, 'inner', { 'a.txt': 'a' })
  mkdirSync(join(root, 'empty'))
  git('init', '-q', 'empty')
  writeFiles(root, { 'empty/a.txt': 'a' })
  const message = expect.stringContaining(
    'I left out inner and empty, which have git histories of their own.',
  )
  // With nothing but nested repositories in the folder there is nothing to commit, so the
  // checkpoint fails but still explains what it left out. Once b.txt exists the same sentence
  // accompanies a success.
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({ ok: false, message })
  writeFiles(root, { 'b.txt': 'b' })
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({ ok: true, message })
  // A nested repository that had slipped in would be listed here as an entry named inner.
  expect(git('ls-files')).toBe('b.txt\n')
})

it('changes nothing when it is stopped while the safety point is taken', async () => {
  const stop = new AbortController()
  // The callback sees the arguments of the git commands that the doctor runs. commit-tree belongs
  // to taking the safety point, so the abort arrives before the repair's own work, and
  // optionalSafetyPoint rejects through throwIfAborted.
  const { root, git, doctor, commit, createColleague } = createPractice({ 'a.txt': 'a' }, ([name]) => {
    if (name === 'commit-tree') stop.abort()
  })
  const { origin, push } = createColleague()
  push('Theirs', { 'b.txt': 'b' })
  commit('Mine', { 'c.txt': 'c' })
  // Both ends are compared, because a pull would move the local HEAD and a forced push would move
  // main at the origin. The second round of the loop shares the controller, so it starts with a
  // signal that is aborted already.
  const heads = () => [git('rev-parse', 'HEAD'), git('-C', origin, 'rev-parse', 'main')]
  const before = heads()
  for (const op of ['pull-rebase', 'push'])
    expect(await doctor.runGitRepair(op, root, { force: true }, stop.signal)).toMatchObject({
      ok: false,
      message: 'I stopped before anything was changed.',
    })
  expect(heads()).toEqual(before)
})

it('leaves out a submodule that a pull has moved on, and saves one that the user has', async () => {
  const { root, home, git, doctor, createColleague } = createPractice()
  const inner = createRepository(root, 'inner', { 'a.txt': 'a' })
  // Empty commits are enough here, because a submodule is recorded only as the id of the commit it
  // stands at.
  const move = (message: string) => {
    inner.git('commit', '-q', '--allow-empty', '-m', message)
    return inner.git('rev-parse', 'HEAD').trim()
  }
  // ls-tree prints a line like "160000 commit 1a2b3c", a tab and "inner". Split at white space,
  // index 2 is the commit id.
  const recorded = () => git('ls-tree', 'HEAD', 'inner').split(/\s/)[2]
  const first = inner.git('rev-parse', 'HEAD').trim()
  git('add', 'inner')
  git('commit', '-q', '-m', 'Add inner')
  const { origin } = createColleague()
  const second = move('Theirs')
  const other = userGit(home, join(home, 'colleague'))
  // The colleague's index entry is written directly, with 160000 as git's mode for a submodule, so
  // no checkout of inner is needed on that side.
  other('update-index', '--cacheinfo', `160000,${second},inner`)
  other('commit', '-q', '-m', 'Update inner')
  other('push', '-q')
  // Takes the user's folder back to the first commit. After the pull, HEAD records the second
  // commit while the folder still stands at the first, which looks to git like a change by the
  // user.
  inner.git('reset', '-q', '--hard', first)

  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  writeFiles(root, { 'b.txt': 'b' })
  const saved = await doctor.runGitRepair('checkpoint', root)
  expect(saved).toMatchObject({ ok: true, leftOut: expect.stringContaining('I left out inner, which still') })
  await doctor.runGitRepair('push', root)
  // Had the checkpoint committed the folder's old position, this push would have undone the
  // colleague's update at the origin.
  expect(git('-C', origin, 'ls-tree', 'main', 'inner')).toContain(second)

  // Now the folder stands at a commit that the user made there, not at one the pull left behind,
  // so the next checkpoint has to record it.
  const third = move('Mine')
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({ ok: true })
  expect(recorded()).toBe(third)
})

it('saves a new file outside of a sparse checkout, and says that the save is not signed', async () => {
  const { root, git, doctor } = createPractice({ 'in/a.txt': 'a', 'out/b.txt': 'b' })
  // Only "in" stays on disk from here on. out/b.txt vanishes from the folder without being deleted
  // in git, and git add refuses paths outside the sparse area unless told otherwise.
  git('sparse-checkout', 'set', 'in')
  // With this setting a plain git commit insists on a signature. The save is expected to succeed
  // without one and to say so.
  git('config', 'commit.gpgSign', 'true')
  writeFiles(root, { 'out/c.txt': 'c' })
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({
    ok: true,
    message: expect.stringContaining('It has no signature'),
  })
  // out/b.txt must still be listed although it is absent from the disk. A checkpoint that took its
  // absence for a deletion would drop it from the commit.
  expect(git('ls-tree', '-r', '--name-only', 'HEAD')).toBe('in/a.txt\nout/b.txt\nout/c.txt\n')
})

it('is idle once the running repair has ended', async () => {
  const { root, doctor, createColleague } = createPractice({ 'a.txt': 'a' })
  createColleague().push('Theirs', { 'b.txt': 'b' })
  // The promise is deliberately not awaited, so untilIdle alone has to wait for the pull. If it
  // resolved early, reading b.txt would throw, because the file arrives only with the colleague's
  // commit.
  void doctor.runGitRepair('pull-rebase', root)
  await doctor.untilIdle()
  expect(readFileSync(join(root, 'b.txt'), 'utf8')).toBe('b')
})

it('names the new file that a pull would overwrite', async () => {
  const { root, doctor, createColleague } = createPractice({ 'a.txt': 'a' })
  createColleague().push('Theirs', { 'plan.txt': 'theirs' })
  // The file is untracked here and tracked by the colleague's commit, a clash in which git would
  // refuse to check out the new version.
  writeFiles(root, { 'plan.txt': 'mine' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^The pull brings plan\.txt/),
  })
  expect(readFileSync(join(root, 'plan.txt'), 'utf8')).toBe('mine')
})

it('connects a new project to a repository that has commits already', async () => {
  const { home, doctor } = createPractice()
  const theirs = createRepository(home, 'github', { 'README.md': 'Shop' })
  // Git refuses a push to the branch that a normal repository has checked out. Moving this one to
  // another branch leaves main free to receive the push further down.
  theirs.git('switch', '-q', '-c', 'other')
  const root = join(home, 'new')
  writeFiles(root, { 'a.txt': 'a' })
  await doctor.runGitRepair('init', root)
  await doctor.runGitRepair('add-remote', root, { url: `file://${theirs.root}` })
  // The order of the calls is the point: a push needs a commit, then is refused because the remote
  // is ahead, the pull needs a followed branch, and only after the pull can the push go through.
  const repair = async (op: string) => (await doctor.runGitRepair(op, root)).message
  expect(await repair('push')).toMatch(/^Nothing has been saved here yet/)
  await repair('checkpoint')
  expect(await repair('push')).toMatch(/^GitHub has newer changes/)
  expect(await repair('set-upstream')).toMatch(/^I linked your branch/)
  // The two histories share no commit. Replaying the user's commits on top of the remote's still
  // works, unlike the merge of unrelated histories that another test expects to be refused.
  expect(await repair('pull-rebase')).toMatch(/^I pulled/)
  writeFiles(root, { 'a.txt': 'unsaved' })
  expect(await repair('push')).toMatch(/not saved yet are not part of it\.$/)
  expect(theirs.git('ls-tree', '--name-only', 'main')).toBe('.gitignore\nREADME.md\na.txt\n')
  // In a refspec a leading plus tells git push to overwrite the remote branch, so such a branch
  // option must end in a refusal.
  expect(await doctor.runGitRepair('push', root, { branch: '+main' })).toMatchObject({ ok: false })
})

it('saves the work without its secret files, and leaves a safety point', async () => {
  const { root, git, doctor } = createPractice({ '.env': 'KEY=1', 'a.txt': 'a', 'b.txt': 'b' })
  // Mixes the cases a checkpoint must tell apart: a tracked secret that changed, two new secrets,
  // a new file and an edited one. The star in one name would act as a pattern if git got it as an
  // ordinary path.
  writeFiles(root, {
    '.env': 'KEY=2',
    'b*.key': 'k',
    'serviceAccountKey.json': '{}',
    'c.txt': 'c',
    'a.txt': 'b',
  })
  rmSync(join(root, 'b.txt'))
  git('add', 'a.txt')
  // A message of blanks counts as none, so the generated one appears. Its four files are .env,
  // which leaves git, a.txt, which changed, b.txt, which was deleted, and c.txt, which is new. The
  // two new secrets are not counted.
  const { ok, message, backup } = await doctor.runGitRepair('checkpoint', root, { message: '  ' })
  expect({ ok, message }).toEqual({
    ok: true,
    message:
      'Saved your work: Checkpoint: 4 files (.env, a.txt, b.txt, and more). Tip: set your name and email in git so your saves show up as you.',
  })
  expect(git('ls-files')).toBe('a.txt\nc.txt\n')
  // Leaving git must not touch the disk: the secret keeps the user's latest content.
  expect(readFileSync(join(root, '.env'), 'utf8')).toBe('KEY=2')
  // The safety point holds a.txt as edited, not as last committed, so it covers work that had not
  // been saved before the repair.
  expect(git('show', `${backup!.ref}:a.txt`)).toBe('b')
  expect(await doctor.recoveryPoints(root)).toMatchObject({ backups: [{ sha: backup!.sha }] })
})

it('commits nothing when a secret file stays staged', async () => {
  const { root, git, doctor } = createPractice({ 'a.txt': 'a' })
  writeFiles(root, { '.env': 'KEY=1' })
  // Keeps the original function so that the replacement can break git rm alone and pass the other
  // commands through. The error text lacks the wording that obstacle looks for, so it comes back
  // unchanged as the error.
  const { run } = doctor.git
  doctor.git.run = async (cwd, args, options) => {
    if (args[0] === 'rm') throw new Error('index.lock exists')
    return run(cwd, args, options)
  }
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({
    ok: false,
    error: 'index.lock exists',
  })
  expect(git('log', '--format=%s')).toBe('Start\n')
  // The question marks show .env as untracked, so the failed checkpoint also took its staging
  // back, instead of leaving the secret in the index for the next commit.
  expect(git('status', '--short')).toBe('?? .env\n')
})

it('untracks every secret file', async () => {
  // 25 files exceed the 20 that a report lists. A repair that worked from the report would leave
  // five of them tracked, which is why the context offers the full list through trackedSecrets.
  const names = Array.from({ length: 25 }, (_, at) => `keys/${at}.pem`)
  const { root, git, doctor } = createPractice(Object.fromEntries(names.map((name) => [name, 'key'])))
  expect((await doctor.diagnoseRepo(root)).trackedSecrets).toHaveLength(20)
  expect(await doctor.runGitRepair('untrack-secrets', root)).toMatchObject({
    ok: true,
    message: expect.stringContaining('your 25 secret files'),
  })
  expect(git('ls-files', 'keys')).toBe('')
  // Files that are merely untracked would show up with question marks. Their absence here means
  // that they are ignored now and won't be picked up again by the next save.
  expect(git('status', '--short', '--untracked-files=all')).not.toContain('?? keys')
})

it('explains a refused push, and pushes after a pull', async () => {
  const { root, git, doctor, commit, createColleague } = createPractice({ 'a.txt': 'a' })
  const { origin, push } = createColleague()
  push('Theirs', { 'theirs.txt': '' })
  commit('Mine', { 'mine.txt': '' })
  // A rebase normally refuses to start over unsaved edits, so this checks that the pull carries
  // them across and puts them back without committing them.
  writeFiles(root, { 'a.txt': 'unsaved' })
  expect(await doctor.runGitRepair('push', root)).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^GitHub has newer changes/),
  })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('unsaved')
  expect(await doctor.runGitRepair('push', root)).toMatchObject({ ok: true })
  // The newest commit comes first: the user's commit now sits on top of the colleague's, with no
  // merge commit between them.
  expect(git('-C', origin, 'log', '--format=%s', 'main')).toBe('Mine\nTheirs\nStart\n')

  // Without a branch there is nothing to push or to pull into, so both repairs have to refuse
  // until fix-detached has made a branch, whose name it returns in the details.
  git('checkout', '-q', '--detach')
  for (const op of ['push', 'pull-rebase'])
    expect(await doctor.runGitRepair(op, root)).toMatchObject({
      ok: false,
      message: expect.stringMatching(/detached/),
    })
  const { details } = await doctor.runGitRepair('fix-detached', root)
  expect(git('branch', '--show-current')).toBe(`${details!.branch}\n`)
})

// Each row gives the end of the title and the files that the colleague changes. Only the first row
// touches neither the merged a.txt nor the unsaved c.txt, so only that pull is expected to finish
// by itself.
it.each([
  ['', ['b.txt']],
  [' that changes a file with unsaved edits', ['c.txt']],
  [' that changes the merged file', ['a.txt']],
  [' that changes both', ['a.txt', 'c.txt']],
])(
  'keeps what the user wrote into a merge commit, and their unsaved edits, through a pull%s',
  async (_name, changed) => {
    const { root, git, doctor, commit, createColleague } = createPractice({
      'a.txt': 'a\n',
      'b.txt': 'b\n',
      'c.txt': 'c\n',
    })
    const { origin, push } = createColleague()
    git('switch', '-q', '-c', 'other')
    commit('Other', { 'other.txt': '' })
    git('switch', '-q', 'main')
    // Stops before committing so that the merge commit can hold text that neither parent has. An
    // ordinary rebase drops merge commits, and repeating the merge would not bring that text back.
    git('merge', '-q', '--no-ff', '--no-commit', 'other')
    commit('Merge', { 'a.txt': 'merged\n' })
    // User settings that would break a careless merge: the first permits fast-forwards only, the
    // second makes git merge without a named branch refuse. The pull has to work in spite of both.
    git('config', 'merge.ff', 'only')
    git('config', 'merge.defaultToUpstream', 'false')
    push('Theirs', Object.fromEntries(changed.map((name) => [name, 'theirs\n'])))
    writeFiles(root, { 'c.txt': 'unsaved\n' })

    const { ok } = await doctor.runGitRepair('pull-rebase', root)
    expect(ok).toBe(changed[0] === 'b.txt')
    // "ours" means the user's version throughout, even though git swaps the two sides during a
    // rebase. The files read below prove it for the merged text and the unsaved edit alike.
    if (!ok)
      expect(await doctor.runGitRepair('resolve-conflict', root, { strategy: 'ours' })).toMatchObject({
        ok: true,
      })
    const own = ['a.txt', 'c.txt'].map((name) => readFileSync(join(root, name), 'utf8'))
    expect(own).toEqual(['merged\n', 'unsaved\n'])
    expect(await doctor.runGitRepair('push', root)).toMatchObject({ ok: true })
    expect(git('-C', origin, 'show', 'main:a.txt')).toBe('merged\n')
  },
)

/** Git LFS is set up like this, and can't get a file when its quota is used up. */
const FAILING_FILTER = '[filter "big"]\n\tclean = cat\n\tsmudge = grep -v art\n\trequired = true\n'

// The flag puts a merge commit into the user's history, which makes the pull merge instead of
// rebase. new.txt is a file only the user has, while added.txt is also added by the colleague, so
// staging it prepares a conflict.
it.each<[name: string, hasMerge: boolean, edits: Record<string, string>]>([
  ['a rebase', false, { 'a.txt': 'unsaved\n', 'new.txt': 'mine\n' }],
  ['a rebase without edits', false, {}],
  ['a rebase over a staged file', false, { 'a.txt': 'unsaved\n', 'added.txt': 'mine\n' }],
  ['a merge', true, { 'a.txt': 'unsaved\n', 'new.txt': 'mine\n' }],
  ['a merge without edits', true, {}],
  ['a merge over a staged file', true, { 'a.txt': 'unsaved\n', 'added.txt': 'mine\n' }],
])('brings every file back when %s cannot write a file', async (_name, hasMerge, edits) => {
  const { home, root, git, doctor, commit, createColleague } = createPractice({
    ...{ 'a.txt': 'a\n', 'b.txt': 'b\n\n\n\nb\n', 'c.txt': 'c\n', 'old.bin': 'old\n' },
    ...{ docs: 'd\n', 'lib/l.txt': 'l\n', '.gitignore': '.env\n', '.gitattributes': '*.bin filter=big\n' },
  })
  // grep -v art prints the lines without "art" and fails when it prints none. The content "old"
  // therefore passes, "art" fails, and since the filter is required, git gives up in the middle of
  // writing files.
  writeFiles(home, { '.gitconfig': FAILING_FILTER })
  const { push } = createColleague()
  // An older stash entry of the user's. It has to be the only one in the list afterwards, so a
  // repair that stashes edits may neither leave its own entry nor pop this one.
  writeFiles(root, { 'stashed.txt': 'earlier' })
  git('stash', '-u')
  if (hasMerge) {
    git('switch', '-q', '-c', 'other')
    // Changes the last line while the colleague changes the first. The blank lines between keep
    // the two edits apart, so the merge has no conflict and the failing filter is the only
    // obstacle.
    commit('Other', { 'b.txt': 'b\n\n\n\nmine\n' })
    git('switch', '-q', 'main')
    git('merge', '-q', '--no-ff', '-m', 'Merge', 'other')
  }
  // "docs" becomes a folder, and "lib" a file.
  for (const name of ['c.txt', '.gitignore', 'docs', 'lib'])
    rmSync(join(home, 'colleague', name), { recursive: true })
  // The colleague has removed .gitignore, so .env goes into this commit and collides with the
  // user's ignored file of that name.
  push('Theirs', {
    ...{ '.env': 'theirs', 'added.txt': 'theirs', 'b.txt': 'theirs\n\n\n\nb\n', 'old.bin': 'art' },
    ...{ 'docs/d.txt': 'theirs', lib: 'theirs' },
  })
  writeFiles(root, { ...edits, '.env': 'KEY=mine' })
  if (edits['added.txt']) git('add', 'added.txt')
  // Ignored files and the stash are part of the snapshot, because a pull can damage them without a
  // trace in the ordinary status.
  const state = () => [
    git('status', '--short', '--ignored'),
    git('stash', 'list'),
    ...['a.txt', 'b.txt', 'c.txt', 'docs', 'lib/l.txt', 'old.bin', '.env', ...Object.keys(edits)].map(
      (name) => readFileSync(join(root, name), 'utf8'),
    ),
  ]
  const before = state()

  const pull = () => doctor.runGitRepair('pull-rebase', root)
  expect(await pull()).toMatchObject({
    ok: false,
    message: 'Git could not finish the pull, so I took it back. Your files are as they were.',
    error: expect.stringContaining('old.bin'),
    after: { inProgress: null },
  })
  expect(state()).toEqual(before)

  // With a filter that works, the same pull must get through, which shows that the failed attempt
  // left nothing behind that blocks the next one.
  writeFiles(home, { '.gitconfig': FAILING_FILTER.replace('grep -v art', 'cat') })
  const { ok, after } = await pull()
  // Yields true when the pull succeeded and the conflicted files otherwise. In the rows with the
  // staged added.txt both sides added that file, so the pull is expected to stop at exactly that
  // conflict.
  expect(ok || after!.conflictFiles).toEqual(edits['added.txt'] ? ['added.txt'] : true)
  expect(readFileSync(join(root, 'old.bin'), 'utf8')).toBe('art')
})

it.each<[name: string, hasMerge: boolean, change: 'none' | 'untracked' | 'announced']>([
  ['a rebase', false, 'none'],
  ['a merge', true, 'none'],
  ['a rebase that begins over a file taken out of git', false, 'untracked'],
  ['a merge that begins over a file taken out of git', true, 'untracked'],
  ['a merge that cannot save the edits', true, 'announced'],
])('keeps what the user has when %s fails and there is no safety point', async (_name, hasMerge, change) => {
  const files = {
    'a.txt': 'a\n',
    'b.txt': 'b\n',
    '.gitignore': '.env\n',
    '.gitattributes': '*.bin filter=big\n',
  }
  // Makes the safety point fail. optionalSafetyPoint turns the error into null and the repair goes
  // on, so from here the pull has no backup to restore from and must undo its steps by other
  // means.
  const { home, root, git, doctor, createColleague } = createPractice(files, ([name]) => {
    if (name === 'commit-tree') throw new Error('The disk is full.')
  })
  writeFiles(home, { '.gitconfig': FAILING_FILTER })
  const { push } = createColleague()
  if (hasMerge) {
    git('switch', '-q', '-c', 'other')
    git('commit', '-q', '--allow-empty', '-m', 'Other')
    git('switch', '-q', 'main')
    git('merge', '-q', '--no-ff', '-m', 'Merge', 'other')
  }
  // The colleague deletes the file that some rows have edited, and below adds .env by force,
  // because their .gitignore still lists it.
  userGit(home, join(home, 'colleague'))('rm', '-q', 'b.txt')
  writeFiles(join(home, 'colleague'), { '.env': 'theirs' })
  userGit(home, join(home, 'colleague'))('add', '-f', '.env')
  push('Theirs', { 'art.bin': 'art' })
  writeFiles(root, { '.env': 'KEY=mine' })
  if (change !== 'none') writeFiles(root, { 'b.txt': 'unsaved\n', 'new.txt': 'mine\n' })
  // Takes a.txt out of the index but leaves it on disk. A hard reset would write the committed
  // version over it and track it again, which the compared status would reveal.
  if (change === 'untracked') git('rm', '-q', '--cached', 'a.txt')
  // Git cannot stash while a file is only announced in this way, so the edits cannot be set aside
  // before the merge.
  if (change === 'announced') git('add', '--intent-to-add', 'new.txt')
  const state = () => [
    git('status', '--short', '--', '*.txt'),
    git('stash', 'list'),
    ...['a.txt', 'b.txt', '.env'].map((name) => readFileSync(join(root, name), 'utf8')),
  ]
  const before = state()
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({
    ok: false,
    after: { inProgress: null },
  })
  expect(state()).toEqual(before)
})

it('says that nothing has changed when git refuses to merge a remote that shares no commit', async () => {
  const { home, root, git, doctor } = createPractice({ 'a.txt': 'a\n' })
  git('switch', '-q', '-c', 'other')
  git('commit', '-q', '--allow-empty', '-m', 'Other')
  git('switch', '-q', 'main')
  // The merge commit makes the pull take the merging route, where git refuses histories without a
  // common commit.
  git('merge', '-q', '--no-ff', '-m', 'Merge', 'other')
  git('remote', 'add', 'origin', createRepository(home, 'github', { 'README.md': 'Shop\n' }).root)
  git('fetch', '-q')
  git('branch', '-q', '-u', 'origin/main')
  writeFiles(root, { 'a.txt': 'unsaved\n' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({
    ok: false,
    message: expect.stringContaining('Your files are as they were.'),
  })
  // The blank first column means that the edit is unstaged, as it was before. An edit that came
  // back staged would print the M in that column.
  expect(git('status', '--short')).toBe(' M a.txt\n')
})

it.each([false, true])(
  'pulls into a partial clone, which gets changed files only now (merge: %s)',
  async (hasMerge) => {
    const { home, doctor, createColleague } = createPractice({ 'a.txt': 'a\n' })
    const { origin, push } = createColleague()
    // The serving repository has to permit filters, or git ignores the request and makes a full
    // clone.
    userGit(home, origin)('config', 'uploadpack.allowFilter', 'true')
    // The file address matters: git copies a repository given as a plain path and ignores the
    // filter. Without blobs, the colleague's version of a.txt is fetched only when git writes it
    // to disk, after the fetch of the commits has ended.
    userGit(home, home)('clone', '-q', '--filter=blob:none', `file://${origin}`, 'partial')
    const root = join(home, 'partial')
    const git = userGit(home, root)
    if (hasMerge) {
      git('switch', '-q', '-c', 'other')
      git('commit', '-q', '--allow-empty', '-m', 'Other')
      git('switch', '-q', 'main')
      git('merge', '-q', '--no-ff', '-m', 'Merge', 'other')
    }
    push('Theirs', { 'a.txt': 'theirs\n' })
    expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
    expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('theirs\n')
  },
)

// Each row names a git setting and the repository that should receive the push. The third gives a
// path where a remote's name is usual, and the last sets something unrelated, so the push falls
// back to the followed remote.
it.each([
  ['the fork', ['config', 'remote.pushDefault', 'fork'], 'fork'],
  ["the branch's own", ['config', 'branch.main.pushRemote', 'fork'], 'fork'],
  ['a nameless', ['config', 'remote.pushDefault', '../fork.git'], 'fork'],
  ['no other', ['config', 'user.name', 'Ada'], 'origin'],
])('pushes to %s remote, and pulls from the followed one', async (_name, setting, pushed) => {
  const { home, root, git, doctor, commit, createColleague } = createPractice({ 'a.txt': 'a' })
  const { push } = createColleague()
  const fork = join(home, 'fork.git')
  git('clone', '-q', '--bare', root, fork)
  git('remote', 'add', 'fork', fork)
  git(...setting)
  push('Theirs', { 'b.txt': 'b' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  commit('Mine', { 'c.txt': 'c' })
  const { before } = await doctor.runGitRepair('push', root)
  // Resolving against the project turns the relative ../fork.git into a full path and leaves
  // absolute paths alone, so the rows can be compared in the same way.
  const places = (await doctor.pushPlaces(before!, {})).map((place) => resolve(root, place))
  expect(places).toEqual([join(home, `${pushed}.git`)])
  // Looks at the newest commit in both bare repositories, so a push that went to the wrong place,
  // or to both, fails the test.
  const heads = ['origin', 'fork'].filter(
    (name) => git('-C', join(home, `${name}.git`), 'log', '-1', '--format=%s', 'main') === 'Mine\n',
  )
  expect(heads).toEqual([pushed])
})

it('says what stands in the way of a push to a fork, which a pull would not change', async () => {
  const { home, root, git, doctor, commit, createColleague } = createPractice({ 'a.txt': 'a' })
  const { push } = createColleague()
  const fork = join(home, 'fork.git')
  git('clone', '-q', '--bare', root, fork)
  git('remote', 'add', 'fork', fork)
  git('config', 'remote.pushDefault', 'fork')
  commit('Mine', { 'b.txt': 'b' })
  // The fork gets the user's commit in its first form. The pull below replays that commit on the
  // colleague's, under a new id, so the fork's main is no longer an ancestor and only a forced
  // push can replace it.
  await doctor.runGitRepair('push', root)
  push('Theirs', { 'c.txt': 'c' })
  await doctor.runGitRepair('pull-rebase', root)
  const { message } = await doctor.runGitRepair('push', root)
  expect(message).toMatch(/^The branch main at fork has commits/)
  expect(await doctor.runGitRepair('push', root, { force: true })).toMatchObject({ ok: true })
  // Now the branch is behind the origin as well, while the fork cannot be found. The message has
  // to be about the failed push, since newer commits at the origin do not explain it.
  push('More', { 'd.txt': 'd' })
  git('fetch', '-q')
  git('config', 'remote.fork.url', join(home, 'missing.git'))
  expect(await doctor.runGitRepair('push', root)).toMatchObject({
    message: expect.stringMatching(/^The push did not go through/),
  })
})

it('says that the followed branch is gone from the origin, and not that the sign-in failed', async () => {
  const { home, root, git, doctor, createColleague } = createPractice({ 'a.txt': 'a' })
  const { origin, push } = createColleague()
  const pull = (folder = root) => doctor.runGitRepair('pull-rebase', folder)
  const isGone = { ok: false, message: expect.stringMatching(/^GitHub no longer has origin\/topic/) }
  git('push', '-q', 'origin', 'main:topic', 'main:other')
  git('branch', '-q', '-u', 'origin/topic')
  const linked = join(home, 'linked')
  // Creating the worktree from origin/topic makes its branch follow that one. The checks run in
  // both folders, because a linked worktree keeps its own state but shares the remote's branches.
  git('worktree', 'add', '-q', '-b', 'linked', linked, 'origin/topic')
  // The disappearance of a branch that nobody follows must not disturb the pulls.
  git('-C', origin, 'branch', '-q', '-D', 'other')
  for (const folder of [root, linked]) expect(await pull(folder)).toMatchObject({ ok: true })
  git('-C', origin, 'branch', '-q', '-D', 'topic')
  push('Theirs', { 'b.txt': 'b' })
  for (const folder of [root, linked]) expect(await pull(folder)).toMatchObject(isGone)
  // Without pruning, the local copy of the deleted branch survives and equals HEAD. Comparing with
  // it alone would report that all is up to date, so the pull has to learn from the remote that
  // the branch is gone.
  expect(git('rev-parse', 'origin/topic')).toBe(git('rev-parse', 'HEAD'))
  // With pruning the fetch itself removes that local copy, and the user must still get the same
  // explanation.
  git('config', 'fetch.prune', 'true')
  expect(await pull()).toMatchObject(isGone)

  git('remote', 'add', 'second', origin)
  git('branch', '-q', '-u', 'origin/main')
  for (const _ of ['new commits', 'nothing new']) expect(await pull()).toMatchObject({ ok: true })
  expect(existsSync(join(root, 'b.txt'))).toBe(true)
  // The followed branch is now a local one, which belongs to no remote, so its absence at the
  // origin means nothing.
  git('branch', '-q', '-u', 'linked')
  expect(await pull()).toMatchObject({ ok: true })
  git('branch', '-q', '-u', 'origin/main')
  git('config', 'remote.origin.url', join(home, 'missing.git'))
  expect(await pull()).toMatchObject({ ok: false, message: expect.stringMatching(/sign in problem/) })
})

it.each(['pull-rebase', 'push'] as const)(
  'says of a %s whose server does not answer that it does not',
  async (repair) => {
    const { root, git, doctor, commit, createColleague } = createPractice({ 'a.txt': 'a' })
    createColleague()
    commit('Mine', { 'b.txt': 'b' })
    // Nothing is expected to listen at this local port, so the connection is refused at once and
    // the test needs no network. The host without its port ends up in the message.
    git('config', 'remote.origin.url', 'http://127.0.0.1:1/shop.git')
    expect(await doctor.runGitRepair(repair, root)).toMatchObject({
      ok: false,
      message: expect.stringMatching(/^I could not reach 127\.0\.0\.1\. /),
    })
  },
)

// Pairs git's words with the host that obstacle should name. A server that answered with 403 or
// denied a key was reached, so those give undefined, as does a commit title that quotes an ssh
// failure in mid-line. In the last row the content of a partial clone is missing too, when files
// may be half written and the promise that work is untouched would not hold.
it.each([
  [
    "fatal: unable to access 'https://git.example/a.git/': Could not resolve host: git.example",
    'git.example',
  ],
  [
    "warning: redirecting to https://git.example/\nfatal: unable to access 'https://git.example/a.git/': Failed to connect to git.example port 443 after 75003 ms: Couldn't connect to server",
    'git.example',
  ],
  [
    'ssh: Could not resolve hostname git.example: nodename nor servname provided, or not known\r\nfatal: Could not read from remote repository.',
    'git.example',
  ],
  ['ssh: connect to host git.example port 22: Operation timed out\r\n', 'git.example'],
  ["fatal: unable to access 'https://git.example/a.git/': The requested URL returned error: 403", undefined],
  ['git@git.example: Permission denied (publickey).\r\n', undefined],
  ['error: could not apply 1a2b3c4... ssh: connect to host db port 22 fails', undefined],
  [
    "fatal: unable to access 'https://git.example/a.git/': Could not resolve host: git.example\nfatal: could not fetch 1a2b3c4d from promisor remote",
    undefined,
  ],
])('reads in %j that no answer came from %s', (text, host) => {
  // The dots within a host stay in the match, because only a dot followed by a space ends it. When
  // obstacle returns undefined, the empty text matches nothing and the result is undefined, as
  // those rows expect.
  expect(/reach (\S+)\. /.exec(obstacle(new GitError(text)) ?? '')?.[1]).toBe(host)
})

it('names the lock that a crashed git has left', async () => {
  const { root, git, doctor } = createPractice({ 'a.txt': 'a' })
  // Git takes its lock by creating this file and fails when it exists, whatever it holds, so an
  // empty file is enough to imitate a crash.
  writeFiles(root, { 'a.txt': 'b', '.git/index.lock': '' })
  const { ok, message } = await doctor.runGitRepair('checkpoint', root)
  expect(ok).toBe(false)
  expect(message).toContain(join(root, '.git/index.lock'))
  rmSync(join(root, '.git/index.lock'))
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({ ok: true })
  expect(git('show', 'HEAD:a.txt')).toBe('b')
})

it("keeps the user's ignored files through a pull", async () => {
  const files = { '.env': 'KEY=1', 'a.txt': 'a\n', '.gitignore': 'local.json\n' }
  const { root, doctor, commit, createColleague } = createPractice(files)
  const { push } = createColleague()
  // From here .env is ignored locally but still tracked at the remote. A rebase first checks out
  // the remote's version, overwriting the user's file, and then replays the commit that removes
  // it, deleting it.
  await doctor.runGitRepair('untrack-secrets', root)
  await doctor.runGitRepair('checkpoint', root)
  writeFiles(root, { '.env': 'KEY=mine', 'local.json': 'mine' })
  const own = () => ['.env', 'local.json'].map((name) => readFileSync(join(root, name), 'utf8'))
  push('Theirs', { 'b.txt': 'b' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  expect(own()).toEqual(['KEY=mine', 'mine'])

  // The colleague now tracks the file that the user ignores, and a.txt conflicts, so the pull
  // stops half way with the user's ignored files displaced.
  push('Other', { 'a.txt': 'theirs\n', '.gitignore': '', 'local.json': 'theirs' })
  commit('Mine', { 'a.txt': 'mine\n' })
  // Both ways out of the stopped rebase have to bring the files back. Aborting comes first,
  // because it returns to the starting point and the same pull can then run into the conflict
  // again.
  for (const end of ['abort-in-progress', 'resolve-conflict']) {
    expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ after: { inProgress: 'rebase' } })
    expect(await doctor.runGitRepair(end, root, { strategy: 'auto' })).toMatchObject({ ok: true })
    expect(own()).toEqual(['KEY=mine', 'mine'])
  }
})

/**
 * Matches by prefix, so it finds the folder of displaced files both under its plain name and under
 * longer names that begin with it. An empty list means that nothing is waiting to be put back.
 */
const keptFolders = (root: string) =>
  readdirSync(join(root, '.git')).filter((name) => name.startsWith('jarn-kept'))

/** A pull has stopped at a conflict, and the user has ended its rebase without Jarn. */
async function endPullByHand() {
  const files = { '.env': 'KEY=1', 'a.txt': 'a\n', '.gitignore': 'local.json\n' }
  const practice = createPractice(files)
  const { root, git, doctor, commit, createColleague } = practice
  const { push } = createColleague()
  await doctor.runGitRepair('untrack-secrets', root)
  writeFiles(root, { '.env': 'KEY=mine', 'local.json': 'mine' })
  push('Theirs', { 'a.txt': 'theirs\n', '.gitignore': '', 'local.json': 'theirs' })
  commit('Mine', { 'a.txt': 'mine\n' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ after: { inProgress: 'rebase' } })
  // Another repair runs while the rebase is still open. Its outcome is not checked here, but the
  // displaced files have to outlive it, since the callers expect them later.
  await doctor.runGitRepair('push', root)
  writeFiles(root, { 'a.txt': 'both\n', '.gitignore': '.env\nlocal.json\n' })
  git('add', '-A')
  // The program "true" serves as editor and leaves the commit message as it is, so the rebase
  // continues without waiting for input.
  git('-c', 'core.editor=true', 'rebase', '--continue')
  // Git has replayed the removal of .env and deleted the file. At this point the user's content
  // exists only in the folder of kept files.
  expect(existsSync(join(root, '.env'))).toBe(false)
  const read = (path: string) => readFileSync(resolve(root, path), 'utf8')
  return { ...practice, read }
}

it('puts an ignored file back after a pull that the user has ended, and replaces none that is there', async () => {
  const { root, doctor, read } = await endPullByHand()
  const { ok, message } = await doctor.runGitRepair('push', root)
  // .env was missing and gets the user's content back. local.json exists as the colleague's
  // tracked version, so it stays, and the old one is only pointed to.
  expect([ok, read('.env'), read('local.json')]).toEqual([true, 'KEY=mine', 'theirs'])
  const [, folder = ''] = /put back local\.json as it was before a pull, so the old one is in (\S+)\.$/.exec(
    message,
  )!
  expect(read(join(folder, 'local.json'))).toBe('mine')
  expect(keptFolders(root)).toEqual([basename(folder)])
  // The leftover is reported once. The folder stays, but later repairs do not repeat the notice.
  expect((await doctor.runGitRepair('push', root)).message).not.toContain('put back')
})

it('says where an ignored file is that the user has written anew, and keeps it through further pulls', async () => {
  const { root, doctor, read } = await endPullByHand()
  // The user writes a new .env before any repair has run, so the older one may no longer take its
  // place and is named together with local.json.
  writeFiles(root, { '.env': 'KEY=new' })
  const { message } = await doctor.runGitRepair('pull-rebase', root)
  const [, folder = ''] = /put back \.env and local\.json as they were .+ in (\S+)\.$/.exec(message)!
  // A further pull must neither repeat the notice nor clear away the folder, which now holds the
  // only copy of the old files.
  expect((await doctor.runGitRepair('pull-rebase', root)).message).toMatch(/You are up to date\.$/)
  expect([read('.env'), read(join(folder, '.env')), keptFolders(root)]).toEqual([
    'KEY=new',
    'KEY=mine',
    [basename(folder)],
  ])
})

it('puts a kept file back only into the project', async () => {
  const { home, root, git, doctor } = createPractice({ 'config/a.txt': 'a' })
  writeFiles(home, { 'agents/own.txt': 'own' })
  symlinkSync(join(home, 'agents'), join(root, 'out'))
  symlinkSync('config', join(root, 'inside'))
  const second = join(home, 'second')
  git('worktree', 'add', '-q', second)
  // Fills the folders of kept files by hand. "out" leads outside the project, so its file must
  // stay where it is. "inside" leads to config within the project and is followed, missing folders
  // are created, and the linked worktree has a folder of its own below .git/worktrees.
  writeFiles(join(root, '.git'), {
    'jarn-kept/out/eve.plist': 'evil',
    'jarn-kept/inside/.env': '1',
    'jarn-kept/gone/deep/.env': '2',
    'worktrees/second/jarn-kept/.env': '3',
  })
  const { message } = await doctor.runGitRepair('checkpoint', root)
  const [, folder = ''] = /put back out\/eve\.plist as it was .+ in (\S+)\.$/.exec(message)!
  await doctor.runGitRepair('checkpoint', second)
  const read = (...path: string[]) => readFileSync(join(...path), 'utf8')
  expect(readdirSync(join(home, 'agents'))).toEqual(['own.txt'])
  expect(read(folder, 'out/eve.plist')).toBe('evil')
  expect([read(root, 'config/.env'), read(root, 'gone/deep/.env'), read(second, '.env')]).toEqual([
    '1',
    '2',
    '3',
  ])

  // Here the folder of kept files is itself a link to a place outside. Nothing may be moved from
  // there into the project, and the link must not remain among the kept folders.
  symlinkSync(join(home, 'agents'), join(root, '.git/jarn-kept'))
  await doctor.runGitRepair('checkpoint', root)
  expect([read(home, 'agents/own.txt'), existsSync(join(root, 'own.txt'))]).toEqual(['own', false])
  expect(keptFolders(root)).toEqual([basename(folder)])
})

it('puts an ignored file back in place of a link that the pull has brought', async () => {
  const { home, root, doctor, createColleague } = createPractice({ '.gitignore': 'local.json\n' })
  const { push } = createColleague()
  writeFiles(home, { 'agents/own.txt': 'own' })
  writeFiles(root, { 'local.json': 'mine' })
  // The colleague's commit brings a link under the name of the user's ignored file, and the link
  // points at a file outside the project.
  symlinkSync(join(home, 'agents/own.txt'), join(home, 'colleague/local.json'))
  push('Theirs', { '.gitignore': '' })
  expect((await doctor.runGitRepair('pull-rebase', root)).message).toMatch(/You are up to date\.$/)
  // lstat looks at the entry itself. A plain stat would follow a link and call it a file too, so
  // it could not tell whether the link was replaced.
  expect(lstatSync(join(root, 'local.json')).isFile()).toBe(true)
  // Writing through the link would have put "mine" into the outside file, so its content is
  // checked as well.
  expect(
    [join(root, 'local.json'), join(home, 'agents/own.txt')].map((path) => readFileSync(path, 'utf8')),
  ).toEqual(['mine', 'own'])
})

const IGNORE = 'data/\n*.log\n/todo\n/link\n.DS_Store\nnode_modules\n'
// An entry is a file path, a link written with an arrow, or a repository when it ends in /.git.
// inTheWay is the wording expected for what blocks the pull. Rows without it must succeed.
it.each<[string, { theirs: string[]; mine: string[]; inTheWay?: string }]>([
  [
    'a file has the name of an ignored folder',
    { theirs: ['data'], mine: ['data/a'], inTheWay: 'the folder data' },
  ],
  ['a link has it', { theirs: ['data -> sub'], mine: ['data/a'], inTheWay: 'the folder data' }],
  ['the folder is a repository', { theirs: ['data'], mine: ['data/.git'], inTheWay: 'the folder data' }],
  [
    'a folder with ignored files becomes a file',
    { theirs: ['sub'], mine: ['sub/x.log', 'sub/data/a'], inTheWay: 'the folder sub/data and sub/x.log' },
  ],
  ['a folder has the name of an ignored file', { theirs: ['todo/a'], mine: ['todo'], inTheWay: 'todo' }],
  [
    'a folder has the name of an ignored link',
    { theirs: ['link/a'], mine: ['link -> sub'], inTheWay: 'link' },
  ],
  ['an ignored folder has replaced a file in git', { theirs: ['b'], mine: ['a/x.log'], inTheWay: 'a/x.log' }],
  ['a file comes into an ignored folder', { theirs: ['data/b'], mine: ['data/a'] }],
  ['both have the same ignored file', { theirs: ['x.log'], mine: ['x.log'] }],
  ['a folder in git becomes a file', { theirs: ['sub'], mine: [] }],
  ['a file in git becomes a folder', { theirs: ['a/b'], mine: [] }],
  [
    'tools make again what is in the way',
    { theirs: ['data', 'sub'], mine: ['data/.DS_Store', 'sub/node_modules/a', 'sub/.DS_Store'] },
  ],
])('when %s, a pull deletes no ignored file', async (_case, { theirs, mine, inTheWay }) => {
  const { home, root, git, doctor, createColleague } = createPractice({
    '.gitignore': IGNORE,
    a: '1',
    'sub/a': '1',
  })
  const { push } = createColleague()
  // Replaces a top-level entry when its kind has to change. For "a/b" the file a is removed and
  // becomes a folder, while for "sub/x.log" the folder sub exists already and merely gains a file.
  // The content names its folder, which later shows whose version survived.
  const write = (folder: string, entries: readonly string[]) => {
    for (const entry of entries) {
      const [path = '', target] = entry.split(' -> ')
      const [top = ''] = path.split('/')
      if (path === top || !statSync(join(folder, top), { throwIfNoEntry: false })?.isDirectory())
        rmSync(join(folder, top), { recursive: true, force: true })
      if (target) symlinkSync(target, join(folder, path))
      else if (path.endsWith('/.git')) git('init', '-q', top)
      else writeFiles(folder, { [path]: `of ${folder}` })
    }
  }
  write(join(home, 'colleague'), theirs)
  // Force is needed because the colleague has the same ignore rules, which would leave entries
  // such as x.log and data/b out of the commit.
  userGit(home, join(home, 'colleague'))('add', '-A', '--force')
  push('Theirs', {})
  write(root, mine)
  const head = git('rev-parse', 'HEAD')
  const { ok, message } = await doctor.runGitRepair('pull-rebase', root)
  if (inTheWay) expect(message).toContain(`The pull needs the place of ${inTheWay}, which git ignores`)
  expect(ok).toBe(!inTheWay)
  // A refusal has to come before anything is moved, and a success has to restore what it moved, so
  // neither may leave a kept folder or a notice.
  expect([message.includes('put back'), keptFolders(root)]).toEqual([false, []])
  // HEAD is the same exactly when the pull was refused, which also catches a success that pulled
  // nothing.
  expect(git('rev-parse', 'HEAD') === head).toBe(!ok)
  const isKept = (path: string) =>
    path.endsWith('/.git')
      ? existsSync(join(root, path))
      : readFileSync(join(root, path), 'utf8') === `of ${root}`
  // Files that tools make again may be lost when the pull succeeds, so those rows are exempt.
  // Links are skipped, because reading one would give the content of its target.
  if (inTheWay || !mine.some((path) => /DS_Store/.test(path)))
    expect(mine.filter((path) => !path.includes('->')).every(isKept)).toBe(true)
})

it("needs no ignored folder's place when there is nothing to pull", async () => {
  // data is a tracked file although the rule ignores folders of that name. The user's commit
  // removes it and a folder takes its place, while the remote still has the file but nothing new,
  // so looking at the remote's tree alone would find a clash.
  const { root, git, doctor, createColleague } = createPractice({ '.gitignore': 'data/\n', data: '1' })
  createColleague()
  git('rm', '-q', 'data')
  git('commit', '-qm', 'Mine')
  writeFiles(root, { 'data/a': 'mine' })
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  expect(readFileSync(join(root, 'data/a'), 'utf8')).toBe('mine')
})

it('deletes no ignored folder when the remote has taken back the removal of a file of its name', async () => {
  const { home, root, doctor, createColleague } = createPractice({ '.gitignore': 'data/\n', data: '1' })
  const { push, takeBackLast } = createColleague()
  rmSync(join(home, 'colleague/data'))
  push('Remove the data', {})
  expect(await doctor.runGitRepair('pull-rebase', root)).toMatchObject({ ok: true })
  writeFiles(root, { 'data/orders.csv': 'mine' })
  // The remote goes back to the state in which data is a file. The user has pulled the removal and
  // filled an ignored folder of that name, which the returning file would displace.
  takeBackLast()
  const { ok, message } = await doctor.runGitRepair('pull-rebase', root)
  expect([ok, message]).toEqual([false, expect.stringContaining('needs the place of the folder data,')])
  expect(readFileSync(join(root, 'data/orders.csv'), 'utf8')).toBe('mine')
})

it('backs out of a merge, and refuses what does not fit the state', async () => {
  const { home, root, git, doctor, commit } = createPractice({ 'a.txt': 'a' })
  git('switch', '-q', '-c', 'other')
  commit('Other', { 'a.txt': 'other' })
  git('switch', '-q', 'main')
  commit('Main', { 'a.txt': 'main' })
  // Git exits with an error when a merge stops at a conflict, and the helper throws for that, so
  // the throw confirms that the merge is half finished.
  expect(() => git('merge', 'other')).toThrow()
  for (const op of ['checkpoint', 'pull-rebase'])
    expect(await doctor.runGitRepair(op, root)).toMatchObject({
      ok: false,
      message: expect.stringContaining('half'),
    })
  const { ok, backup } = await doctor.runGitRepair('abort-in-progress', root)
  expect(ok).toBe(true)
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('main')
  // The safety point has kept the half-merged file with its conflict markers, so even what the
  // abort throws away can be looked up.
  expect(git('show', `${backup!.sha}:a.txt`)).toContain('<<<<<<<')

  const folder = join(home, 'plain')
  mkdirSync(folder)
  writeFileSync(join(folder, 'file'), '')
  // Each row is a repair, a folder and part of the reason for refusing. The address is passed to
  // all of them but matters only to add-remote, since git would read it as an option. The last row
  // works because the merge is gone by now.
  for (const [op, path, reason] of [
    ['format-disk', root, 'not a repair I know'],
    ['checkpoint', folder, 'not tracked by git yet'],
    ['checkpoint', join(folder, 'file'), 'not a folder'],
    ['add-remote', root, 'does not look right'],
    ['abort-in-progress', root, 'no half-finished'],
  ] as const)
    expect(await doctor.runGitRepair(op, path, { url: '--upload-pack=x' })).toMatchObject({
      ok: false,
      message: expect.stringContaining(reason),
    })
  // Refusing the checkpoint must not turn the folder into a repository as a side effect.
  expect(existsSync(join(folder, '.git'))).toBe(false)
})

it.each([
  ['https://github.com/ada/shop.git', true],
  ['git@github.com:ada/shop.git', true],
  ['ext::sh -c evil', false],
  ['ssh://-oProxyCommand=evil/x', false],
  ['--upload-pack=evil', false],
])('takes %j for a repository address: %s', (url, isAddress) => {
  expect(isRepositoryAddress(url)).toBe(isAddress)
  // None of them may pass as a branch or remote name either: four contain a colon, and the last
  // begins with a dash.
  expect(isRefName(url)).toBe(false)
})

it('names up to three files in the message of a checkpoint', () => {
  expect(checkpointMessage(['a'])).toBe('Checkpoint: 1 file (a)')
  // The count covers all four files, while the list stops after three and ends in "and more".
  expect(checkpointMessage(['a', 'b', 'c', 'd'])).toBe('Checkpoint: 4 files (a, b, c, and more)')
})
