/*
 * Checks how a goal's wording leads to a procedure, what a background worker is told about it, and
 * when a device can run it. The first test walks the real `PROCEDURES` list in order, so it covers
 * the order of the entries as well as their patterns. Another takes the commands out of the steps
 * and puts them to the command policy. The rest cover the worker's note, the availability of the
 * project capability under changed runtimes, and the shape of a task's skill selection.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createCommandPolicy } from '../../safety/commands/policy.ts'
import { capabilityAvailability, PROJECT_CAPABILITY, type SkillRuntime } from './capability.ts'
import { procedureNote, skillById, validatedSkillSelection } from './catalog.ts'
import { PROCEDURES } from './procedures.ts'
import { createSkillNote } from './worker-note.ts'

// Some goals match several patterns, and these rows hold the order of the list. "the checkout test
// fails sometimes" fits both `flaky-test` and `failing-test`, and "The build fails since
// yesterday" fits both `failing-build` and `regression`. In each pair the entry that stands first
// must win. The last three rows guard against patterns that grow too wide.
it.each([
  ['The build fails since yesterday, fix it', 'failing-build'],
  ['fix the red CI on main', 'failing-build'],
  ['the checkout test fails sometimes, make it stop', 'flaky-test'],
  ['fix the failing test in shop', 'failing-test'],
  ['The product page takes forever to load', 'slow-page'],
  ['the orders endpoint times out with many customers', 'slow-query'],
  ['upgrade react to 20', 'upgrade-dependency'],
  ['look after the security alerts of dependabot', 'vulnerable-dependency'],
  ['get rid of the typescript errors', 'type-errors'],
  ['search worked last week, but it stopped working', 'regression'],
  ['the price was right last week, find the commit that broke it', 'regression'],
  ['It crashes when the cart is empty', 'crash'],
  ['write more tests for the cart', 'add-tests'],
  ['What stack does this repository use?', 'detect-stack-from-repo'],
  ['Add a page about our team', undefined],
  ['research hotels in Rome', undefined],
  ['plan a birthday party for ten', undefined],
])('finds for "%s" the procedure %j', (goal, id) => {
  // No match leaves `undefined`, which is what the last rows expect. The patterns carry no `g`
  // flag, so `test` keeps no position from one goal to the next.
  expect(PROCEDURES.find(({ fits }) => fits.test(goal))?.id).toBe(id)
})

// A step that names a command outside the policy would stop a background task with a question, so
// a new command in backquotes has to pass here.
it('names only commands that a task may run without asking the user', () => {
  const workspace = tempFolder()
  // The steps name `npm test` and `repro.mjs`, so the workspace holds a test script and that file.
  writeFileSync(join(workspace, 'package.json'), '{"scripts":{"test":"vitest run"}}')
  writeFileSync(join(workspace, 'repro.mjs'), 'process.exit(1)')
  const os = { name: 'darwin', homeFolder: '/Users/ada', temporaryRoots: [] } as const
  const policy = createCommandPolicy({ os, env: {}, blockedFolders: () => [] })
  // Joins the steps of a procedure and takes what stands between each pair of backquotes. A
  // backquote without a partner would pair up with one in a later step and yield prose as a
  // command.
  const commands = PROCEDURES.flatMap(({ steps }) => [...steps.join('\n').matchAll(/`([^`]+)`/g)]).map(
    ([, command]) => command!,
  )
  // Shows that the extraction finds commands at all. With an empty list the check below would pass
  // without testing anything.
  expect(commands).toContain('git bisect run node repro.mjs')
  // Keeps the commands themselves and not a count, so a failure prints the ones that the policy
  // holds back.
  const held = commands.filter((command) => policy.classifyShell(command, { workspace }).verdict !== 'allow')
  expect(held).toEqual([])
})

// The goal speaks of a failing test while the selection names `slow-page`: the selection has to
// win over the wording.
it('gives a worker the selected procedures in place of the one that fits', () => {
  expect(procedureNote('fix the failing test', [{ id: 'slow-page' }])).toContain(
    '(A slow page):\n1. Measure first',
  )
  expect(procedureNote('fix the failing test')).toContain('(A failing test)')
  // `failing-test` is not marked `readOnly`, so its note must not forbid changes.
  expect(procedureNote('fix the failing test')).not.toContain('Change no file.')
  // The note is appended to other text, so a goal without a procedure gives an empty string.
  expect(procedureNote('plan a party')).toBe('')
})

it("gives a worker the user's own skill up to 6,000 characters, and starts without it when it can't be read", async () => {
  const skill = { name: 'Invoices', status: 'active', content: 'x'.repeat(7000) }
  // The newline before the run and the `$` after it allow exactly 6,000 of the 7,000 characters.
  // The `$` also shows that nothing follows, because this goal fits no procedure.
  expect(await createSkillNote(async () => [skill])('Write the invoices')).toMatch(/\n(?!x{6001})x{6000}$/)
  // The fetch rejects, yet the note resolves to an empty string, so a task can start without the
  // service.
  const offline = createSkillNote(() => Promise.reject(new Error('offline')))
  expect(await offline('Write the invoices')).toBe('')
})

/**
 * A device on which the procedure can run. Each case below changes only what it is about.
 */
