/*
 * Checks that the user's own words are recovered from plain, enveloped and web asks, and that a
 * page ask yields none.
 */
import { expect, test } from 'vitest'
import { PERSONAL_PAGE_HEAD, userTurnsOfAsk, VOICE_ENVELOPE_HEAD, WEB_FALLBACK_HEAD } from './ask-turns.ts'

/**
 * The unclosed string, the number and the blank text must each be skipped, while the escaped break
 * becomes a real one.
 */
const envelope = `${VOICE_ENVELOPE_HEAD} Be brief.
Context: "none"
Original: "Open the notes"
Correction: "No,\\nChat "
Correction: "cut off
Latest: 5
Latest: " "`

test.each([
  ['  Open Notes ', ['Open Notes']],
  [' ', []],
  [envelope, ['Open the notes', 'No,\nChat']],
  [envelope.replaceAll('\n', '\r\n'), ['Open the notes', 'No,\nChat']],
  [`${PERSONAL_PAGE_HEAD}"What is it?" Page: Open Notes`, []],
  [`${WEB_FALLBACK_HEAD}Who made (the) Notes? (follow-up to: open (Notes)) `, ['Who made (the) Notes?']],
  [`${WEB_FALLBACK_HEAD}${envelope}`, ['Open the notes', 'No,\nChat']],
])('extracts the user’s turns from %j', (ask, turns) => {
  expect(userTurnsOfAsk(ask)).toEqual(turns)
})
