import { EMAIL, POSIX_HOME_PATH, WIN_HOME_PATH } from '../../../../shared/redaction/scrub/scrub.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'

const ADDRESS =
  /(?<![\w-])(?:[a-z][a-z\d+.-]{0,40}:\/\/|www\.)[^\s"'<>]+|(?<![\w.@-])(?:[\w-]+\.)+(?:com|org|net|io|dev|app|co|ai|edu|gov|me)(?:\/[^\s"'<>]*)?(?![\w-])/gi
const ABSOLUTE_PATH = /(?<![\w/.~-])\/[\w.-][^\s"'<>]*|(?<![A-Za-z])[a-z]:\\[^\s"'<>]+/gi

/** What stands in for a shape in a goal, in the order in which the shapes are replaced. */
export const GOAL_SLOTS: readonly (readonly [RegExp, string])[] = [
  [/["“”][^"“”]*["“”]/g, '{text}'],
  [/(?<!\w)['‘’][^'‘’]{3,}['‘’](?!\w)/g, '{text}'],
  [EMAIL, '{email}'],
  [ADDRESS, '{url}'],
  [POSIX_HOME_PATH, '{path}'],
  [WIN_HOME_PATH, '{path}'],
  [ABSOLUTE_PATH, '{path}'],
  [/\d+/g, '{n}'],
]

/** A UUID begins with such a run too. */
const HEX_ID = /(?<![a-z\d])[a-f\d]{8,}(?![a-z\d])/i
const FILE_NAME = /[^\s.]\.[a-z][a-z\d]{1,4}(?!\w)/i

// `search` ignores the position that a global pattern keeps of its last match.
const holds = (text: string, shapes: readonly RegExp[]) => shapes.some((shape) => text.search(shape) >= 0)

/** Whether a text may name a person, a place on a computer, an account or a document. */
export const hasPersonalShape = (text: string): boolean =>
  text.endsWith('…') ||
  holds(text, [EMAIL, ADDRESS, POSIX_HOME_PATH, WIN_HOME_PATH, ABSOLUTE_PATH, /\d/, HEX_ID, FILE_NAME]) ||
  looksLikeSecret(text)

/** Developers number their controls and separate the parts of an identifier by dots, so neither counts here. */
export const identifierHasPersonalShape = (identifier: string): boolean =>
  holds(identifier, [EMAIL, /:\/\//, POSIX_HOME_PATH, WIN_HOME_PATH, ABSOLUTE_PATH, HEX_ID, /\d{5,}/]) ||
  looksLikeSecret(identifier)
