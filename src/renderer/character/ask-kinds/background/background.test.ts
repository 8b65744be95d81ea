/*
 * Checks how asks for background work are read: how the marker is separated from the goal, which
 * trigger and request come out, and which similar asks must give null. The remaining tests cover
 * names, namely those of machines, projects and desktop apps, where a near match has to be told
 * from a wrong one.
 */
import { expect, test } from 'vitest'
import { projectNamedIn } from '../../../../shared/projects/named-in-text.ts'
import { isDeskAppGoal } from './goal-surfaces.ts'
import { forgetMachineAsk, hostMatches } from './machines.ts'
import { backgroundMarkerSplit } from './marker.ts'
import { backgroundTriggerOf, parseBackgroundProjectAsk } from './parse.ts'
import { nearbyName, projectChoiceLabels } from './project-names.ts'

// The last value is `anchored`. It is true when the marker opens the ask, a worker or background
// task is named, or the goal only points back ("keep that running"); a marker after an ordinary
// goal gives false.
test.each([
  ['Hey Jarn, in the background: fix the tests', 'fix the tests', true],
  ['could you tidy the docs in the background?', 'tidy the docs', false],
  ['tidy the docs in the background and tell me when it is done.', 'tidy the docs', false],
  ['keep that running in the background', 'keep that running', true],
  ['have the agent tidy the docs in the background', 'tidy the docs', true],
  ['start a background task to tidy the docs', 'tidy the docs', true],
])('%j hands off %j', (ask, goal, anchored) => {
  expect(backgroundMarkerSplit(ask)).toEqual({ goal, anchored })
})

/**
 * Shared by two rows below: adding "Don't fetch or push" keeps it a fixed briefing, while "and fix
 * the tests" makes it an agent task with the same target. The quotes let the path contain a space.
 */
const REPORT =
  'in the background, give me a read-only git report for "/a b": current branch and recent commits'
const GITHUB = 'search GitHub issues for memory leaks'

// An empty target means that no project was split off: in "fix the tests in api" the name stays
// inside the goal. A quoted target keeps its quotes, and its "and then" counts as part of the
// name.
test.each([
  ['run claude code in the background on api', 'cli', { provider: 'claude', target: 'api' }],
  [
    'in the background, run codex for billing: add retries',
    'cli',
    { provider: 'codex', target: 'billing', goal: 'add retries' },
  ],
  [
    'could you get Claude Code to fix the login in the background, please',
    'cli',
    { provider: 'claude', target: '', goal: 'fix the login' },
  ],
  [
    'in the background for api: run codex to add retries',
    'explicit',
    { provider: 'codex', target: 'api', goal: 'add retries' },
  ],
  [
    'in the background, fix the tests in api',
    'explicit',
    { kind: 'agent-task', target: '', goal: 'fix the tests in api' },
  ],
  [`${REPORT}. Don't fetch or push`, 'explicit', { kind: 'repo-briefing', target: '/a b' }],
  [`${REPORT} and fix the tests`, 'explicit', { kind: 'agent-task', target: '/a b' }],
  [
    'delegate: install the dependencies for api',
    'handoff_phrase',
    { kind: 'install-dependencies', target: 'api' },
  ],
  ['build the project api at /code/api', 'repo_request', { kind: 'build-project', target: '/code/api' }],
  ['run the build for "api and then deploy it"', 'repo_request', { target: '"api and then deploy it"' }],
  [
    'how many branches are in api, and what is the last one updated?',
    'repo_request',
    { kind: 'branches', target: 'api' },
  ],
  ['check the disk on my build server', 'remote_machine', { anyProject: true, machineNoun: true }],
  [GITHUB, 'github_search', { goal: expect.stringContaining(`${GITHUB}. Use the GitHub CLI read-only`) }],
])('%j is a background request with the trigger %j', (ask, trigger, request) => {
  // Only the fields given in a row are compared, but every request must also carry the ask exactly
  // as it was typed.
  expect(parseBackgroundProjectAsk(ask)).toMatchObject({ ...request, ask })
  expect(backgroundTriggerOf(ask)).toBe(trigger)
})

