/*
 * Tells whether an ask wants to read text messages: it strips the request words, lowers the case
 * and accepts the ask when one form fits it from start to end.
 */
import { phrase } from '../../util/phrase-pattern.ts'
import { stripRequestWords } from '../lead-ins.ts'

/** "Messages" alone may be those of any app. */
const TEXTS = phrase`texts|text messages?|imessages?|sms`
const NEW = phrase`latest|last|newest|new|most recent|recent|unread`
/**
 * One to three words, none of them "and", so "from Ben and reply" can't pass as a name.
 */
const NAME = phrase`(?!and\b)\S+(?: (?!and\b)\S+){0,2}?`
const DAY = phrase`(?: today| yesterday)?`
const FROM = phrase`(?: from ${NAME})?${DAY}`
const FORMS = [
  phrase`^(?:read|show|check|list|tell|what's|what is|what are|summari[sz]e)(?: me)? my (?:(?:${NEW}) )?(?:${TEXTS}|(?<=(?:${NEW}) )text)${FROM}$`,
  phrase`^(?:any|do i have|have i got|did i get|are there)(?: any)?(?: (?:${NEW}))? (?:${TEXTS})${FROM}$`,
  phrase`^what did ${NAME} text(?: me)?${DAY}$`,
  phrase`^(?:did|has) ${NAME} text(?:ed)? me(?: back)?(?: yet| today)?$`,
]

/** "What did Mara text me?", "Any new texts?" */
export const asksForMessages = (ask: string): boolean => {
  const text = stripRequestWords(ask).toLowerCase()
  return FORMS.some((form) => form.test(text))
}
