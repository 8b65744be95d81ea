/*
 * Pins the wording and the choices made when an ask ends: its receipt, its line in the history,
 * the surface it is shown on, the answer card, counts as digits and sentence limits. Most cases
 * are table rows that override a few fields of a default outcome from `outcomeOf`, so a row shows
 * just what matters to it. The expected strings are exact, so a change of wording in the sources
 * has to be repeated here.
 */
import { describe, expect, it } from 'vitest'
import { VOICE_ENVELOPE_HEAD } from '../../../shared/asks/ask-turns.ts'
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { stepResult } from '../../../shared/loop/plan/builders.testing.ts'
import { deriveLoopAnswerTitle, loopAnswerCard, recordOf } from './answer-card.ts'
import { doOutcomeReceipt, historyOutcome, withChangesBeside } from './closing-lines.ts'
import { digitsForCounts } from './digits-for-counts.ts'
import { loopEndSurface } from './end-surface.ts'
import { requestedSentenceLimit } from './lesson.ts'
import { outcomeOf, said } from './records.testing.ts'

/**
 * A list of one step, of which only the tool varies. The cases for `guide` and `open` rely on the
 * built step being verified, because the code under test looks for that state.
 */
const stepOf = (tool: string) => [stepResult({ id: 's1', tool })]
/**
 * Has more than 90 characters in several sentences, so it comes through whole only because such
 * reports get the limit of 400.
 */
const JOB_LINE =
  "Okay. Every weekday at 8:00 AM I'll tell you the weather in London. I'm doing a trial run now that changes nothing, and I'll show you what it would do before it goes live."
/**
 * Written out because the source does not export its constant; the two must stay equal.
 */
const UNVERIFIED = "Finished the step, though I couldn't double-check it from here."

// Five unrelated reports exceed the maximum of four, so the last three are named and 5 - 3 = 2 are
// counted as others. Reports with the same verb and place are merged: four moves into Pictures
// name two files and "2 others". The long screenshot names do not fit into 89 characters until
// only one is left. The rows without reports show what comes before the ask's own wording: a
// failure line, an unseen result, or a basis other than verified.
it.each<[Partial<LoopOutcome>, string]>([
  [
    { reports: ['Made the Holiday folder', 'Moved the plan into it'] },
    'Made the Holiday folder. Moved the plan into it.',
  ],
  [
    { reports: ['1', '2', '3', '4', '5'].map((n) => `Moved ${n}`) },
    'Moved 3. Moved 4. Moved 5. 2 other changes are done too.',
  ],
  [
    {
      reports: [
        'Made the folder Pictures',
        'Made the folder Bills',
        'Moved sea.jpg into Pictures',
        'Moved may.pdf into Bills',
        ...['sky', 'sun', 'sand'].map((name) => `Moved ${name}.jpg into Pictures`),
      ],
    },
    'Made the folder Pictures and Bills. Moved sea.jpg, sky.jpg and 2 others into Pictures. Moved may.pdf into Bills.',
  ],
  [
    { reports: [12, 17, 21].map((n) => `Moved Screenshot 2026-12-01 at 10.11.${n}.png into Pictures`) },
    'Moved Screenshot 2026-12-01 at 10.11.12.png and 2 others into Pictures.',
  ],
  [
    { reports: ['Lege a.txt zurück in die Ablage', 'Lege b.txt zurück in die Ablage'] },
    'Lege a.txt zurück in die Ablage. Lege b.txt zurück in die Ablage.',
  ],
  [
    { reports: [`Renamed "${'The long name of a file '.repeat(5)}"`] },
    'Renamed "The long name of a file The long name of a file The long name of a file The long…',
  ],
  [{ reports: [JOB_LINE] }, JOB_LINE],
  [{ spoken: [said('step', 'Looking in Notes'), said('step', 'Still on it.')] }, 'Added eggs to your list.'],
  [{ spoken: [said('step', 'Sending it'), said('fail', 'Time ran out.')] }, 'Time ran out.'],
  [{ done_basis: 'unverified' }, UNVERIFIED],
  [
    { done_basis: 'unverified', reports: ['Saved the note'] },
    "Saved the note. I couldn't double-check the rest from here.",
  ],
  [
    { done_basis: 'unverified', unseen: "I pressed “Play”, and couldn't see what came of it." },
    "I pressed “Play”, and couldn't see what came of it.",
  ],
  [{ done_basis: 'answer', steps: stepOf('look') }, UNVERIFIED],
])('the receipt of %j is %s', (fields, receipt) => {
  // The spread comes last, so that a row can replace the verified basis. With an empty answer the
  // receipt has to come from the outcome or from the ask.
  expect(doOutcomeReceipt(outcomeOf({ done_basis: 'verified', ...fields }), '', 'add eggs to my list')).toBe(
    receipt,
  )
})