// Near misses of the asks above. "Run claude code on api" lacks the marker, the unquoted "and then
// deploy it" adds a second step, and the ban on scripts and changes rules out a build.
test.each([
  'in the background:',
  "what's running in the background",
  'should I run it in the background tonight?',
  'play some jazz in the background',
  'remove the tree in the background of this photo',
  'run claude code on api',
  'run the build for api and then deploy it',
  'run the build for api. Do not run scripts or change files.',
  'how do I ssh into my server and check the logs',
  'remind me to check the logs on the server',
  'tell Ben to restart nginx on the server',
  "don't restart nginx on the server",
  'find a good deal on the Mac mini',
  'is there a github issue about this?',
])('%j is no background request', (ask) => {
  expect(parseBackgroundProjectAsk(ask)).toBeNull()
})

test('a machine to forget is found by its name, but not by a generic word', () => {
  expect(forgetMachineAsk('Stop trusting the build box over ssh.')).toBe('build box')
  expect(forgetMachineAsk('forget my birthday')).toBeNull()
  expect(forgetMachineAsk('remove access to my calendar')).toBeNull()
  // "Don't" turns the phrase round: the user wants fewer questions, so no permission may be
  // dropped.
  expect(forgetMachineAsk("Don't ask me again before looking on the server.")).toBeNull()
  // "build" is one of the parts of "build-1.lan". In the next check "the mac" consists of generic
  // words alone, which leaves nothing to compare with "mac-mini".
  expect(hostMatches('me@build-1.lan', 'my build box')).toBe(true)
  expect(hostMatches('mac-mini', 'the mac')).toBe(false)
})

/**
 * The name is the last folder of the path, so "/a/web" and "/b/web" give two projects called
 * "web".
 */
const projectsAt = (...paths: string[]) =>
  paths.map((projectPath) => ({ projectPath, projectName: projectPath.split('/').at(-1)! }))

test('the longest project name in a goal wins, and two projects of that name give none', () => {
  expect(projectNamedIn('fix the web app login', projectsAt('/a/web', '/a/web-app'))?.projectName).toBe(
    'web-app',
  )
  // Both "web" projects fit, hence null. The project "jarn" is not chosen either, since the name
  // at the start addresses the assistant.
  expect(projectNamedIn('Jarn, fix the web login', projectsAt('/a/web', '/b/web', '/a/jarn'))).toBeNull()
  expect(projectNamedIn('fix the web-api login', projectsAt('/a/web'))).toBeNull()
  const similar = projectsAt('/a/shop', '/a/shop-admin', '/a/blog', '/a/blog-old')
  // "admin" further on in the sentence does not turn "shop" into "shop-admin", yet "old blog" in
  // the next check finds "blog-old" despite the reversed order.
  expect(projectNamedIn('fix the shop, its admin page is empty', similar)?.projectName).toBe('shop')
  expect(projectNamedIn('fix the old blog', similar)?.projectName).toBe('blog-old')
  // One missing letter is tolerated in a name of seven, but one changed letter in a name of three
  // is not.
  expect([nearbyName('billing', 'biling'), nearbyName('api', 'apx')]).toEqual([true, false])
})

test('projects of one name are labelled by the folders that tell them apart', () => {
  // The nearest folder is enough for "y". The two projects under "x" need one folder more, and
  // "api" has no namesake, so it gets no suffix.
  expect(projectChoiceLabels(projectsAt('/a/x/web', '/b/x/web', '/b/y/web', '/api'))).toEqual([
    'web · a/x',
    'web · b/x',
    'web · y',
    'api',
  ])
})

test('tells work in a desktop app from other goals', () => {
  // Only the opening clause is checked for code words here, so "API" after ", then" does not
  // count. In the next check "parser" makes it code work although Excel is named.
  expect(isDeskAppGoal('make a deck in Keynote, then describe the API')).toBe(true)
  expect(isDeskAppGoal('fix the Excel parser')).toBe(false)
})
