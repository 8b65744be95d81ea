/*
 * Runs whole sentences through onlyReads, which splits a task into parts and accepts it only if no
 * part may be an act.
 */
import { expect, test } from 'vitest'
import { onlyReads } from './reading-task.ts'

// One act in any part makes the row false, even after "or", "&" or "(". A reading verb can itself
// act, as in "check me in".
test.each([
  ['check the build', true],
  ['tell me the weather in Lyon, France, and what I have on today', true],
  ['summarise my unread mail, calendar and Slack', true],
  ['check the weather in London, Paris, and Rome', true],
  ['tell me the weather in london or paris', true],
  ["text Mara that I'm leaving", false],
  ["tell Mara that I'm late", false],
  ["check the mail and text Mara what's new", false],
  ['check the mail or text Mara', false],
  ['check the mail, but text Mara first', false],
  ['check the request and confirm', false],
  ['Check the request. Confirm.', false],
  ['check the build and if so deploy it', false],
  ['find the lease & email it to Ben', false],
  ["check the mail (and text Mara what's new)", false],
  ['check me in for my flight', false],
  ['check off the milk on my list', false],
  ['pause the music', false],
])('"%s" only reads: %s', (task, reads) => expect(onlyReads(task)).toBe(reads))
