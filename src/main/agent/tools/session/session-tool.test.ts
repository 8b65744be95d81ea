/*
 * Runs session steps against a harness from `sessionForTests` and checks three things: the
 * receipt, the text typed into the tab and the questions put to the user. `screens` scripts what
 * the tab shows as a step proceeds, starting with what stood there before it, so a reply can be
 * told from older output. `deps` and `work` replace single functions for one case. Calls on the
 * same `run` belong to one ask, so an earlier answer or read can change the result of a later
 * call, while a new harness starts afresh.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import type { SessionToolDeps } from './deps.ts'
import { sessionForTests } from './session.testing.ts'

const RULE = '─'.repeat(80)
/**
 * An empty input line between two rules makes the screen read as an agent that has stopped and
 * waits. Only the text above the first rule is agent output.
 */
const idle = (text: string) => `${text}\n\n${RULE}\n❯ \n${RULE}\n  ? for shortcuts`
/**
 * The elapsed time in this line changes while the agent works, so two such screens can differ
 * although the agent has printed nothing new.
 */
const working = `● Reading\n\n✻ Sketching… (3s · esc to interrupt)\n\n${RULE}\n❯ \n${RULE}\n`
/**
 * Option 1 is the plain yes and option 3 the no, which is why the cases below expect a spoken
 * "yes" to be typed as 1 and a "no" as 3. Option 2 also changes the mode, so it needs a choice of
 * its own.
 */
const PERMISSION =
  ' Do you want to proceed?\n ❯ 1. Yes\n   2. Yes, and switch to auto mode\n   3. No\n\n esc to cancel'
const toAgent = { action: 'send', target: 's2' } as const
/**
 * Builds a policy that asks about any brief. `matched` is the part that matters: the tests below
 * let a phrase pass where a command still needs a confirmation.
 */
const held = (matched: 'command' | 'phrase', reason = 'would delete all users') => ({
  briefPolicy: () => ({ verdict: 'ask', reason, command: 'rm -rf data', matched }) as const,
})

it('returns what an agent answers to a text', async () => {
  // The three screens are the state before the text, the agent at work and the finished answer. "●
  // Done" stands in the first and the last, so it is old output that the receipt has to leave out.
  const { run, typed } = sessionForTests({
    screens: [idle('● Done'), working, idle('● Done\n❯ go\n● All pass')],
  })
  const receipt = await run('tell Claude Code to run the tests', { ...toAgent, text: 'run the tests' })
  expect(typed).toEqual(['run the tests'])
  expect(receipt).toMatchObject({ ok: true, data: { id: 's2', settled: true, from: 'Claude Code' } })
  // The pattern ties "❯ go" to the line right after the opening tag. If the old "● Done" were
  // returned too, it would stand between them and the match would fail.
  expect(receipt.out).toMatch(
    /^New since Jarn's send \(the agent stopped writing\):\n<untrusted.*\n❯ go\n● All pass\n/,
  )
})

it('reports no earlier result as the reply, and waits only once for an agent that works', async () => {
  // The screen never changes after the text is sent, so the 12 passing tests belong to an earlier
  // job and must not be taken for the answer.
  const silent = sessionForTests({ screens: [idle('● Done, 12 tests pass')] })
  expect(await silent.run('run them again', { ...toAgent, text: 'run them again' })).toMatchObject({
    error: 'no_reply_yet',
  })
  // Only the counter moves, from 3s to 4s. That shows an agent still busy with its previous job,
  // not a reply to the queued text.
  const queued = sessionForTests({ screens: [working, working.replace('3s', '4s')] })
  expect(await queued.run('fix it', { ...toAgent, text: 'fix it' })).toMatchObject({ error: 'no_reply_yet' })
  const result = '● Done, all 12 tests of the cart pass'
  // The two screens differ only in the effort hint, which disappears. A change in such a hint must
  // not make the old result count as new.
  const hinted = sessionForTests({ screens: [idle(`${result}\n\n  ◐ medium · /effort`), idle(result)] })
  expect(await hinted.run('fix it', { ...toAgent, text: 'fix it' })).toMatchObject({ error: 'no_reply_yet' })
  // Both reads go through one harness and so one ask. The first waits and says for how many
  // seconds; the second reports `still_working` without another wait, so repeated reads can't hold
  // up the ask.
  const busy = sessionForTests({ screens: [working] })
  const read = () => busy.run('how is it going?', { action: 'read', target: 's2' })
  expect((await read()).out).toMatch(/after Jarn waited \d+s/)
  expect(await read()).toMatchObject({ error: 'still_working', out: expect.not.stringContaining('waited') })
})

