/*
 * Checks asks that open or close apps, windows, sites, folders, mails, settings panes and tabs, on
 * one shared instance. Where the model has to choose the target, a test queues its plan before it
 * asks. `stepsOf` then asks, waits for the end entry in the action log and returns the step
 * results. The effect is read separately from the practice desktop, because a step's result is
 * only the app's own account of it. Windows and tabs can stay open from one test to the next.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { draftsIn } from '../practice/mac/helper/local-sources/mail-files.ts'
import { situationOf } from '../practice/model/script/plan.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Point } from '../src/platform/screen.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn
const appsOfWindows = () =>
  onScreen<string[]>(`[...document.querySelectorAll('.window[data-app]')].map(({ dataset }) => dataset.app)`)
const frontApp = () => onScreen<string>(`document.querySelector('.menu-titles > :nth-child(2)').textContent`)
/**
 * Puts a star before the title of the selected tab, as in "*Start page", so one comparison covers
 * the titles, their order and the selection.
 */
const tabs = () =>
  onScreen<string[]>(
    `[...document.querySelectorAll('[data-app=Browser] [role=tab]')].map((tab) => (tab.ariaSelected === 'true' ? '*' : '') + tab.textContent)`,
  )
/**
 * The sites share the port of the screen page and differ only in the host name. The address ends
 * with a slash, so a path can be added directly.
 */
const siteAddress = async (name: string) => `http://${name}.localhost:${await onScreen('location.port')}/`

/**
 * The given fields come last and win over the defaults, so a test can even replace the tool, as
 * the one that closes tabs does.
 */
const planOf = (step: Partial<WireStep>) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'open', ...step })],
  }),
})

/** Asks, waits for the ask's end, and returns the results of its steps. */
async function stepsOf(said: string) {
  // The same words may be asked again, and the log then still shows the earlier ask until the new
  // one is written. Its id is kept to tell the two apart. On a first ask it is undefined, and any
  // id counts as new.
  const before = loggedAsk(jarn.userData, said)[0]?.ask_id
  await jarn.ask(said)
  return soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end').filter(({ ask_id }) => ask_id !== before)).toHaveLength(1)
    return entriesOf(entries, 'step').map(({ result }) => result)
  })
}

it('launches Notes, and later brings its window forward without opening a second one', async () => {
  expect(await stepsOf('Open Notes')).toMatchObject([{ tool: 'open', state: 'verified', reused: false }])
  await soon(frontApp).toBe('Notes')

  // On a busy machine, an ask's deadline can pass before the running apps are read. The user then asks again.
  await soon.passes(async () => {
    // Puts another app in front, so that Notes really has to come forward. It is repeated in each
    // attempt, because a failed one may have moved Notes already.
    await jarn.person.call('openApp', { name: 'Calculator' })
    expect(await stepsOf('Open Notes')).toMatchObject([{ tool: 'open', state: 'verified', reused: true }])
    expect(entriesOf(loggedAsk(jarn.userData, 'Open Notes'), 'plan')).toMatchObject([{ lane: 'instant' }])
  })
  await soon(frontApp).toBe('Notes')
  expect((await appsOfWindows()).filter((app) => app === 'Notes')).toHaveLength(1)
})

it('opens one tab when the same site is asked for twice', async () => {
  const target = await siteAddress('shop')
  // The first round has to open the tab, and the second has to find that one again.
  for (const reused of [false, true]) {
    await jarn.person.call('openApp', { name: 'Notes' })
    jarn.model.queue(planOf({ target }))
    expect(await stepsOf('Take me to where I buy things')).toMatchObject([{ state: 'verified', reused }])
    await soon(frontApp).toBe('Browser')
    await soon(tabs).toEqual(['*Larkspur: things for the home'])
    // A browser tells the address of a page only some time after it was first asked.
    await soon(() =>
      jarn.run('index.html', 'jarn.desktopInventory().then(({ browsers }) => browsers[0]?.url)'),
    ).toContain('shop')
  }
})

