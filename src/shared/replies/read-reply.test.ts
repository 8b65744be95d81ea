/*
 * Checks what `readReply` makes of whole replies under different kinds of question. Some questions
 * take their verbs from their wording through `askedBy`, others set verbs or the flags `goesOn`
 * and `isOffer` by hand. One table then runs many replies against them, since the same words
 * change meaning with the question: "send it" is a yes to posting or submitting, but "other" on a
 * card without verbs.
 */
import { expect, test } from 'vitest'
import { askedBy } from './asked-by.ts'
import { type AskedQuestion, type ReplyMeaning, readReply } from './read-reply.ts'

/**
 * Labels and places are tried before any phrase: "1" and "first" give index 0, a yes, and "2"
 * gives index 1, a no.
 */
const CARD: AskedQuestion = { choices: ['Yes', 'No'] }
/**
 * Only `verbs` comes from the wording. The two labels stay, so "2" would be a no to these
 * questions too.
 */
const asked = (question: string): AskedQuestion => ({ ...CARD, ...askedBy(question) })

const SEND = asked('Send this in Chat (Mara)?')
const DELETE = asked('Okay to delete this: notes.txt?')
/**
 * Yields "move" and, for the ending, "trash" with its synonyms. Because a verb of removal is among
 * them, "keep it" counts as a refusal.
 */
const TRASH = asked('Want me to move this to the Trash?')
/**
 * "cancel it" matches both the act and the usual refusals, which gives "other". A leading "yes"
 * fits only the approving side and settles it.
 */
const CANCEL = asked('Okay to cancel the Acme subscription?')
const PAY = asked('Should I complete "Place order"? This may charge or move money: €14')
const REFUND = asked('Should I complete "Refund € 48"? This may charge or move money.')
/**
 * Both verbs around "or" are read. "send" joins as a synonym of "submit", but "merge" does not,
 * because only a question that itself says "send" adds that wider list.
 */
const POST = asked('Should I post or submit this to dune-house.net?')
/**
 * With "decline" as the act, "decline", "reject" and "deny" no longer count as refusals. "reject
 * it" then fits neither side and is "other".
 */
const DECLINE = asked('Should I decline this meeting?')
/**
 * Without choices, the step for labels and places is skipped. Verbs given by hand get no synonyms.
 */
const PUSH: AskedQuestion = { verbs: ['run', 'push'] }
/**
 * The flag makes "don't stop" a yes and "that's enough" a no. Without it, "don't stop" is "other".
 */
const CREW: AskedQuestion = { goesOn: true }
const OFFER: AskedQuestion = { isOffer: true }
/**
 * "Keep it" equals the first label and is a yes before the verbs matter, while "yes, remember
 * that" needs the verbs.
 */
const STYLE: AskedQuestion = {
  choices: ['Keep it', 'Just for now'],
  verbs: ['keep', 'remember'],
  isOffer: true,
}