it('returns only what follows an answered question', async () => {
  // The old result and the user's earlier line stand above the question and stay there after the
  // answer. Only the question itself gives way to new text.
  const before = '● Done, all 12 tests of the cart pass\n\n❯ publish it\n\n'
  const screens = [before + PERMISSION, idle(`${before}● It is published`)]
  const receipt = await sessionForTests({ screens }).run('yes', { ...toAgent, text: '1' })
  // The pattern allows one heading line, the opening tag, one line of output and the closing tag.
  // Anything kept from `before` or from the question would break it.
  expect(receipt.out).toMatch(/^[^\n]*\n<untrusted[^\n]*\n● It is published\n<\/untrusted/)
  expect(receipt.data).toMatchObject({ task_state: 'read' })
})

// The number typed is 2 in each case, so only the user's words differ. A plain order to remove
// passes at once, while a negation, an open alternative or a question about the removal doesn't
// settle the choice and costs one question.
it.each([
  ['remove the map', 0],
  ['don’t remove the map yet', 1],
  ['remove it or keep it, whatever', 1],
  ['why does it want to remove the map?', 1],
])('after %j asks %i times before it chooses "Remove it"', async (said, asked) => {
  const menu = ' The map is too wide. Keep the map?\n ❯ 1. Keep it\n   2. Remove it\n\n enter to select'
  const { run, questions } = sessionForTests({ screens: [menu, menu, idle('● Done')] })
  // The last argument is the user's answer to a question, here yes. The count below therefore
  // shows whether one was needed, not whether it was granted.
  await run(said, { ...toAgent, text: '2' }, true)
  expect(questions).toHaveLength(asked)
})

// The columns are the user's words, the text of the step, the answer to a question, the expected
// error and what is typed. Words are turned into option numbers, and a text that fits no option,
// such as "run the tests", is not typed. In "fix the 3 tests" the digit counts tests, so it
// doesn't choose option 3 and a question follows. With the same words "how is it going?", a no
// gives `declined`, null gives `needs_user` and only a yes types 1.
it.each([
  ['run the tests', 'run the tests', undefined, 'awaiting_choice', []],
  ['tell it no', 'no', undefined, undefined, ['3']],
  ['no', '3', undefined, undefined, ['3']],
  ['No, and add tests', 'no', undefined, undefined, ['3']],
  ['yes, once the tests pass', 'yes', false, 'declined', []],
  ['tell Claude yes please', '1', undefined, undefined, ['1']],
  ['choose the second one', '2', undefined, undefined, ['2']],
  ['fix the 3 tests', '3', false, 'declined', []],
  ['how is it going?', 'yes', false, 'declined', []],
  ['why does it want a yes?', 'yes', false, 'declined', []],
  ['how is it going?', 'yes', null, 'needs_user', []],
  ['how is it going?', 'yes', true, undefined, ['1']],
])('after %j answers a permission question with %j', async (said, text, answer, error, expected) => {
  const { run, typed } = sessionForTests({ screens: [PERMISSION, PERMISSION, idle('● Done')] })
  const receipt = await run(said, { ...toAgent, text }, answer)
  // Error and typed text are compared together, so a case that reports an error but still types
  // something fails.
  expect([receipt.error, typed]).toEqual([error, expected])
})

// The first column goes to the harness whole, so a row can change the screen, one function or the
// thread. The last row has a thread and still ends in `user_writing`, unlike Codex with a thread
// in the next test.
it.each<[Parameters<typeof sessionForTests>[0], string]>([
  [{ screens: [null] }, 'unreadable'],
  [{ deps: { typeIntoAgent: async () => 'suspended' as const } }, 'not_in_foreground'],
  [{ screens: [PERMISSION], deps: { hasKeyboard: async () => false } }, 'not_in_foreground'],
  [{ deps: { typeIntoAgent: async () => 'unsent' as const } }, 'not_sent'],
  // The queue of Claude Code is its input line.
  [{ deps: { typeIntoAgent: async () => 'writing' as const }, thread: 'session-1' }, 'user_writing'],
])('sends nothing when the tab is like %j', async (given, error) => {
  const { run } = sessionForTests(given)
  expect(await run('tell Claude Code to stop', { ...toAgent, text: 'stop' })).toMatchObject({
    ok: false,
    error,
  })
})

