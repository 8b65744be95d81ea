/*
 * Fixes the verdicts of five text detectors, one table for each. Rows that expect null, false or
 * "ok" mark wording close to a trigger that must still pass, so a looser pattern fails here.
 */
import { expect, test } from 'vitest'
import { editingTranscript } from './editing-ask.ts'
import { evaluateOpenerStreamGuard } from './opener.ts'
import { isParrotedBeat } from './parroted-beat.ts'
import { replyKindOf } from './reply-kind.ts'
import { verbatimStartVerdict } from './verbatim.ts'

// The columns are the reply, the user's ask and the expected kind. The same offer to open
// something is a stall after "open Notes" but not after an ask about a password.
test.each([
  ['Sorry. I can’t actually open apps.', '', 'denial'],
  ["I'm just a voice, so no.", '', 'denial'],
  ["I can't open it until you unlock the screen.", '', null],
  ["I can't type it, so you'll need to sign in.", '', null],
  ['That’s ready to paste.', '', 'read-aloud'],
  ['Here is the weather in Rome.', '', null],
  ['One moment, let me open it.', '', 'stall'],
  ["Let me check. It's 14 degrees.", '', null],
  ['Let me know how it goes.', '', null],
  ['All is ill with the ill will.', '', null],
  [`I'll open it ${'very '.repeat(30)}soon.`, '', null],
  ['Want me to open it?', 'open Notes', 'stall'],
  ['Want me to go ahead?', 'can you send the report to Sam', null],
  ['Want me to open it?', 'fill in my password', null],
])('"%s" after the ask "%s" is: %s', (reply, ask, kind) => expect(replyKindOf(reply, ask)).toBe(kind))

// Neither "Dr." nor an ellipsis ends a sentence here, and a lone "Sure." may be followed by more.
test.each([
  ['On it, checking the flights.', { action: 'ok' }],
  ['Sure. On it now', { action: 'ok' }],
  ['Checking the flights... and Dr. Lee too', { action: 'ok' }],
  [
    'Looking for “cheap flights.” Then',
    { keepText: 'Looking for “cheap flights.”', reason: 'second-sentence' },
  ],
  [
    'On it, checking the flights. But I can’t see',
    { keepText: 'On it, checking the flights.', reason: 'capability-denial-after-sentence' },
  ],
  ["Sure. I don't have access to that. Sorry", { action: 'clear_denial' }],
])('the opener "%s" gives %o', (text, verdict) =>
  expect(evaluateOpenerStreamGuard(text)).toMatchObject(verdict),
)

// The third column says whether the speech is complete. Four wrong words of an unfinished line are
// still pending and seven mean a rewrite, while a finished line is judged after two.
test.each([
  ['It costs $5.50 per kg today.', 'It costs five dollars and fifty cents', false, 'ok'],
  ['The build is done.', 'Sure, I will read', false, 'pending'],
  ['The build is done.', 'Sure, I will read that line now', false, 'rewrite'],
  ['Opening Notes.', 'Sure thing!', true, 'rewrite'],
  ['3:30 PM', 'three thirty p.m.', true, 'ok'],
  ['会议三点开始', '会议3点开始', true, 'ok'],
])('the line "%s" said as "%s" (done: %s) is %s', (line, said, done, verdict) =>
  expect(verbatimStartVerdict(line, said, done)).toBe(verdict),
)

// With the ask fixed to Gmail, naming Slack is parroted unless Slack is among the apps, and
// "slackers" does not count as Slack.
test.each([
  ['On it, highlighting that tab.', [], true],
  ['Checking Slack.', [], true],
  ['Checking Slack.', ['Slack'], false],
  ['Checking Gmail for slackers.', [], false],
])('the beat "%s" with the apps %j is parroted: %s', (said, apps, parroted) =>
  expect(isParrotedBeat(said, 'look in gmail', apps)).toBe(parroted),
)

// An ask counts only when its item matches the current one, here "now". The result is trimmed and
// its curly apostrophe made straight.
test.each([
  [' Okay, Jarn can you please fix Sam’s header ', 'now', "Okay, Jarn can you please fix Sam's header"],
  ['fix the header', 'earlier', null],
  ['fix', 'now', null],
  ['how do I fix the header', 'now', null],
])('"%s" in the item "%s" is the editing ask %s', (text, item, ask) =>
  expect(editingTranscript(text, true, item, 'now')).toBe(ask),
)
