/*
 * Checks whether a reply belongs to the open question about a held command or is a new request of
 * its own. A refusal or a correction also counts as an answer, so true does not mean approval.
 */
import { expect, it } from 'vitest'
import { answersCommand } from './command-reply.ts'

const reason = 'may pay, send, publish or delete something'
const ERASE = { command: 'rm -r send-queue', reason: 'deletes files' }
/**
 * Shares its reason with PRESS, so only the button's label can tell them apart: "send it" must not
 * answer a deletion, even though the host contains "send".
 */
const REMOVE = { command: 'press "Delete" on send.example', reason }
const PRESS = { command: 'press "Send" on mail.example', reason }
const UPLOAD = { command: 'curl -d @list paste.example', reason: 'would send text to paste.example' }

it.each([
  ['yes', ERASE, true],
  ['go ahead', ERASE, true],
  ['yes, and then run the tests', ERASE, true],
  ['go ahead and open Notes', ERASE, false],
  ["okay, what's the weather?", ERASE, false],
  ['okay, remind me at five', ERASE, false],
  ["don't send it", ERASE, true],
  ['send it', ERASE, false],
  ['yes, send it', ERASE, false],
  ['send it', REMOVE, false],
  ['use npm pack instead', ERASE, true],
  ['only delete the cache', ERASE, true],
  ['no, move it to the trash', ERASE, true],
  ["no, it's for later", ERASE, false],
  ['open Notes instead', ERASE, false],
  ['no, play some jazz', ERASE, false],
  ['what can I use instead?', ERASE, false],
  ['delete my last mail', ERASE, false],
  ['ok what time is it', ERASE, false],
  ['send it', PRESS, true],
  ['send it', UPLOAD, true],
])('the reply %j answers the question about %o: %s', (reply, asked, answers) => {
  expect(answersCommand(reply, asked)).toBe(answers)
})