it('hands a text over to Codex while the user writes in its input line, or says why not', async () => {
  // The mock is shared by the three sends below, while each send builds its own harness. Nothing
  // but the thread and the mock's behaviour differs between them.
  const sendFollowUp = vi.fn<SessionToolDeps['sendFollowUp']>(async () => {})
  const deps = { typeIntoAgent: async () => 'writing' as const, sendFollowUp }
  const toCodex = { action: 'send', target: 's3', text: 'add tests' }
  const send = (thread?: string) =>
    sessionForTests({ deps, thread, screens: ['› Delete the old tests'] }).run(
      'tell Codex to add tests',
      toCodex,
    )
  // Without a thread there is no second way to reach Codex, so the text is held back to keep it
  // out of what the user is writing.
  expect(await send()).toMatchObject({ ok: false, error: 'user_writing' })
  expect(await send('thread-1')).toMatchObject({ ok: true })
  expect(sendFollowUp).toHaveBeenCalledWith('thread-1', expect.stringContaining('add tests'))
  // Fails one call only. The error code stays `user_writing`, because that is why the text was not
  // typed, and the message of the failed hand-over becomes the explanation.
  sendFollowUp.mockRejectedValueOnce(new Error('Codex refused the message.'))
  expect(await send('thread-1')).toMatchObject({ error: 'user_writing', out: 'Codex refused the message.' })
})

it('types nothing into another session than the user named when the ask could not read the sessions', async () => {
  const { run, typed } = sessionForTests()
  // The failed `sessions` entry means that the rows have to come from the ids still in use. The
  // user's words stand in the situation, so the first argument of `run` is empty. They name Codex
  // while s2 is Claude Code, and that difference must still be noticed.
  const situation: Situation = {
    ...bareSituation('a', { said: 'tell Codex to add tests', via: 'typed' }, [], 'now'),
    manifest: [{ part: 'sessions', ok: false, ms: 700, why: 'timeout' }],
  }
  expect(await run('', { ...toAgent, text: 'add tests' }, undefined, { situation })).toMatchObject({
    error: 'name_mismatch',
  })
  expect(typed).toEqual([])
})

// s2 stands in project p2. The first two rows name another known project, and the first is caught
// although `named` is empty, so the words themselves are looked up. "pee two" matches no project,
// which leaves nothing to contradict the target, and the text goes through.
it.each([
  ['tell the shop-admin session to add a gate', '', 'name_mismatch'],
  ['tell shop-admin to add a gate', 'shop-admin', 'name_mismatch'],
  ['tell the p2 session to add a gate', 'p2', undefined],
  ['tell the pee two session to add a gate', '', undefined],
])('after %j lets an agent in another project have the text or not', async (said, named, error) => {
  const projectByName = async (name: string) => (name === 'shop-admin' ? '/Users/a/code/shop-admin' : null)
  const { run, typed } = sessionForTests({
    deps: { projectByName },
    screens: [idle('● Done'), idle('● Added')],
  })
  const receipt = await run(said, { ...toAgent, text: 'add a gate', input: { named } })
  expect([receipt.error, typed]).toEqual([error, error ? [] : ['add a gate']])
})

