/*
 * Sends project requests to a practice Jarn and checks what they do to real git repositories in
 * the test's home folder. Bare repositories below "shared" play the server and further clones play
 * a colleague, so pushes and pulls need no network. Many requests go through ask, which queues a
 * plan with one step of the projects tool and returns that step's output; others use
 * jarn.askUntil, which waits for an answer with the wanted words. The tests share one Jarn and the
 * repository code/shop, so they must run in order: what one test commits, configures or leaves
 * behind is where a later one starts.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { createRepository, userGit, writeFiles } from '../src/main/desktop/toolchain/git/git.testing.ts'
import { zipOf } from '../src/main/updates/updates.testing.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * This text ends up between single quotes in the shell script below, so no value in it may contain
 * a single quote. The values describe an open, approved pull request without conflicts, which lets
 * the answer about #7 be a plain yes.
 */
const PULL_REQUEST = JSON.stringify({
  number: 7,
  title: 'Sell coffee',
  author: { login: 'kim' },
  state: 'OPEN',
  mergeable: 'MERGEABLE',
  mergeStateStatus: 'CLEAN',
  reviewDecision: 'APPROVED',
  statusCheckRollup: [],
})
/** Stands in for GitHub's command-line tool. */
const GH = `#!/bin/sh
case "$2" in
  list) echo '[${PULL_REQUEST}]' ;;
  view) echo '${PULL_REQUEST}' ;;
  *) echo '[]' ;;
esac
`

/**
 * Lists the setting that comes with Apple's git, and takes a safety point slowly while the file "slow" is in the home
 * folder.
 */
const GIT = `#!/bin/sh
case " $* " in *" commit-tree "*)
  [ -e ~/slow ] && touch ~/saving
  while [ -e ~/slow ]; do sleep 0.1; done ;;
esac
case " $* " in *" --show-scope "*) printf 'unknown\\0credential.helper\\nosxkeychain\\0' ;; esac
exec /usr/bin/git "$@"
`

/**
 * prices(4, 'peas 1') gives the lines "tea 4", two blank ones, "milk 2" and "peas 1". The blank
 * lines keep a change of the tea price apart from lines added at the end, so git can merge those
 * two changes separately and only the tea line conflicts.
 */
const prices = (tea: number, ...added: string[]) => [`tea ${tea}`, '', '', 'milk 2', ...added, ''].join('\n')

const jarn = jarnForTests({
  environment: { SHELL: '/bin/bash' },
  // This reads jarn, so it can run only once jarnForTests has returned. As a login shell, bash
  // reads .bash_profile, which puts the home's bin folder first on PATH, and from then on "gh" and
  // "git" mean the two scripts.
  prepare() {
    writeFiles(jarn.home, {
      'bin/gh': GH,
      'bin/git': GIT,
      '.bash_profile': 'export PATH="$HOME/bin:$PATH"',
    })
    // A shell passes over a file on PATH that can't be executed, and would go on to the system's
    // own git.
    for (const tool of ['gh', 'git']) chmodSync(join(jarn.home, 'bin', tool), 0o755)
  },
})
const inHome = (...path: string[]) => join(jarn.home, ...path)
/**
 * The folder is relative to the home folder. The output keeps git's closing newline, so callers
 * trim it or expect it.
 */
const git = (folder: string, ...args: string[]) => userGit(jarn.home, inHome(folder))(...args)

/** Commits in one clone, and pushes from there. */
function pushFrom(folder: string, message: string, files: Record<string, string>) {
  // With no files given, this commits what is already staged or changed in the clone. The push
  // names no remote or branch, so the clone's current branch needs an upstream, which a fresh
  // clone has.
  writeFiles(inHome(folder), files)
  git(folder, 'add', '-A')
  git(folder, 'commit', '-q', '-m', message)
  git(folder, 'push', '-q')
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  // The user's repository comes first and the server's copy is made from it. That copy is bare
  // because git refuses a push to a branch that is checked out. The fetch has to come before the
  // upstream is set, as origin/main doesn't exist until then. The laptop is the colleague's clone.
  const { root, git: own } = createRepository(inHome('code'), 'shop', { 'prices.txt': prices(3) })
  own('clone', '-q', '--bare', root, inHome('shared/shop.git'))
  own('remote', 'add', 'origin', inHome('shared/shop.git'))
  own('fetch', '-q')
  own('branch', '-q', '-u', 'origin/main')
  own('clone', '-q', inHome('shared/shop.git'), inHome('laptop'))
})

