/*
 * Pins down which plans are sent back to the planner after given tries, and with which code. The
 * builders turn a step and its result into a try, so a row can vary just the error, the effect or
 * the target. The tables then set tries against a plan's steps, its stated lack or its question,
 * all on one shared route set. Most checks compare the code before the first colon, and the last
 * table puts guideDue to the same routes.
 */
import { expect, test } from 'vitest'
import {
  interpretationOf,
  loopPlan,
  loopStep,
  stepResult,
} from '../../../../shared/loop/plan/builders.testing.ts'
import type { Lacks } from '../../../../shared/loop/plan/lacks.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { guideDue } from './guide-due.ts'
import { askBeforeInvestigating, lastTurnHandback, routeRefusal } from './refusals.ts'
import type { RouteSet } from './routes.ts'
import { type RouteTry, routeTry } from './tries.ts'
import { untriedRoutes } from './untried-routes.ts'

/**
 * With no own_browser among the reads, what goes deeper than the screen here is screen_picture or
 * page. Tries may still come from routes that are not listed, such as a service or a session.
 */
const routes: RouteSet = {
  read: ['page', 'screen', 'screen_picture', 'memory'],
  act: ['files', 'app_keys', 'app_gui', 'guide', 'own_words'],
}

const click = (text = 'Save') => loopStep('computer', { text, target: 'w1', effect: 'change' })
const screen = loopStep('look')
const page = loopStep('look', { input: { full: true } })
const fileSearch = loopStep('files', { action: 'find', target: 'lease' })
const answer = loopStep('answer', { text: 'Done.' })
/**
 * The partial flag makes lackOf report "facts", or "means" in the mode "do", without a stated
 * lack. The entry in uses cites the look.
 */
const shortAnswer = loopStep('answer', { input: { partial: true }, uses: ['look'] })
const verified = (step: LoopStep) => routeTry(step, stepResult(step))
/**
 * The default error is one that preparation does not cure: the same click is refused even with a
 * look planned before it, unlike after "not_front".
 */
const failed = (step: LoopStep, error = 'hands_failed') =>
  routeTry(step, stepResult(step, 'failed', { error }))
/**
 * A held send counts below as the user's refusal, while a held click with the effect "change"
 * calls for a repeat with its true effect.
 */
const refusedSend = failed({ ...click(), effect: 'send' }, 'held')
/**
 * The state is "failed" although the output says that the session goes on, so an answer may pass
 * after it.
 */
const stillRunning = routeTry(
  loopStep('session'),
  stepResult(loopStep('session'), 'failed', { out: 'Still running' }),
)

