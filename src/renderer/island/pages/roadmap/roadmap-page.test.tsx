/*
 * Runs the roadmap page in a real browser against a scripted main process. Each test opens the
 * page through one helper with a store made from project keys, then replaces answers, emits events
 * or clicks, and checks what is shown and which calls were made. The store sits in a mutable
 * holder, so a test changes what the next read returns by assigning a new result. Such a change
 * has to come before the event or click that sets off the read.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { ProjectPlan } from '../../../../shared/ipc/project-plans.ts'
import type { RoadmapResult, StackPlan } from '../../../../shared/roadmap/roadmap.ts'
import { button, showIsland } from '../../show-island.testing.tsx'
import { tourDemoRoadmap } from '../tour-samples/roadmap.ts'

const { auth, background, island } = IPC_DOMAIN

/**
 * One project of the tour's demo serves as the template for the others. The fixed time keeps it
 * the same whenever the tests run.
 */
const [SAMPLE] = Object.values(tourDemoRoadmap(Date.UTC(2026, 11, 28)).store!.projects)

/** The first key is that of the active project. A local one has a folder of its name. */
const storeOf = (...keys: string[]): RoadmapResult => ({
  ok: true,
  store: {
    version: 1,
    active_repo: keys[0] ?? null,
    projects: Object.fromEntries(
      keys.map((key) => {
        // "local:" has six characters, so "local:garden" gets the folder "/code/garden". For other
        // keys this is false, and spreading false adds nothing.
        const folder = key.startsWith('local:') && { project_path: `/code/${key.slice(6)}` }
        // Copies the project and its repo, so that a test can change one without touching the
        // shared sample. The commit "abc" is the base for the count of later commits.
        return [key, { ...SAMPLE!, repo: { ...SAMPLE!.repo, full_name: key, commit_sha: 'abc', ...folder } }]
      }),
    ),
  },
})

/**
 * With no keys the store is empty, with one the page opens that project, and with several it shows
 * the list.
 */
async function openRoadmap(...keys: string[]) {
  const main = await showIsland({})
  const shown = { result: storeOf(...keys) }
  // Reads the holder at the time of the call, which is why a later assignment takes effect.
  main.answer(background, 'jarn:roadmap:get', () => shown.result)
  main.answer(background, 'jarn:roadmap:setActive', () => ({ ok: true }))
  main.answer(background, 'jarn:roadmap:folders', () => [])
  main.answer(background, 'jarn:projectPlans:list', () => [])
  main.answer(background, 'jarn:projects:icon', () => null)
  // Two commits ahead of the assessed one, with a head that differs from "abc". Tests wait for
  // this number to know that the read is done.
  main.answer(background, 'jarn:projects:gitSince', () => ({
    ok: true,
    head: 'def',
    branch: 'main',
    dirtyFiles: 0,
    unknownBase: false,
    ahead: 2,
    commits: [],
    changedFiles: [],
  }))
  // The answers above must be in place by now, since opening the page starts the first reads.
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Roadmap' }).click()
  return { ...main, shown }
}

/**
 * Exact, so that a short project name doesn't match a longer heading.
 */
const heading = (name: string) => page.getByRole('heading', { name, exact: true })
/**
 * Takes the first match, because the same text may stand in several places of the page.
 */
const shows = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible()

test('opens the only project, makes it the active one, and counts the commits since its assessment', async () => {
  const main = await openRoadmap('local:garden')
  await expect.element(heading('garden')).toBeVisible()
  await shows(/2 commits since/)
  // The folder comes from the key and the commit from the stored assessment.
  expect(main.calls(background, 'jarn:projects:gitSince')[0]).toEqual(['/code/garden', 'abc'])
  // The comparison covers the whole list of calls, so a second request to make the project active
  // would fail it.
  await soon(() => main.calls(background, 'jarn:roadmap:setActive')).toEqual([['local:garden']])
})

test('reads the open project again as soon as the island is shown again', async () => {
  const main = await openRoadmap('local:garden')
  await shows(/2 commits since/)
  // A function, because the count has to be taken again after the event.
  const reads = () => main.calls(background, 'jarn:projects:gitSince').length
  const before = reads()
  // Just the event is sent. The document itself stays visible, so the page takes it as being shown
  // again.
  document.dispatchEvent(new Event('visibilitychange'))
  await soon(reads).toBeGreaterThan(before)
})

test('opens a project that was assessed only after the page had found none', async () => {
  // No keys: the store is valid but has no projects, which leads to the invitation and not to an
  // error.
  const main = await openRoadmap()
  await expect.element(heading('See where your project stands')).toBeVisible()
  main.shown.result = storeOf('local:garden')
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(heading('garden')).toBeVisible()
})