/** Asks with one step of the projects tool, answers the card of a change with yes, and returns what the planner is told. */
async function ask(said: string, action: string, target: string, input: object = {}): Promise<string> {
  // An earlier ask may still be at work, and its requests would take the replies that are queued
  // for this one.
  await soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(true)
  const step = wireStep({ id: 'act', tool: 'projects', action, target, input: JSON.stringify(input) })
  jarn.model.reset()
  // The replies are queued in the order of use: first the plan with its one step, then the closing
  // answer after the step has run.
  jarn.model.queue(
    {
      json: wirePlan({
        interpretation: emptyInterpretation('do', 'result'),
        steps: [step],
        next: 'continue',
      }),
    },
    answerWith('That is all.'),
  )
  await jarn.ask(said)
  // The two listed actions only read, so there is no card to press. Any other action waits here
  // for the card's button, and a test of such an action fails if the card doesn't come.
  if (!['overview', 'uncommitted'].includes(action)) await jarn.press('1 Do it', 'island.html')
  await jarn.untilEnded(said)
  // The log is found by the words of the ask, so the tests vary their wording, with a counter
  // where they try again. The result is the output of the first step, or an empty text when no
  // step was logged.
  const [result] = entriesOf(loggedAsk(jarn.userData, said), 'step').map((entry) => entry.result)
  return result?.out ?? ''
}

it('pushes nothing when it is stopped while the safety point is taken', async () => {
  // This commit is ahead of the server, so a push would have something to move there.
  writeFiles(inHome('code/shop'), { 'milk.txt': 'milk 2\n' })
  git('code/shop', 'add', '-A')
  git('code/shop', 'commit', '-qm', 'Sell milk')
  const pushed = () => git('shared/shop.git', 'rev-parse', 'main')
  const before = pushed()
  writeFiles(jarn.home, { slow: '' })
  // The ask isn't awaited yet, because the test has to act in the middle of it. The file "saving"
  // shows that the git script has reached commit-tree and is waiting there.
  const ending = ask('Push the milk', 'repair', '~/code/shop', { repair: 'push' })
  await soon(() => existsSync(inHome('saving'))).toBe(true)
  await jarn.press('Stop', 'island.html')
  // The git script may go on only after Stop was pressed. If the stop were ignored, the push would
  // follow now and move main on the server.
  rmSync(inHome('slow'))
  await ending
  expect(pushed()).toBe(before)
  // Later tests count on a shop without the milk commit, whose main can still take the server's
  // changes.
  git('code/shop', 'reset', '-q', '--hard', 'HEAD~1')
})

it('tells the latest commit of a project by its name, also when it was pushed from elsewhere', async () => {
  // The user's clone hasn't fetched this commit, so the answer can name it only after a fetch. The
  // local main stays at tea 3 while origin has tea 4 and peas 1, and the conflict in a later test
  // is built on that.
  pushFrom('laptop', 'Raise the price of tea', { 'prices.txt': prices(4, 'peas 1') })
  await jarn.askUntil(
    "What's the latest commit in shop?",
    /on origin\/main, [^:]+: "Raise the price of tea"\. It changed 1 file .*prices\.txt/,
  )

  // The path goes into code that the page evaluates, and JSON.stringify makes it a quoted string
  // there.
  const shop = JSON.stringify(inHome('code/shop'))
  // On a busy machine the first calls answer before git does.
  await soon(() => jarn.run('index.html', `jarn.getGitSince(${shop})`)).toMatchObject({
    ok: true,
    branch: 'main',
  })

  const { git: own } = createRepository(inHome('code'), 'blog', { 'a.txt': '' })
  // No repository is ever made at this path, so the fetch fails and the answer has to fall back on
  // what is known locally.
  own('remote', 'add', 'origin', inHome('shared/gone.git'))
  await jarn.askUntil(
    "What's the latest commit in blog?",
    'as of the last fetch from origin; I could not reach it just now',
  )
})