// The change gets its own paragraph and a final period; without one the answer is returned as it
// was.
it('adds to an answer what changed beside it', () => {
  const outcome = outcomeOf({ besideAnswer: ['Filled in the form'] })
  expect(withChangesBeside('It is Dr Okafor.', outcome)).toBe('It is Dr Okafor.\n\nFilled in the form.')
  expect(withChangesBeside('It is Monday.', outcomeOf({}))).toBe('It is Monday.')
})

// The first rows are asks that can be put into the past as they stand. The others, with
// conditions, corrections, quotes or a second thought, would give a false or clumsy sentence, so
// they must fall back to plain "Done."
it.each([
  ['please send the mail', 'Sent the mail.'],
  ['Can you add eggs to my list? Thanks!', 'Added eggs to your list.'],
  ['open Files then open Browser', 'Opened Files then opened Browser.'],
  ['open Notes and Music', 'Opened Notes and Music.'],
  ['open notes', 'Opened Notes.'],
  ['rename a.txt to b.txt', 'Renamed a.txt to b.txt.'],
  ...[
    'Mara wants to know which platform. Can you tell her?',
    'open Notes and Music, then tidy up',
    'put the order and book lists on my desktop',
    "throw away the letter to my landlord, I don't need it any more",
    'hmm no, give it its old name back',
    'make a note called Packing. A text file, I mean',
    'make a note called Packing... actually no, make it a text file',
    "tell Mara I'm late",
    'delete the drafts if they are old',
    'create a folder called my stuff',
    'type "my name is Ada" into Notes',
    `${VOICE_ENVELOPE_HEAD}\nOriginal: "make a note called Packing"\nLatest: "a text file"`,
  ].map((ask) => [ask, 'Done.']),
])('an unworded change is reported by the ask %j as %s', (ask, receipt) => {
  expect(doOutcomeReceipt(outcomeOf({ done_basis: 'verified', apps: ['Notes'] }), '', ask)).toBe(receipt)
})

it('names the kind of change when neither the plan nor the ask words it', () => {
  const outcome = outcomeOf({ done_basis: 'verified', steps: stepOf('open') })
  // The ask gives no receipt and there is no link or app to name, so the tool's own word is used.
  expect(doOutcomeReceipt(outcome, '', 'where are my issues')).toBe('Opened.')
})

it('does not say that something was made when only its tool was opened', () => {
  const outcome = outcomeOf({ done_basis: 'verified', steps: stepOf('open'), apps: ['Figma'] })
  // "Made" is among the verbs that opening a tool cannot fulfil, so the name of the opened app
  // replaces the ask's wording.
  expect(doOutcomeReceipt(outcome, '', 'make a mock-up of the settings page')).toBe('Opened Figma.')
  // Here the ask yields no receipt at all, which leads to the same fallback.
  expect(doOutcomeReceipt(outcome, '', 'bring my sketches back')).toBe('Opened Figma.')
  // "Started" can be true of merely opening something, so the ask's wording is kept.
  expect(doOutcomeReceipt(outcome, '', 'start Figma')).toBe('Started Figma.')
})

// An acknowledgement such as "On it" counts as filler, so the stopped ask has no line of its own
// and gets the fixed one. A question for the user is kept, trimmed.
it.each<[Partial<LoopOutcome>, string]>([
  [{ status: 'stopped', spoken: [said('ack', 'On it')] }, 'stopped before finishing'],
  [{ status: 'needs_user', question: ' Which one? ' }, 'Which one?'],
  [{ status: 'failed' }, "didn't finish"],
])('the history keeps %j as %s', (fields, line) => {
  expect(historyOutcome(outcomeOf(fields), '')).toBe(line)
})

// In turn: a verified guide step passes the `show_how` check and hands off; without that step the
// written answer wins; a stopped ask does not hand off despite its guide step; and "explain" opens
// a lesson.
it.each([
  [{ guideHeld: true, outcome: outcomeOf({ steps: stepOf('guide') }), mode: 'show_how' }, 'guide'],
  [{ guideHeld: true, mode: 'show_how' }, 'answer'],
  [{ guideHeld: true, outcome: outcomeOf({ status: 'stopped', steps: stepOf('guide') }) }, 'answer'],
  [{ ask: 'explain tides' }, 'lesson'],
])('an ask with %j ends on the surface %s', (fields, surface) => {
  // These defaults already meet every lesson condition but the wording of the ask, so the last row
  // needs to change only that.
  const end = {
    answer: 'Click Share.',
    outcome: outcomeOf(),
    guideHeld: false,
    onlyAnswers: true,
    ask: 'share it',
  }
  expect(loopEndSurface({ ...end, ...fields })).toBe(surface)
})

