/*
 * Feeds the hook hand-made action logs and checks which finished asks get handed over again once
 * the permission is there. Each row pairs log entries with the circumstances of the ask. The body
 * plays the hook's calls in the order of a real ask, then runs the registered retry itself in
 * place of the permission service.
 */
import { expect, it, vi } from 'vitest'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { deniedAskHook } from './denied-ask.ts'

/**
 * `rest` lands beside `result`, not in it, because the hook reads `input.close` from the entry
 * itself.
 */
const step = (tool: string, result: object = {}, rest: object = {}) =>
  ({ t: 'step', result: { tool, state: 'verified', ...result }, ...rest }) as ActionLogEntry
const opened = step('open')
const denied = step('computer', { state: 'failed', error: 'input_denied' })
/**
 * Counts like a denial only as the last act of an ask that the way to System Settings cut short,
 * so the same two entries appear below with both outcomes.
 */
const cancelled = step('computer', { state: 'cancelled', error: 'cancelled' })
const pressed = { t: 'hand', acts: ['click'] } as ActionLogEntry

interface Given {
  request?: Partial<LoopRequest>
  /** Where the user was when the ask was stopped. */
  stopped?: 'in Jarn' | 'on the way to System Settings'
  hasAttachments?: boolean
  /** The app that can come to the front; "Notes", in which the user was, by default. */
  running?: string
  /** Another ask begins while the app comes to the front. */
  isReplaced?: boolean
}

it.each<[string, boolean, ActionLogEntry[], Given]>([
  ['opened an app, was denied and said so', true, [opened, denied, step('answer')], {}],
  ['was denied twice', true, [step('look'), denied, denied], {}],
  [
    'was stopped by the way to the settings',
    true,
    [opened, cancelled],
    { stopped: 'on the way to System Settings' },
  ],
  ['was stopped after it was denied', true, [denied], { stopped: 'on the way to System Settings' }],
  ['was stopped by the user', false, [opened, denied], { stopped: 'in Jarn' }],
  ['was cut off without a stop', false, [opened, cancelled], {}],
  ['saved a file first', false, [step('files'), denied], {}],
  ['closed an app first', false, [step('open', {}, { input: { close: 'quit' } }), denied], {}],
  ['pressed a control of a page first', false, [opened, pressed, denied], {}],
  ['did something else after it', false, [denied, step('service')], {}],
  ['did nothing', false, [step('answer')], {}],
  ['may be a password', false, [denied], { request: { secret: true } }],
  ['came with files', false, [denied], { hasAttachments: true }],
  ['would reach System Settings instead', false, [denied], { running: 'Chat' }],
  ['has been replaced', false, [denied], { isReplaced: true }],
])('an ask that %s waits for the permission: %s', async (_what, waits, entries, given) => {
  const permissions = {
    isInSettings: () => given.stopped === 'on the way to System Settings',
    retryAskWhenAllowed: vi.fn<(retry: () => unknown) => void>(),
  }
  const handOver = vi.fn(() => true)
  const hook = deniedAskHook(
    { permissions, surfaces: { handOver } },
    {
      log: { entries: async () => entries },
      hasAttachments: () => given.hasAttachments === true,
      // With "Chat" running, the request for "Notes" fails, and the retry must not type into
      // whatever is in front.
      activateApp: async (_ask, name) => ({ ok: name === (given.running ?? 'Notes') }),
    },
  )
  hook.beforeAsk?.({ ask_id: 'first-ask' } as LoopRequest)
  // Both kinds of stop arrive here; only `isInSettings` tells them apart.
  if (given.stopped) hook.onUserStop?.('first-ask', 0)
  await hook.afterAsk?.({
    request: { ask_id: 'first-ask', said: 'type milk into Notes', via: 'typed', ...given.request },
    outcome: { status: given.stopped ? 'stopped' : 'done' },
    situation: { front: { app: 'Notes' } },
  } as FinishedAsk)
  // When the hook registered no retry, the optional chain skips the call too. The retry is not
  // awaited yet, so that the next ask can begin while the app is still being activated.
  const going = permissions.retryAskWhenAllowed.mock.lastCall?.[0]()
  if (given.isReplaced) hook.beforeAsk?.({ ask_id: 'next-ask' } as LoopRequest)
  await going
  // The last `undefined` is the request's `own`, which no row sets.
  expect(handOver.mock.calls).toEqual(waits ? [['guide:ask', 'type milk into Notes', undefined]] : [])
})