it('says whether a pull request is ready, and shows how a project is built', async () => {
  // The origin is a folder on disk, so the name ada/shop can come only from this second remote.
  git('code/shop', 'remote', 'add', 'upstream', 'https://github.com/ada/shop.git')
  await jarn.askUntil(
    'Which pull requests are open in shop?',
    /ada\/shop has 1 open pull request:.*#7 Sell coffee \(kim\)/s,
  )
  // The question names neither the project nor the number, so both have to be carried over from
  // the answer before.
  await jarn.askUntil('Is it ready to merge?', 'Yes, #7 "Sell coffee" is ready to merge.')

  // Of these lines, the overview is expected to leave out the import and the blank line, so that
  // the excerpt begins at the export. The file stays untracked, and the later commits with "-a"
  // pass over it.
  writeFiles(inHome('code/shop'), { 'src/App.tsx': "import './cart'\n\nexport const App = 'tea'\n" })
  // Jarn looks for a project's name for less than a second, which may be too little on a busy machine.
  let attempt = 0
  await soon.passes(async () => {
    expect(await ask(`How is shop built, part ${++attempt}?`, 'overview', 'shop')).toContain(
      "src/App.tsx:\nexport const App = 'tea'",
    )
  })
})

it('explains why a push fails, pulls into a conflict and keeps what the user and a colleague have changed', async () => {
  // Both sides started from tea 3. The server now has tea 4 and peas 1, and the user commits tea
  // 5, so the tea line is the one conflict.
  writeFiles(inHome('code/shop'), { 'prices.txt': prices(5) })
  git('code/shop', 'commit', '-qam', 'Tea costs 5')
  const repair = (said: string, input: object) => ask(said, 'repair', '~/code/shop', input)
  const address = git('code/shop', 'config', 'remote.origin.url').trim()
  // Nothing is expected to listen on this port, so the connection fails at once. The true address
  // is put back before the next request, which needs the server again.
  git('code/shop', 'config', 'remote.origin.url', 'http://127.0.0.1:1/shop.git')
  expect(await repair('Pull shop', { repair: 'pull-rebase' })).toContain('I could not reach 127.0.0.1.')
  git('code/shop', 'config', 'remote.origin.url', address)
  expect(await repair('Push shop', { repair: 'push' })).toContain('GitHub has newer changes')
  expect(await repair('Pull shop first', { repair: 'pull-rebase' })).toContain(
    'overlaps with your changes in 1 file',
  )
  // Here "ours" means the user's side. In a rebase, git itself uses that word for the branch that
  // the commits are put on, so passing it straight to git would keep the colleague's lines.
  const fix = { repair: 'resolve-conflict', strategy: 'ours' }
  const said = await repair('Fix it, keep mine', fix)
  expect(said).toContain('keeping your version of the lines that both changed')
  const kept = () => readFileSync(inHome('code/shop/prices.txt'), 'utf8')
  // The user's tea 5 wins the conflict, while the colleague's peas 1 stays, since that line was
  // never in dispute. Taking the user's whole file would lose it.
  expect(kept()).toBe(prices(5, 'peas 1'))
  const backup = /Safety point: (\w+)/.exec(said)![1]!
  // The safety point holds the file as it was in the middle of the conflict, with the server's tea
  // 4 ahead of the user's tea 5, so the choice can still be undone.
  expect(git('code/shop', 'show', `${backup}:prices.txt`)).toMatch(/tea 4.*tea 5/s)
  expect(await repair('Push shop again', { repair: 'push' })).toContain('backed up online')
  expect(git('shared/shop.git', 'log', '-1', '--format=%s', 'main')).toBe('Tea costs 5\n')

  // The laptop first takes over what was just pushed, as its own push would be refused otherwise.
  git('laptop', 'pull', '-q')
  pushFrom('laptop', 'Sell corn', { 'prices.txt': prices(6, 'peas 1', 'corn 3') })
  // This time the user's change isn't committed. Tea 7 meets the colleague's tea 6, and the result
  // must have tea 7 together with the new corn 3.
  writeFiles(inHome('code/shop'), { 'prices.txt': prices(7, 'peas 1') })
  expect(await repair('Pull shop once more', { repair: 'pull-rebase' })).toContain(
    'overlaps with your changes',
  )
  await repair('Keep my edits', fix)
  expect(kept()).toBe(prices(7, 'peas 1', 'corn 3'))
  git('code/shop', 'commit', '-qam', 'Tea costs 7')
})

