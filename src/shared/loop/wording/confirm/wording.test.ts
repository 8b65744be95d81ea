import { expect, test } from 'vitest'
import { confirmOutcomeOf } from './outcome.ts'
import { confirmServiceOf } from './service.ts'
import { confirmVerbOf } from './verb.ts'

test.each([
  ['money', 'Cancel my subscription', 'cancel'],
  ['money', 'Cancel my subscription and pay the rest', 'pay'],
  ['money', 'Downgrade to the free plan', 'billing'],
  ['send', 'Tell Ann that I cancel', 'send'],
  ['delete', 'Cancel the meeting with Ann', 'cancel'],
  ['delete', '~/Documents/Cancelled orders', 'delete'],
  ['delete', 'Cancel culture.docx', 'delete'],
  ['delete', 'Delete the note Cancel gym', 'delete'],
  ['delete', 'Move Cancelled to the Trash', 'delete'],
  ['constructor', '', 'change'],
])('the effect %s with the text %j is of the kind %s', (effect, text, kind) => {
  expect(confirmVerbOf(effect, text).kind).toBe(kind)
})

test.each([
  ['Cancel my Team plan', 'Acme billing page', 'Acme Team'],
  ['Cancel my Team plan', 'w3', 'Team'],
  ['Cancel the Daily Post subscription', 'Safari', 'Daily Post'],
  ['Cancel this.', 'The Acme dashboard (work) — Safari', 'Acme'],
  ['Press the red button on the Acme Cloud billing page', 'w3', 'Acme Cloud'],
  ['Cancel it', 'w3', ''],
])('%j at %j is about the service %j', (text, display, service) => {
  expect(confirmServiceOf(text, display)).toBe(service)
})

test.each([
  [
    'computer',
    'Click the button to cancel the subscription, then confirm.',
    'Cancel the subscription on Acme',
  ],
  ['computer', 'Press Delete to remove the acme key (do not sign out).', 'Remove the acme key'],
  ['computer', 'Empty the cart. Do not check out.', 'Empty the cart'],
  ['files', 'Click to delete this!', 'Click to delete this'],
] as const)('the outcome of the %s step %j', (tool, text, outcome) => {
  expect(confirmOutcomeOf({ tool, text }, 'Acme — Billing')).toBe(outcome)
})
