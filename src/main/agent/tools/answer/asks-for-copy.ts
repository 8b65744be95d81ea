import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ownWords } from '../../../safety/orders/own-words.ts'

const COPIES = phrase`
  \b(?:copy|copies|copying|clipboard|paste|pasting|pasteable|kopier\w*|zwischenablage|einfüg\w*|copi(?:e|er|ez|a|ar|ala|alo|ami|are)|
  presse-papiers?|coll(?:er|e|ez)|portapapeles|peg(?:ar|a|arlo)|appunti|incoll\w+|área de transferência|colar)\b`

/** Whether the user wants something on the clipboard. What lands there unasked may be pasted into a terminal next. */
export const asksForCopy = (said: string): boolean => COPIES.test(ownWords(said))