// A row holds the tries so far, the steps of the new plan and the expected code, with undefined
// for a plan that passes. Three failed clicks spend their route even though their texts differ,
// but three with "bad_input" do not. A short answer from the screen is refused because the picture
// and the page are still unused, while one from the whole page has nothing deeper left.
test.each<[string, RouteTry[], LoopStep[], string | undefined]>([
  ['an answer to a plain question', [], [answer], undefined],
  [
    'giving up after a change that a service may have made',
    [failed(loopStep('service', { target: 'a', effect: 'change' }), 'unclear_change')],
    [shortAnswer],
    undefined,
  ],
  ['a repeat of a failure', [failed(click())], [screen, click()], 'same_route'],
  ['a prepared repeat of a missed target', [failed(click(), 'not_front')], [screen, click()], undefined],
  ['an unprepared repeat of a missed target', [failed(click(), 'not_front')], [click()], 'same_route'],
  [
    'a fourth attempt on one route',
    ['a', 'b', 'c'].map((text) => failed(click(text))),
    [click()],
    'route_spent',
  ],
  [
    'a fourth attempt after bad arguments',
    ['a', 'b', 'c'].map((text) => failed(click(text), 'bad_input')),
    [click()],
    undefined,
  ],
  ['giving up after a failure', [failed(click())], [answer], 'untried_routes'],
  ['asking which one after several fit', [failed(loopStep('projects'), 'ambiguous')], [answer], undefined],
  [
    'asking which of several agents is meant',
    [failed(loopStep('session'), 'needs_name')],
    [answer],
    undefined,
  ],
  [
    'asking after an agent got nothing',
    [failed(loopStep('session'), 'not_sent')],
    [answer],
    'untried_routes',
  ],
  ['a better answer after a failed one', [failed(answer, 'not_an_answer')], [answer], undefined],
  ['a repeat with the effect that was too low', [failed(click(), 'held')], [click()], 'same_effect'],
  [
    'a repeat of a send that was held',
    [failed({ ...click(), effect: 'send' }, 'held')],
    [{ ...click(), effect: 'send' }],
    undefined,
  ],
  ['a repeat with its true effect', [failed(click(), 'held')], [{ ...click(), effect: 'send' }], undefined],
  [
    'an answer after the user declined the change of a service',
    [failed(loopStep('service', { effect: 'change' }), 'service_declined')],
    [answer],
    undefined,
  ],
  [
    'saying that memory is off',
    [failed(loopStep('memory_write', { effect: 'change' }), 'memory_off')],
    [answer],
    undefined,
  ],
  [
    'saying that screen capture is off',
    [failed(loopStep('files', { effect: 'change' }), 'capture_off')],
    [answer],
    undefined,
  ],
  [
    'saying that there is no such schedule',
    [failed(loopStep('delegate', { effect: 'change' }), 'not_a_schedule')],
    [answer],
    undefined,
  ],
  ['giving up after a refusal by the gate', [failed(click(), 'gate_denied')], [shortAnswer], undefined],
  ['an answer while an app asks whether to save', [failed(click(), 'asks_to_close')], [answer], undefined],
  [
    'an answer after another route worked',
    [failed(click()), verified(loopStep('files', { effect: 'change' }))],
    [answer],
    undefined,
  ],
  ['an answer while a session still runs', [failed(click()), stillRunning], [answer], undefined],
  [
    'saying that a form was submitted and the site failed',
    [
      routeTry(
        { ...click(), effect: 'send' },
        stepResult(click(), 'failed', {
          error: 'hands_unresolved',
          out: 'Error 500. (some of its acts ran)',
        }),
      ),
    ],
    [shortAnswer],
    undefined,
  ],
  ['a short answer from the screen', [verified(screen)], [shortAnswer], 'untried_routes'],
  ['a short answer from the whole page', [verified(page)], [shortAnswer], undefined],
  [
    '"I could not find such a file" after a search without a match',
    [failed(fileSearch, 'no_match')],
    [{ ...answer, text: 'I could not find such a file.', uses: ['files'] }],
    undefined,
  ],
])('judges %s', (_, tries, steps, code) => {
  expect(routeRefusal(loopPlan(steps), tries, routes)?.split(':')[0]).toBe(code)
  // Setting final lifts the refusal in each row, including those that expect a code above.
  expect(routeRefusal(loopPlan(steps), tries, routes, { final: true })).toBeUndefined()
})

test('ranks untried routes, and offers no blind keys after a failed payment', () => {
  const howTo = loopPlan([answer], { interpretation: interpretationOf({ mode: 'show_how' }) })
  expect(untriedRoutes(routes, [failed(click())], howTo)).toEqual(['guide', 'app_keys', 'screen', 'files'])
  // This call differs from the one before in mode and in effect. The plain mode costs it the
  // guide, and the payment costs it app_keys, which the handback test below still lists after an
  // ordinary failed click.
  expect(untriedRoutes(routes, [failed({ ...click(), effect: 'money' })], loopPlan([answer]))).toEqual([
    'screen',
    'files',
  ])
})

// The stated lack decides here, as the answer has no partial flag. "facts" is refused before
// anything was tried, "means" only once something failed, and "sign_in" in neither case. A refused
// send excuses missing facts even when a later click worked, but an unread text does not.
test.each<[Lacks | undefined, RouteTry[], string | undefined]>([
  [undefined, [], undefined],
  ['facts', [], 'untried_routes'],
  ['facts', [refusedSend, verified(click())], undefined],
  ['facts', [failed(click(), 'unread_text'), verified(click())], 'untried_routes'],
  ['means', [], undefined],
  ['means', [failed(click())], 'untried_routes'],
  ['sign_in', [], undefined],
  ['sign_in', [failed(click())], undefined],
])('judges an answer that lacks %j after %j', (lacks, tries, code) => {
  const plan = loopPlan([answer], { interpretation: interpretationOf({ lacks }) })
  expect(routeRefusal(plan, tries, routes)?.split(':')[0]).toBe(code)
})