it('takes the session from the words of the ask that a reply completes', async () => {
  const { run, typed } = sessionForTests({ screens: [idle('● Done'), idle('● Added')] })
  // These words name no project, and two of the three sessions below are Claude Code agents. Only
  // the earlier ask, "the one in shop", tells them apart.
  const situation = bareSituation('b', { said: 'no, and update the changelog', via: 'typed' }, [], 'now')
  const earlier = { at: 'then', steps: [], outputs: [], status: 'needs_user' }
  // The ids count from 1, so home is s1, shop is s2 and blog is s3. That makes s2, the target of
  // the step, the one the user meant.
  const sessions = ['home', 'shop', 'blog'].map((project, index) => ({
    id: `s${index + 1}`,
    kind: index > 0 ? 'claude-code' : 'shell',
    app: 'Terminal',
    state: 'open',
    project,
  }))
  // `follows` links the new ask to the thread entry with the same id. The session has to be found
  // from both sets of words together.
  await run('', { ...toAgent, text: 'update the changelog' }, undefined, {
    situation: {
      ...situation,
      sessions,
      ask: { ...situation.ask, follows: 'a' },
      thread: [{ ...earlier, ask_id: 'a', said: 'the one in shop' }],
    },
  })
  expect(typed).toEqual(['update the changelog'])
})

it('asks before an agent gets a destructive job, and forbids the refused act after a no', async () => {
  const start = { action: 'start', text: 'clean up', input: { agent: 'claude-code', cwd: 'shop' } }
  // The same job is started twice in one ask and asked about once, so a yes holds for the rest of
  // that ask.
  const asked = sessionForTests({ deps: held('command') })
  await asked.run('clean up shop', start, true)
  await asked.run('clean up shop', start, true)
  expect(asked.questions).toEqual([
    'This hands Claude Code a job that would delete all users. Let it do that? "clean up"',
  ])

  // A no does not stop the start. The agent still gets the job, followed by a note that quotes the
  // refused command, and the receipt says that it was told so.
  const refused = sessionForTests({ deps: held('command') })
  const receipt = await refused.run('clean up shop', start, false)
  const { brief } = refused.handOff.mock.calls[0]![0]
  expect(brief).toMatch(/^clean up\n\nThe user said no to one part of this: "rm -rf data"/)
  expect(receipt).toMatchObject({ ok: true, out: expect.stringContaining('told not to do it') })

  // With empty words and no answer to a question, a matched phrase lets the job start, but a
  // matched command ends in `needs_confirm`.
  expect(await sessionForTests({ deps: held('phrase') }).run('', start)).toMatchObject({ ok: true })
  expect(await sessionForTests({ deps: held('command') }).run('', start)).toMatchObject({
    error: 'needs_confirm',
  })
})

// The first job passes because "send feedback" only describes what the form will do. The others
// have the agent carry out the act itself, or leave that open: "and run it" turns a script that
// deploys into a deployment.
it.each([
  ['add a form to send feedback', 0],
  ['fix the form, then send the feedback', 1],
  ['remember to publish it', 1],
  ['make a build to deploy to production', 1],
  ['write a tweet to publish', 1],
  ['try to publish the package', 1],
  ['write a script to deploy the site and run it', 1],
])('before an agent gets the job %j, asks %i times', async (text, asked) => {
  const { run, questions } = sessionForTests({ deps: held('phrase') })
  await run('tell Codex to do it', { action: 'start', text, input: { agent: 'codex' } }, true)
  expect(questions).toHaveLength(asked)
})

it('makes one folder for new work, and only when the agent may start', async () => {
  const home = tempFolder()
  const start = { action: 'start', text: 'Make a landing page for Ada', input: { agent: 'codex' } }
  // The check for the agent has to come before the folder is made, otherwise a start that can't
  // happen would leave an empty folder behind. The home folder must therefore still be empty.
  const missing = sessionForTests({ deps: { home, agentPresent: async () => false } })
  expect(await missing.run('have Codex make a page', start)).toMatchObject({ error: 'not_installed' })
  expect(readdirSync(home)).toEqual([])
  const failing = sessionForTests({
    deps: { home },
    work: { handOff: async () => ({ ok: false, error: 'terminal' }) },
  })
  // Both starts fail after the folder exists. The second must take the same folder again, so one
  // entry remains instead of a numbered copy. Its name comes from the job and stops before "for
  // Ada".
  for (const _try of [1, 2]) await failing.run('have Codex make a page', start)
  expect(readdirSync(join(home, 'Documents'))).toEqual(['make-a-landing-page'])
})