test.each<[ReplyMeaning, AskedQuestion, string]>([
  [
    'yes',
    CARD,
    `Yes | yes! | 1 | first | yeah go ahead | ok, do it | sure, that's fine | yes please | Yes, please! | um, yes`,
  ],
  [
    'yes',
    CARD,
    `👍 | ok 👍 | Ja, bitte. | Ja, mach das. | Oui | Sí, por favor | okay then | sounds good | Of course! | no problem`,
  ],
  [
    'no',
    CARD,
    `No | no. | nope | 2 | no, don't do that | cancel | never mind | no thanks | nah | forget it | I'd rather not`,
  ],
  [
    'no',
    CARD,
    `Nein, danke | Não | Stopp! | No, gracias | Not now | Please don't. | Don't! Stop! | okay, cancel | ok, cancel that`,
  ],
  [
    'no',
    CARD,
    `No. Leave it there. | OK, leave it | Okay, never mind | I changed my mind | actually, I’ve changed my mind`,
  ],
  [
    'no',
    CARD,
    `👎 | ok ❌ | absolutely not | can you stop that please? | don't send it | no, do not delete that yet | not right now`,
  ],
  [
    'no',
    CARD,
    `keep it as a draft for now | later | I don't think so | I said no | don't send it, just leave it there as a draft`,
  ],
  [
    'wait',
    CARD,
    `Wait. | um, hold on a second | no, wait | just a moment please | let me read it first | Moment, bitte | okay, wait`,
  ],
  [
    'other',
    CARD,
    `Yeah, right. | yeah no | yes but not the first | yes, but tomorrow | ja, aber nicht heute | okay what is in it`,
  ],
  [
    'other',
    CARD,
    `ok? | ok?! | OK, не сейчас | yes 不要 | no, the other folder | don't send it to Bob | no, don't stop | yes, cancel`,
  ],
  [
    'other',
    CARD,
    `no, send it | send it | do | please | I'm not sure | looks good | keep going | wait for Bob | wait, make it six | one more`,
  ],
  ['other', CARD, `| ${'yes '.repeat(13)}`],
  [
    'yes',
    SEND,
    `yes, send it | sure, send it | looks good, send it | Send them please. | okay send it now | yes, send`,
  ],
  [
    'yes',
    SEND,
    `yep, fire it off | sure, send it off | ja, schick's ab | Oui, envoie-le | exactly | sure, why not`,
  ],
  ['no', SEND, `hold off for now | hmm, no | wait, no thanks | leave it for now | non, laisse tomber`],
  ['wait', SEND, `wait, I have to check the address | let me check the piano | hmm, no, wait`],
  [
    'other',
    SEND,
    `yes, delete it | send it to Bob | no, send it | ja, lösch es | wait, I have to send the other one`,
  ],
  [
    'yes',
    DELETE,
    `Delete them please. | yes, remove them all | yes, delete all of them | yes, I'm sure | yes, you can`,
  ],
  ['no', DELETE, `don't delete it | no, don't remove that | no, keep it | sure, keep it`],
  ['other', DELETE, `yes, send it | Send it | ja, schick es ab`],
  ['yes', TRASH, `yes, delete it | bin it | yes, move it`],
  ['no', TRASH, `no, keep it | don't delete it`],
  ['yes', CANCEL, `yes, cancel it | yes`],
  ['no', CANCEL, `don't cancel it | no, stop`],
  // It may mean the subscription or the question.
  ['other', CANCEL, `cancel it`],
  ['no', SEND, `decline | reject it`],
  ['yes', PAY, `yes, pay it | buy it | go ahead and pay`],
  ['other', PAY, `yes, send it`],
  ['yes', REFUND, `yes, refund her | refund it`],
  ['other', REFUND, `yes, delete it`],
  [
    'yes',
    asked('Should I send this to harbour-news.org? "Me too"'),
    `sure, post it | okay, publish | yes, merge it`,
  ],
  ['yes', POST, `yes, submit it | post it | send it`],
  ['yes', DELETE, `get rid of it | throw it away | Ja, lösch es bitte | oui, supprime`],
  ['yes', DECLINE, `decline it | yes, decline`],
  ['other', DECLINE, `reject it`],
  ['other', asked('Should I call Mara?'), `call it off`],
  ['other', asked('Should I turn on the lamp?'), `turn it off | yes, turn it off`],
  ['yes', PUSH, `Yes, push it | push it | go ahead and run it | okay, run it`],
  ['other', PUSH, `yes, push it to main | yes, run it tomorrow`],
  [
    'yes',
    CREW,
    `Please keep going | carry on | no, don't stop | don't stop | sounds good | yes, continue | let them keep going`,
  ],
  ['no', CREW, `stop | no | stop it now | that's enough | we're done`],
  ['other', CREW, `ten more dollars | keep it | open Notes | go on holiday`],
  [
    'yes',
    OFFER,
    `sure, why not | yes, that'd be great | show me | Yes, thank you | oh, okay, go ahead | please`,
  ],
  [
    'no',
    OFFER,
    `no, that's all, thank you | it's fine | maybe later | I'm good, thanks | of course not | Non merci`,
  ],
  [
    'other',
    OFFER,
    `great | oh, okay | that's fine | perfect, thank you | why not? | yes, but open Notes first | please open Safari`,
  ],
  ['yes', STYLE, `keep it | yes, remember that | Please do`],
  ['no', STYLE, `just for now | no, not now | skip it`],
])('reads as "%s", with %j: %s', (meaning, question, replies) => {
  // Splitting on the bare bar and trimming lets a row begin with an empty reply. The 13 times
  // "yes" after it exceed the limit of 12 words, so both are "other".
  const all = replies.split('|').map((reply) => reply.trim())
  expect(all.map((reply) => [reply, readReply(reply, question)])).toEqual(
    all.map((reply) => [reply, meaning]),
  )
})
