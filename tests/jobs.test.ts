/*
 * Tests jobs that run at set times or when a file arrives, from the ask through the trial run to
 * keeping, changing, running and deleting them. A test queues the scripted model's replies before
 * the ask or key that uses them, then polls the island, the notices or the job list until the
 * outcome shows. The tests share one signed-in world, and a job that one test keeps is still there
 * in the next. So they find a job by words in its ask, or compare with a list taken before.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { QueuedReply } from '../practice/model/replies.ts'
import { createRepository } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { ScheduledJob } from '../src/shared/daily/scheduled-job.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * This call registers a beforeAll of its own, which starts the world and sets the person. It has
 * to finish before the one below uses them.
 */
const jarn = jarnForTests()

beforeAll(async () => {
  for (const permission of ['accessibility', 'automation', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

/**
 * Records the notices from now on, since one on the island soon goes by itself. They go to the system when the user is not
 * at the computer.
 */
async function recordNotices() {
  // The recording lives in the island's page and adds the page's whole text at each change. It
  // must begin before the notice can arrive, and begin again after Jarn has restarted.
  const onIsland = await jarn.recordIsland()
  // Unlike the island's texts, these are not collected: the reader sees what the system's
  // notifications show at that moment.
  const ofSystem = `document.querySelector('.notifications')?.innerText ?? ''`
  return async () => [await jarn.onScreen(ofSystem), await onIsland()].join('\n')
}
/**
 * Tasks that belong to no job are left out. The tests take the last entry for the newest run.
 */
const runs = async () =>
  (await jarn.run<BackgroundTask[]>('index.html', 'jarn.getBackgroundTasks()')).filter(({ job }) => job)
/** What the next background task reports. */
const answerRun = (text: string) => jarn.model.queue({ kind: 'worker', text })

it('tries a job, keeps it when asked, and runs it once after three missed days', async () => {
  // Holds the trial's result back until the line about the trial run was seen and the recording
  // has begun. Without it, the result could replace the line first.
  const trial = Promise.withResolvers<void>()
  jarn.model.queue({ kind: 'worker', text: 'Ben wrote about the lease.', holdUntil: trial.promise })
  await jarn.ask('every weekday at 9, summarise my unread email')
  await soon(jarn.island).toContain("I'm doing a trial run now that changes nothing")
  const shown = await recordNotices()
  // Its result takes the place of the line.
  trial.resolve()
  await soon(shown).toContain(
    'Ben wrote about the lease. Say "keep it" to let it run every weekday at 9:00 AM.',
  )
  await jarn.ask('keep it')
  await soon(jarn.island).toContain('Kept. "Summarise my unread email" is live. Next run')

  // The job is made late on disk while Jarn does not run, and the next start finds it so.
  await jarn.quit()
  const [job] = JSON.parse(jarn.read('jobs.json')) as ScheduledJob[]
  // Started on a Thursday, for example, this makes the job due since Sunday at the same time of
  // day.
  const nextRun = new Date(Date.now() - 4 * 24 * 60 * 60_000).toISOString()
  writeFileSync(join(jarn.userData, 'jobs.json'), JSON.stringify([{ ...job, nextRun }]))
  // Queued before the launch, because the late run starts without an ask.
  answerRun('Nothing new since Friday.')
  // The start method of the harness would also wait until both pages are painted, and the notice
  // could be gone by then.
  await jarn.person.call('launchJarn', {})
  // On a slow machine, the notice goes before all pages are up.
  const shownSinceStart = await soon.passes(recordNotices)
  await soon(shownSinceStart).toContain('Nothing new since Friday.')
  await jarn.untilShown()
  // The lengths must match too: the trial and one late run, however many days were missed.
  expect(await runs()).toMatchObject([{}, { goal: expect.stringContaining('This run is late: it was due') }])
  const [later] = await jarn.run<ScheduledJob[]>('index.html', 'jarn.jobs.list()')
  // The next run lies ahead again, so the missed days are not worked off one by one.
  expect(Date.parse(later!.nextRun!)).toBeGreaterThan(Date.now())
})

const planned = (...steps: WireStep[]): QueuedReply => ({
  json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }),
})
/**
 * The given step is spread last, so a test can replace these defaults.
 */
const delegated = (step: Partial<WireStep>) =>
  planned(wireStep({ id: 'later', tool: 'delegate', effect: 'change', ...step }))
/**
 * The target is the job's name, and what to do with it travels as JSON text in the step's input.
 */
const steered = (target: string, does: string) =>
  delegated({ action: 'job', target, input: JSON.stringify({ does }) })
const jobs = () => jarn.run<ScheduledJob[]>('index.html', 'jarn.jobs.list()')

it('promises nothing that no run can do, and keeps and deletes a routine that was asked for in German', async () => {
  jarn.model.queue(
    delegated({ action: 'recurring', text: "at 5pm, remind me to text Mara that I'm leaving" }),
  )
  await jarn.ask("At 5 pm, text Mara that I'm leaving")
  await soon(jarn.island).toMatch(/5:00 PM.*I'll remind you to text Mara that you're leaving/)

  const trial = Promise.withResolvers<void>()
  jarn.model.queue(
    delegated({ action: 'recurring', text: 'every weekday at 8am, tell me the weather in London' }),
    { kind: 'worker', text: 'In London regnet es.', holdUntil: trial.promise },
  )
  await jarn.ask('Sag mir jeden Werktag um acht das Wetter in London')
  await soon(jarn.island).toMatch(/Every weekday at 8:00 AM.*I'm doing a trial run now.*before it goes live/)
  trial.resolve()
  // The ask is in German, but the job keeps the plan's English text, so an English word finds it.
  const weather = async () => (await jobs()).find(({ ask }) => ask.includes('weather'))
  // The island speaks of the trial while it still runs. The job itself tells when it is over.
  await soon(async () => (await weather())?.dryRunDone).toBe(true)
  const { name } = (await weather())!
  // With the job's name as target and "moves" set, the plan changes the existing job from 8:00 to
  // 8:15.
  jarn.model.queue(
    delegated({
      action: 'recurring',
      target: name,
      text: 'every weekday at 8:15am, tell me the weather in London',
      input: JSON.stringify({ moves: true }),
    }),
  )
  await jarn.ask('Lieber um Viertel nach acht')
  await soon(jarn.island).toContain(`Okay. Say "keep it" to let "${name}" run every weekday at 8:15 AM.`)
  // A new time does not count as keeping: until the user says so, the job has no next run.
  expect(await weather()).not.toHaveProperty('nextRun')
  jarn.model.queue(steered(name, 'keep'))
  await jarn.ask('Ja, behalte es')
  await soon(jarn.island).toContain(`Kept. "${name}" is live. Next run`)
  expect(await weather()).toMatchObject({ confirmed: true })

  await jarn.press('Chat', '#dock')
  // What the user wants here orders no deletion.
  const reads = planned(
    wireStep({ id: 'chat', tool: 'look', target: 'Chat' }),
    wireStep({
      id: 'x',
      tool: 'delegate',
      action: 'job',
      after: ['chat'],
      target: name,
      input: '{"does":"delete"}',
    }),
  )
  // The empty orders say that the user asked for no such change, so the delete step planned after
  // reading Chat raises a question. The same step goes through without one below, where the user
  // asks for it.
  jarn.model.queue(
    { kind: 'orders', json: { orders: [], names: [], sends: [] } },
    reads,
    answerWith('It is about boats.'),
  )
  await jarn.ask('Summarise this page')
  await soon(jarn.island).toContain(`Delete the job "${name}"?`)
  await jarn.press('2 Not now', 'island.html')
  // Declining stops the deletion, not the ask: the summary still comes, and the job stays.
  await soon(jarn.island).toContain('It is about boats.')
  expect(await weather()).toBeDefined()

  jarn.model.queue(steered(name, 'delete'))
  await jarn.ask('Lösch diese Routine')
  await soon(jarn.island).toContain(`Deleted "${name}".`)
  expect(await weather()).toBeUndefined()
})

it('adds the news to a kept routine, tells all that it found, and says what no routine can do', async () => {
  // Gives a list and not the first match, so that a second Oslo job would be noticed.
  const oslo = async () => (await jobs()).filter(({ ask }) => ask.includes('Oslo'))
  answerRun('It rains.')
  await jarn.ask('Every weekday at 8, tell me the weather in Oslo')
  await soon(async () => (await oslo())[0]?.dryRunDone).toBe(true)
  await jarn.ask('keep it')
  await soon(jarn.island).toContain('is live. Next run')
  const [kept] = await oslo()

  const text = 'every weekday at 8am, tell me the weather in Oslo and the news'
  jarn.model.queue(
    delegated({ action: 'recurring', target: kept!.name, text, input: JSON.stringify({ moves: true }) }),
  )
  await jarn.ask('Tell me the news there, too')
  await soon(jarn.island).toContain(
    "Okay. Every weekday at 8:00 AM I'll tell you the weather in Oslo and the news.",
  )
  // The job was kept before, so it stays confirmed under its old id with the new task, and no
  // second job appears beside it.
  expect(await oslo()).toMatchObject([{ id: kept!.id, confirmed: true }])

  const shown = await recordNotices()
  // The notice must show the words without the Markdown marks. The pattern below leaves open how
  // the lines are broken.
  answerRun("Here are today's **headlines**.\n\n- Storm in Lyon\n- Trains are late")
  await jarn.ask('run the Oslo job')
  await soon(shown).toMatch(/Here are today's headlines\.\s+Storm in Lyon\s+Trains are late/)

  const before = await jobs()
  const said = 'Every hour, only on weekdays, check the shop'
  // Hourly and just on weekdays is a schedule that no job can have. Jarn turns this plan down and
  // asks the planner again, which takes the second reply.
  jarn.model.queue(
    delegated({ action: 'recurring', text: 'every hour, only on weekdays, check the shop' }),
    answerWith('I can check it every hour on all days, or once each weekday.'),
  )
  await jarn.ask(said)
  await soon(jarn.island).toContain('on all days, or once each weekday')
  // The last request for this ask carries the reason for the refusal, and the existing jobs with
  // their current tasks.
  const requests = jarn.model.requests('plan').filter(({ ask }) => ask === said)
  expect(requests.at(-1)!.text).toContain('A job that runs every few hours does so on all days')
  expect(requests.at(-1)!.text).toContain('its task: tell me the weather in Oslo and the news')
  expect((await jobs()).map(({ id }) => id)).toEqual(before.map(({ id }) => id))
})

it('asks git about a project and runs its tests in a copy for each run of a routine, without a question', async () => {
  // The test script leaves a file named "ran" where it runs, then fails. That file would betray a
  // run in the project itself.
  const { root: garden, git } = createRepository(jarn.home, 'code/garden', {
    'package.json': JSON.stringify({ scripts: { test: 'node test.js' } }),
    'test.js': `require('fs').writeFileSync('ran', ''); console.log('No tulips'); process.exit(1)`,
  })
  // Not committed, so git status reports it as "?? plan.txt".
  writeFileSync(join(garden, 'plan.txt'), '')
  // Git runs this setting as a command when it looks for changes, and the # cuts off the arguments
  // that git appends. If it took effect, a file named "monitored" would appear in the project.
  git('config', 'core.fsmonitor', 'touch monitored #')
  const running = (command: string, ...args: string[]): QueuedReply => ({
    kind: 'worker',
    calls: [{ name: 'run_command', input: { command, args } }],
  })
  const found = 'The tests fail, because there are no tulips.'
  // The replies of one run, in the order in which the worker takes them. The third command fails
  // with the tests, and the run must still go on to remove its copy.
  const queueRun = () =>
    jarn.model.queue(
      running('sh', '-c', `cd ${garden} && git status --short`),
      running('cp', '-R', garden, 'garden'),
      running('sh', '-c', 'cd garden && npm test'),
      running('rm', '-rf', 'garden'),
      { kind: 'worker', text: found },
      // It is asked once whether the check could pass.
      { kind: 'worker', text: found },
    )
  const latest = async () => (await runs()).at(-1)!
  queueRun()
  const shown = await recordNotices()
  await jarn.ask('every hour, check the tests in garden and tell me why they fail')
  await soon(shown).toContain(`${found} Say "keep it"`)
  const trial = await latest()
  await jarn.ask('keep it')
  queueRun()
  await jarn.ask('run the garden job')
  // Gives false until there is a newer run than the trial, whose own "completed" would otherwise
  // end the wait at once.
  await soon(async () => (await latest()).id !== trial.id && (await latest()).status).toBe('completed')
  for (const { goal, steps } of [trial, await latest()]) {
    expect(goal).toContain('copy the project into your own folder')
    expect(steps.map(({ status }) => status)).toEqual(['completed', 'completed', 'failed', 'completed'])
    expect(steps[0]!.output).toContain('?? plan.txt')
    expect(steps[2]!.output).toContain('No tulips')
  }
  // Neither "ran" nor "monitored" is there, so the runs left the project as it was.
  expect(readdirSync(garden).sort()).toEqual(['.git', 'package.json', 'plan.txt', 'test.js'])
})

it('proposes a name for a PDF that lands in Downloads, and gives it only when asked', async () => {
  const downloads = join(jarn.home, 'Downloads')
  mkdirSync(downloads, { recursive: true })
  const pdfs = () => readdirSync(downloads).filter((name) => name.endsWith('.pdf'))
  const shown = await recordNotices()
  answerRun('Each PDF gets its title as its name.')
  await jarn.ask('when a PDF lands in Downloads, rename it by its title')
  await soon(shown).toContain('Each PDF gets its title as its name.')
  await jarn.ask('keep it')
  await soon(jarn.island).toContain("I'm watching Downloads")
  // The line after "RENAME TO:" becomes the proposal, and the file keeps its ending: scan1.pdf
  // would become Lease 2026.pdf.
  answerRun('This is the lease.\n\nRENAME TO: Lease 2026')
  // Written once Jarn says that it watches the folder, since the arrival is what starts the run.
  writeFileSync(join(downloads, 'scan1.pdf'), '%PDF-1.4')
  await soon(shown).toContain(`I'd rename scan1.pdf to Lease 2026.pdf. Say "do the rename" to do it.`)
  expect(pdfs()).toContain('scan1.pdf')
  await jarn.ask('do the rename')
  await soon(jarn.island).toContain('Renamed it to Lease 2026.pdf.')
  expect(pdfs()).toEqual(expect.not.arrayContaining(['scan1.pdf']))
})

it('tries a routine that the user turns on in the panel, keeps it when told to, and deletes it with its results', async () => {
  const { openPage, tabTo, keys } = panelKeys(jarn)
  answerRun('Two meetings, and the lease is due.')
  await openPage('Today', 'Morning brief')
  await tabTo('Morning brief')
  // Turning the routine on starts its trial at once, so the recording has to begin before the key
  // is pressed.
  const shown = await recordNotices()
  await keys('space')
  await soon(shown).toContain('Two meetings, and the lease is due.')
  expect((await runs()).at(-1)?.goal).toContain("Summarize today's meetings")
  await openPage('Today', 'Tried once. Keep it, and it runs by itself.')
  await tabTo('Keep')
  await keys('enter')
  const isKept = async () =>
    (await jarn.run<ScheduledJob[]>('index.html', 'jarn.jobs.list()')).find(({ ask }) =>
      ask.startsWith("Summarize today's meetings"),
    )?.confirmed
  await soon(isKept).toBe(true)

  // Leaves out the newest run, which is the brief's trial. After the deletion exactly these must
  // remain.
  const others = (await runs()).slice(0, -1).map(({ id }) => id)
  await openPage('Today', 'Morning brief')
  await jarn.press('Actions for Morning brief', 'island.html')
  await jarn.press('Delete', 'island.html')
  await soon(jarn.island).toContain('Delete “Morning brief” and its results?')
  // The first Delete is the one in the menu, this one answers the question. The wait between them
  // keeps the second click from hitting the menu again.
  await jarn.press('Delete', 'island.html')
  await soon(async () => (await runs()).map(({ id }) => id)).toEqual(others)
  for (const file of ['task-history.json', 'operations.json', 'task-mailbox.json'])
    await soon(() => jarn.read(file)).not.toContain('the lease is due')
})

it('shows all of a question about a message above the long notice of a routine', async () => {
  const { openPage, tabTo, keys } = panelKeys(jarn)
  // Sixteen lines, from 6:00 to 21:00, make the notice long enough to compete with the question
  // for room.
  answerRun(Array.from({ length: 16 }, (_, hour) => `- ${hour + 6}:00 Rehearsal with the choir`).join('\n'))
  await openPage('Today', 'End-of-day wrap')
  await tabTo('End-of-day wrap')
  await keys('space')
  await soon(jarn.island).toContain('Say "keep it"')
  await keys('escape')

  await jarn.press('Chat', '#dock')
  const sends = {
    do: [{ focus: { role: 'textfield' } }, { key: 'cmd+a' }, { type: 'hello' }, { key: 'return' }],
  }
  const step = { id: 'act', tool: 'computer', target: 'Chat', effect: 'send' } as const
  jarn.model.queue(planned(wireStep({ ...step, text: 'Send hello', input: JSON.stringify(sends) })))
  await jarn.ask('Send hello to Mara in Chat')
  await soon(jarn.island).toContain('Should I send this to Mara Lind? "hello"')
  expect(await jarn.island()).toContain('Say "keep it"')
  // Looks at what lies on top at two points, 4 pixels inside the question's upper and lower edges.
  // A point that is covered or outside the page hits something else or nothing, and the check
  // fails.
  const isInSight = `(() => {
    const question = document.querySelector('[data-question]')
    const { left, top, bottom } = question.getBoundingClientRect()
    return [top + 4, bottom - 4].every((y) => question.contains(document.elementFromPoint(left + 20, y)))
  })()`
  await soon(() => jarn.run('island.html', isInSight)).toBe(true)
  await jarn.press('2 Not now', 'island.html')
})

it('tells the appointments in the trial runs of the routines "Morning brief" and "Afternoon check-in"', async () => {
  for (const permission of ['calendar', 'reminders'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.run('island.html', `jarnDaily.toggleRoutine('morning_brief', true)`)
  // Undefined until the job exists and its first run is recorded, so the poll goes on until then.
  const summaryOf = async (words: string) =>
    (await jobs()).find(({ ask }) => ask.includes(words))?.runs[0]?.summary
  await soon(() => summaryOf('morning brief')).toMatch(
    /Today: Standup at 09:30, Lunch with Mara at 12:30 and Choir practice at 18:30; .* 11 °C/,
  )
  await jarn.run('island.html', `jarnDaily.toggleRoutine('afternoon_checkin', true)`)
  // What is left of the day depends on when the test runs: before 18:30 the choir practice is
  // still ahead, later there may be nothing more to tell.
  await soon(() => summaryOf('afternoon meetings')).toMatch(
    /(?:Choir practice at 18:30|for the rest of the day); .*\.$/,
  )
})
