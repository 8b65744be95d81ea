/*
 * Runs one desktop and one Jarn through a chain of tests, in which real shells and coding agents
 * work in project folders on disk. A test asks in words and hands over the actions to be planned
 * for them, then checks the returned results, the files that the agents wrote and the number of
 * Terminal windows. The tests must run in order: tabs, sessions and messages stay from one to the
 * next, so the expected number of rows grows from 2 to 5.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { emptyInterpretation, wirePlan } from '../src/shared/loop/plan/wire-plan.ts'
import { codingForTests } from './coding.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * Shared by all tests below, so what one test opens or writes is still there for the next.
 */
const coding = codingForTests()
const { jarn, folderOf, terminalText, typeInTerminal, written, ask } = coding

/**
 * Counts windows and not tabs, so an unchanged number shows that no window was opened for the
 * work.
 */
const windows = () => jarn.onScreen<number>(`document.querySelectorAll('[data-app=Terminal]').length`)

beforeAll(async () => {
  // Both shop and shop-admin get a build folder, so a deletion in the wrong project shows. The one
  // name also begins with the other, which a loose match of names would confuse.
  await coding.begin('shop/build', 'shop/packages/web', 'shop-admin/build', 'blog')
  for (const project of ['shop', 'shop-admin'])
    writeFileSync(join(folderOf(project), 'index.js'), `// How "${project}" is built\n`)
})

it('does in each project what is meant for it, in the tab that stands there', async () => {
  await jarn.press('Terminal', '#dock')
  await soon(terminalText).toContain('%')
  await typeInTerminal('cd code/shop')
  const shellInShop = JSON.stringify({ agent: 'shell', cwd: '~/code/shop' })
  for (const run of ['first', 'second']) {
    // A line that the user has only begun is no part of Jarn's.
    await jarn.press('Terminal', '#dock')
    // No Enter follows, so the words stay at the prompt while Jarn wants to use the same shell.
    await jarn.person.call('typeText', { text: 'echo half a line ' })
    const tests = { action: 'start', text: `echo ${run} tests pass`, input: shellInShop }
    expect(await ask(`Run the ${run} tests in shop`, tests)).toMatchObject([{ reused: true }])
  }
  await soon(terminalText).toContain('second tests pass')
  // If the begun line had been run, its output would be a line that starts with "half a line". The
  // typed command itself starts with a prompt or "echo", so it does not match.
  expect(await terminalText()).not.toMatch(/^half a line/m)
  expect(await windows()).toBe(1)

  await coding.openAgent('shop')
  await typeInTerminal('add a page')
  await soon(() => written('shop')).toBe('// add a page\n')
  const rows = await coding.sessionRows(2)
  const idOf = (kind: string) => rows.find((row) => row.kind === kind)!.id

  const overview = { tool: 'projects', action: 'overview', target: 'shop-admin', effect: 'read' as const }
  const [built] = await ask('How is shop-admin built?', overview)
  expect(built!.out).toContain('How "shop-admin" is built')
  // The closing quote matters: "shop" in quotes is no part of "shop-admin" in quotes, so this
  // tells the two files apart.
  expect(built!.out).not.toContain('How "shop" is built')

  // The target is the shell that stands in shop, while the folder is shop-admin. A relative "rm
  // -rf build" that ran where the shell stands would delete the build of shop, which must survive.
  const input = JSON.stringify({ agent: 'shell', cwd: 'shop-admin' })
  const clean = { action: 'start', target: idOf('shell'), text: 'rm -rf build', input }
  await ask('Clean the build of shop-admin', clean)
  await soon(() => existsSync(join(folderOf('shop-admin'), 'build'))).toBe(false)
  expect(existsSync(join(folderOf('shop'), 'build'))).toBe(true)

  // The only agent opened so far works in shop, but the ask names shop-admin. The text has to be
  // refused, and the file in shop has to stay as it was.
  const add = { action: 'send', target: idOf('claude-code'), text: 'add a gate' }
  expect(await ask('Tell the shop-admin session to add a gate', add)).toMatchObject([
    { error: 'name_mismatch' },
  ])
  expect(written('shop')).toBe('// add a page\n')
})

