/*
 * Runs the thread code against real git repositories and transcripts written to temporary folders,
 * then compares the rendered lines. The first cases go through the whole path, from folders and
 * sessions to text, with `threadLines` as the shared entry. The later ones call single functions
 * for running sessions, commit subjects, plans, prompts and the size limit. Each case that needs
 * files makes its own home folder, so no state passes between them.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { testReader } from '../../../safety/blocked-folders/folder-reader.testing.ts'
import { folderWith, git, makeRepo, writeTranscript } from '../../../world/world.testing.ts'
import type { WorkThread } from './build.ts'
import { createThreadsCache } from './cache.ts'
import { planDocOf, readmeAbout } from './documents.ts'
import { renderThreads } from './render.ts'
import { gitThrough, repoOf } from './repos.ts'
import { safePrompt } from './safe-prompt.ts'
import { createSessionNowReader } from './sessions.ts'
import { commitSubjectOf } from './transcript.ts'

const user = (content: unknown) => ({ type: 'user', message: { content } })
const assistant = (part: object) => ({ type: 'assistant', message: { content: [part] } })

const runGit = gitThrough(testReader())

/**
 * Drops the first line of the rendered text and sorts the rest, so the expectations don't depend
 * on the order of the threads. The cache must be refreshed before `get`, which only hands out what
 * is there.
 */
async function threadLines(home: string, registry: string[]) {
  const cache = createThreadsCache({
    home,
    // Any path that contains "private" counts as blocked, which is why the diary repository lives
    // in a folder of that name.
    on: () => true,
    folders: testReader((path) => path.includes('private')),
    registryFolders: async () => registry,
  })
  await cache.refresh()
  return cache.get()?.split('\n').slice(1).sort()
}

it('joins the sessions of a repository and its worktree, and leaves out blocked and scripted ones', async () => {
  const home = folderWith()
  // Three check boxes with one ticked give "2 open of 3", and the first open one, "Gift cards", is
  // the next step. Both `-` and `*` bullets count.
  const plan = { 'docs/plans/cart.md': '- [x] Basket\n- [ ] Gift cards\n* [ ] Tax', main: '' }
  const shop = makeRepo(join(home, 'shop'), 'git@github.com:acme/shop.git', 'Add the basket', plan)
  // The worktree lies beside the shop in its own folder, so session s2 can be joined to s1 only
  // through git, not through its path.
  git(shop, 'worktree', 'add', '../cart')
  const diary = makeRepo(join(home, 'private'), '', 'Dear diary', { a: '' })
  // This commit subject looks like a secret, so the expected line gives the number of commits
  // without an example.
  const notes = makeRepo(join(home, 'notes'), '', 'Rotate the api key', {
    'README.md': '# notes\n![b](x)\nField notes',
  })
  // The web address becomes "(link)", and the closing question mark, found after trimming, makes
  // the session wait for the user.
  const ending = [{ lastPrompt: 'see https://a.com/x now' }, assistant({ type: 'text', text: 'Shall I? ' })]
  writeTranscript(home, shop, 's1', [{ aiTitle: 'Old' }, { customTitle: 'Checkout' }, ...ending])
  writeTranscript(home, join(home, 'cart'), 's2', [{ aiTitle: 'Checkout' }, ...ending])
  // The entrypoint `sdk-ts` marks a session that a program started. It must not raise the count of
  // two sessions.
  writeTranscript(home, shop, 's3', [{ aiTitle: 'Scripted' }], 'sdk-ts')
  writeTranscript(home, diary, 's4', [{ aiTitle: 'Diary' }])
  // The home folder is no repository, so the thread carries the folder's own name in brackets.
  writeTranscript(home, home, 's5', [{ aiTitle: 'Tidy up' }])
  expect(await threadLines(home, [notes, diary])).toEqual([
    expect.stringMatching(
      /^- Checkout \[acme\/shop\]: 2 sessions · active \w+ · 1 commit e.g. "Add the basket" · plan docs\/plans\/cart.md \(2 open of 3\) next "Gift cards" · left off "see \(link\) now" \(waiting on the user\)$/,
    ),
    expect.stringMatching(/^- Field notes \[notes\]: active \w+ · 1 commit$/),
    expect.stringMatching(/^- Tidy up \[world-\w+\]: active \w+$/),
  ])
})

it('finds the working folder of a submodule and of a repository with a separate git folder', async () => {
  const home = folderWith()
  const library = makeRepo(join(home, 'library'), '', 'Start', { a: '' })
  const shop = makeRepo(join(home, 'shop'), '', 'Start', { a: '' })
  // Git refuses a local path as the source of a submodule unless the file protocol is allowed,
  // hence the option for this one command.
  git(shop, '-c', 'protocol.file.allow=always', 'submodule', 'add', library, 'vendor')
  // As in a submodule, `.git` is a file here that points elsewhere, so the root can't be taken as
  // the parent of the git folder.
  git(home, 'init', '--separate-git-dir', 'store', 'notes')
  const roots = ['shop/vendor', 'notes'].map(
    async (folder) => (await repoOf(runGit, join(home, folder)))?.root,
  )
  expect(await Promise.all(roots)).toEqual([join(shop, 'vendor'), join(home, 'notes')])
})

