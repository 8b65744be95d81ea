/*
 * Runs practice coding agents in a simulated terminal and checks how Jarn follows them, writes to
 * them and asks the user on their behalf. An agent is often told to wait for a file, which lets a
 * test arrange the screen first and then set the agent going by writing that file. What Jarn typed
 * is read from the terminal or from what the agent has written in its project. The tests build on
 * each other: the shop session is `s1`, the blog session started later is `s2`, and later tests
 * address them by these names. They have to run in order.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { createTranscript } from '../practice/coding-agent/transcript.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { codingForTests } from './coding.testing.ts'
import { soon } from './soon.testing.ts'

const { jarn, folderOf, begin, terminalText, typeInTerminal, sessions, sessionRows, written, ask } =
  codingForTests()
const shop = () => folderOf('shop')

/**
 * Counts lines in the log, and a log without any match counts as zero.
 */
const summons = () => jarn.log().match(/summoned for attention/g)?.length ?? 0

beforeAll(() => begin('shop'))

/** Jarn takes the user for typing until three whole seconds have passed since their last input. */
const TYPING_ENDS_MS = 4000
/** The scripted model names a session by the first words of its first prompt. */
const NAME = 'Wait for go.txt, then'

it('comes forward once when an agent needs the user, and takes its question back when the terminal has the answer', async () => {
  await jarn.press('Terminal', '#dock')
  await soon(terminalText).toContain('%')
  await typeInTerminal('cd code/shop && claude')
  await soon(terminalText).toContain('? for shortcuts')
  await typeInTerminal('wait for go.txt, then ask Which colour should the cart have?')
  await soon(sessions).toMatchObject([{ state: 'working', hostApp: 'Terminal', projectName: 'shop' }])
  // The user leaves the terminal before the file appears. The question thus comes up while another
  // app is in front, which is when Jarn should come forward.
  await jarn.press('Notes', '#dock')
  writeFileSync(join(shop(), 'go.txt'), '')
  await soon(jarn.island).toContain('Which colour should the cart have?')

  await jarn.press('shop, needs you. Open tasks', 'island.html')
  await soon(jarn.island).toContain('Needs you: Which colour should the cart have?')

  await jarn.press('Terminal', '#dock')
  // Enter alone takes the choice that the terminal offers. The answer is given there and not on
  // the island, so Jarn has to notice it and withdraw its own copy of the question.
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(terminalText).toContain('I took red')
  await soon(sessions).toMatchObject([{ state: 'done', doneSummary: 'I took red.', title: NAME }])
  await soon(jarn.island).not.toContain('Which colour should the cart have?')

  await typeInTerminal('run npm publish')
  await soon(terminalText).toContain('Do you want to proceed?')
  await soon(sessions).toMatchObject([{ question: { text: 'May Claude Code run "npm publish"?' } }])
  // The page of the live agents is still open.
  await jarn.summon()
  await soon(jarn.island).toContain('Needs you: May Claude Code run "npm publish"?')
  // Matches the beginning of the title, since more text follows the name and the dot.
  await jarn.run('island.html', `document.querySelector('[title^="${NAME} ·"]').click()`)
  await soon(jarn.island).toContain('You asked: run npm publish')
  await jarn.press('Back', 'island.html')
  // The agent has asked twice by now, about the colour and about publishing, but the second
  // question came while the user was in the terminal. Only the first may count.
  expect(summons()).toBe(1)
})