it('keeps what the user wrote into a merge commit through a pull, and pushes to their fork', async () => {
  const { root, git: own } = createRepository(inHome('code'), 'tiles', { 'plan.txt': 'grey\n' })
  for (const copy of ['tiles', 'tiles-fork']) own('clone', '-q', '--bare', root, inHome(`shared/${copy}.git`))
  own('remote', 'add', 'origin', inHome('shared/tiles.git'))
  own('remote', 'add', 'fork', inHome('shared/tiles-fork.git'))
  // With this setting git pushes to the fork, while the upstream of main, and so each pull, stays
  // with origin.
  own('config', 'remote.pushDefault', 'fork')
  own('fetch', '-q')
  own('branch', '-q', '-u', 'origin/main')
  own('clone', '-q', inHome('shared/tiles.git'), inHome('tiler'))
  own('switch', '-q', '-c', 'blue')
  own('commit', '-q', '--allow-empty', '-m', 'Blue')
  own('switch', '-q', 'main')
  // Main hasn't moved since the branch began, so git would just move it forward without "--no-ff".
  // Stopping before the commit lets the next line put a change into the merge commit that neither
  // parent has. A plain rebase drops merge commits, and "grey and blue" with them.
  own('merge', '-q', '--no-ff', '--no-commit', 'blue')
  writeFiles(root, { 'plan.txt': 'grey and blue\n' })
  own('commit', '-qam', 'Merge the blue tiles')
  pushFrom('tiler', 'Price the tiles', { 'prices.txt': '' })

  const repair = (said: string, input: object) => ask(said, 'repair', '~/code/tiles', input)
  expect(await repair('Pull the latest changes of tiles', { repair: 'pull-rebase' })).toContain('up to date')
  expect(readFileSync(join(root, 'plan.txt'), 'utf8')).toBe('grey and blue\n')
  expect(existsSync(join(root, 'prices.txt'))).toBe(true)

  // The recording starts before the ask, because the card that names the target is gone once it
  // has been answered.
  const shown = await jarn.recordIsland()
  await repair('Push my work on tiles', { repair: 'push' })
  expect(await shown()).toContain('to ~/shared/tiles-fork.git?')
  const latest = (copy: string) => git(`shared/${copy}.git`, 'show', '-s', '--format=%s', 'main')
  // Origin still ends with the colleague's commit, and the fork ends with whatever commit is now
  // the latest one in the user's repository.
  expect([latest('tiles'), latest('tiles-fork')]).toEqual([
    'Price the tiles\n',
    own('show', '-s', '--format=%s'),
  ])
})

it('leaves a folder that git ignores where a pull brings a file, and says when a branch is gone', async () => {
  const { root, git: own } = createRepository(inHome('code'), 'orders', { '.gitignore': 'data/\n' })
  own('clone', '-q', '--bare', root, inHome('shared/orders.git'))
  own('remote', 'add', 'origin', inHome('shared/orders.git'))
  own('fetch', '-q')
  own('branch', '-q', '-u', 'origin/main')
  own('clone', '-q', inHome('shared/orders.git'), inHome('clerk'))
  // The pattern "data/" matches folders, so this file is ignored, and git treats ignored files as
  // expendable when a pull needs their place. The colleague's commit brings a plain file called
  // data, for which the whole folder would have to go.
  writeFiles(root, { 'data/orders.csv': 'tea,3\n' })
  writeFiles(inHome('clerk'), { data: 'a link to the orders\n' })
  git('clerk', 'add', '--force', 'data')
  pushFrom('clerk', 'Add data', {})
  const pull = (said: string) => ask(said, 'repair', '~/code/orders', { repair: 'pull-rebase' })
  expect(await pull('Bring orders up to date')).toContain('The pull needs the place of the folder data')
  expect(readFileSync(join(root, 'data/orders.csv'), 'utf8')).toBe('tea,3\n')

  own('switch', '-q', '-c', 'coffee')
  own('push', '-q', '-u', 'origin', 'coffee')
  // The branch is deleted from another clone, so the user's repository still has its old
  // origin/coffee and learns that it is gone only by asking the server.
  git('clerk', 'push', '-q', 'origin', '--delete', 'coffee')
  expect(await pull('Pull my branch of orders')).toContain('GitHub no longer has origin/coffee')
})