it("does not pass a repository's branch name to git as an option", async () => {
  const home = folderWith()
  const repo = makeRepo(join(home, 'trap'), '', 'Start', { a: '' })
  // `update-ref` accepts a branch name with leading dashes, which `git branch` refuses. The next
  // command makes it the default branch of the remote.
  git(repo, 'update-ref', 'refs/heads/--output=written', 'HEAD')
  git(repo, 'symbolic-ref', 'refs/remotes/origin/HEAD', 'refs/heads/--output=written')
  expect(await threadLines(home, [repo])).toEqual([expect.stringContaining('1 commit')])
  // Git would create this file if the name reached it as an `--output` option.
  expect(existsSync(join(repo, 'written'))).toBe(false)
})

it('says what a session is doing and whether its title still fits', async () => {
  const home = folderWith()
  const sessionNowFor = createSessionNowReader(home)
  // Only the first two count as typed: the third starts with `<` and the last is a tool result.
  // "ok" is newer but has fewer than three words, so the longer prompt is shown.
  const prompts = [
    user('round the totals please'),
    user('ok'),
    user('<system> note'),
    user([{ type: 'tool_result' }]),
  ]
  const commit = assistant({
    type: 'tool_use',
    name: 'Bash',
    input: { command: 'git commit -m "Round totals"' },
  })
  writeTranscript(home, '/code/my.shop', 'a', [{ aiTitle: 'Login page' }, ...prompts])
  writeTranscript(home, '/code/my.shop', 'b', [{ aiTitle: 'Login page' }, ...prompts, commit])
  // Session a has two prompts and no commit, too little evidence to call its title stale. In b the
  // commit is enough, since neither "login" nor "page" occurs in it. No transcript exists for c.
  expect(await Promise.all(['a', 'b', 'c'].map((id) => sessionNowFor('/code/my.shop', id)))).toMatchObject([
    { doing: 'asked "round the totals please"', titleStale: false },
    { doing: 'committed "Round totals"', titleStale: true },
    null,
  ])
})

// In turn: an escaped quote and a body after the subject, a here-document that starts with an
// empty line, an amend that keeps its message, and a pipe that parts `git` from `commit`.
it.each([
  ['git add . && git commit -am "Say \\"hi\\"\n\nBody"', 'Say "hi"'],
  [`git commit -m "$(cat <<'EOF'\n\nFrom a document\nBody\nEOF\n)"`, 'From a document'],
  ['git commit --amend -m "x" --no-edit', null],
  ['git log | grep commit -m "1"', null],
])('takes from %j the subject %j', (command, subject) => {
  expect(commitSubjectOf(command)).toBe(subject)
})

it('counts milestones in a plan without check boxes', () => {
  // The title comes from the file name. "Notes - later" has no number and is counted neither as
  // open nor as done.
  expect(
    planDocOf('big-plan.md', '## 1. Setup — Done.\n## 2. API - in progress\n## Notes - later', 0),
  ).toMatchObject({
    title: 'big plan',
    open: 1,
    done: 1,
    nextOpen: 'API (in progress)',
  })
  expect(readmeAbout('# *Tea* shop\nText', 'other')).toBe('Tea shop')
})

// The first prompt is a run of 40 letters and digits, over the limit of 32. The others hold a
// telling word, in mixed case or with a hyphen.
it.each(['a1'.repeat(20), 'my Password is x', 'use API-key 12'])('does not show the prompt %j', (prompt) => {
  expect(safePrompt(prompt)).toBeUndefined()
})

it('drops paused threads down to two before it drops an active one', () => {
  // Capital letters are the active threads, small ones the paused.
  const threads = [...'ABcdef'].map(
    (name, at): WorkThread => ({
      name,
      also: [],
      status: at < 2 ? 'active' : 'paused',
      last: 0,
      sessions: 1,
      commits: 0,
    }),
  )
  const names = (lines: number) => {
    const maxBytes = Buffer.byteLength(renderThreads(threads.slice(0, lines), 0))
    return renderThreads(threads, 0, maxBytes)
      .match(/(?<=^- )\w/gm)
      ?.join('')
  }
  // Room for four lines keeps both active threads and two paused ones. With room for three, the
  // two paused ones stay and the active B goes.
  expect([names(4), names(3)]).toEqual(['ABcd', 'Acd'])
})