it('opens a folder, refuses a program, and reports an app that does not exist', async () => {
  const folder = join(jarn.home, 'Documents', 'Recipes')
  mkdirSync(folder)
  writeFileSync(join(folder, 'cook'), '#!/bin/sh\n', { mode: 0o755 })
  // The empty object stands for a second step, of which only its presence is checked.
  expect(await stepsOf('open ~/Documents/Recipes/cook')).toMatchObject([
    { state: 'blocked', error: 'not_allowed' },
    {},
  ])
  // An exFAT disk shows documents as executable too.
  writeFileSync(join(folder, 'Soup.pdf'), '%PDF-1.4\n', { mode: 0o755 })
  // Both files have mode 755, so the mode alone cannot be the reason to refuse the first one.
  expect((await stepsOf('open ~/Documents/Recipes/Soup.pdf'))[0]).not.toHaveProperty('error')
  expect(await stepsOf('open Zither')).toMatchObject([{ state: 'failed', error: 'not_found' }, {}])
  expect(await stepsOf('open ~/Documents/Recipes')).toMatchObject([{ state: 'verified' }])
  await soon(frontApp).toBe('Files')
})

it('says of a mail that it only opened that the user has to send it', async () => {
  // The step's own words, "Emailing Ada", claim more than happened. The island has to say that the
  // mail is still to be sent.
  jarn.model.queue(planOf({ target: 'mailto:ada@okafor.example?body=Thursday%20works', say: 'Emailing Ada' }))
  await stepsOf('Email Ada that Thursday works')
  await soon(jarn.island).toContain('Opened a mail for you to send')
  expect(draftsIn(jarn.home)).toMatchObject([{}])

  const { json: answer } = answerWith('The ferry leaves at ten.')
  const mail = wireStep({
    id: 'mail',
    tool: 'open',
    target: 'mailto:ada@okafor.example',
    say: 'Emailing Ada',
  })
  // The mail step stands first in the plan, yet the island is expected to show the answer first
  // and the note about the mail after it.
  jarn.model.queue({ json: { ...answer, steps: [mail, ...answer.steps] } })
  await stepsOf('When does the ferry leave? And start a mail to Ada')
  await soon(jarn.island).toMatch(/The ferry leaves at ten\.\s+Opened a mail for you to send/)
})

it("opens a pane of the system's settings", async () => {
  jarn.model.queue(planOf({ target: 'settings:appearance' }))
  expect(await stepsOf('Where do I make everything dark?')).toMatchObject([{ state: 'verified' }])
  await soon(() => onScreen(`document.querySelector('[data-app=Settings] h1').textContent`)).toBe(
    'Appearance',
  )
})

it('resumes an ask once after the sign-in, and not when another tab is visited', async () => {
  const said = 'How many nights did I book?'
  // Picks out the asks that Jarn makes by itself after a sign-in, which carry the user's words
  // behind a fixed beginning.
  const resumed = () =>
    jarn.model.requests('plan').filter(({ ask }) => ask === `Signed in — continue: ${said}`)
  const { json } = planOf({ target: `${await siteAddress('account')}sign-in` })
  const answer = answerWith('Please sign in to Meadow first.').json
  const interpretation = { ...answer.interpretation, lacks: 'sign_in' }
  // Two replies for one ask: the first opens the sign-in page and lets the plan continue, the
  // second answers that a sign-in is lacking.
  jarn.model.queue({ json: { ...json, next: 'continue' } }, { json: { ...answer, interpretation } })
  await stepsOf(said)
  await soon(jarn.log).toContain('watching for the sign-in')

  const page = await onScreen<Point>(
    `document.querySelector('iframe[title="Sign in to Meadow"]').getBoundingClientRect().toJSON()`,
  )
  // A point just inside the corner of the page, so that the click gives it the keyboard focus.
  const clickPage = () => jarn.person.call('click', { x: page.x + 10, y: page.y + 10 })
  await clickPage()
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  await soon(tabs).toContain('*Start page')
  // Longer than the watcher needs to take a page for the end of the sign-in.
  await sleep(5000)
  expect(resumed().length).toBe(0)

  // Queued before the sign-in is completed, because the resumed ask needs its reply right after
  // that.
  jarn.model.queue(answerWith('You booked four nights.'))
  // Closes the start page, which brings back the tab with the sign-in.
  await jarn.person.call('pressKeys', { keys: 'cmd+w' })
  await soon(tabs).toContain('*Sign in to Meadow')
  await clickPage()
  for (const text of ['ada@example.com', 'lantern']) {
    await jarn.person.call('pressKeys', { keys: 'tab' })
    await jarn.person.call('typeText', { text })
  }
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(jarn.island).toContain('You booked four nights.')
  expect(resumed()).toHaveLength(1)
})

