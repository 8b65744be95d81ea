import { cutWithNote } from '../../shared/util/cut-text.ts'

const BEFORE = '[comments, which are not part of the text]\n'
const AFTER = '\n[text]\n'

/** What stands before the text of a document that has comments, within `max` characters. Empty without comments. */
export const commentsAbove = (comments: string | undefined, max: number): string =>
  comments ? BEFORE + cutWithNote(comments, max - BEFORE.length - AFTER.length) + AFTER : ''
