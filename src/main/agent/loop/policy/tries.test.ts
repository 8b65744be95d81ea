/*
 * Pins how routes are offered, how a step gets its route and attempt key, and what `routeTry`
 * records for a failed computer step. The first tests need only an offer or a step, while the last
 * table also feeds in hand-built receipts.
 */
import { expect, test } from 'vitest'
import { loopStep, stepResult } from '../../../../shared/loop/plan/builders.testing.ts'
import { attemptKey, routeOf, routesOf } from './routes.ts'
import { routeTry } from './tries.ts'

test('offers no browser routes without a browser', () => {
  const offer = { tools: ['look', 'open'], services: [], tabs: [], apps: ['Notes'] }
  expect(routesOf(offer)).toEqual({ read: ['screen', 'screen_picture'], act: ['app_link', 'app_open'] })
  expect(routesOf({ ...offer, apps: ['Safari'] }).read).toEqual([
    'user_browser',
    'page',
    'screen',
    'screen_picture',
  ])
})

test.each([
  [' HTTPS://a.test', 'user_browser'],
  ['slack://channel', 'app_link'],
  ['repo:site', 'app_open'],
  ['Notes', 'app_open'],
])('an open of %s takes the route %s', (target, route) => {
  expect(routeOf(loopStep('open', { target }))).toBe(route)
})

// A new window is a different attempt because `input.new` is part of the key.
test('an attempt key ignores the case of the target but not a new window', () => {
  const key = (target: string, input = {}) => attemptKey(loopStep('open', { target, input }))
  expect(key(' Notes')).toBe(key('notes'))
  expect(key('notes', { new: true })).not.toBe(key('notes'))
})

const click = { action: 'left_click', verified: true }
const screenshot = { action: 'screenshot', verified: true }
const denied = (rule: string) => ({ action: 'key', verified: false, error: `gate-deny ${rule} refused` })
/**
 * The receipts are JSON on the first line with plain text after it, so the whole output does not
 * parse as JSON.
 */
const output = (...receipts: object[]) => `${JSON.stringify({ receipts })}\n(read on frames fr_1)`

// A P2 deny is dropped only beside a verified change, which a screenshot is not, while a P4 deny
// stays even beside a click. For `seen`, the screenshot must follow the change, because an earlier
// one cannot show its outcome.
test.each([
  ['a soft deny beside a change', output(denied('P2'), click), {}],
  ['a soft deny beside a screenshot', output(denied('P2'), screenshot), { error: 'gate_denied' }],
  ['a hard deny', output(click, denied('P4')), { error: 'gate_denied' }],
  ['a deny in plain text', 'Stopped: gate-deny P2', { error: 'gate_denied' }],
  ['a screenshot after the change', output(click, screenshot), { seen: true }],
  ['a screenshot before the change', output(screenshot, click), {}],
])('records a failed computer step with %s', (_, out, expected) => {
  const step = loopStep('computer', { effect: 'change' })
  const checks = [{ kind: 'text_visible', target: '', value: 'Saved', owner: 'plan', pass: false } as const]
  const { error, seen } = routeTry(step, stepResult(step, 'failed', { out, checks }))
  expect({ error, seen }).toEqual(expected)
})
