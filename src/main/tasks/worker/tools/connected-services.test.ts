/*
 * Checks how a task gets the user's connected services, by running createConnectedServices against
 * the tracker and host that connectTracker() sets up. The tests share that tracker, its connection
 * and the confirmWriteArgs mock, so a test that changes one of them has to undo it or rely on
 * beforeEach. Where a case needs another host, it spreads the shared one and replaces single
 * methods.
 */
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { connectTracker } from '../../../connectors/asks/connected-tracker.testing.ts'
import type { ToolCall, WorkerTool } from '../../contract/worker-tool.ts'
import { createConnectedServices } from './connected-services.ts'

const { tracker, host, connection, confirmWriteArgs } = await connectTracker({ issueCount: 230 })
afterAll(() => tracker.close())
// find_tools logs each search, hence the silenced console. The reset of next undoes what the
// lost-reply test sets.
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  tracker.state.next = 'answer'
})

const call = { signal: new AbortController().signal } as ToolCall
/**
 * The assertion on tool makes a missing tool fail the test here. The input is copied, so a run
 * cannot change the caller's object.
 */
const run = async (tool: WorkerTool | undefined, input: object = {}) =>
  String(await tool!.run({ ...input }, call))

async function servicesFor(goal: string) {
  const services = await createConnectedServices(host)({ goal } as BackgroundTask)
  return services!
}

it('offers the tools of a service that the goal names, and reports the calls', async () => {
  const services = await servicesFor('Sum up the open issues in Tracker')
  expect(services.offered().connectorTools.map(({ name }) => name)).toContain('tracker_list_issues')
  const list = services.tool('tracker_list_issues')!
  expect(list.isReadOnly({})).toBe(true)
  // The tool fetches one page per call, so the last of the 230 issues shows that the cursor was
  // passed on.
  expect(await run(list, { cursor: '200' })).toContain('Issue 230')
  expect(services.report(false)).toMatchObject({ receipts: [{ tool: 'tracker_list_issues', ok: true }] })
})

it('gives a task without a project the user’s own data, and asks for the access at its first use', async () => {
  const calendar = { id: 'calendar', name: 'Calendar', local: true } as ConnectorCatalogEntry
  const connect = vi.fn(async () => {
    throw new Error('Calendar access is off.')
  })
  // Replaces two methods and leaves the shared host untouched. The added entry makes the calendar
  // one of the offered sources.
  const withCalendar = { ...host, connect, catalogEntries: () => [...host.catalogEntries(), calendar] }
  const toolsFor = async (projectName: string) =>
    (await createConnectedServices(withCalendar)({
      goal: 'Tell me about Monday',
      projectName,
    } as BackgroundTask))!
  // With a project no local sources are offered, so the calendar's tools are not even defined.
  expect((await toolsFor('shop')).tool('calendar_list_events')).toBeUndefined()
  const services = await toolsFor('')
  expect(services.offered().hotTools).toContain('calendar_list_events')
  // Offering the tool must not ask for access. That waits for the first run, where the refusal
  // reaches the caller as the tool's error.
  expect(connect).not.toHaveBeenCalled()
  await expect(run(services.tool('calendar_list_events'))).rejects.toThrow('Calendar access is off.')
})

// The note needs both conditions, no project and changes turned off. Changing either one leaves
// the opening empty.
it.each([
  ['', false, /^\n\nYou may only read from Tracker\. .* in Connections/],
  ['', true, /^$/],
  ['shop', false, /^$/],
])('with the project "%s" and changes on: %s, tells the worker %s', async (projectName, writesOn, note) => {
  const services = await createConnectedServices({ ...host, writesOn: () => writesOn })({
    goal: 'Put what I finished into an issue',
    projectName,
  } as BackgroundTask)
  expect(services!.openingNote()).toMatch(note)
})

it('finds a tool that no turn offers, and calls it', async () => {
  // The goal names no service, so no tool is attached and the finders are the way to the tools.
  const { offered, finders, report } = await servicesFor('Fix the failing test in shop')
  expect(offered().connectorTools).toEqual([])
  // The limit of 1 describes the best match alone. The names ranked after it are listed under
  // more.
  const found = JSON.parse(await run(finders!.find_tools, { query: 'list the issues', limit: 1 }))
  expect(found.tools).toMatchObject([{ name: 'tracker_list_issues', input_schema: {}, attached: false }])
  expect(found.more).toContain('tracker_get_issue')
  expect(await run(finders!.call_tool, { name: 'tracker_list_issues' })).toContain('Issue 1')
  // One input for each check in call_tool, in the order of the checks: no name, an input that is
  // no object, a tool of the worker itself, and an unknown name.
  for (const [input, message] of [
    [{}, 'call_tool needs name'],
    [{ name: 'tracker_list_issues', input: [1] }, 'call_tool needs input'],
    [{ name: 'read_file' }, 'call it directly'],
    [{ name: 'nothing' }, 'Use find_tools'],
  ] as const)
    await expect(run(finders!.call_tool, input)).rejects.toThrow(message)
  // A name is recorded after the checks have passed, so the four refused calls leave no trace.
  expect(report(false)).toMatchObject({ finds: 1, viaCallTool: ['tracker_list_issues'] })
})

