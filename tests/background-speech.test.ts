/*
 * Checks how tasks run in the background of a project, and how the user hears about them and
 * answers aloud. One Jarn with a voice line serves all tests, and createShop gives it a project
 * with a failing test. The tests follow the newest task through the page's API, and the speech of
 * both sides through the events of the voice sessions. Those events add up from test to test, so
 * each test looks for words of its own. say() is the way to speak: it repeats the words until
 * their effect shows.
 */
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { git, makeRepo, writeTranscript } from '../src/main/world/world.testing.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith } from './asks.testing.ts'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * createShop uses `jarn`, which has no value until this call returns, so it can only be run later.
 */
const { jarn } = liveLineForTests({ prepare: createShop })
/**
 * Functions, so that the home folder is looked up when it is needed and not while the module
 * loads.
 */
const shop = () => join(jarn.home, 'code/shop')
const remote = () => join(jarn.home, 'code/shop.git')

/** A project whose only test fails. Jarn knows it, because the user has run a coding agent there. */
function createShop(): void {
  makeRepo(shop(), remote(), 'Add the cart', {
    'package.json': JSON.stringify({ name: 'shop', type: 'module', scripts: { test: 'node --test' } }),
    'cart.js': [
      'export function total(prices) {',
      '  // BUG: write `return prices.reduce((sum, price) => sum + price, 0)` in place of `return prices.length`',
      '  return prices.length',
      '}',
      '',
    ].join('\n'),
    'cart.test.js': [
      "import { test } from 'node:test'",
      "import assert from 'node:assert'",
      "import { total } from './cart.js'",
      "test('adds the prices', () => assert.equal(total([2, 3]), 5))",
      '',
    ].join('\n'),
  })
  git(shop(), 'init', '--bare', remote())
  // A bare repository keeps no reflog by default, and the push test counts its entries.
  git(remote(), 'config', 'core.logAllRefUpdates', 'true')
  writeTranscript(jarn.home, shop(), 's1', [])
}

async function latestTask(): Promise<Partial<BackgroundTask>> {
  const tasks = await jarn.run<BackgroundTask[]>('index.html', 'jarn.getBackgroundTasks()')
  // Newest first, comparing the times as text. Without a task the result is an empty object, so a
  // poll simply fails to match and goes on.
  return tasks.sort((a, b) => b.createdAt.localeCompare(a.createdAt))[0] ?? {}
}

/**
 * Joins the events of the listed sessions, not just those of the current one.
 */
const voiceEvents = (type: string) => jarn.voice.sessions().flatMap((session) => session.events(type))

/** How often the voice was asked to say a line with these words. */
const timesSaid = (words: string) =>
  voiceEvents('response.output_audio_transcript.done').filter((event) =>
    JSON.stringify(event).includes(words),
  ).length

/**
 * What the voice understood of the user's speech, in contrast to timesSaid, which looks at its own
 * lines.
 */
const transcripts = () =>
  voiceEvents('conversation.item.input_audio_transcription.completed').map(({ transcript }) => transcript)

const HEARD_WITHIN_MS = 30_000
const SAID_WITHIN_MS = 120_000

/** Says the words until they are heard: a busy machine damages the sound, and misheard words must not run. */
async function say(words: string, isHeard: () => Promise<boolean>): Promise<void> {
  // Set before the keys go down, and lifted again after the loop.
  jarn.voice.acceptOnly(words)
  // Each attempt waits up to 30 seconds, and new attempts begin for up to 120. As the check comes
  // first, nothing is said at all if the effect is already there.
  for (const sayUntil = Date.now() + SAID_WITHIN_MS; Date.now() < sayUntil && !(await isHeard()); ) {
    // Only transcripts after this point count, so a "Yes" from an earlier test is not taken for
    // this one. A wrong transcript ends the wait early, while a right one leaves time for its
    // effect.
    const before = transcripts().length
    const isMisheard = () => transcripts().length > before && !transcripts().slice(before).includes(words)
    await jarn.holdKeys()
    await jarn.say(words)
    await jarn.releaseKeys()
    const waitUntil = Date.now() + HEARD_WITHIN_MS
    while (Date.now() < waitUntil && !isMisheard() && !(await isHeard())) await sleep(100)
  }
  jarn.voice.acceptOnly()
  // The loop also ends when the time is up, so the effect is checked once more.
  expect(await isHeard()).toBe(true)
}

const latestIs = async (...statuses: BackgroundTask['status'][]) => {
  const { status } = await latestTask()
  return status !== undefined && statuses.includes(status)
}

it('fixes a failing test in the background, and says that the change can be reviewed', async () => {
  // The ask calls the project just "shop", so Jarn has to know it by then.
  await soon(() => jarn.run('index.html', 'jarn.worldProjects()')).toContainEqual({
    projectName: 'shop',
    projectPath: shop(),
  })
  await jarn.ask('fix the failing test in shop')
  await soon(latestTask).toMatchObject({ status: 'completed', projectName: 'shop', workspaceChanges: true })
  await soon(() => timesSaid('shop has changes ready for review')).toBe(1)
})

it('tells how a task is going, and stops it, when asked aloud', async () => {
  // The command runs for ten minutes, so the task is still at work when it is asked about and
  // stopped.
  await jarn.ask('in the background for shop: run sleep 600')
  await soon(latestTask).toMatchObject({ status: 'running', activity: expect.stringContaining('sleep') })
  // The spoken report is the proof that the question was understood.
  await say('How is it going', async () => timesSaid('Run sleep 600: still working') > 0)
  await say('Stop that', () => latestIs('canceled'))
})

