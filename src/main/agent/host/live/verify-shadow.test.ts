/*
 * Drives the hook with finished steps and a judge client made for tests, then looks at the logged
 * line or at the requests sent. The hook works in the background after onEntry returns, so
 * expected results are polled for with soon.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { clientForTests } from '../../../safety/verdicts/client/client.testing.ts'
import { parseJudgeRelease } from '../../../safety/verdicts/release/record.ts'
import { verifyShadowHook } from './verify-shadow.ts'

function setUp(...judge: Parameters<typeof clientForTests>) {
  const { client, run, sent } = clientForTests(...judge)
  const front = vi.fn(async () => ({ app: 'Notes' }))
  // The empty label is there to be dropped from the request.
  const readElements = vi.fn(async () => ['', 'Saved'].map((label) => ({ tag: 'statictext', label })))
  const hook = verifyShadowHook({
    verdicts: { runVerdict: run, canAsk: client().canAsk },
    // Without a held snapshot the hook has to call readElements.
    snapshot: () => null,
    readElements,
    front,
  })
  const finishStep = (state: 'verified' | 'unverified' | 'failed') => {
    const result = { id: 's1', tool: 'computer', state, ms: 1, checks: [] }
    hook.onEntry!({
      t: 'step',
      ask_id: 'ask-0001',
      at: 0,
      turn: 0,
      effect: 'change',
      result,
      sent: 'Save it',
    })
  }
  return { finishStep, sent, front, readElements }
}

// A verdict of 0.55 is above one half and still counts as an abstention, so there is nothing to
// agree with. An unverified step gives n/a for the other reason: the loop itself has no opinion.
it.each([
  ['verified', 0.97, 'loop pass, judge pass (ok), agree yes'],
  ['failed', 0.97, 'loop fail, judge pass (ok), agree no'],
  ['unverified', 0.02, 'loop unknown, judge fail (ok), agree n/a'],
  ['verified', 0.55, 'loop pass, judge abstain (ok), agree n/a'],
] as const)('compares a %s step with a verdict of %d', async (state, step_done, line) => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  setUp({ step_done }).finishStep(state)
  await soon(() => log.mock.lastCall).toEqual([`[jarn-loop] judge verify shadow s1 computer: ${line}`])
  log.mockRestore()
})

it('does not read the screen without a release record', () => {
  const { finishStep, front, readElements } = setUp({}, { release: parseJudgeRelease(undefined) })
  finishStep('verified')
  // No waiting is needed, because onEntry would have called both reads before it returned.
  expect([front.mock.calls, readElements.mock.calls]).toEqual([[], []])
})

it('does not send a password manager’s window', async () => {
  const { finishStep, front, sent } = setUp({})
  front.mockResolvedValueOnce({ app: 'Keychain Access' })
  finishStep('verified')
  finishStep('verified')
  // The array must match in length, so this also shows that the step in Keychain Access sent
  // nothing. "Saved" keeps index 1 from before the empty label was removed.
  await soon(sent).toMatchObject([
    { state: { observed: { app: 'Notes', elements: [{ i: 1, label: 'Saved' }] } } },
  ])
})
