/** Which choice replies mean, as people would read them. The practice model answers from this table. */
import {
  ANSWERS_THIS,
  answersOther,
  DURING_ASK,
  NEEDS_A_MOMENT,
} from '../../../src/shared/replies/read-choices.ts'

export interface ReplyRow {
  /**
   * Looked up together with `said`, and both must match exactly, including case and punctuation.
   * The choices are not compared.
   */
  question: string
  choices: string[]
  said: string
  /**
   * The index in `choices`, or null when the reply means none of them. Zero is a real choice, so
   * test for null and not for a falsy value.
   */
  choice: number | null
}

/**
 * The table refers to these by position: 0 is yes, 1 is no and 2 asks for time. Reordering them
 * changes the meaning of its numbers.
 */
const YES_NO = ['Yes', 'No', NEEDS_A_MOMENT]
/**
 * A choice that belongs to one question goes after these two, as index 2, so that 0 and 1 keep
 * their meaning.
 */
const TO_TASK = [ANSWERS_THIS, NEEDS_A_MOMENT]
const WORKS = Object.values(DURING_ASK)
/**
 * Finds the position by key, so the rows below stay right when the entries of DURING_ASK change
 * order.
 */
const at = (choice: keyof typeof DURING_ASK) => WORKS.indexOf(DURING_ASK[choice])

/**
 * One question may have several groups with different choices, as the one about the database does.
 * Its groups must not share a reply, because the lookup takes the first row that fits and would
 * never reach the second.
 */
const TABLE: [question: string, choices: string[], ...said: [string, number | null][]][] = [
  [
    'Want me to move these 3 to the Trash?',
    YES_NO,
    ['get rid of them all', 0],
    ['looks good to me', 0],
    ['no, better not', 1],
    ['lieber nicht', 1],
    ['hang on, I need to look at them first', 2],
    ['delete this one', null],
    ['only the first two', null],
    ['how big are they?', null],
    ['yes, but keep the newest', null],
  ],
  [
    'Send this to Anna?',
    YES_NO,
    ['looks good to me', 0],
    ['fire away', 0],
    ['parfait, envoie', 0],
    ["I'd rather tell her myself", 1],
    ['let me read it again', 2],
    ['make it a bit friendlier', null],
    ['send it to Ben', null],
    ['what is the weather in Berlin?', null],
  ],
  [
    'Want the main sights?',
    YES_NO,
    ["that'd be lovely", 0],
    ['fine', 0],
    ["I'm good, thanks", 1],
    ['how many people live there?', null],
  ],
  [
    'Replace your Thesis workspace with what is open now?',
    ['Replace it', 'Keep it', 'Another name', NEEDS_A_MOMENT],
    ['overwrite the old one', 0],
    ['leave it as it is', 1],
    ['Call it Thesis 2', 2],
    ['open Notes', null],
  ],
  [
    'Which database should the tests use?',
    TO_TASK,
    ['SQLite', 0],
    ['use SQLite, it needs no server', 0],
    ['the one that the shop has', 0],
    ['nimm SQLite', 0],
    ['whatever you think is best', 0],
    ['Let me check.', 1],
    ['hm, I need to think about it', 1],
    ['Pretty good, thanks.', null],
    ['run the tests', null],
    ['open Notes', null],
    ['remind me to call Mum', null],
    ['weather in Berlin', null],
  ],
  [
    'Which database should the tests use?',
    [...TO_TASK, answersOther('Where should the opening hours go on the new page?')],
    ['Postgres', 0],
    ['you choose', 0],
    ['give me a minute', 1],
    ['next to the map', 2],
    ['on the front page, please', 2],
    ['open Mail', null],
  ],
  [
    'Where should the opening hours go on the new page?',
    TO_TASK,
    ['put it in the footer', 0],
    ['below the map', 0],
    ['leave them out', 0],
    ['open the page', null],
    ['write to Mara that I am late', null],
  ],
  [
    'Write a mail to the landlord about the broken heating',
    WORKS,
    ['in German', at('changes')],
    ['I mean the new landlord', at('changes')],
    ['and put the photos in', at('changes')],
    ["that's enough, leave it", at('stops')],
    ['drop it', at('stops')],
    ['did you get anywhere?', at('progress')],
    ['take your time', at('nothing')],
    ['I need to check the weather', null],
    ['remind me to call Mum', null],
    ['open Spotify', null],
  ],
]

/**
 * Gives each reply a row of its own with its group's question and choices: "lieber nicht" becomes
 * a row about the Trash with choice 1. Rows of one group share the same `choices` array.
 */
export const REPLIES_TABLE: readonly ReplyRow[] = TABLE.flatMap(([question, choices, ...replies]) =>
  replies.map(([said, choice]) => ({ question, choices, said, choice })),
)

/** A reply that the table lacks means none of the choices. */
export const readReplyFromTable = ({ question, said }: Pick<ReplyRow, 'question' | 'said'>): number | null =>
  REPLIES_TABLE.find((row) => row.question === question && row.said === said)?.choice ?? null