it('keeps an ignored file through a pull that the user ends in a terminal, and says where it is when there is a new one', async () => {
  for (const name of ['lamps', 'chairs']) {
    const { root, git: own } = createRepository(inHome('code'), name, { '.env': 'KEY=1', 'a.txt': '1\n' })
    own('clone', '-q', '--bare', root, inHome(`shared/${name}.git`))
    own('remote', 'add', 'origin', inHome(`shared/${name}.git`))
    own('fetch', '-q')
    own('branch', '-q', '-u', 'origin/main')
    own('clone', '-q', inHome(`shared/${name}.git`), inHome(`other-${name}`))
    pushFrom(`other-${name}`, 'Theirs', { 'a.txt': '2\n' })
    // The file leaves git but stays on disk. The new .gitignore has to be written before "add -A",
    // which would otherwise stage .env again.
    own('rm', '-q', '--cached', '.env')
    writeFiles(root, { '.env': 'KEY=mine', '.gitignore': '.env\n', 'a.txt': '3\n' })
    own('add', '-A')
    own('commit', '-qm', 'Mine')

    const repair = (said: string, op: string) =>
      ask(`${said} ${name}`, 'repair', `~/code/${name}`, { repair: op })
    // The rebase first checks out the colleague's commit, which still tracks .env, and then
    // applies the user's, which removes it. The user's KEY=mine is lost from the folder on the way
    // unless a copy is kept.
    expect(await repair('Pull', 'pull-rebase')).toContain('overlaps with your changes')
    writeFiles(root, { 'a.txt': '4\n' })
    own('add', 'a.txt')
    // The editor is the command "true", which accepts the commit message unchanged, so git doesn't
    // wait for a person.
    own('-c', 'core.editor=true', 'rebase', '--continue')
    expect(existsSync(join(root, '.env'))).toBe(false)
    const read = (...path: string[]) => readFileSync(join(...path), 'utf8')
    if (name === 'lamps') {
      // The rebase was finished outside Jarn, so its next request, here a push, is the first
      // chance to put the file back.
      expect(await repair('Push', 'push')).toMatch(/^I pushed .+ backed up online now\.$/m)
      expect(read(root, '.env')).toBe('KEY=mine')
    } else {
      // Now a newer .env stands in the place. It must not be overwritten, so the kept copy stays
      // in the folder that the answer names, and the test reads both.
      writeFiles(root, { '.env': 'KEY=new' })
      const [, folder = ''] =
        /put back \.env .+ in (\S+)\.$/m.exec(await repair('Update', 'pull-rebase')) ?? []
      expect([read(root, '.env'), read(folder, '.env')]).toEqual(['KEY=new', 'KEY=mine'])
    }
  }
})

it('leaves the files as they were when Git LFS cannot get one that a pull brings', async () => {
  const { root, git: own } = createRepository(inHome('code'), 'cards', {
    'prices.txt': 'card 3\n',
    '.gitattributes': '*.bin filter=big\n',
  })
  own('clone', '-q', '--bare', root, inHome('shared/cards.git'))
  own('remote', 'add', 'origin', inHome('shared/cards.git'))
  own('fetch', '-q')
  own('branch', '-q', '-u', 'origin/main')
  own('clone', '-q', inHome('shared/cards.git'), inHome('designer'))
  // The clean command passes files through, so the designer can commit art.bin. The smudge command
  // fails, and as the filter is required, git gives up any checkout that writes such a file.
  for (const [key, value] of Object.entries({ clean: 'cat', smudge: 'false', required: 'true' }))
    git('code/cards', 'config', '--global', `filter.big.${key}`, value)
  pushFrom('designer', 'Draw a card', { 'a.txt': '', 'art.bin': 'art' })
  writeFiles(root, { 'prices.txt': 'card 3\nstamp 1\n' })
  const said = await ask('Pull cards', 'repair', '~/code/cards', { repair: 'pull-rebase' })
  expect(said).toMatch(/Your files are as they were\.\nGit said: .*art\.bin/s)
  expect(readFileSync(join(root, 'prices.txt'), 'utf8')).toBe('card 3\nstamp 1\n')
  // One changed, unstaged file means that the user's edit is back as it was and that a.txt, which
  // the same pull brings, wasn't left behind.
  expect(own('status', '--short')).toBe(' M prices.txt\n')
})