it('leaves out the schemas that are too long together, and gives each by its name', async () => {
  const { finders } = (await createConnectedServices({
    ...host,
    // Two such schemas exceed the 40,000 characters of one search: the first leaves somewhat under
    // 10,000, and the second would take about 30,000.
    toolDefinitions: (tools) =>
      host
        .toolDefinitions(tools)
        .map((tool) => ({ ...tool, input_schema: { type: 'object', title: 'x'.repeat(30_000) } })),
  })({ goal: 'Fix the failing test in shop' } as BackgroundTask))!
  const find = async (query: string, limit: number) =>
    JSON.parse(await run(finders!.find_tools, { query, limit })).tools
  const [first, second] = await find('save or list issues', 2)
  expect([first.input_schema, second.input_schema, second.note]).toEqual([
    expect.anything(),
    undefined,
    expect.stringContaining('exact name'),
  ])
  // An exact name is ranked first and each search starts with the full room, so the schema that
  // was left out now fits.
  expect(await find(second.name, 1)).toMatchObject([{ name: second.name, input_schema: {} }])
})

it('repeats no change whose reply was lost', async () => {
  const services = await servicesFor('Create an issue in Tracker for the failing test')
  const create = services.tool('tracker_save_issue')
  const issue = { title: 'The cart test fails' }
  tracker.state.next = 'lose reply'
  await expect(run(create, issue)).rejects.toThrow()
  // The same arguments again are refused by the ledger before the call starts, so the confirmation
  // is not asked a second time.
  await expect(run(create, issue)).rejects.toThrow(/^Not run: .* Look it up/)
  // Counts the calls of the shared mock. The tests above do no writes, and one that did would
  // raise the number unless mocks are cleared in between.
  expect(confirmWriteArgs).toHaveBeenCalledTimes(1)
})

it('passes on what the task may write without a question until the user takes it back, and reports its writes', async () => {
  const grant = { id: '1', classId: 'job:1', effect: 'change', maxRung: 3, grantedAt: '' }
  // Reassigned further down to show that the grants are read anew for each write and not once when
  // the services are created.
  let grants = [grant]
  const onServiceWrite = vi.fn()
  const task = { goal: 'Create an issue in Tracker for the failing test' } as BackgroundTask
  const services = await createConnectedServices(host, () => ({
    standingGrantsOf: () => grants,
    onServiceWrite,
  }))(task)
  const issue = { title: 'The search test fails' }
  await run(services!.tool('tracker_save_issue'), issue)
  expect(confirmWriteArgs).toHaveBeenLastCalledWith(expect.objectContaining({ standingGrants: [grant] }))
  // A read between the writes must not be reported, so the list below holds the one write.
  await run(services!.tool('tracker_list_issues'))
  expect(onServiceWrite.mock.calls).toEqual([
    [task, { service: 'tracker', tool: 'tracker_save_issue', args: issue }],
  ])
  grants = []
  await run(services!.tool('tracker_save_issue'), { title: 'The cart test fails' })
  expect(confirmWriteArgs.mock.lastCall).toEqual([expect.not.objectContaining({ standingGrants: [grant] })])
})

it('gives a task nothing while no service is connected', async () => {
  // Both sources of tools are empty here: no connection, and no local source that the host offers.
  const connected = createConnectedServices({ ...host, connections: () => [] })
  expect(await connected({ goal: 'Fix it' } as BackgroundTask)).toBeUndefined()
})

it('tells the user to sign in again only when the goal names the service', async () => {
  const goal = 'Sum up the open issues in Tracker'
  expect((await servicesFor(goal)).signInLine()).toBeUndefined()
  // The connection is shared, so the flag is put back even when an expectation fails. Services are
  // created anew after the change because the signed-out list is fetched at creation.
  connection.needsReauth = true
  onTestFinished(() => {
    connection.needsReauth = false
  })
  expect((await servicesFor(goal)).signInLine()).toBe(
    "Tracker needs you to sign in again before I can do this. Reconnect it in Connections, and I'll pick this task up from there when you resume it.",
  )
  expect((await servicesFor('Fix the failing test in shop')).signInLine()).toBeUndefined()
})

// Git work is cut from the goal before it is searched for the service. "Push the fix to GitHub and
// close its GitHub issue" still waits, as "and close its GitHub issue" remains. A link to GitHub
// in the footer matches no phrase that uses a service.
it.each([
  ['Fix the login and push it to GitHub', false],
  ['Clone https://github.com/shop/cart and run its tests', false],
  ['Push the fix to GitHub and close its GitHub issue', true],
  ['Add a link to GitHub in the footer', false],
  ['Fix issue 12 from GitHub', true],
])('waits for the sign-in to GitHub before "%s" in a project: %s', async (goal, waits) => {
  // Stands in for the definitions of the host and reports GitHub as signed out, whatever the goal
  // says. The outcome then depends on the wording alone.
  const offered = { tools: [], hot: [], signedOut: [{ service: 'github', name: 'GitHub' }] }
  const forTask = () => ({ ...host.forTask(), definitions: async () => offered })
  const services = await createConnectedServices({ ...host, forTask })({
    goal,
    projectName: 'shop',
  } as unknown as BackgroundTask)
  expect(services!.signInLine() !== undefined).toBe(waits)
})
