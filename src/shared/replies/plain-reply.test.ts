/*
 * Checks how short replies are read against the question they answer, and which ones are left
 * undecided as null. The first table gets the verbs of its question from `askedBy` and hands them
 * to `plainReply` with the reply, so the two are tested together. The smaller tables cover
 * `yesOrNo` with labelled choices and the text that `afterYes` leaves over.
 */
import { expect, it } from 'vitest'
import { askedBy } from './asked-by.ts'
import { afterYes, plainReply, yesOrNo } from './plain-reply.ts'

/**
 * The verb read from this is "is", which has no synonyms, so "send it" approves nothing here.
 */
const CARD = 'Is this right?'
const SEND = 'Send this in Chat (Mara)?'
const DELETE = 'Okay to delete this: notes.txt?'
/**
 * The first word gives only "move". The ending "to the Trash?" adds "trash" and its synonyms, so
 * "bin it" is a yes.
 */
const TRASH = 'Want me to move these 3 to the Trash?'
const CANCEL = 'Okay to cancel the Acme subscription?'
/**
 * The verbs are "complete" and, from the quoted label, "refund".
 */
const REFUND = 'Should I complete "Refund € 48"? This may charge or move money.'

it.each([
  [
    'yes',
    CARD,
    `Yes, please! | um, yes | okay then | ok 👍 | Ja, mach das. | Sí, por favor | Of course! | yes, I'm sure | oh, okay, go ahead | oh yes | hm, yes | ah, okay, do it | y | Y. | Vale | d'accord`,
  ],
  [
    'no',
    CARD,
    `No, thanks | nope | no, don't do that | Don't! Stop! | I'd rather not | I changed my mind | of course not`,
  ],
  [
    'no',
    CARD,
    `OK, leave it | ok ❌ | Não | Non merci | n | N. | not right now | I'd rather you didn't | wait, no thanks | okay, cancel that | maybe later | nvm`,
  ],
  ['wait', CARD, 'Wait. | um, hold on a second | no, wait | just a moment please | Moment, bitte'],
  // Only the model can tell these.
  [
    null,
    CARD,
    `Y… | y! | y mañana | n, the other one | ok? | ok?! | yes 不要 | OK, не сейчас | yeah no | yes, cancel | no, don't stop | don't stop | looks good to me | Oh, okay. | oh, all right | Hm, okay. | ah, ok | Oh, okay, thanks.`,
  ],
  [
    null,
    CARD,
    `yes, but tomorrow | ja, aber nicht heute | no, the other folder | send it | that's fine | keep it | one more`,
  ],
  ['yes', SEND, `yes, send it | send them please | ja, schick's ab | Oui, envoie-le`],
  [null, SEND, `don't send it yet | yes, delete it | send it to Bob | no, send it | ja, lösch es`],
  [
    'yes',
    DELETE,
    `delete them | yes, delete all of them | throw it away | get rid of it | oui, supprime | yes, remove them all`,
  ],
  ['no', DELETE, `please don't delete it | no, do not delete that | no, keep it | sure, keep them`],
  [null, DELETE, 'delete this one | only the first two | yes, but keep the newest | yes, send it'],
  ['yes', TRASH, 'yes, move it to the trash | bin it | yes, all of them | delete both of them'],
  [null, TRASH, 'all of them | no, all of them | yes, this one'],
  ['yes', CANCEL, 'yes, cancel it'],
  ['no', CANCEL, `don't cancel it | no, stop`],
  // It may mean the subscription or the question.
  [null, CANCEL, 'cancel it'],
  ['yes', REFUND, 'yes, refund her | refund it'],
])('reads as %s, asked "%s": %s', (meaning, question, replies) => {
  const all = replies.split(' | ')
  const read = all.map((reply) => [reply, plainReply(reply, askedBy(question).verbs)])
  // Replies stay paired with their meanings, so a failure shows which one of the row was misread.
  expect(read).toEqual(all.map((reply) => [reply, meaning]))
})

it.each([
  ['keep it', 'yes'],
  ['just for now', 'no'],
  ['2', 'no'],
  ['sure', 'yes'],
  ['wait', null],
])('reads "%s" as %s when the choices are "Keep it" and "Just for now"', (reply, meaning) => {
  // A named choice is looked for first: "2" is the second label, so a no. "sure" names none and
  // goes on to `plainReply`.
  expect(yesOrNo(reply, { choices: ['Keep it', 'Just for now'] })).toBe(meaning)
})

it.each([
  ['Yes, please open Notes', 'open Notes'],
  ['ok', ''],
  ['open Notes', null],
])('finds after the yes of "%s": %s', (reply, rest) => {
  // An empty rest means that nothing follows the yes, null that there is no yes, so the two must
  // stay distinct.
  expect(afterYes(reply)).toBe(rest)
})