// The receipt uses the name that people know, while the check for the program gets the id, so
// "agy" is looked up but "Antigravity CLI" is shown.
it.each([
  ['claude-code', 'Claude Code'],
  ['codex', 'Codex'],
  ['agy', 'Antigravity CLI'],
])('names %s when it is missing', async (agent, name) => {
  const agentPresent = vi.fn(async () => false)
  const { run } = sessionForTests({ deps: { agentPresent } })
  const receipt = await run('start it', { action: 'start', input: { agent, cwd: 'shop' } })
  expect(receipt.out).toContain(`the ${name} CLI is not installed`)
  expect(agentPresent).toHaveBeenCalledWith(agent)
})

it('installs a missing agent after a yes, and asks once in an ask', async () => {
  // The installation is still going on when the call returns, so even after a yes the step can
  // only report `installing` and not a started agent.
  const install = vi.fn(async () => ({ state: 'running' as const, out: 'fetching' }))
  const agentSetup = {
    probe: async () => false,
    installLine: () => 'npm install -g @openai/codex',
    running: () => false,
    install,
  }
  const work = { commandPolicy: async () => ({ verdict: 'ask', reason: 'installs a program' }) as const }
  const start = { action: 'start', text: 'fix it', input: { agent: 'codex', cwd: 'shop' } }
  const { run, questions } = sessionForTests({ deps: { agentSetup }, work })
  // The first no is remembered for the ask. The second start explains that the installation was
  // not approved and does not ask again, which leaves the question count at 1.
  expect(await run('fix shop', start, false)).toMatchObject({ error: 'declined' })
  expect((await run('fix shop', start, false)).out).toContain('did not approve installing it in this ask')
  expect(questions).toHaveLength(1)
  // A new harness has no earlier no, so the question can be put again and answered with yes.
  const agreed = sessionForTests({ deps: { agentSetup }, work })
  expect(await agreed.run('fix shop', start, true)).toMatchObject({ error: 'installing' })
})

it('starts no second agent, and names the tab of the first', async () => {
  // The hand-over knows the running agent only by its tty. The receipt has to turn /dev/ttys002
  // back into s2, the id that later steps can use.
  const session = { tty: '/dev/ttys002', app: 'Terminal' }
  const handOff = async () => ({ ok: false, error: 'session-running', session, raised: true }) as const
  const { run } = sessionForTests({ work: { handOff } })
  const start = { action: 'start', text: 'add a page', input: { agent: 'claude-code', cwd: 'p2' } }
  expect(await run('add a page', start)).toMatchObject({ error: 'session_running', data: { id: 's2' } })
})

// An address on the screen is not enough to call it serving: the first row also has a server that
// answers, while the third reports the address alone. The second row has finished without an
// address and counts as a read command.
it.each([
  [
    '$ npm run dev\nready: Local http://localhost:3000/',
    true,
    { serving: true, url: 'http://localhost:3000/' },
  ],
  ['$ npm run dev\nbuilt in 2s\n$', false, { task_state: 'read' }],
  ['$ npm run dev\nready: Local http://localhost:3000/', false, { url: 'http://localhost:3000/' }],
])('reports a started command that shows %j', async (screen, isServing, data) => {
  const { run } = sessionForTests({ screens: [screen], deps: { serving: async () => isServing } })
  const start = { action: 'start', text: 'npm run dev', input: { agent: 'shell', cwd: 'shop' } }
  // The command runs in a new tab, so the receipt carries a new id, s4, and `reused` is false.
  expect(await run('serve shop', start)).toMatchObject({
    ok: true,
    reused: false,
    data: { id: 's4', ...data },
  })
})

it('starts no second dev server in a folder', async () => {
  const url = 'http://localhost:5173/'
  // A server already known for the folder is reported with its address. The command is not typed
  // at all, since a second server would run beside the first.
  const { run, typed } = sessionForTests({ deps: { serverIn: () => url, serving: async () => true } })
  const start = { action: 'start', text: 'npm run dev', input: { agent: 'shell', cwd: 'p1' } }
  expect(await run('serve it', start)).toMatchObject({ reused: true, data: { url, serving: true } })
  expect(typed).toEqual([])
})