test.each([
  ['a second source failed', 'answer', loopStep('docs_fetch'), undefined],
  ['a second source failed', 'do', loopStep('docs_fetch'), undefined],
  ['a click failed', 'answer', click(), undefined],
  ['a click failed', 'do', click(), 'untried_routes'],
] as const)('judges a full answer from the screen after %s, in the mode %s', (_, mode, step, code) => {
  const plan = (uses: string[]) =>
    loopPlan([loopStep('answer', { text: 'Yes, take one.', uses })], {
      interpretation: interpretationOf({ mode }),
    })
  // The read comes before the failure, so it cannot pass as an outcome verified afterwards. What
  // can make it count is that the answer cites it.
  const judge = (uses: string[]) =>
    routeRefusal(plan(uses), [verified(screen), failed(step)], routes)?.split(':')[0]
  expect(judge(['look'])).toBe(code)
  // Without the citation the screen read is no source, so even the rows that pass above are
  // refused.
  expect(judge([])).toBe('untried_routes')
})

test('hands the last turn back with the untried routes', () => {
  // The anchors make the ranked order and the bare commas part of the contract. The guide is
  // missing because this plan is not a how-to.
  expect(lastTurnHandback(loopPlan([answer]), [failed(click())], routes)).toMatch(
    /^untried_routes:one more turn.* Untried: app_keys,screen,files$/,
  )
})

/**
 * A look at a tab that was not in front. Opening that same tab and then reading the screen makes
 * up for it, but opening t2 and reading does not.
 */
const lookBehind = failed(loopStep('look', { target: 't1' }), 'not_in_front')
const opened = (target: string) => verified(loopStep('open', { target }))
// The last try weighs most: a refused send after a failed click lets the question through, and the
// same two in reverse order do not.
test.each<[string, RouteTry[], string | undefined]>([
  ['a tab was read in front in the end', [lookBehind, opened('t1'), verified(screen)], undefined],
  ['nobody read the tab', [lookBehind], 'untried_routes'],
  ['another tab was read', [lookBehind, opened('t2'), verified(screen)], 'untried_routes'],
  ['the user refused the last act', [failed(click()), refusedSend], undefined],
  ['a press failed after a refusal', [refusedSend, failed(click())], 'untried_routes'],
  [
    'the last act would have replaced an unread text',
    [lookBehind, failed(click(), 'unread_text')],
    undefined,
  ],
  ['the last act needs its true effect', [lookBehind, failed(click(), 'held')], 'untried_routes'],
])('judges a question to the user after %s', (_, tries, code) => {
  // The plan has no steps, so the question alone makes it a give-up.
  const plan = loopPlan([], { ask: { question: 'To which address?', options: [] } })
  expect(routeRefusal(plan, tries, routes)?.split(':')[0]).toBe(code)
})

// Any one of three things lets the question pass: a verified read, an option to choose from, or
// the mode "clarify".
test('refuses an open question only while nothing was read', () => {
  const asking = loopPlan([], { ask: { question: 'Which file?', options: [] } })
  const judge = (given = {}, tries: RouteTry[] = []) =>
    askBeforeInvestigating({ ...asking, ...given }, tries, routes)
  // The reads come in their own order, not that of the route set, and screen_picture is left out.
  expect(judge()).toMatch(/^investigate_first: .* Reads: memory,screen,page$/)
  expect(judge({}, [verified(screen)])).toBeUndefined()
  expect(judge({ ask: { question: 'Which?', options: ['A'] } })).toBeUndefined()
  expect(judge({ interpretation: interpretationOf({ mode: 'clarify' }) })).toBeUndefined()
})

// Without a link, even a terminal in front does not excuse plain words. With one, the hosts are
// compared: a.test matches although the front address has no scheme, and b.test does not. In the
// last row the hosts match too, but the terminal has already settled it.
test.each([
  ['Use the File menu.', { frontApp: 'Terminal' }, true],
  ['See https://a.test/help.', { frontApp: 'Safari', frontUrl: 'a.test/home' }, true],
  ['See https://a.test/help.', { frontApp: 'Safari', frontUrl: 'b.test' }, false],
  ['See https://a.test/help.', { frontApp: 'Terminal', frontUrl: 'a.test' }, false],
])('the how-to answer %j at %j needs a guide: %s', (text, front, due) => {
  const plan = loopPlan([{ ...answer, text }], { interpretation: interpretationOf({ mode: 'show_how' }) })
  expect(guideDue(plan, routes, front) !== undefined).toBe(due)
})