it('starts one agent in a project, and writes to the agent that the user means', async () => {
  mkdirSync(join(folderOf('blog'), 'posts'), { recursive: true })
  const toShop = { action: 'send', target: 's1' }
  // The question about publishing is still open from the test before, so "no" meets an agent that
  // is waiting for an answer.
  expect(await ask('Tell it no', { ...toShop, text: 'no' })).toMatchObject([
    { out: expect.stringContaining('I left it.') },
  ])

  const input = JSON.stringify({ agent: 'claude-code', cwd: '~/code/blog' })
  // The quotes and the dollar sign would be changed by a shell that took them as its own syntax.
  // The text has to reach the agent exactly as it stands.
  const start = { action: 'start', text: 'Add a "feed" page; keep $it small.', input }
  expect(await ask('Have Claude Code add a feed in blog', start)).toMatchObject([{ state: 'verified' }])
  await soon(() => written('blog')).toMatch(
    /existing project \(blog\).* Add a "feed" page; keep \$it small\.\n$/,
  )
  // The same start once more: an agent already runs in blog, so the step fails and the number of
  // sessions stays at two.
  expect(await ask('Have Claude Code add a feed in blog now', start)).toMatchObject([
    { error: 'session_running' },
  ])
  expect(await sessions()).toHaveLength(2)

  const text = 'add tests'
  const toBlog = { action: 'send', target: 's2', text }
  // The agent that the conversation started last.
  await ask('Tell it to add tests', toBlog)
  await soon(() => written('blog')).toBe('// add tests\n')
  // The words name no agent and the conversation was last about blog, so a step aimed at shop is
  // refused, and nothing may have been written there.
  expect(await ask('Add tests', { ...toShop, text })).toMatchObject([{ error: 'needs_name' }])
  expect(written('shop')).toBe('')
  // Two steps for one ask. "The other one" cannot be blog, so the first step is refused and the
  // second, aimed at shop, goes through.
  const other = await ask('Tell the other one to add tests', toBlog, { ...toShop, text })
  expect(other).toMatchObject([{ error: 'name_mismatch' }, { reused: true }])
  await soon(() => written('shop')).toBe('// add tests\n')
})

it('leaves what the user has begun to write to an agent in its line, and asks at once which agent is meant', async () => {
  mkdirSync(folderOf('cart'))
  // Joins the text of every terminal window, because the agent in question need not be in the
  // first one.
  const windows = () =>
    jarn.onScreen<string>(
      `[...document.querySelectorAll('[data-app=Terminal]')].map(({ innerText }) => innerText).join('\\n')`,
    )
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  const begun = 'Delete the old tests, but first'
  // The variable puts half a sentence into the agent's input line, as if the user had begun to
  // type there.
  await typeInTerminal(`cd ~/code/cart && BEGUN_INPUT='${begun} ' claude`)
  await soon(windows).toContain(begun)
  const rows = await sessionRows(3)
  // Found by its folder, not by an assumed id. Three rows are expected by now: shop, blog and
  // cart.
  const target = rows.find(({ cwd }) => cwd?.endsWith('/cart'))!.id
  const text = 'Write a test for the cart that adds two of each kind, and then takes one of them out.'
  await ask('Tell the cart agent to write a test', { action: 'send', target, text })
  await soon(() => written('cart')).toMatch(/^\/\/ Write a test for the cart/)
  // After the agent's closing words, the begun sentence must stand in the input line again. No
  // further bullet may come between them, so an older prompt higher up does not count.
  await soon(windows).toMatch(new RegExp(`its tests pass\\.[^●]*❯ ${begun}`))

  const question = { question: 'Which one?', options: ['The one in shop', 'The one in blog'] }
  const other = rows.find(({ cwd }) => cwd?.endsWith('/blog'))!.id
  const step = wireStep({
    ...{ id: 'act', tool: 'session', action: 'send', target: other },
    ...{ text: 'write a test', effect: 'change' },
  })
  // Clears what earlier asks have left, so that the two plan requests counted below belong to this
  // ask alone.
  jarn.model.reset()
  // The first plan picks the blog agent although the user named none. The second, which the
  // planner gives after that, asks which one is meant.
  jarn.model.queue(
    {
      json: wirePlan({
        interpretation: emptyInterpretation('do', 'result'),
        steps: [step],
        next: 'continue',
      }),
    },
    { json: wirePlan({ interpretation: emptyInterpretation('clarify', 'answer'), ask: question }) },
  )
  await jarn.ask('Ask the coding agent to write a test')
  await soon(jarn.island).toContain('The one in blog')
  expect(await jarn.island()).toContain('Which one?')
  expect(jarn.model.requests('plan')).toHaveLength(2)
  await jarn.press('Close', 'island.html')
})