it('runs a command in the idle shell of its folder, and in no tab before the policy allows it', async () => {
  const start = { action: 'start', text: 'ls', input: { agent: 'shell', cwd: 'p1' } }
  // s1 is the shell in p1, so the line goes there and no tab is opened. The first screen is the
  // bare prompt, the second holds the output.
  const open = sessionForTests({ screens: ['$', '$ ls\na.txt\n$'] })
  expect(await open.run('list it', start)).toMatchObject({
    reused: true,
    data: { id: 's1' },
    out: expect.stringContaining('\na.txt\n'),
  })
  const commandPolicy = async () => ({ verdict: 'refuse', reason: 'deletes your files' }) as const
  // A start and a direct send are two ways to the same shell, and the refusal has to stop both
  // before anything is typed.
  const refused = sessionForTests({ work: { commandPolicy } })
  expect(await refused.run('list it', start)).toMatchObject({ error: 'not_allowed' })
  expect(await refused.run('', { action: 'send', target: 's1', text: 'ls' })).toMatchObject({
    error: 'not_allowed',
  })
  expect(refused.typed).toEqual([])
})

it('refuses a line that no yes can allow before the user is asked about its step', async () => {
  // The verdict depends on the folder alone: the same line is refused in shop and merely
  // questioned in blog. This shows that the check passes the folder in which the line would really
  // run.
  const commandPolicy = vi.fn(
    async (_line: string, folder: string) =>
      ({ verdict: folder.endsWith('/shop') ? 'refuse' : 'ask', reason: 'deletes your files' }) as const,
  )
  const { precheck } = sessionForTests({ work: { commandPolicy } })
  const inFolder = (cwd: string) => ({ action: 'start', text: 'rm -rf ..', input: { agent: 'shell', cwd } })
  expect(await precheck('', inFolder('shop'))).toMatchObject({ error: 'not_allowed' })
  // A verdict of "ask" gives no result here, because the question belongs to the run. Only a
  // refusal ends the step early.
  expect(await precheck('', inFolder('blog'))).toBeUndefined()
  expect(await precheck('', { action: 'send', target: 's1', text: 'ls' })).toBeUndefined()
  expect(commandPolicy).toHaveBeenLastCalledWith('ls', '/Users/a/code/p1')
  // A coding agent judges its own text.
  expect(await precheck('', { action: 'send', target: 's2', text: 'rm -rf ..' })).toBeUndefined()
  // The three calls are the two starts and the line for s1. The text for the agent in s2 adds
  // none.
  expect(commandPolicy).toHaveBeenCalledTimes(3)
})

it('opens a new tab for a command when the named tab stands in another project', async () => {
  // "moved" stands for a tab that is no longer in the expected folder. A start can then open a new
  // tab in the right one, but a send means that very tab and has to report the error.
  const runInShell = vi.fn(async () => 'moved' as const)
  const { run } = sessionForTests({ work: { runInShell } })
  const clean = { text: 'rm -rf build', target: 's1', input: { agent: 'shell', cwd: 'shop-admin' } }
  expect(await run('clean the build of shop-admin', { action: 'start', ...clean })).toMatchObject({
    ok: true,
    reused: false,
    data: { path: '/Users/a/code/shop-admin' },
  })
  expect(await run('clean it', { action: 'send', ...clean })).toMatchObject({ error: 'moved' })
})

// The project is compared with the repositories that the words name. "shop-admin" must not count
// as "shop", although it begins with it, and "the old blog" is found as blog-old despite the word
// order. A folder inside the named repository, such as shop/page, raises no question.
it.each([
  ['clean the build of shop-admin', 'shop', 'Run "rm -rf build" in shop? You named shop-admin.'],
  ['clean the build of the old blog', 'blog', 'Run "rm -rf build" in blog? You named blog-old.'],
  ['clean the build of shop', 'shop', undefined],
  ['clean the build of the page in shop', 'shop/page', undefined],
  // "build" is no repository.
  ['clean the build', 'shop', undefined],
])('after %j asks before it changes %s: %s', async (said, project, question) => {
  const home = tempFolder()
  // `.git` makes a folder a repository. "build" has none, so the word in "clean the build" names
  // no project.
  for (const each of ['shop/.git', 'shop/page', 'shop-admin/.git', 'blog/.git', 'blog-old/.git', 'build'])
    mkdirSync(join(home, each), { recursive: true })
  const { run, questions } = sessionForTests({
    deps: { home, projectByName: async (name) => join(home, name) },
  })
  const input = { agent: 'shell', cwd: project }
  const receipt = await run(said, { action: 'start', text: 'rm -rf build', input }, false)
  // Where no question is expected, both values are undefined. Where one is, the answer no must end
  // in `name_mismatch`.
  expect([questions[0], receipt.error]).toEqual([question, question && 'name_mismatch'])
  // A start of an agent in the same folder gets the same question with another opening, so the
  // check covers both kinds of start.
  await run(said, { action: 'start', text: 'add a page', input: { ...input, agent: 'codex' } }, false)
  expect(questions[1]).toEqual(question?.replace('Run "rm -rf build"', 'Start Codex'))
  // The line itself names the other repositories as places to copy from, and it writes into its
  // own folder. Naming them there is no mismatch.
  const fromOther = { action: 'start', text: 'cp ../shop-admin/a.ts ../blog-old/b.ts .', input }
  expect(await run(said, fromOther, false)).toMatchObject({ ok: true })
})

