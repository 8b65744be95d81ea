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
/** Whether the user's own words order to remember something. */
export const ordersKeeping = (said: string): boolean => WANTS_KEPT.test(ownWords(said))
