/*
 * Sends verdict requests from a page's client through the message link to the real channel, with a
 * fake runner that records its options. The cases check which fields get through, and what
 * sequence number the runner reads back later. The fake screen is a mutable object, so a case can
 * move the screen on after a verdict was asked for.
 */
import { expect, it } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import type { VerdictRequest } from '../../../shared/ipc/registry.ts'
import type { VerdictOptions } from '../../../shared/safety/run-verdict.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { createVerdictChannel } from './verdicts-ipc.ts'

function setUp() {
  const { messages, connectPage } = createMessageLink()
  const screen = { seq: 7, listSeq: 3 }
  const runs: VerdictOptions[] = []
  const channel = createVerdictChannel({
    async runVerdict(battery, input, options) {
      runs.push(options!)
      return { battery, input }
    },
    perception: { currentSeq: () => screen.seq, currentListSeq: () => screen.listSeq },
  })
  channel.register(messages)
  const client = createIpcClient(connectPage().endpoint)
  const verdict = (request: VerdictRequest) => client.invoke('jarn:verdict', request)
  return { verdict, runs, screen, observe: channel.noteObservation }
}

it('forwards only the fields that a verdict may depend on', async () => {
  const { verdict, runs } = setUp()
  const ask = (more: object) => verdict({ battery: 'control', input: 1, ...more })
  expect(await ask({ askId: 'ask-1', stepId: 's'.repeat(80), mode: 'shadow' })).toEqual({
    battery: 'control',
    input: 1,
  })
  // Each field fails its own check: the id is malformed, the step id is one character over 80, and
  // a mode other than 'shadow' is not passed on.
  await ask({ askId: '../ask', stepId: 's'.repeat(81), mode: 'live' })
  const currentObservationSeq = expect.any(Function)
  expect(runs).toEqual([
    { askId: 'ask-1', stepId: 's'.repeat(80), mode: 'shadow', currentObservationSeq },
    { currentObservationSeq },
  ])
})

it('treats a judged list as current until the list changes', async () => {
  const { verdict, runs, screen, observe } = setUp()
  // Noting the observation ties 'obs-1' to list 3. 'obs-2' is never noted, so its verdict follows
  // the screen's current number.
  const seq = observe('obs-1')
  await verdict({ battery: 'b', input: { observed: { observationId: 'obs-1' } } })
  await verdict({ battery: 'b', input: { observed: { observationId: 'obs-2' } } })
  // The numbers are read anew at each call, long after the verdicts were asked for; that is how a
  // late answer can be found stale.
  const seqs = () => runs.map((run) => run.currentObservationSeq!())
  screen.seq = 9
  expect(seqs()).toEqual([seq, 9])
  // The list is now 4 and no longer 3, so the noted observation yields -1, which matches no real
  // sequence number. The other verdict still reads 9.
  screen.listSeq = 4
  expect(seqs()).toEqual([-1, 9])
})