it('keeps the dependencies of both sides and the submodule that a colleague has moved on', async () => {
  const packageWith = (dependencies: object) =>
    `${JSON.stringify({ name: 'tools', dependencies }, null, 2)}\n`
  const { root, git: own } = createRepository(inHome('code'), 'tools', {
    'package.json': packageWith({ m: '1' }),
  })
  // A repository inside another is recorded as a commit id, not as files. The newer commit is made
  // below and then reset away, so the user's folder stays at the first while the colleague can
  // point to the second.
  const inner = createRepository(root, 'inner', { 'a.txt': '' })
  const first = inner.git('rev-parse', 'HEAD').trim()
  own('add', 'inner')
  own('commit', '-qm', 'Add inner')
  own('clone', '-q', '--bare', root, inHome('shared/tools.git'))
  own('remote', 'add', 'origin', inHome('shared/tools.git'))
  own('fetch', '-q')
  own('branch', '-q', '-u', 'origin/main')
  own('clone', '-q', inHome('shared/tools.git'), inHome('colleague'))
  inner.git('commit', '-q', '--allow-empty', '-m', 'Newer')
  const second = inner.git('rev-parse', 'HEAD').trim()
  inner.git('reset', '-q', '--hard', first)
  // Mode 160000 marks a submodule entry. Writing it straight into the index spares the colleague a
  // checkout of inner.
  git('colleague', 'update-index', '--cacheinfo', `160000,${second},inner`)
  writeFiles(inHome('colleague'), { 'package.json': packageWith({ m: '1', z: '1' }) })
  git('colleague', 'commit', '-qm', 'Theirs', 'package.json')
  git('colleague', 'update-index', '--cacheinfo', `160000,${second},inner`)
  git('colleague', 'commit', '-qm', 'Update inner')
  git('colleague', 'push', '-q')
  // From m alone, the colleague went to m and z, and the user to a, m and y. Both y and z are last
  // in their lists and have no comma after them, so putting the lines of both sides together
  // wouldn't give valid JSON.
  writeFiles(root, { 'package.json': packageWith({ a: '1', m: '1', y: '1' }) })
  own('commit', '-qm', 'Mine', 'package.json')

  const repair = (said: string, input: object) => ask(said, 'repair', 'the tools repo', input)
  expect(await repair('Pull tools', { repair: 'pull-rebase' })).toContain('overlaps with your changes')
  await repair('Keep both', { repair: 'resolve-conflict', strategy: 'union' })
  // An archive can bring both.
  mkdirSync(inHome('agents'))
  // A kept file is put back at its path below jarn-kept, so out/eve would go through this link and
  // land in the agents folder, outside the project. That folder has to stay empty.
  symlinkSync(inHome('agents'), join(root, 'out'))
  writeFiles(root, { 'notes.txt': 'new', '.git/jarn-kept/out/eve': 'evil' })
  expect(await ask('Which of my projects has uncommitted work?', 'uncommitted', '')).toMatch(
    /~\/code\/tools: \d uncommitted file/,
  )
  const saved = await repair('Save tools', { repair: 'checkpoint' })
  // The folder inner was reset to its first commit, while the pulled history records the second.
  // Saving the folder as it stands could take the colleague's move back, which the last check
  // rules out.
  expect(saved).toContain('I left out inner')
  expect(saved).toContain('could not put back out/eve')
  expect(readdirSync(inHome('agents'))).toEqual([])
  expect(await repair('Push tools', { repair: 'push' })).toContain('backed up online')
  expect(git('shared/tools.git', 'show', 'main:package.json')).toBe(
    packageWith({ a: '1', m: '1', y: '1', z: '1' }),
  )
  expect(git('shared/tools.git', 'ls-tree', 'main', 'inner')).toContain(second)
})