test('keeps the projects of the last read when the service fails', async () => {
  // Two projects are needed here, as a single one would open at once and there would be no list to
  // return to.
  const main = await openRoadmap('ada/shop', 'local:garden')
  // The name of a row's button goes on with the stage and the next step, so the pattern fixes just
  // its start.
  await expect.element(page.getByRole('button', { name: /^shop/ })).toBeVisible()
  // From here on, reads of the roadmap fail too, not just the removal below.
  main.shown.result = { ok: false }
  main.answer(background, 'jarn:roadmap:removeProject', () => ({ ok: false }))
  await page.getByRole('button', { name: /^shop/ }).click()
  await button('Remove from this list').click()
  await button('Remove').click()
  await shows('Could not remove this project from the list. Try again.')
  await button('‹ Projects').click()
  // The list can come just from the last good read, because the service no longer returns one.
  await expect.element(page.getByRole('button', { name: /^garden/ })).toBeVisible()
})

test('says that the projects could not be loaded, and tries again', async () => {
  const main = await openRoadmap()
  main.shown.result = { ok: false }
  // The account event sets off a new read, which now fails. There are no earlier projects to keep,
  // so the error takes the page.
  main.emit(auth, 'jarn:authChanged', true, 'ada')
  await expect.element(heading('Could not load your projects')).toBeVisible()
  // The service recovers before the click, so the retry finds both projects.
  main.shown.result = storeOf('ada/shop', 'local:garden')
  await button('Try again').click()
  await expect.element(page.getByRole('button', { name: /^shop/ })).toBeVisible()
})

test('shows nothing of the account before, even when its answer arrives late', async () => {
  const main = await openRoadmap('ada/shop', 'local:garden')
  // Keeps the answer to the refresh open until the test lets it go, after the account has changed.
  const late = Promise.withResolvers<RoadmapResult>()
  await page.getByRole('button', { name: /^shop/ }).click()
  await expect.element(heading('shop')).toBeVisible()
  main.answer(background, 'jarn:roadmap:refresh', () => late.promise)
  await button('Refresh').click()
  // What the next read returns for the new account. None of its projects shares a key with the old
  // ones.
  main.shown.result = storeOf('local:other', 'local:second')
  main.emit(auth, 'jarn:authChanged', true, 'ada')
  // Waits until the new list is there, so that the old answer surely comes after the switch.
  await expect.element(page.getByRole('button', { name: /^other/ })).toBeVisible()
  // The answer to the refresh from before the switch. It holds the shop, which must not come back
  // into the list.
  late.resolve(storeOf('ada/shop'))
  await expect.element(page.getByRole('button', { name: /^shop/ })).not.toBeInTheDocument()
})

test('maps a folder that it found, opens its project, and is then ready for the next', async () => {
  const main = await openRoadmap()
  // Left open so that the state during the assessment can be checked.
  const mapped = Promise.withResolvers<RoadmapResult>()
  // The first two paths differ just in a capital and a trailing slash and count as one folder. The
  // last two have no name, so the label has to come from the path: "/code/shop/" is offered as
  // "shop".
  main.answer(background, 'jarn:projects:coding', () => [
    { name: 'garden', path: '/code/garden' },
    { name: '', path: '/code/Garden/' },
    { name: '', path: '/code/shop/' },
  ])
  main.answer(background, 'jarn:projects:signals', () => ['dep:vite'])
  main.answer(background, 'jarn:roadmap:refreshLocal', () => mapped.promise)
  await button('Find projects on this Mac').click()
  await expect.element(button('Map shop')).toBeVisible()
  // The second spelling of the garden folder must not get a row of its own.
  await expect.element(button('Map Garden')).not.toBeInTheDocument()
  await button('Map garden').click()
  // While one folder is being assessed, the others can't be started.
  await expect.element(button('Map shop')).toBeDisabled()
  // Set before the assessment ends, so that a read which follows it finds the project as well.
  main.shown.result = storeOf('local:garden')
  mapped.resolve(main.shown.result)
  await expect.element(heading('garden')).toBeVisible()
  // One call, with the name, the path as first listed and the signals found in that folder.
  expect(main.calls(background, 'jarn:roadmap:refreshLocal')).toEqual([
    ['garden', '/code/garden', ['dep:vite']],
  ])
  // An enabled button shows that the busy state has ended with the assessment.
  await expect.element(button('Refresh')).toBeEnabled()
})

