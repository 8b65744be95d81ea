import { expect, test, vi } from 'vitest'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { MainHands } from '../hands/main-hands.ts'
import type { KeysDeps } from '../keys/deps.ts'
import { type ComputerToolDeps, computerTool } from './computer-tool.ts'
import { findRunningApp } from './front-window.ts'
import { goalWithEndState } from './goal.ts'

/** Runs a step whose hands ask these kinds of question, and are done when every answer is a yes. */
async function runStep(
  step: Partial<LoopStep>,
  kinds: string[],
  overrides: Partial<ComputerToolDeps> = {},
  answer = true,
) {
  const run = vi.fn<MainHands['run']>(async (_request, ask) => {
    for (const kind of kinds)
      if (!(await ask!({ kind, question: `${kind}?` })))
        return { status: 'needs_user', summary: '', receipts: [] }
    return { status: 'done', summary: 'Done.', receipts: [] }
  })
  const confirm = vi.fn(async () => answer)
  const tool = computerTool({
    mayUseApps: () => true,
    focus: async () => ({ ok: true }),
    frontIs: async () => true,
    gateStep: (_context, _step, inside) => inside(undefined),
    hands: { run },
    selectTab: async () => null,
    ...overrides,
  } as ComputerToolDeps)
  const receipt = await tool.run({
    step: {
      id: 's',
      tool: 'computer',
      target: 'w4',
      text: 'Do it',
      input: {},
      done_when: [],
      effect: 'change',
      ...step,
    },
    situation: { windows: [], tabs: [], thread: [], front: { app: '' } },
    signal: new AbortController().signal,
    confirm,
  } as unknown as ToolRunContext)
  return { receipt, run, confirm }
}

test.each<[Partial<ComputerToolDeps>, string]>([
  [{ focus: async () => null }, 'stale_id'],
  [{ focus: async () => ({ ok: false, error: 'tab_gone' }) }, 'stale_id'],
  [{ focus: () => Promise.reject(new Error('no helper')) }, 'focus_failed'],
  [{ frontIs: async () => false }, 'not_front'],
  [{ mayUseApps: () => false }, 'not_allowed'],
])(
  'starts no run when it may not, or the window does not come to the front (case %#)',
  async (overrides, error) => {
    const { receipt, run } = await runStep({}, [], overrides)
    expect(receipt).toMatchObject({ ok: false, error })
    expect(run).not.toHaveBeenCalled()
  },
)

test('finds an app that opened after the list of running apps was kept', async () => {
  const notes = { name: 'Notes' }
  const readApps = async ({ fresh }: { fresh: boolean }) => (fresh ? [notes, { name: 'Browser' }] : [notes])
  expect(await findRunningApp('browser', readApps, 0)).toEqual({ name: 'Browser' })
  expect(await findRunningApp('Maps', readApps, 0)).toBeUndefined()
})

test.each([
  ['Chrome', 'Google Chrome'],
  ['word', 'Microsoft Word'],
  ['Music', undefined],
  ['Code', undefined],
  ['Calendar', undefined],
])('finds the running app that a step calls "%s"', async (wanted, name) => {
  const running = [
    'Google Chrome',
    'Microsoft Word',
    'Xcode',
    'YouTube Music',
    'Amazon Music',
    'Notion Calendar',
  ]
  const apps = running.map((each) => ({ name: each }))
  expect((await findRunningApp(wanted, async () => apps, 0))?.name).toBe(name)
})

test.each([
  ['the frame of its last observation', 'second', { after: 'ask/2.jpg' }],
  ['none of its frames when it has acted since', undefined, undefined],
])('shows the end of a step by %s', async (_name, lastObservation, shots) => {
  const frames = [
    { frame: 'first', shot: 'ask/1.jpg' },
    { frame: 'second', shot: 'ask/2.jpg' },
  ]
  const { receipt } = await runStep({}, [], {
    hands: { run: async () => ({ status: 'done', summary: 'Done.', receipts: [], lastObservation }) },
    frames: { begin() {}, take: async () => frames },
  })
  expect(receipt.data?.shots).toEqual(shots)
})

test("hands a direct screen act's question about posting to the planner", async () => {
  const { receipt, confirm } = await runStep({ input: { directScreenAct: true } }, ['post'])
  expect(receipt).toMatchObject({ ok: false, out: expect.stringContaining('post?') })
  expect(confirm).not.toHaveBeenCalled()
})

test.each([
  ['macOS keeps the keys back', true, 'input_denied'],
  ['the user says no first', false, 'held'],
])('without Accessibility, tells why nothing was typed when %s', async (_when, answer, error) => {
  const input = {
    refusal: async (_action: string, _text: string, confirm: (question: string) => Promise<boolean>) =>
      (await confirm('Run it?')) ? null : { why: 'it needs a yes' },
    type: async () => ({ ok: false, error: 'not trusted' }),
  }
  const desktop = {
    front: async () => ({ name: 'Terminal', bundle: 'com.apple.Terminal' }),
    pinInFront: async () => true,
    focused: async () => null,
  }
  const { receipt } = await runStep(
    { input: { do: [{ type: 'rm old.txt' }] } },
    [],
    {
      keysFor: () =>
        ({
          desktop,
          input,
          gate: { judge: async () => null },
          now: Date.now,
          sleep: async () => {},
        }) as unknown as KeysDeps,
      mayAct: () => false,
    },
    answer,
  )
  expect(receipt).toMatchObject({ ok: false, error })
})

test.each([
  ['Open invoice 42', true],
  ['Open invoice 42 and pay it', false],
  ['Type 42 into the note', false],
])('tells the hands that "%s" may be done already: %s', (goal, isTold) => {
  expect(
    goalWithEndState(goal, [{ kind: 'text_visible', target: 'front', value: '42' }]).includes('Done when'),
  ).toBe(isTold)
})