it('takes the one-step reply while the planner is still silent', async () => {
  const json = {
    intent: 'navigate',
    tool: 'open',
    target: 'Calculator',
    input: '',
    expect: '',
    say: '',
    done: true,
    cites: [],
    form: 'plain',
  }
  // The planner's reply stalls, so only the one-step reply can supply the action.
  jarn.model.queue({ fault: 'stall' }, { kind: 'fast_step', json })
  expect(await stepsOf('I have sums to do')).toMatchObject([{ tool: 'open', state: 'verified' }])
  // The name in the menu bar begins with U+200E, the left-to-right mark. It can't be seen, but an
  // exact comparison fails without it.
  await soon(frontApp).toBe('\u200eCalculator')
})

it('opens and quits an app without a window whose name has an invisible mark', async () => {
  const windows = async () => (await appsOfWindows()).filter((app) => app === 'Calculator')
  await jarn.press('Calculator', '#dock')
  await soon(windows).toHaveLength(1)
  // Closes the window but does not quit the app, so the ask below has to bring a window back to an
  // app that still runs.
  await jarn.person.call('pressKeys', { keys: 'cmd+w' })
  await soon(windows).toEqual([])
  expect(await stepsOf('Open Calculator')).toMatchObject([{ tool: 'open', state: 'verified' }])
  await soon(windows).toHaveLength(1)
  jarn.model.queue(planOf({ target: 'Calculator', input: '{"close":"quit"}', effect: 'change' }))
  expect(await stepsOf('Quit Calculator')).toMatchObject([{ tool: 'open', state: 'verified' }])
  await soon(jarn.island).toContain('Quit Calculator.')
  expect(await windows()).toEqual([])
})

it('lays out side by side the two windows that one ask opened', async () => {
  await stepsOf('open Chat then open Terminal')
  const edgesOf = (app: string) =>
    onScreen<{ left: number; right: number }>(
      `document.querySelector('.window[data-app=${app}]').getBoundingClientRect().toJSON()`,
    )
  // Terminal is on the left and Chat on the right. If Terminal ends at 720, Chat must start at
  // 720, with no gap and no overlap.
  await soon(async () => (await edgesOf('Chat')).left - (await edgesOf('Terminal')).right).toBe(0)
})

it('closes two tabs, and selects again the tab that was selected', async () => {
  const steps: WireStep[] = []
  // Each step waits for the one before it: journal for none, library for journal, start for
  // library. The tabs therefore open in this order, which the pattern below relies on.
  for (const site of ['journal', 'library', 'start'])
    steps.push(
      wireStep({
        id: site,
        tool: 'open',
        target: await siteAddress(site),
        input: '{"new":true}',
        after: steps.slice(-1).map(({ id }) => id),
      }),
    )
  jarn.model.queue({ json: wirePlan({ steps }) })
  await stepsOf('I need my three pages')
  // A tab has its site's name as its title until the page has loaded.
  await soon(async () => (await tabs()).join()).toMatch(/The village.*Field library.*Start page/)
  // On a busy machine, an ask's deadline can pass before the open tabs are read. The user then asks again.
  await soon.passes(async () =>
    expect(await stepsOf('Switch to the Field library tab')).toMatchObject([
      { tool: 'open', state: 'verified' },
    ]),
  )
  await soon(tabs).toContain('*Field library')
  const isUnwanted = (title: string) => /^(?:The village|Start page)/.test(title)
  // Taken while Field library is selected, so its star is part of what the last check compares.
  const before = await tabs()
  // A tab that closes late is reported as still open. The user then asks again for what is left.
  await soon.passes(async () => {
    // Asked only so that the planner is shown the tabs as they are now, with the handles that the
    // closing step needs.
    await stepsOf('Which tabs are open?')
    // The handles are those that the planner was last shown.
    const { tabs: rows = [] } = situationOf(jarn.model.requests('plan').at(-1)!.body)
    // No rows at all would mean that the tabs were not read. Without this check, that would pass
    // for having nothing left to close.
    expect(rows).not.toEqual([])
    const close_tabs = rows.filter(({ title }) => isUnwanted(title)).map(({ id }) => id)
    if (close_tabs.length === 0) return
    jarn.model.queue(planOf({ tool: 'computer', effect: 'change', input: JSON.stringify({ close_tabs }) }))
    expect(await stepsOf('Get rid of those tabs')).toMatchObject([{ tool: 'computer', state: 'verified' }])
  })
  // The other tabs must be unchanged and in the same order, with the star on Field library again.
  await soon(tabs).toEqual(before.filter((title) => !isUnwanted(title)))
})
