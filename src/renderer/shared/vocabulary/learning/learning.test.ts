/*
 * Pins down when a correction is learned and which replies count as a yes. Each case fills a
 * HeardHistory with transcripts and asks it about one new text, so the result depends on the order
 * of the notes and on the time passed to correctionIn. Explicit wording, an edit in review and a
 * retyped ask go through the same method and differ only in its options. The last table reads the
 * user's answer with the verbs of VOCAB_QUESTION.
 */
import { expect, it } from 'vitest'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { HeardHistory } from './heard-history.ts'
import { VOCAB_QUESTION } from './question.ts'

/**
 * Notes each transcript at time 0, so a time passed later to correctionIn is also the age of the
 * transcript in milliseconds.
 */
function historyOf(...transcripts: string[]) {
  const history = new HeardHistory()
  for (const transcript of transcripts) history.noteHeardTranscript(transcript, 0)
  return history
}

// A null row is refused for its own reason: Nora was not heard, Siobhan is too unlike Neve, and
// "to" has two characters where a heard phrase needs three to become Tom.
it.each([
  ['No, not Neve but Niamh.', { heard: 'Neve', meant: 'Niamh' }],
  ['not "neve", but "Niamh"', { heard: 'neve', meant: 'Niamh' }],
  ['not post hog, PostHog2', { heard: 'post hog', meant: 'PostHog2' }],
  ['not Albut but Albert', { heard: 'Albut', meant: 'Albert' }],
  ['I said Niamh', { heard: 'Neve', meant: 'Niamh' }],
  ['not Nora but Niamh', null],
  ['not Neve but tomorrow', null],
  ['not Neve but Siobhan', null],
  ['I said PostHog', null],
  ['I said Apple Pay', { heard: 'apple bay', meant: 'Apple Pay' }],
  ['I meant 5pm', null],
  ['no, I said Sunday', null],
  ['I meant Tom', null],
])('reads the spoken correction "%s"', (said, pair) => {
  // The spoken correction is itself noted last, so it has to be read against the transcript before
  // it.
  const correction = historyOf(
    'ask Neve and Albut about post-hog to Anna Monday 4 pm with apple bay',
    said,
  ).correctionIn(said, { spoken: true })
  expect(correction).toEqual(pair && { ...pair, source: 'explicit-correction' })
})

it('makes a review edit a draft only when the word was heard before', () => {
  const edit = (history: HeardHistory) =>
    history.correctionIn('call Niamh now', { spoken: true, heard: 'call neve now' })
  // After one hearing the result is a bare pair. The source key, which makes it a draft to ask
  // about, appears once "neve" was also in an earlier transcript.
  expect(edit(historyOf('call neve now'))).toEqual({ heard: 'neve', meant: 'Niamh' })
  expect(edit(historyOf('text Neve', 'call neve now'))).toMatchObject({ source: 'review-edit' })
})

it.each([
  ['call neve now', 'call Neve now'],
  ['call neve now', 'call next now'],
  ['neve should call', 'Niamh should call'],
  ['call neve nora nina', 'call Niamh Norah Nena'],
  ['open src/neve now', 'open Sirius now'],
])('learns nothing from the edit of "%s" to "%s"', (heard, sent) => {
  // The text is noted twice, which is enough for a draft in the case above, so the null comes from
  // the edit itself.
  expect(historyOf(heard, heard).correctionIn(sent, { spoken: true, heard })).toBeNull()
})

it('takes a retyped ask as a correction for 90 seconds', () => {
  // The ask was noted at 0, so 80,000 ms falls inside the 90 seconds and 100,000 ms outside.
  const retype = (at: number) => historyOf('call neve').correctionIn('call Niamh', { spoken: false }, at)
  expect([retype(80_000), retype(100_000)]).toEqual([{ heard: 'neve', meant: 'Niamh' }, null])
})

it.each([
  ['Yes', 'yes'],
  ['sure, go on', null],
  ['Remember that, please.', 'yes'],
  ['not now', 'no'],
  ['please don’t', 'no'],
  ['okay, never mind', 'no'],
  ['please open Safari', null],
  ['no, open Safari', null],
  ['remember that I like tea', null],
  ['what time is it', null],
])('reads the plain reply "%s" as %s', (reply, answer) => {
  expect(plainReply(reply, VOCAB_QUESTION.verbs)).toBe(answer)
})
