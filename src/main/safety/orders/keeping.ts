import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { ownWords } from './own-words.ts'

/** Where an order can begin. "I always forget" and "Do you remember?" order nothing. */
const START = phrase`(?:^|[.,;:!?…—\n]\s*|\b(?:and|but|then|so|also|please|you to|(?:can|could|would|will) you) )`
const IN_OTHER_LANGUAGES = phrase`merke? dir|denke? daran|vergiss nicht|ab jetzt|von nun an|retiens|souviens-toi|n'oublie pas|
  dor[ée]navant|recuerda|no olvides|a partir de ahora|ricordat?i?|non dimenticare|d'ora in poi|lembra|lembre-se|n[ãa]o esque[çc]a|a partir de agora`
/** The user wants something kept, or done in this way from now on. */
const WANTS_KEPT = phrase`${START}(?:remember(?! (?:me|to|when)\b)|memori[sz]e|keep (?:(?:that|this|it) )?in mind|don't forget(?! (?:me|to)\b)|learn (?:that|this)|
  make a note|note (?:that|this|it|down)|write (?:that|this|it) down|(?:save|store|put|add|keep)\b[^.!?]* (?:to|in|into) (?:your |the )?memory(?! (?:stick|card)\b)|
  (?:make|create|save|add|turn|write|keep)\b[^.!?]* skill|save that (?:i|i'm|my|our|we)|
  always|never(?! mind\b)|whenever|by default|(?:every|each|next) time|call me (?!(?:an?|back|when|on|at|in|if|later|to|today|tonight|tomorrow|again|after|before)\b)|${IN_OTHER_LANGUAGES})\b|
  \b(?:from (?:now|today|here) on|going forward|in future)\b`
const FORBIDS_IN_OTHER_LANGUAGES = phrase`
  (?:merke?|speicher[en]?|behalte?|notiere?)\b[^.,;!?]{0,30} nicht\b|ne (?:retiens|m[ée]morise|garde|note|enregistre)s? (?:pas|rien)\b|
  no (?:lo |la )?(?:recuerdes|guardes|memorices|anotes)\b`
const FORBIDS = phrase`\b(?:${FORBIDS_IN_OTHER_LANGUAGES}|(?:don't|do not) want you to (?:save|remember|keep|store|memori[sz]e)|
  keep (?:this|that|it) (?:private|secret|confidential|to yourself))|\bthis is between (?:us|you and me)\b|
  (?<!\b(?:i|we|they|you|can|could) )\b(?:don't|do not|never) (?:save|remember|keep|store|note|memori[sz]e|write(?= .*\bdown\b)|learn)
  (?: down| from)? (?:that|this|it|any|anything|what|my|our)\b|(?<!\b(?:don't|not|never) )\bforget (?:that |what )?i (?:just )?(?:said|told you)\b|\boff the record\b|
  (?:^|[.,;!?] |\b(?:just|strictly|stays?|keep (?:it|this|that)) )between (?:us|you and me)\b|
  \bno need to remember\b|\b(?:don't|do not) (?:have|need) to remember\b`
/** Whether the user's own words order to remember something. */
export const ordersKeeping = (said: string): boolean => WANTS_KEPT.test(ownWords(said))

export const forbidsKeeping = (said: string): boolean => FORBIDS.test(said)
