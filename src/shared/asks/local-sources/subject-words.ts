import { wordSet } from '../../util/words.ts'

const MAX_WORDS = 5
const STOP = wordSet(`
  a an the my our your his her their its this that these those it me i of in on at to for from with and or about is are was
  some any all one thing things stuff called named titled please again`)

/** The words by which something is found. Undefined when there are none, or so many that the text is no subject. */
export function subjectWords(text = ''): string[] | undefined {
  const words = (text.match(/[\p{L}\p{N}][\p{L}\p{N}'’&.-]*/gu) ?? [])
    .map((word) => word.replace(/['’]s$|[.'’-]+$/g, ''))
    .filter((word) => word && !STOP.has(word))
  return words.length > 0 && words.length <= MAX_WORDS ? words : undefined
}
