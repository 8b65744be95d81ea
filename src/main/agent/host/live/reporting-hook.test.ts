/*
 * Checks what the hook stores in a capsule after an ask. The log is a stub that returns fixed
 * entries and collects the capsules.
 */
import { expect, it } from 'vitest'
import { oldGateEntry } from '../../loop/action-log/bounded-trace.ts'
import { askEntry } from '../../loop/action-log/entries.testing.ts'
import type { ActionLogEntry, AskCapsule } from '../../loop/action-log/entries.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { reportingHook } from './reporting-hook.ts'

const ask_id = 'first-ask'
const asked = askEntry(ask_id, 'delete the draft')
const verdict = oldGateEntry({ askId: ask_id, at: 1, site: 'step', verdict: 'confirm' })

it.each<[string, ActionLogEntry[], ActionLogEntry[][]]>([
  ["stores the gate's verdicts in the ask's capsule", [asked, verdict], [[asked, verdict]]],
  ['stores no capsule in the log of another account', [], []],
])('%s', async (_, logged, stored) => {
  const capsules: AskCapsule[] = []
  const hook = reportingHook({ entries: async () => logged, capsule: (capsule) => capsules.push(capsule) })
  // The finished ask holds only its first entry, so a verdict in the capsule must have come from
  // the log. With an empty log these same entries must store nothing.
  const finished = { request: { ask_id }, outcome: { status: 'done' }, entries: [asked] }
  await hook.afterAsk?.(finished as unknown as FinishedAsk)
  expect(capsules.map(({ log }) => log)).toEqual(stored)
})
