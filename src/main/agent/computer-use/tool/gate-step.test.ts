/*
 * Checks whether the destination that gateStepOf hands on still agrees with the channel that is
 * open. Each row plans one destination against a tab and a window with fixed titles, then feeds
 * the result to destinationMismatch beside the title of the channel shown.
 */
import { expect, it } from 'vitest'
import type { DestinationKind } from '../../../../shared/loop/plan/vocabulary.ts'
import { destinationMismatch } from '../../../safety/gate/facts/destination.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { gateStepOf } from './gate-step.ts'

const title = (channel: string) => `${channel} (Channel) - Acme - Slack`
/**
 * The tab t1 and the window w1 both carry the channel general, so "this channel" resolves to
 * general: it agrees when general is open and clashes when random is.
 */
const row = (id: string) => ({ id, title: title('general') })

it.each<[mismatch: boolean, id: string, DestinationKind, display: string, shown: string]>([
  [false, 't1', 'channel', '#general', 'general'],
  [true, 't1', 'channel', '#general', 'random'],
  [true, 'w1', 'channel', '#general', 'random'],
  [true, 't1', 'channel', '#travel', 'general'],
  [false, 't1', 'channel', '#travel', 'travel'],
  [false, 't1', 'channel', 'this channel', 'general'],
  [true, 't1', 'channel', 'this channel', 'random'],
  [true, 'w1', 'person', 'this chat', 'Mara Lind'],
  [false, 't1', 'channel', 'this post', 'general'],
  [true, 't1', 'person', 'Mara', 'general'],
  [false, 't1', 'person', 'Mara', 'Mara Lind'],
  [false, 't1', 'person', 'my wife', 'general'],
  [false, 't1', 'tab', 'the team’s page', 'general'],
])('mismatch is %s when %s is planned as the %s "%s" and the channel %s is open', (...given) => {
  const [mismatch, id, kind, display, shown] = given
  // front stays empty, so a title can come only from the row with the planned id.
  const context = {
    step: { id: 'act', text: '', say: '', effect: 'send' },
    interpretation: { destination: { kind, id, display, from: 'user' }, content: [] },
    situation: { tabs: [row('t1')], windows: [row('w1')], front: {} },
  } as unknown as ToolRunContext
  const { destination } = gateStepOf(context, '')
  const observed = `${title(shown)} · Slack`
  expect(destinationMismatch({ ...destination, expect: destination?.display, observed, loose: true })).toBe(
    mismatch,
  )
})