it('does the setup steps that an agent has left, and shows the key to nobody', async () => {
  const key = 'shop-4f7Lq92Xw0'
  const inBlog = folderOf('blog')
  execFileSync('git', ['init', '-q'], { cwd: inBlog })
  writeFileSync(join(inBlog, '.gitignore'), '.env\n')
  // The fields that both steps share. Only the first step yields a value, and that value is
  // secret; the second yields nothing.
  const step = { service: 'Larkspur', label: '', url: '', doable: true, risk: 'none', why_not: '' }
  const steps = [
    {
      ...step,
      url: 'https://larkspur-goods.com/',
      action: 'Create a restricted API key',
      produces: { name: 'SHOP_KEY', secret: true },
    },
    { ...step, action: 'Add a webhook for /api/paid', produces: null },
  ]
  const open = { name: 'browser', input: { action: 'open', url: 'https://larkspur-goods.com' } }
  const text = 'wait for paid.txt, then add the checkout'
  const rested = Promise.withResolvers<void>()
  await ask('Tell the blog one to add the checkout', { action: 'send', target: 's2', text })
  // Replies are queued by kind: one lists the setup steps found in the agent's message, and three
  // belong to the worker that carries them out. The last is held back, so the work cannot finish
  // while the user still counts as typing.
  jarn.model.queue(
    { kind: 'setup_steps', json: { steps } },
    { kind: 'worker', calls: [open] },
    { kind: 'worker', text: `The key is there.\nJARN_VALUE SHOP_KEY=${key}` },
    { kind: 'worker', text: 'The webhook is there.', holdUntil: rested.promise },
  )
  await jarn.press('Notes', '#dock')
  writeFileSync(join(inBlog, 'paid.txt'), '')
  await soon(jarn.island).toContain('Claude Code left you 2 setup steps')
  await jarn.press('1 Do them', 'island.html')
  await soon(jarn.island).toContain('It opens larkspur-goods.com')
  await jarn.press('1 Go ahead', 'island.html')
  // Jarn types into no terminal while the user may be typing.
  await sleep(TYPING_ENDS_MS)
  // The wait is over by now, and with this last reply the work can end and the agent can be told
  // about it.
  rested.resolve()
  await soon(() => readFileSync(join(inBlog, '.env'), 'utf8')).toBe(`SHOP_KEY=${key}\n`)
  // The agent learns the name of the value but not the value itself.
  await soon(() => written('blog')).toContain('Added to .env: SHOP_KEY (values not shown).')
  // A file that Jarn replaces during the search makes it exit with an error code.
  const { stdout } = spawnSync('grep', ['-rlaF', key, jarn.userData, jarn.home], { encoding: 'utf8' })
  expect(stdout.trim().split('\n')).toEqual([join(inBlog, '.env')])
})

it('types nothing into the shell of a suspended agent', async () => {
  const focus = { action: 'focus', target: 's1', effect: 'read' }
  expect(await ask('Show me the shop session', focus)).toMatchObject([{ state: 'verified' }])
  await jarn.press('Terminal', '#dock')
  // Suspending the agent gives the terminal back to its shell, where the words sent next would run
  // as a command and create a file.
  await jarn.person.call('pressKeys', { keys: 'control+z' })
  await soon(terminalText).toContain('Stopped')
  const send = { action: 'send', target: 's1', text: 'touch oops' }
  expect(await ask('Tell the shop one to touch oops', send)).toMatchObject([{ error: 'not_in_foreground' }])
  expect(await terminalText()).not.toContain('oops')
  // A suspended program can outlive its terminal.
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('typeText', { text: 'kill -9 %%' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(terminalText).toContain('kill -9 %%')
})

it('starts an agent where only an editor has used Claude Code', async () => {
  mkdirSync(join(folderOf('forum'), 'topics'), { recursive: true })
  // Leaves a finished conversation in the forum folder that did not come from a terminal. The
  // start must neither take it for a running agent nor be held up by it.
  const ofEditor = createTranscript(jarn.home, folderOf('forum'), 'sdk-ts')
  ofEditor.prompt('Name the topics')
  ofEditor.say('They have names.')
  ofEditor.endTurn()
  const input = JSON.stringify({ agent: 'claude-code', cwd: '~/code/forum' })
  const start = { action: 'start', text: 'Add a search', input }
  expect(await ask('Have Claude Code add a search in forum', start)).toMatchObject([{ state: 'verified' }])
  await soon(() => written('forum')).toContain('Add a search')
})