it('runs a command that needs a yes exactly once, also when the yes is said after a restart', async () => {
  // The remote's reflog has a line for each update of the branch, whatever the task itself
  // reports.
  const pushes = () => git(remote(), 'reflog', 'show', 'from-task').trim().split('\n')
  await jarn.ask('in the background for shop: start git push origin HEAD:refs/heads/from-task')
  await soon(latestTask).toMatchObject({ status: 'waiting_for_input' })
  await soon(() => timesSaid('wants to run git push')).toBe(1)
  await jarn.quit()
  await jarn.start()
  // The yes is spoken while the keys are held, so they have to work again after the start.
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
  // The question must still be open after the restart, without having been answered or lost.
  await soon(latestTask).toMatchObject({ status: 'waiting_for_input' })
  // A yes answers only a question that the user has seen or heard lately.
  await jarn.ask('how is it going?')
  await soon(() => jarn.island()).toContain('is waiting on you')
  // Success is measured by the task leaving its wait, not by the transcript.
  await say('Yes', async () => !(await latestIs('waiting_for_input')))
  await soon(latestTask).toMatchObject({ status: 'completed' })
  expect(pushes()).toHaveLength(1)
})

it('takes a spoken yes for the question that was just read out, not for the offer before it', async () => {
  const question = 'Shall I delete the old cart?'
  // Keeps the task's question back until the offer to show something has been made, so the
  // question is the later of the two.
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  jarn.model.queue(
    { kind: 'worker', holdUntil, calls: [{ name: 'ask_user', input: { question } }] },
    { kind: 'worker', text: 'The cart is tidy.' },
  )
  await jarn.ask('in the background for shop: tidy the cart')
  // The worker has to be under way before the answer for the other ask is queued.
  await soon(() => latestIs('running')).toBe(true)
  jarn.model.queue(answerWith('Press Return and type the name.', { demo: true }))
  await jarn.ask('How do I rename a file?')
  await soon(jarn.island).toContain('Want me to show you?')
  await jarn.press('Notes', '#dock')
  // The island counts as open while its frame is in a Jarn window that is not inert.
  const isOpen = `document.querySelector('[data-app=Jarn]:not([inert]) > iframe[title="Jarn island"]') !== null`
  await soon(() => jarn.onScreen(isOpen)).toBe(false)
  // If the yes started something new with the planner, the count at the end would be higher.
  const asked = jarn.model.requests('plan').length
  release()
  await soon(() => timesSaid('delete the old cart')).toBe(1)
  await say('Yes', async () => !(await latestIs('waiting_for_input')))
  await soon(latestTask).toMatchObject({ status: 'completed' })
  expect(jarn.model.requests('plan')).toHaveLength(asked)
})

it('takes an "okay" for the end of the timer that was just said, not for the question of a task before it', async () => {
  jarn.model.queue(
    { kind: 'worker', calls: [{ name: 'ask_user', input: { question: 'Shall I remove the old till?' } }] },
    { kind: 'worker', text: 'The till is tidy.' },
  )
  await jarn.ask('in the background for shop: tidy the till')
  await soon(() => timesSaid('remove the old till')).toBe(1)
  await jarn.run('index.html', 'jarn.setTimer({ durationMs: 1000 })')
  await soon(() => timesSaid('timer is done')).toBe(1)
  // Counts exact transcripts only, so a misheard word does not add to it.
  const timesOkay = () => transcripts().filter((words) => words === 'Okay').length
  // This one is meant for the timer, so it only has to be heard. The task's question stays open.
  await say('Okay', async () => timesOkay() > 0)
  await say('Okay', async () => !(await latestIs('waiting_for_input')))
  await soon(latestTask).toMatchObject({ status: 'completed' })
  // If the first "Okay" had answered the task, the second say() would have found its condition met
  // and stayed silent, leaving the count at 1.
  expect(timesOkay()).toBeGreaterThan(1)
})

it('reads the question of a task out only once the card of the ask is answered, and takes the yes for the task', async () => {
  // The worker may ask only after the card is on the screen.
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  jarn.model.queue(
    {
      kind: 'worker',
      holdUntil,
      calls: [{ name: 'ask_user', input: { question: 'Shall I remove the old scale?' } }],
    },
    { kind: 'worker', text: 'The scale is tidy.' },
  )
  await jarn.ask('in the background for shop: tidy the scale')
  await soon(() => latestIs('running')).toBe(true)
  await jarn.ask('send plums in Chat')
  // From here on, the card of the ask is waiting for an answer.
  await soon(jarn.cardButtons).toBeDefined()
  release()
  // The question now exists, so from here on silence about it means that it is being held back.
  await soon(() => latestIs('waiting_for_input')).toBe(true)
  // This is said later than the question would be, and takes until after the message was sent. Otherwise the question could
  // come before "Sent plums in Chat", and the yes would not be meant for it.
  const label =
    'water the plums, the pears, the cherries, the currants and the young apple trees behind the old barn'
  await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: '${label}', reminder: true })`)
  await soon(() => timesSaid(label)).toBe(1)
  // The timer's line was started after the question was there and has already been spoken, so the
  // question is not merely late.
  expect(timesSaid('remove the old scale')).toBe(0)

  await jarn.press((await jarn.cardButtons())![0], 'island.html')
  await jarn.untilEnded('send plums in Chat')
  await soon(() => timesSaid('remove the old scale')).toBe(1)
  // Pressing the card's button must answer the card alone. The task still waits for its own yes.
  expect(await latestIs('waiting_for_input')).toBe(true)
  await say('Yes', async () => !(await latestIs('waiting_for_input')))
  await soon(latestTask).toMatchObject({ status: 'completed' })
})
