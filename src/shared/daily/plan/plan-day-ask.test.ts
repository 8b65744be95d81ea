/*
 * Pins which asks count as a request to plan the day, and what planDayFocus then singles out in
 * such an ask. Both functions are given the raw sentence, with its greetings, capitals and
 * punctuation.
 */
import { expect, it } from 'vitest'
import { isPlanDayAsk, NO_FOCUS, planDayFocus } from './plan-day-ask.ts'

// Many false rows differ from a true one by only a few words: "plan my day for shop-api" counts,
// while "plan my day for tomorrow" and "plan my day in Paris" don't. The last row repeats "and my
// tests" twelve times and must be turned down, although a single "around my open pull requests" is
// accepted.
it.each([
  ['Plan my day', true],
  ['Good morning Jarn! Can you plan my day please?', true],
  ['okay so help me plan out the rest of my day', true],
  ['prioritize my tasks for today', true],
  ['Prioritise my to-do list', true],
  ["What's on my plate today?", true],
  ['What should I work on first?', true],
  ['what should I focus on this morning', true],
  ['Give me a plan for today', true],
  ['what should I be working on right now?', true],
  ['plan my day around my open pull requests', true],
  ['what should I work on today given my pull requests', true],
  ['plan my day for shop-api', true],
  ['prioritize my failing tests', true],
  ['help me prioritize', true],
  ['re-plan the rest of today', true],
  ['plan my day so that I finish the release', true],
  ['plan my day and add it to my calendar', false],
  ['which task should I tackle first?', true],
  ['tell me what to work on next', true],
  ["what's the most important thing I should do today", true],
  ['hi', false],
  ['plan my day in Paris', false],
  ['plan my day around the weather', false],
  ['plan my week', false],
  ['plan my day for tomorrow', false],
  ['what should I do next', false],
  ['tell me what to do', false],
  ['what should I work on in this document', false],
  ["what's on my calendar today", false],
  ['plan a birthday party', false],
  ['prioritize the login bug over the failing test', false],
  ['organize my downloads today', false],
  ['plan my day off', false],
  ['how should I plan my day as a student', false],
  ['every morning plan my day', false],
  ['remind me to plan my day', false],
  [`plan my day around my tests ${'and my tests '.repeat(12)}`, false],
])('decides whether %j asks for a plan of the day: %j', (ask, expected) => {
  expect(isPlanDayAsk(ask)).toBe(expected)
})

// Each row lists only what differs from NO_FOCUS. "Production release" sets deploys but "products"
// must not, "my codebase" names no project, and "Shop-API" comes back in lower case.
it.each([
  ['plan my day', {}],
  ['plan my day around my open PRs and failing checks', { prs: true, ci: true }],
  ['Plan my day around the production release', { deploys: true }],
  ['plan my day around the products', {}],
  ['what should I tackle in my codebase', {}],
  ['Hey, plan my day for the Shop-API', { project: 'shop-api' }],
  ['what should I work on in my shop project', { project: 'shop' }],
])('reads what %j singles out', (ask, focus) => {
  // Spreading NO_FOCUS first means that a focus the row doesn't list has to keep its default, so
  // an extra match fails the test too.
  expect(planDayFocus(ask)).toEqual({ ...NO_FOCUS, ...focus })
})
