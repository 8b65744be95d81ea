/*
 * Checks the rules of crew workers through the exported rules object: first which tool calls are
 * refused, then how artifact paths resolve. Tables of cases drive most of it, with made-up folders
 * as the artifact root and the crew's copy. The worker is "qa" throughout, and a helper fills in
 * its surfaces and place, so that each case names only what differs.
 */
import { describe, expect, it } from 'vitest'
import type { CrewSurface } from '../../../shared/tasks/task.ts'
import { crewRules } from './worker-rules.ts'

const ROOT = '/crews/1/artifacts'
const COPY = '/crews/1/workspace/checkout'
const OUTSIDE =
  'Write only into your own artifact folder (@crew/qa/<file>); another worker holds the crew workspace.'

describe('the tools of a worker', () => {
  const refusal = (
    tool: string,
    input = {},
    { writer = false, browserMode = 'headless' as 'user' | 'headless' } = {},
    surfaces: CrewSurface[] = ['browser'],
  ) =>
    crewRules.crewToolRefusal(
      tool,
      input,
      { crewId: '1', workerId: 'qa', label: 'QA', role: 'qa', surfaces },
      { writer, browserMode, artifactDir: `${ROOT}/qa`, workspacePath: COPY },
    )

  it('are those of every worker and of its own surfaces', () => {
    const all = ['read_file', 'run_command', 'ask_user', 'browser', 'terminal', 'simulator', 'desk']
    // "constructor" is here because a plain lookup in a table of refusals would find the member
    // that every object inherits.
    const others = ['call_tool', 'linear_create_issue', 'agent_sessions', 'constructor']
    // Only the first four pass: the worker has just the browser, so the terminal and the simulator
    // are refused although they are surfaces, and the desk is refused for all.
    expect([...all, ...others].filter((tool) => refusal(tool) === null)).toEqual(all.slice(0, 4))
  })

  // Each row holds a path, the answer to an ordinary worker and the answer to the writer. Null
  // means that the write is allowed, and a text must occur in the refusal. Being the writer opens
  // the copy, but not the folder of another worker.
  it.each([
    ['@crew/qa/report.md', null, null],
    [`${ROOT}/qa/shots/1.png`, null, null],
    ['@crew/qa/', OUTSIDE, OUTSIDE],
    ['@crew/build/app.log', OUTSIDE, OUTSIDE],
    [`${ROOT}/build/app.log`, OUTSIDE, 'is outside the crew workspace.'],
    ['src/app.ts', OUTSIDE, null],
    [`${COPY}/src/app.ts`, OUTSIDE, null],
    ['../other/app.ts', OUTSIDE, 'is outside the crew workspace.'],
    ['@crew/qa/../build/x', 'leaves the crew artifact folder', 'leaves the crew artifact folder'],
  ])('write %s by the rules of their worker, or of the writer', (path, worker, writer) => {
    const line = (isWriter: boolean) => refusal('write_file', { path, content: '' }, { writer: isWriter })
    // For an allowed write the expression stays null, so the refusal must be exactly null.
    expect(line(false)).toEqual(worker && expect.stringContaining(worker))
    expect(line(true)).toEqual(writer && expect.stringContaining(writer))
  })

  it('leave the pointer to the user in their own browser', () => {
    // The first call names an element and passes in both modes. The second aims at a point and the
    // third needs a file picker, so both are refused in the user's browser.
    const calls = [
      { action: 'click', selector: '#buy' },
      { action: 'click', x: 4, y: 5 },
      { action: 'upload', selector: 'input' },
    ]
    const refused = (browserMode: 'user' | 'headless') =>
      calls.map((input) => refusal('browser', input, { browserMode }) !== null)
    expect(refused('user')).toEqual([false, true, true])
    expect(refused('headless')).toEqual([false, false, false])
  })
})

it.each([
  ['@crew', 'read', ROOT],
  ['@crew', 'write', /Write into your own artifact folder, @crew\/qa\/<file>/],
  ['@crew/qa', 'read', `${ROOT}/qa`],
  ['@crew/qa/', 'write', /Name a file inside/],
  ['@crew/build//logs/app.log', 'read', `${ROOT}/build/logs/app.log`],
  ['@crew/build/app.log', 'write', /build's folder is read-only for you/],
  ['@crew/qa/../build/app.log', 'read', /outside the crew artifact folders/],
  ['@crew/../../x', 'read', /no crew worker named \.\./],
  ['@crew/qa\\x', 'read', /Use a path like/],
] as const)('resolves %s for a %s', (path, mode, expected) => {
  const target = () => crewRules.artifactTarget(path, ROOT, 'qa', mode)
  if (typeof expected === 'string') expect(target()).toBe(expected)
  else expect(target).toThrow(expected)
})
