/*
 * Checks which picture goes with a planner request, and when the Mac counts as offline. The
 * picture cases run on a fake clock: setUp makes the fetch of the ask's frame take a chosen time,
 * and `framed` plays one planner turn and moves the clock by the full wait.
 */
import { expect, it, vi } from 'vitest'
import { stepResult } from '../../../../shared/loop/plan/builders.testing.ts'
import { wirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { PlannerBody } from '../../../../shared/loop/planner.ts'
import type { StepState } from '../../../../shared/loop/steps.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { fakeClockForTests } from '../../loop/turn/loop.testing.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { createPlannerFrames, PLANNER_FRAME_WAIT_MS } from './frames.ts'
import { macOffline } from './offline.ts'

fakeClockForTests()

const image = (data: string) => ({ media_type: 'image/jpeg', data, width: 100, height: 75 })
const turn = (tool: string, state: StepState, out = '') => ({
  plan: wirePlan({}),
  results: [stepResult({ id: tool, tool }, state, { out })],
})

function setUp(fetchMs = 0) {
  const fetchAskFrame = vi.fn(() => pause(fetchMs).then(() => image('ask')))
  const frames = createPlannerFrames({ fetchAskFrame, lastSkipReason: () => undefined })
  const situation = { ...bareSituation('ask', { said: '', via: 'typed' }, [], ''), frame: 'f-ask' }
  // Returns the data of the pictures sent, or else that of the single frame, together with the
  // note.
  async function framed(more: Partial<PlannerBody> = {}) {
    const result = frames.withPlannerFrame({
      v: 2,
      ask: '',
      askId: 'ask',
      requestId: '',
      situation,
      log: [],
      ...more,
    })
    await vi.advanceTimersByTimeAsync(PLANNER_FRAME_WAIT_MS)
    const { body, note } = await result
    return [body.pictures?.map(({ data }) => data) ?? body.frame_image?.data, note]
  }
  return { frames, framed, fetchAskFrame }
}

it('goes without a late picture, and sends the same one in the next turn unless the screen has changed', async () => {
  // The fetch takes 100 ms longer than one wait. The turn that starts it gives up, and the next
  // one gets the picture 100 ms into its own wait.
  const { framed, fetchAskFrame } = setUp(PLANNER_FRAME_WAIT_MS + 100)
  expect(await framed({ fast: true })).toEqual([undefined, undefined])
  expect(await framed()).toEqual([undefined, { sent: false, why: 'timeout' }])
  expect(await framed({ log: [turn('open', 'skipped')] })).toEqual([
    'ask',
    { sent: true, kind: 'ask', tokens: 10 },
  ])
  // A skipped step left the screen alone, but a failed one may have changed it, so the ask's frame
  // is no longer sent. The single fetch shows that the late picture was reused.
  expect(await framed({ log: [turn('open', 'failed')] })).toEqual([undefined, undefined])
  expect(fetchAskFrame).toHaveBeenCalledTimes(1)
})

it('sends the pictures of the last looks until a step touches the screen, and those of files on', async () => {
  const { frames, framed } = setUp()
  // keepPicture returns a reference, and a step names its picture by having that reference in its
  // output.
  const file = frames.keepPicture('ask', image('file'), 'file')
  const [one, two] = ['one', 'two'].map((data) => frames.keepPicture('ask', image(data), 'screen'))
  const read = turn('files', 'verified', `shown as ${file}`)
  const looks = turn('look', 'verified', `shown as ${one}`)
  // Puts both looks into one turn. The later turn without a picture does not displace them.
  looks.results.push(...turn('look', 'verified', `shown as ${two}`).results)
  const log = [read, looks, turn('files', 'verified')]
  expect((await framed({ log }))[0]).toEqual(['file', 'one', 'two'])
  expect((await framed({ log: [...log, turn('open', 'verified')] }))[0]).toEqual(['file'])
})

it.each([
  [false, 2, true],
  [true, 0, true],
  [true, 1, false],
])('with a network %s and %i sites reached, offline is %s', async (online, reached, offline) => {
  // The first `reached` requests get a 403, which still proves that a site was reached. One answer
  // is enough to count as online, but without a network even two do not help.
  let probes = 0
  const fetch = async () =>
    probes++ < reached ? new Response(null, { status: 403 }) : Promise.reject(new Error('no route'))
  expect(await macOffline({ isOnline: () => online, fetch })).toBe(offline)
})