const runtime: SkillRuntime = {
  platform: 'darwin',
  arch: 'arm64',
  tools: ['background-worker', 'git', 'node'],
  connections: { Jarn: 'connected' },
  permissions: [],
  desktopAvailable: true,
  online: true,
  checkedAt: 0,
}

// The overrides replace whole fields: `connections: {}` drops the Jarn entry and is not merged
// with it. That row lacks both the internet and the sign-in, and the internet has to be named
// first.
it.each<[Partial<SkillRuntime>, string, string]>([
  [{}, 'available-now', ''],
  [{ platform: 'win32' }, 'unsupported-here', 'This procedure does not support this device yet.'],
  [
    { tools: ['background-worker', 'node'] },
    'unsupported-here',
    'Set up git on this computer to run this procedure.',
  ],
  [{ online: false, connections: {} }, 'needs-connection', 'Reconnect to the internet to continue.'],
  [{ connections: { Jarn: 'missing' } }, 'needs-connection', 'Sign in to Jarn to continue.'],
])('judges a procedure for the background with %j as %s', (more, status, nextStep) => {
  expect(capabilityAvailability(PROJECT_CAPABILITY, { ...runtime, ...more }, 'isolated-background')).toEqual({
    status,
    nextStep,
  })
})

// A row above shows that Windows is ruled out for the background. This call names no place and the
// tools include `desktop-control`, so the answer is a permission to grant and not an unsupported
// device.
it('takes the way that needs the least of the user', () => {
  const windows = { ...runtime, platform: 'win32', tools: ['desktop-control', 'git', 'node'] }
  expect(capabilityAvailability(PROJECT_CAPABILITY, windows).nextStep).toBe(
    'Allow screenRecording in System Settings to continue.',
  )
})

it('accepts only well-formed selections', () => {
  const { id, version } = skillById('slow-page')!
  const selection = { project: '/code/shop', skills: [{ id, version }] }
  expect(validatedSkillSelection(selection)).toEqual(selection)
  // A task without a selection is valid and stays `undefined`; it does not throw.
  expect(validatedSkillSelection(undefined)).toBeUndefined()
  // In turn: a blank project, an id with a capital letter, thirteen entries, and a bare string in
  // place of the object.
  for (const wrong of [
    { ...selection, project: ' ' },
    { ...selection, skills: [{ id: 'Slow', version }] },
    { ...selection, skills: Array.from({ length: 13 }, () => ({ id, version })) },
    'slow-page',
  ])
    expect(() => validatedSkillSelection(wrong)).toThrow('Invalid task skill selection.')
})
