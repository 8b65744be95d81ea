import { onlyWordsOf, wordsOf } from './label-words.ts'

const IN_ENGLISH = /^(?:sign|log) ?(?:out|off)\b/i
const [ANYWHERE, ALONE] = [wordsOf('signOut'), onlyWordsOf('signOut')]

/** Whether a press of the control ends the user's sign-in. A link may only lead to a page about it. */
export const signsOut = (label: string, isLink = false): boolean =>
  IN_ENGLISH.test(label) || (isLink ? ALONE : ANYWHERE).test(label)