it('never takes a project for one whose name only begins with the same word, or that shares its database', async () => {
  const readme = 'The data is at https://supabase.com/dashboard/project/abcdefghijklmnopqrst\n'
  const files = { 'README.md': readme, 'src/App.tsx': "export const App = 'admin'\n" }
  const { git: own } = createRepository(inHome('code'), 'shop-admin', files)
  own('commit', '-q', '--allow-empty', '-m', 'Add a gate for the staff')
  writeFiles(inHome('code/shop'), { 'README.md': readme })
  // Both projects are read for links first, so that Jarn can know of the database they share
  // before it is asked.
  for (const name of ['shop', 'shop-admin'])
    await jarn.run('index.html', `jarn.getProjectLinks(${JSON.stringify(inHome('code', name))})`)
  // The terminal stands in shop, which makes shop the tempting wrong answer: its App is 'tea', not
  // 'admin'.
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('typeText', { text: 'cd ~/code/shop' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  let attempt = 0
  await soon.passes(async () => {
    const said = await ask(`How is shop-admin built, part ${++attempt}?`, 'overview', 'shop-admin')
    expect(said).toContain("App = 'admin'")
  })
  expect(await ask('How is shop-api built?', 'overview', 'shop-api')).toMatch(
    /couldn't find a project called shop-api/,
  )
  await jarn.askUntil("What's the latest commit in shop-admin?", 'Add a gate for the staff')
})

it("lists the user's own commits for their work, and leaves questions about other things to the planner", async () => {
  git('code/shop', 'config', 'user.name', 'Ada')
  git('code/shop', 'config', 'user.email', 'ada@home.example')
  git('code/shop', 'commit', '-q', '--allow-empty', '-m', 'Wrap the gifts')
  // Only the author differs, as Ada remains the committer. A list of the user's own commits
  // therefore has to go by the author.
  const byMara = ['--author', 'Mara <mara@example.com>']
  git('code/shop', 'commit', '-q', '--allow-empty', ...byMara, '-m', 'Count the boxes')
  // Jarn learns only after a while in which folder the terminal is.
  await jarn.askUntil('What have we been working on?', 'Count the boxes')
  await jarn.askUntil('What have I been working on?', 'Wrap the gifts')
  expect(await jarn.island()).not.toContain('Count the boxes')
  // Both sentences have words that also occur in questions about projects, such as "ship" and
  // "last commit". The queued answer appears only if the planner gets them.
  for (const said of ['When will my order ship', 'Amend the last commit']) {
    jarn.model.reset()
    jarn.model.queue(answerWith(`Planned: ${said}.`))
    await jarn.ask(said)
    await soon(jarn.island).toContain(`Planned: ${said}.`)
  }
})

it('imports a zip file without its secrets, and starts no program of an imported repository', async () => {
  mkdirSync(inHome('Downloads'), { recursive: true })
  writeFileSync(inHome('Downloads/garden.zip'), zipOf({ 'garden/index.html': 'Hi', 'garden/.env': 'KEY=1' }))
  expect(await ask('Import my garden site', 'import', '~/Downloads/garden.zip')).toContain(
    'saved a first checkpoint',
  )
  // The archive has no .gitignore, so the import has added one, and .env is missing from the files
  // that git tracks.
  expect(git('Documents/garden', 'ls-files')).toBe('.gitignore\nindex.html\n')

  const { git: own } = createRepository(inHome('Downloads'), 'odd', {
    'a.txt': '',
    '.gitattributes': '* filter=x',
  })
  // These commands are in the repository's own configuration. Git adds arguments to some of them,
  // and the closing ";:" hands those to the shell's empty command, so that touch makes just the
  // one file.
  for (const key of ['core.fsmonitor', 'filter.x.clean']) own('config', key, `touch ${inHome('started')};:`)
  // The move gives git a change to look at. It is done without git, which could start the commands
  // itself and make the file that the last line checks for.
  renameSync(inHome('Downloads/odd/a.txt'), inHome('Downloads/odd/b.txt'))
  const said = await ask('Import the odd project', 'import', '~/Downloads/odd')
  expect(said).toContain('saved no checkpoint')
  await jarn.askUntil('Do I have uncommitted changes in odd?', 'would make git start another program')
  expect(existsSync(inHome('started'))).toBe(false)
})