test('plans an idea, and keeps its text when that fails', async () => {
  const main = await openRoadmap()
  main.answer(background, 'jarn:roadmap:fromIdea', () => ({ ok: false }))
  // The second click of a double click lands in the form.
  await button('Start from an idea').dblClick()
  const idea = page.getByRole('textbox', { name: 'What are you making?' })
  // The field has the focus although a second click followed the one that opened the form.
  await expect.element(idea).toHaveFocus()
  // The spaces around the text are there on purpose: they are cut from what is sent, but stay in
  // the field after the failure.
  await idea.fill('  A plant diary ')
  await page.getByRole('textbox', { name: /^What should the first version do/ }).fill('Water reminders')
  await button('Create my plan').click()
  await shows('Could not plan this idea. Your text is still here. Try again.')
  await expect.element(idea).toHaveValue('  A plant diary ')
  // Both fields travel as one text, with the second on a line of its own behind a label.
  expect(main.calls(background, 'jarn:roadmap:fromIdea')).toEqual([
    ['A plant diary\nFirst version: Water reminders'],
  ])
})

test('refreshes all projects without a change of the active one', async () => {
  const main = await openRoadmap('ada/shop', 'local:garden')
  main.answer(background, 'jarn:roadmap:refresh', () => ({ ok: true }))
  await button('More project actions').click()
  await page.getByRole('menuitem', { name: 'Refresh all' }).click()
  // One call for each of the two projects. The local one goes this way too, although it has a
  // folder.
  await soon(() => main.calls(background, 'jarn:roadmap:refresh').length).toBe(2)
  expect(main.calls(background, 'jarn:roadmap:refreshLocal')).toEqual([])
})

test('finds a second folder with the name of a project', async () => {
  const main = await openRoadmap('ada/shop', 'local:web')
  // The first folder belongs to the project "local:web", whose path is "/code/web". The second has
  // the same name but another path, so the name alone must not rule it out.
  main.answer(background, 'jarn:projects:coding', () => [
    { name: 'web', path: '/code/web' },
    { name: 'web', path: '/clients/web' },
  ])
  await button('Add a project').click()
  await button('Find projects on this Mac').click()
  await expect.element(button('Map web')).toBeVisible()
})

test('changes one choice of a stack plan and keeps the others', async () => {
  const main = await openRoadmap('local:garden')
  // Builds a new store on each call. The plan is set on the copy that storeOf made, so the sample
  // stays without it.
  const withPlan = (stack_plan: StackPlan) => {
    const result = storeOf('local:garden')
    result.store!.projects['local:garden']!.stack_plan = stack_plan
    return result
  }
  main.shown.result = withPlan({ frontend: 'Vue', hosting: 'Render' })
  // Makes the page read the store again, now with the plan.
  main.emit(auth, 'jarn:authChanged', true, 'ada')
  // Answers with the plan it was sent, so the page afterwards shows what was saved and not what
  // was there before.
  main.answer(background, 'jarn:roadmap:saveStackPlan', (_key, plan) => withPlan(plan))
  await button('Plan your stack').click()
  const hosting = page.getByRole('textbox', { name: 'Hosting' })
  await expect.element(hosting).toHaveValue('Render')
  await hosting.fill('Vercel')
  await button('Save plan').click()
  await shows(/Your technology plan is saved/)
  // The frontend was never touched and is sent along unchanged. Fields without a choice go out as
  // empty strings.
  expect(main.calls(background, 'jarn:roadmap:saveStackPlan')).toEqual([
    ['local:garden', { frontend: 'Vue', backend: '', database: '', hosting: 'Vercel' }],
  ])
  // The field still holds the new choice once the answer has replaced the project.
  await expect.element(hosting).toHaveValue('Vercel')
})

test('hands a step over although Jarn is busy only at the second press', async () => {
  const main = await openRoadmap('local:garden')
  // Refuses a request as busy unless it is forced. The type check comes first because the argument
  // need not be an object.
  main.answer(background, 'jarn:roadmap:dispatch', (request) =>
    typeof request === 'object' && request.force
      ? { ok: true, ask: 'x' }
      : { ok: false, reason: 'session_active' },
  )
  const stage = page.getByRole('radio', { name: /^Build/ })
  await expect.element(stage).toBeInTheDocument()
  // A click at a position can miss it while the panel still moves.
  ;(stage.element() as HTMLElement).click()
  await page.getByRole('button', { name: /^Sign in/ }).click()
  // Where list items are nested, the outer ones contain the text as well. The last match in
  // document order is the innermost, which is the step itself.
  const step = page.getByRole('listitem').filter({ hasText: 'Add Sign in with Apple' }).last()
  const handOver = step.getByRole('button').first()
  await handOver.click()
  // The first press is refused and turns into a question, so nothing is forced without a second
  // press.
  await shows('Jarn is already working on something. Click again to hand it this instead.')
  await handOver.click()
  // Exactly two calls are expected, as the lengths of the lists must agree. Fields that are not
  // named here are ignored.
  await soon(() => main.calls(background, 'jarn:roadmap:dispatch')).toMatchObject([
    [{ repo: 'local:garden', node: 'auth', step: 'auth-1', force: false }],
    [{ step: 'auth-1', force: true }],
  ])
})