it('runs a command in the tab that has just entered the folder', async () => {
  // The shell is found by its tty, which belongs to s1, even though s1 is listed in p1 and the
  // command is meant for shop.
  const idleShellIn = vi.fn(async () => ({ tty: '/dev/ttys001', app: 'Terminal' }))
  const { run, typed } = sessionForTests({ work: { idleShellIn } })
  const list = { action: 'start', text: 'ls', input: { agent: 'shell', cwd: 'shop' } }
  expect(await run('list it', list)).toMatchObject({ reused: true, data: { id: 's1' } })
  // `new` overrides the idle shell that was found, so a fresh tab is used and the typed text below
  // still holds a single "ls".
  expect(await run('list it', { ...list, input: { ...list.input, new: true } })).toMatchObject({
    reused: false,
  })
  expect(typed).toEqual(['ls'])
})

it('runs a command in the idle one of two shells in its folder', async () => {
  const idleShellIn = async () => ({ tty: '/dev/ttys007', app: 'Terminal' })
  const { run, typed } = sessionForTests({ work: { idleShellIn } })
  const shell = { kind: 'shell', app: 'Terminal', state: 'open', cwd: '/Users/a/code/shop' }
  // Both rows have the same folder, so the folder can't decide between them. The tty of the idle
  // shell has to.
  const situation = {
    ...bareSituation('a', { said: 'list it', via: 'typed' }, [], 'now'),
    sessions: ['s1', 's4'].map((id) => ({ ...shell, id })),
  }
  const list = { action: 'start', text: 'ls', input: { agent: 'shell', cwd: 'shop' } }
  expect(await run('list it', list, undefined, { situation })).toMatchObject({ reused: true })
  expect(typed).toEqual(['ls'])
})

it('leaves a command to the watch unless a later step reads how it ended', async () => {
  const [noteRunning, noteEnded] = [vi.fn(), vi.fn()]
  // A shared object lets one harness see the shell busy first and idle later, within the same ask.
  const moment = { idle: false }
  const { run } = sessionForTests({
    screens: ['$', '$ npm test\nrunning'],
    deps: { tabIdle: async () => moment.idle },
    work: { noteRunning, noteEnded },
  })
  const start = { action: 'start', text: 'npm test', input: { agent: 'shell', cwd: 'p1' } }
  expect((await run('run the tests', start)).data).toMatchObject({ task_state: 'read', is_running: true })
  const command = { tty: '/dev/ttys001', app: 'Terminal', command: 'npm test', project: 'p1' }
  // Exactly one note is made when the step returns with the command still running. It holds the
  // tab and the command, which is what a later end is matched to.
  expect(noteRunning.mock.calls).toEqual([[expect.objectContaining(command)]])
  const read = { action: 'read', target: 's1' }
  await run('how is it going?', read)
  // A read while the shell is busy must not mark the command as ended, or the watch would lose it
  // too early.
  expect(noteEnded).not.toHaveBeenCalled()
  moment.idle = true
  await run('how is it going?', read)
  expect(noteEnded).toHaveBeenCalledWith('/dev/ttys001')
})

