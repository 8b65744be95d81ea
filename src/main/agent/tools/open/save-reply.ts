import { choiceNamed } from '../../../../shared/replies/choices.ts'
import { replyInEnglish } from '../../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { SaveChoice } from '../../../desktop/chores/close-app.ts'

const ANSWERS: Readonly<Record<string, SaveChoice>> = {
  Save: 'save',
  "Don't save": 'discard',
  Cancel: 'cancel',
}
export const SAVE_LABELS = Object.keys(ANSWERS)

const LEAD = phrase`(?:(?:no|yes|yeah|ok|okay|please|just),? )*`
const CHANGES = phrase`it|them|this|that|those|anything|(?:(?:the|my|these|those) )?(?:changes|edits|note|document|file)`
const END = phrase`(?: please)?[.!]*`
const SAVES_RE = phrase`^${LEAD}save(?: ${CHANGES})?(?: first| and (?:close|quit)(?: it)?)?${END}$`
/** A refusal of another kind, such as "leave it", may mean the closing, so it loses no changes. */
const DISCARDS_RE = phrase`^${LEAD}(?:(?:no|nope|nah)(?: thanks| thank you)?|
  (?:(?:don't|do not) save|discard|throw away)(?: ${CHANGES})?|throw ${CHANGES} away|
  (?:(?:close|quit)(?: it)? )?without saving(?: ${CHANGES})?)${END}$`

/** What a reply to "Save them?" says of an app's unsaved changes; undefined for other words. */
export function saveChoiceOf(reply: string): SaveChoice | undefined {
  const label = choiceNamed(reply, SAVE_LABELS)
  if (label) return ANSWERS[label]
  const said = replyInEnglish(reply).trim()
  if (DISCARDS_RE.test(said)) return 'discard'
  const meaning = plainReply(said)
  if (meaning === 'yes' || SAVES_RE.test(said)) return 'save'
  return meaning === 'no' ? 'cancel' : undefined
}