describe('the answer card', () => {
  // The rows show which separator splits a bullet: a dash inside a range of times or days does not
  // when a colon follows, while the dash after "Bus 42" does. Parentheses at the end become the
  // pill, unless nothing else would be left for the title.
  it.each([
    ['**Lima** — the capital (coast)', { title: 'Lima', meta: 'the capital', pill: 'coast' }],
    ['my_notes.txt: _two_ pages', { title: 'my_notes.txt', meta: 'two pages' }],
    ['(draft)', { title: '(draft)' }],
    ['9:00 AM – 9:30 AM: Standup', { title: '9:00 AM – 9:30 AM', meta: 'Standup' }],
    ['Monday – Friday: 9:00 – 17:00', { title: 'Monday – Friday', meta: '9:00 – 17:00' }],
    ['**Area**: $2 * r^2$ * 3', { title: 'Area', meta: '2 * r² * 3' }],
    ['Bus 42 – 5:30 PM', { title: 'Bus 42', meta: '5:30 PM' }],
    ['Bus 42 – 5 minutes away', { title: 'Bus 42', meta: '5 minutes away' }],
  ])('reads the bullet %s', (bullet, record) => {
    expect(recordOf(bullet)).toEqual(record)
  })

  it('turns a list into records between its lead and its trailing text, whose paragraphs stay', () => {
    const text = 'You asked.\n\nFound these:\n\n- sea.jpg\n- sky.jpg (new)\n\nThat is all.\n\nDelete them?'
    // Matches loosely, so further fields on the card or its sections do not fail the test.
    expect(loopAnswerCard(text)).toMatchObject({
      answer: 'You asked.\n\nFound these:',
      sections: [
        { visual: { kind: 'records', items: [{ title: 'sea.jpg' }, { title: 'sky.jpg', pill: 'new' }] } },
        { text: 'That is all.\n\nDelete them?' },
      ],
    })
  })

  // Each text has something that records would lose or spoil, such as a single bullet, code,
  // links, nesting, checkboxes, a second list, very many items or a very long one.
  it.each([
    'One thing:\n- only this',
    'Use:\n```yaml\n- a\n- b\n```',
    'Pros:\n- fast\n- cheap\nCons:\n- loud',
    'Run these:\n- `rm *.log`\n- `ls`',
    '## Options\nThere are two.\n- walk\n- ride',
    'Read:\n- [A](https://a.com)\n- [B](https://b.com)',
    'Read:\n- https://a.com\n- https://b.com',
    `All 27:\n${'- a country\n'.repeat(27).trim()}`,
    'Call:\n- Ann\n- Ben\n  before noon',
    'New:\n- __init__.py\n- main.py',
    'Pack:\n- [ ] Passport\n- [x] Tickets',
    'Buy:\n- Fruit\n  - Apples\n- Bread',
    `Two reasons:\n- it is short\n- ${'it goes on and on '.repeat(8)}to the end`,
  ])('leaves %j as text', (text) => {
    // Strict equality proves that the text is returned unchanged and that no section is made.
    expect(loopAnswerCard(text)).toEqual({ answer: text, sections: [] })
  })

  it("does not take the product's name as its title", () => {
    // The first title is discarded for one made from the ask; with neither a title nor an ask,
    // "Answer" is left.
    expect([deriveLoopAnswerTitle('JARN', 'who won?'), deriveLoopAnswerTitle('', '')]).toEqual([
      'Who won?',
      'Answer',
    ])
  })
})

// The first two rows change: "twenty-one" is summed to 21, and "PDFs" counts as a plural despite
// its capitals. The listed texts must stay as they are, for instance because "five" follows
// "hundred and", "less" is no plural, or two lines in a row read as a poem.
it.each([
  ['Five big red apples and twenty-one tasks', '5 big red apples and 21 tasks'],
  ['two PDFs', '2 PDFs'],
  ...[
    'one file',
    'one hundred and five files',
    'three of the pages',
    'three-quarters',
    'Twenty-One apples',
    'two is less',
    'Two roads diverged in a yellow wood,\nAnd sorry I could not travel both',
    'It begins "Seven years ago", in `two files`',
    'Four score and seven years ago',
  ].map((text) => [text, text]),
])('digitsForCounts("%s") is "%s"', (text, expected) => {
  expect(digitsForCounts(text)).toBe(expected)
})

// Words and digits both give a number. An ask for a diagram, or a limit meant for each planet,
// gives none, so the lesson is not cut.
it.each([
  ['explain it in two short sentences', 2],
  ['just 1 sentence', 1],
  ['in one sentence, and draw a diagram', undefined],
  ['describe each planet in one sentence', undefined],
])('reads the sentence limit of "%s" as %s', (ask, limit) => {
  expect(requestedSentenceLimit(ask)).toBe(limit)
})
