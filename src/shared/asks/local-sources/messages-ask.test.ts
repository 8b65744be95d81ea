/*
 * Pins down which wordings asksForMessages takes as a wish to read texts, and which near misses it
 * must turn down.
 */
import { expect, it } from 'vitest'
import { asksForMessages } from './messages-ask.ts'

it.each([
  'What did Mara text me?',
  'read my latest texts',
  "what's my last text from Mara",
  'any new text messages?',
  'do I have any texts from mum today',
  'Has Ben texted me back yet?',
])('reads "%s" as an ask for messages', (ask) => {
  expect(asksForMessages(ask)).toBe(true)
})

// The last ask fails because the forms must fit an ask to its very end.
it.each([
  "text Mara that I'm late",
  'read my text',
  'what does this text say',
  'what did Mara write in Slack',
  'any new messages in Teams',
  'read my latest texts and reply to Ben',
])('leaves "%s" to others', (ask) => {
  expect(asksForMessages(ask)).toBe(false)
})
