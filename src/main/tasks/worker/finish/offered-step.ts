/** Finds the step that a model offers instead of taking it: "Would you like me to run the tests?" */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ownWords } from './own-words.ts'

/** Up to the end of the sentence. A dot inside a file name or version does not end it. */
const CLAUSE = /((?:[^.?!\n]|[.?!](?=\S))+)/

const OFFERS = [
  phrase`\b(?:would|do) you (?:like|want|prefer) (?:me |for me |us )?(?:to )${CLAUSE}`,
  phrase`\b(?:would|do) you (?:like|want) (?:that )?I (?:should )?${CLAUSE}`,
  phrase`\b(?:should|shall|may|can|could) I (?:now |also |go ahead and |proceed (?:to|with) |just )?${CLAUSE}\?`,
  phrase`\b(?:want|need) me to ${CLAUSE}`,
  phrase`\b(?:let me know|tell me|just say|say(?: the word)?|give me the go-ahead)(?:,? (?:if|when|and|whether))? (?:you(?:'d| would)? (?:like|want|prefer|need)(?: for)? )?(?:me to |I(?:'ll| will|'d| should| can) )${CLAUSE}`,
  phrase`\bif you(?:'d| would)? (?:like|want|prefer|wish|agree|confirm|approve)(?: (?:that|so|it|this))?,? (?:I(?:'ll| will| can| could|'d be happy to| am happy to|'m happy to) )${CLAUSE}`,
  phrase`\bI(?:'d| would|'m| am) (?:be )?(?:happy|glad|ready|able) to ${CLAUSE}`,
  phrase`\bI (?:can|could) (?:also |now |then |go ahead and |next )?${CLAUSE}(?:,? if you(?:'d| would)? (?:like|want|wish)| next| for you)`,
  phrase`\bnext,? I (?:would|could|can|will|'ll|plan to|intend to) ${CLAUSE}`,
  phrase`\b(?:the|my) next step (?:is|would be|will be) to ${CLAUSE}`,
  phrase`\bI(?:'ll| will) (?:now |next |then |go ahead and |proceed to )${CLAUSE}`,
  phrase`\b(?:once|when|after) you (?:confirm|approve|agree|give (?:me )?the go-ahead),? I(?:'ll| will| can) ${CLAUSE}`,
  phrase`\b(?:ready|happy) to (?:proceed|continue|go on) (?:with |to )?${CLAUSE}`,
]

/** An offer of more than was asked for is good manners. These words mark it. */
const EXTRA = phrase`\b(?:(?:any|some)thing else|other (?:questions|changes|files|tasks)|more (?:details?|information|examples)|further|answer (?:any )?questions|explain|walk you through|elaborate|apply (?:the|these|this|those|my) (?:changes?|patch|diff|fix)|undo|revert)\b`

const LEAD = /^(?:me to|to|I should|I['’]ll|I will|I can)\s+/i
const END = /[?.!,;:\s]+$/

export function offeredStep(answer: string): string | undefined {
  const text = ownWords(answer)
  for (const pattern of OFFERS) {
    const match = pattern.exec(text)
    if (!match || EXTRA.test(match[0])) continue
    return (match[1] ?? match[0]).trim().replace(LEAD, '').replace(END, '') || match[0].trim()
  }
  return undefined
}
