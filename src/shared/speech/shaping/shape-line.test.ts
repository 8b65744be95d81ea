/*
 * Runs shapeSpokenLine over a table of lines and tags, then tests it together with a
 * SpeechCueLedger, and finally tests the ledger alone. The table passes no ledger, so its outcomes
 * depend only on the text and the tag. The ledger tests depend on the order of their cues, because
 * each commit changes what is blocked afterwards.
 */
import { expect, test } from 'vitest'
import type { SpeechTag } from '../speech-tag.ts'
import { SpeechCueLedger } from './cue-ledger.ts'
import { shapeSpokenLine } from './shape-line.ts'

/**
 * Fills in the required route, so that a case names just the fields that matter to it.
 */
const tag = (fields: Partial<SpeechTag>): SpeechTag => ({ route: 'task-completion', ...fields })

// The columns are the text, the tag's fields, the expected line (null when dropped) and the
// reasons in the order they were added.
test.each<[string, Partial<SpeechTag>, string | null, string[]]>([
  [' — ', {}, null, ['empty']],
  ['Looking.', { kind: 'ack', lookup: 'fast' }, null, ['fast-lookup-silent']],
  ['Step two.', { kind: 'progress', chatVisible: true }, null, ['chat-visible']],
  ['Sure. I will now go and look through all of your files.', { kind: 'ack' }, 'Sure.', ['ack-trimmed']],
  ['It is cheap.', { source: 'It is cheap. It costs $4.' }, 'It is cheap. It costs $4.', ['preserved']],
  ['It is long. Want me to open it?', { resultOpened: true }, 'It is long.', ['open-offer-removed']],
  ['Okay, as you can see, sales rose.', {}, 'Sales rose.', ['visual-claim-removed']],
  ["Here's a chart.", {}, null, ['visual-claim-removed', 'nothing-left']],
  ["Here's a chart.", { visualRendered: true }, "Here's a chart.", []],
  ['I sent the mail.', { taskState: 'verified' }, 'I sent the mail.', []],
  ['I sent the mail.', { taskState: 'failed' }, "That didn't work.", ['success-claim-removed']],
  ['No problem, I sent the mail.', { taskState: 'failed' }, "That didn't work.", ['success-claim-removed']],
  ['All done. The upload failed.', { taskState: 'failed' }, 'The upload failed.', ['success-claim-removed']],
  ["I'll tell you when it's done.", { taskState: 'queued' }, "I'll tell you when it's done.", []],
  ['I opened Mail.', { taskState: 'dispatched', kind: 'progress' }, 'I opened Mail.', []],
  [
    'Done. Check Mail.',
    { taskState: 'uncertain' },
    "I couldn't confirm it worked. Check Mail.",
    ['success-claim-removed'],
  ],
  [
    'I saved the file. I sent the mail.',
    { taskState: 'uncertain' },
    "I saved the file, but I couldn't confirm it worked. I sent the mail.",
    ['success-hedged'],
  ],
])('shapes %j with %j', (text, fields, line, reasons) => {
  // The reasons must match in full, so an empty list asserts that nothing was changed. The tag and
  // the missing facts are not compared.
  expect(shapeSpokenLine(text, tag(fields))).toMatchObject({ line, reasons })
})

test('the ledger blocks repeated cues, but not the completion after a call for help', () => {
  const ledger = new SpeechCueLedger()
  // The order matters: the first completion only asks for help, so the second is still due and the
  // third is the duplicate.
  const cues: Partial<SpeechTag>[] = [
    { kind: 'ack' },
    { kind: 'ack' },
    { kind: 'completion', taskState: 'needs-help' },
    { kind: 'completion' },
    { kind: 'completion' },
    { kind: 'ack' },
    { kind: 'progress' },
    { kind: 'answer' },
  ]
  const heard = cues.map((fields) => {
    const shaped = shapeSpokenLine('Hello.', tag({ taskId: 'a', ...fields }), ledger)
    // Only a cue that was let through is committed, so a blocked one leaves the ledger as it was.
    if (shaped.line) ledger.commit(shaped.tag)
    return shaped.reasons[0] ?? 'spoken'
  })
  expect(heard).toEqual([
    'spoken',
    'duplicate-ack',
    'spoken',
    'spoken',
    'duplicate-completion',
    'ack-after-completion',
    'progress-after-completion',
    'spoken',
  ])
})

// With room for two tasks, the second commit of "a" makes it newer than "b", so "c" pushes out
// "b".
test('a full ledger forgets the task that was committed longest ago', () => {
  const ledger = new SpeechCueLedger(2)
  for (const taskId of ['a', 'b', 'a', 'c']) ledger.commit(tag({ kind: 'ack', taskId }))
  expect(['a', 'b', 'c'].filter((taskId) => ledger.blocked(tag({ kind: 'ack', taskId })))).toEqual(['a', 'c'])
})