test('marks a suggestion as started only once Jarn took the ask', async () => {
  const main = await openRoadmap('local:garden')
  const at = Date.UTC(2026, 11, 28)
  // The project id is "path:" followed by the folder that storeOf gives to "local:garden". That is
  // how the plan finds its project.
  const plan: ProjectPlan = {
    version: 1,
    projectId: 'path:/code/garden',
    projectName: 'garden',
    updatedAt: at,
    goals: [],
    suppressed: [],
    actions: [
      {
        id: 'a',
        key: 'cto:a',
        text: 'Use Postgres',
        status: 'open',
        source: 'cto',
        ask: 'move garden to Postgres',
        createdAt: at,
        updatedAt: at,
      },
    ],
  }
  // The plan arrives as an event, so the project is opened before it is sent.
  await expect.element(heading('garden')).toBeVisible()
  main.emit(background, 'jarn:projectPlans:changed', [plan])
  main.answer(background, 'jarn:projectPlans:update', () => [plan])
  // The first attempt is refused: the note appears, and the update below must not have been
  // called.
  main.answer(island, 'jarn:island:submitAsk', () => ({ ok: false }))
  await button('Explore with Jarn').click()
  await shows('Could not start this suggestion with Jarn. Try again.')
  expect(main.calls(background, 'jarn:projectPlans:update')).toEqual([])
  // The same button works again after the failure, and this time the ask is taken.
  main.answer(island, 'jarn:island:submitAsk', () => ({ ok: true }))
  await button('Explore with Jarn').click()
  // The suggestion is closed with status "done" by its key, not by its id, and the evidence says
  // how it came about.
  await soon(() => main.calls(background, 'jarn:projectPlans:update')).toEqual([
    [
      [
        {
          projectId: 'path:/code/garden',
          projectName: 'garden',
          ops: [{ op: 'setActionStatus', key: 'cto:a', status: 'done', evidence: 'Started with Jarn' }],
        },
      ],
    ],
  ])
})

test('moves through the list of projects by keyboard', async () => {
  await openRoadmap('ada/shop', 'local:garden', 'local:notes')
  // Looks inside the list alone, so that the menu and the add button don't count as rows.
  const rows = page.getByRole('list', { name: 'Your projects' }).getByRole('button')
  await expect.element(rows.first()).toBeVisible()
  ;(rows.first().element() as HTMLElement).focus()
  // Three presses in a list of three rows: the second press reaches the last row and the third
  // stays there. With wrapping, the focus would be back on the first.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}')
  await expect.element(rows.last()).toHaveFocus()
  await userEvent.keyboard('{Home}')
  await expect.element(rows.first()).toHaveFocus()
})

test('shows the phases of all stages, and leads from one to those that build on it', async () => {
  await openRoadmap('local:garden')
  await button('Show all phases').click()
  // Opens a phase, which then offers buttons for the phases that build on it.
  await page.getByRole('button', { name: /^Sign in/ }).click()
  await expect.element(button('Backend & data')).toBeVisible()
  await button('Payments').click()
  // The link has to open the phase it leads to. The expanded state tells its header apart from the
  // link of the same name.
  await expect.element(page.getByRole('button', { name: /^Payments/, expanded: true })).toBeVisible()
  // Choosing one stage ends the view of all phases, so a phase of another stage disappears.
  await page.getByRole('radio', { name: /^Launch/ }).click()
  await expect.element(page.getByRole('button', { name: /^Payments/ })).not.toBeInTheDocument()
})

test('connects the folder of a planned project under the name of its idea', async () => {
  const main = await openRoadmap('idea:Plant diary')
  // The folder has another name than the idea, which lets the check below tell which of the two is
  // used.
  main.answer(background, 'jarn:roadmap:chooseFolder', () => ({ name: 'diary', path: '/code/diary' }))
  main.answer(background, 'jarn:projects:signals', () => ({}))
  main.answer(background, 'jarn:roadmap:refreshLocal', () => storeOf('local:Plant diary'))
  await page.getByRole('button', { name: 'Connect code' }).click()
  // The name comes from the key after "idea:", the path from the chosen folder. The signals are
  // passed on as they were received.
  await soon(() => main.calls(background, 'jarn:roadmap:refreshLocal')).toEqual([
    ['Plant diary', '/code/diary', {}],
  ])
})
