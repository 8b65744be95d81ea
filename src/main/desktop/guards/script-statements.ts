/** As the system's script runner names them. */
export type ScriptLanguage = 'AppleScript' | 'JavaScript'

export interface ScriptToken {
  /** A string's text, a word, or any other character. */
  kind: 'str' | 'id' | 'op'
  text: string
}

const WORD = /[\p{L}\p{N}_$]+/uy
const OTHER = /./suy

/** A comment also ends at a bare carriage return, and the code after it runs. */
const LANGUAGES = {
  AppleScript: {
    end: /[\n\r]/y,
    // "¬" continues a line.
    skipped: /[ \t\f\v]+|(?:--|#)[^\n\r]*|¬[^\n\r]*(?:\r\n?|\n)?/y,
    string: /(")((?:\\.?|[^\\"])*)"?/sy,
  },
  JavaScript: {
    end: /[\n\r\u2028\u2029;]/y,
    skipped: /[ \t\f\v]+|\/\/[^\n\r\u2028\u2029]*|\/\*.*?(?:\*\/|$)/sy,
    string: /(["'`])((?:\\.?|(?!\1)[^\\])*)\1?/sy,
  },
}
const BAR_QUOTED = /\|([^|]*)\|?/y

/** Returns the end of the block comment that starts there. AppleScript's comments nest. */
function commentEnd(source: string, start: number): number {
  const marks = /\(\*|\*\)/g
  marks.lastIndex = start
  let depth = 0
  for (let mark = marks.exec(source); mark; mark = marks.exec(source)) {
    depth += mark[0] === '(*' ? 1 : -1
    if (depth === 0) return marks.lastIndex
  }
  return source.length
}

/** The words of a script, a list for each statement. */
export function scriptStatements(language: ScriptLanguage, source: string): ScriptToken[][] {
  const { end, skipped, string } = LANGUAGES[language]
  const isAppleScript = language === 'AppleScript'
  const statements: ScriptToken[][] = [[]]
  let at = 0
  const take = (pattern: RegExp) => {
    pattern.lastIndex = at
    const match = pattern.exec(source)
    if (match) at = pattern.lastIndex
    return match
  }
  const add = (kind: ScriptToken['kind'], text: string) => statements.at(-1)!.push({ kind, text })

  while (at < source.length) {
    if (take(end)) {
      statements.push([])
      continue
    }
    if (take(skipped)) continue
    if (isAppleScript && source.startsWith('(*', at)) {
      at = commentEnd(source, at)
      continue
    }
    const quoted = take(string)
    const word = quoted ? null : (isAppleScript && take(BAR_QUOTED)) || take(WORD)
    if (quoted) add('str', quoted[2]!.replace(/\\(.?)/gs, '$1'))
    else if (word) add('id', word[1] ?? word[0])
    else add('op', take(OTHER)![0])
  }
  return statements.filter((statement) => statement.length > 0)
}
