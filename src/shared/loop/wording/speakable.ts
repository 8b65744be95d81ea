import { pathTail } from '../../speech/code-tokens.ts'
import { oneLine } from '../../util/one-line.ts'

const URL_IN = /(https?:\/\/[^\s<>"]+)/i
const REF = /\{\{[^{}\n]{1,60}\}\}/g
const ARTIFACT_ID = /\ba-[\w-]{6}-\d+\b/g
/** A path below the home folder, the current folder or a drive, or an absolute one with two parts or more. */
const PATH_IN =
  /(?<![^\s("'`[])(?:(?:~|\.{1,2}|\/[\w.@-]+)(?:\/[^\s/"'`,;:()[\]]+)+\/?|[A-Za-z]:(?:\\[^\s\\"'`,;:()[\]]+)+\\?)/g
const BRACKETED_ID = /\s?[([]\s*[wts]\d{1,4}\s*[)\]]/g
/** "s3.amazonaws.com" and "t2-micro" are names, not ids. */
const SPOKEN_ID = /(?<![\w/.-])[wts]\d{1,4}(?![\w/]|[.-]\w)/g
const ID_NOUN = /\b(?:window|tab|session|terminal|page|browser|app)\s$/i
const NAME_MAX = 60

function spokenProse(prose: string, nameOf?: (id: string) => string | null | undefined): string {
  return prose
    .replace(REF, '')
    .replace(ARTIFACT_ID, '')
    .replace(PATH_IN, pathTail)
    .replace(BRACKETED_ID, '')
    .replace(SPOKEN_ID, (id, at: number, whole: string) => {
      const name = oneLine(nameOf?.(id) ?? '', NAME_MAX)
      return name || (ID_NOUN.test(whole.slice(Math.max(0, at - 12), at)) ? '' : 'it')
    })
}

/** The text without ids, references and folder paths, on one line. Web addresses stay whole. */
export function speakable(text: string, nameOf?: (id: string) => string | null | undefined): string {
  return text
    .split(URL_IN)
    .map((piece, index) => (index % 2 === 1 ? piece : spokenProse(piece, nameOf)))
    .join('')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,;:!?]|\.(?!\w))/g, '')
    .replace(/\(\)|\[\]/g, '')
    .trim()
}
