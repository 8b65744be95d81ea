import { expect, it } from 'vitest'
import { hasFutureScheduleCue } from './future-schedule.ts'

it.each([
  ['open Slack at nine', true],
  ['open Slack when the meeting ends', true],
  ['open Slack as soon as Tom calls', true],
  ['open Slack after the meeting', true],
  ['how old was Mozart when he died', false],
  ['look up when the Super Bowl is', false],
  ['tell me what happened after the war', false],
  ['tell me when the meeting ends', true],
  ['play When We Were Young', false],
  ['type hello at the end of the note', false],
  ["open the 9 o'clock meeting", false],
  ['open Slack at work', false],
])('"%s" is for a later time: %s', (ask, isLater) => {
  expect(hasFutureScheduleCue(ask)).toBe(isLater)
})