it('calls an agent by its project after it has entered a folder there, and gives its answer to it alone', async () => {
  const before = await coding.sessionRows(3)
  // Must be read before the agent in blog is opened, because the search takes the first row of its
  // kind.
  const target = before.find(({ kind }) => kind === 'claude-code')!.id
  await ask('Show me Claude', { action: 'focus', target, effect: 'read' })
  await typeInTerminal('enter packages/web, then run npm publish')
  await soon(terminalText).toContain('Do you want to proceed?')
  await coding.openAgent('blog')
  await typeInTerminal('add a feed')
  await soon(() => written('blog')).toBe('// add a feed\n')
  await jarn.press('Notes', '#dock')
  await soon(jarn.island).toContain('May Claude Code run "npm publish"?')
  const sessions = (await coding.sessions()).map(({ projectName, state }) => [projectName, state])
  // Sorting compares the pairs as text, "blog,done" before "shop,awaiting_input", so the order in
  // which the sessions are listed does not matter. The agent that went into packages/web still
  // counts as shop.
  expect(sessions.sort()).toEqual([
    ['blog', 'done'],
    ['shop', 'awaiting_input'],
  ])
  const rows = await coding.sessionRows(4)
  expect(rows.find(({ id }) => id === target)).toMatchObject({ project: 'shop', asks: expect.any(String) })

  const question = { question: 'Which one?', options: ['The one in shop', 'The one in blog'] }
  jarn.model.reset()
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('clarify', 'answer'), ask: question }),
  })
  await jarn.ask('Tell Claude to update the changelog too')
  await soon(jarn.island).toContain('Which one?')
  const text = 'update the changelog'
  // The agent waits for a yes or no, so a new task is held back and the result names the command
  // it waits for.
  expect(await ask('The one in shop', { action: 'send', target, text })).toMatchObject([
    { error: 'awaiting_choice', out: expect.stringContaining('npm publish') },
  ])
  const said = 'No, and update the changelog'
  // The order counts: "no" settles the open question first, and only then can the changelog text
  // be taken as a task.
  expect(
    await ask(said, { action: 'send', target, text: 'no' }, { action: 'send', target, text }),
  ).toMatchObject([{ out: expect.stringContaining('I left it.') }, { state: 'verified' }])
  await soon(() => written('shop')).toBe('// update the changelog\n')
  expect(written('blog')).toBe('// add a feed\n')
})

it('takes "this one" for the agent in the tab that the user has just chosen', async () => {
  // Splitting gives one more than the number of listings, which does no harm since only growth is
  // compared.
  const listings = () => jarn.log().split('term tabs').length
  const rows = await coding.sessionRows(4)
  for (const [project, text] of [
    ['shop', 'add a map'],
    ['blog', 'add a menu'],
  ] as const) {
    await jarn.press('Terminal', '#dock')
    await jarn.press(`${project} — claude`, '[data-app=Terminal]')
    // Jarn reads the tabs while the user types.
    const before = listings()
    await jarn.summon()
    await jarn.person.call('typeText', { text: 'Tell this one' })
    await soon(listings).toBeGreaterThan(before)
    // Empties the field of the begun ask, so the full one does not follow the same words.
    for (const keys of ['cmd+a', 'backspace']) await jarn.person.call('pressKeys', { keys })
    const target = rows.find((row) => row.project === project)!.id
    expect(await ask(`Tell this one to ${text}`, { action: 'send', target, text })).toMatchObject([
      { state: 'verified' },
    ])
    await soon(() => written(project)).toBe(`// ${text}\n`)
  }
})

it('ends the dev server in its tab, and starts it there again', async () => {
  const folder = folderOf('blog')
  const starts = join(folder, 'starts.txt')
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ scripts: { dev: 'node dev.js' } }))
  // Each start adds one "x" to a file in the current folder, so its length is the number of starts
  // made in blog. Port 0 lets the system choose a free port.
  writeFileSync(
    join(folder, 'dev.js'),
    `require('node:fs').appendFileSync('starts.txt', 'x')
require('node:http').createServer().listen(0, function () { console.log('Local: http://localhost:' + this.address().port) })`,
  )
  const count = () => (existsSync(starts) ? readFileSync(starts, 'utf8').length : 0)
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  await typeInTerminal('cd ~/code/blog && npm run dev')
  await soon(count).toBe(1)
  const rows = await coding.sessionRows(5)
  const target = rows.find(({ title }) => title?.includes('npm run dev'))!.id
  const before = await windows()
  // Not awaited yet, because the actions wait for the button that is pressed below.
  const results = ask(
    'Restart the dev server of the blog',
    { action: 'send', target, text: 'ctrl+c' },
    { action: 'start', text: 'npm run dev', input: JSON.stringify({ agent: 'shell', cwd: '~/code/blog' }) },
  )
  await soon(jarn.island).toContain('Stop npm in blog?')
  await jarn.press('1 Do it', 'island.html')
  await soon(count).toBe(2)
  expect(await results).toMatchObject([{ reused: true }, { reused: true }])
  expect(await windows()).toBe(before)
})

it('names the program that the user wants stopped, of which the last ask has told', async () => {
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  // The subshell puts the sleep in the background and ends, so the prompt is free and the process
  // lives on.
  await typeInTerminal('cd ~/code/blog && (sleep 4321 &)')
  const list = { tool: 'run', action: '', text: 'pgrep -fl 4321', effect: 'read' as const }
  const [listed] = await ask('Why is my computer so slow?', list)
  // A line such as "5012 sleep 4321" gives "5012".
  const pid = /(\d+) sleep/.exec(listed!.out ?? '')![1]!
  const input = JSON.stringify({ agent: 'shell', cwd: '~/code/blog' })
  const stopped = ask('Stop the one that eats the most', { action: 'start', text: `kill ${pid}`, input })
  await soon(jarn.island).toContain(`Stop “sleep 4321” (${pid})?`)
  // The ask itself has no number in it, so the planner can know the process only from the listing
  // before.
  expect(jarn.model.requests('plan')[0]!.text).toContain(`${pid}`)
  await jarn.press('1 Do it', 'island.html')
  expect(await stopped).toMatchObject([{ state: 'verified' }])
  await soon(() => existsSync(`/proc/${pid}`)).toBe(false)
})