it.each([
  ['http://localhost:5173/', undefined, undefined, { ok: true, data: { task_state: 'read' } }],
  [undefined, true, 'Stop npm in p1? It still runs there.', { ok: true }],
  [undefined, false, 'Stop npm in p1? It still runs there.', { error: 'declined' }],
])(
  'ends the dev server %s with Control+C, and asks about any other program',
  async (server, answer, question, result) => {
    // The program still runs at the first two checks and has ended at the third, so the step has
    // to look again after the key instead of trusting one check.
    const idle = [false, false, true]
    const { run, typed, questions } = sessionForTests({
      deps: { serverIn: () => server, tabIdle: async () => idle.shift() ?? true },
    })
    const key = { action: 'send', target: 's1', text: 'ctrl+c' }
    expect(await run('restart the dev server', key, answer)).toMatchObject(result)
    // A result with `ok` expects the key to be typed. The declined case expects the question but
    // no key.
    expect([questions[0], typed]).toEqual([question, 'ok' in result ? ['Control+C'] : []])
  },
)

// With an idle shell and no known exit code, the receipt says null instead of claiming success. A
// known code is passed on, and a shell that isn't idle is reported as running.
it.each([
  [{}, { exit_code: null }],
  [{ tabExit: async () => 0 }, { exit_code: 0 }],
  [{ tabIdle: async () => false }, { is_running: true }],
])('counts a line whose output was read as received by the shell (%#)', async (deps, end) => {
  const { run } = sessionForTests({ screens: ['$', '$ ls\na.txt\n$'], deps })
  const receipt = await run('list it', { action: 'send', target: 's1', text: 'ls' })
  expect(receipt).toMatchObject({ ok: true, data: { id: 's1', task_state: 'read', ...end } })
})

it('waits for the output of a command that prints nothing for some seconds', async () => {
  const line = 'git pull origin main'
  // In the silent reads the terminal has wrapped the line, so "main" stands on a row of its own.
  // It must not be taken for output, or the wait would end before the error appears.
  const silent = Array.from({ length: 6 }, () => '$ git pull origin\nmain')
  const { run } = sessionForTests({ screens: ['$', ...silent, `$ ${line}\nfatal: no such remote\n$`] })
  const receipt = await run('pull the changes', { action: 'send', target: 's1', text: line })
  expect(receipt.out).toContain('fatal: no such remote')
})

const inUnscripted = { action: 'send', target: 's1', text: 'ls' } as const

// `readText` returning null still gives a good receipt, because the line was typed and only its
// output is out of reach. A tab that doesn't come to the front stops the step before the paste.
it.each([
  ['returns the output', {}, { ok: true, data: { task_state: 'read' } }, ['ls']],
  ['says where the output is', { readText: async () => null }, { ok: true, data: { id: 's1' } }, ['ls']],
  ['reports a busy shell', { pasteToTerminal: async () => 'busy' as const }, { error: 'busy' }, []],
  [
    'types nothing when the tab does not come to the front',
    { focus: async () => ({ ok: false as const, error: 'focus_failed' }) },
    { error: 'unreachable' },
    [],
  ],
])('in a terminal that cannot be scripted, %s', async (_name, deps, result, expected) => {
  const texts = ['$', '$ ls\na.txt\n$']
  // Each read takes the next text and the last one stays, so further reads see the finished
  // screen.
  const readText = async () => (texts.length > 1 ? texts.shift()! : texts[0]!)
  const { run, typed } = sessionForTests({ isUnscripted: true, deps: { readText, ...deps } })
  expect(await run('list it', inUnscripted)).toMatchObject(result)
  expect(typed).toEqual(expected)
})

it('pastes neither a refused line nor one of several lines', async () => {
  const commandPolicy = async () => ({ verdict: 'refuse', reason: 'deletes your files' }) as const
  const refused = sessionForTests({ isUnscripted: true, work: { commandPolicy } })
  expect(await refused.run('', inUnscripted)).toMatchObject({ error: 'not_allowed' })
  // The policy here refuses any line, yet two lines give `unreachable`. The limit to a single line
  // therefore decides before the verdict does.
  expect(await refused.run('', { ...inUnscripted, text: 'ls\nls' })).toMatchObject({ error: 'unreachable' })
  expect(refused.typed).toEqual([])
})
