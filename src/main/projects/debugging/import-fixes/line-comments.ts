const STRING = /'(?:\\.|[^'\\\n])*'?|"(?:\\.|[^"\\\n])*"?/sy

/** The position after a template text that begins at `start`, with the templates in its substitutions. */
function templateEnd(source: string, start: number): number {
  let at = start + 1
  while (at < source.length && source[at] !== '`') {
    if (source[at] === '\\') at += 2
    else if (source.startsWith('${', at)) at = substitutionEnd(source, at + 2)
    else at++
  }
  return at + 1
}

function substitutionEnd(source: string, start: number): number {
  let depth = 1
  let at = start
  while (at < source.length && depth > 0) {
    const end = textEnd(source, at)
    if (end === at) {
      if (source[at] === '{') depth++
      if (source[at] === '}') depth--
    }
    at = Math.max(end, at + 1)
  }
  return at
}

/** The position after the string or template that begins here; `at` itself when none does. */
function textEnd(source: string, at: number): number {
  if (source[at] === '`') return templateEnd(source, at)
  STRING.lastIndex = at
  return STRING.test(source) ? STRING.lastIndex : at
}

/** Puts blanks in place of the comments that begin a line, so that every other character keeps its position. */
export function stripWholeLineComments(source: string): string {
  let kept = ''
  let beginsLine = true
  for (let at = 0; at < source.length; ) {
    const isLine = beginsLine && source.startsWith('//', at)
    const closing: number = beginsLine && source.startsWith('/*', at) ? source.indexOf('*/', at + 2) : -1
    let end: number = closing === -1 ? Math.max(textEnd(source, at), at + 1) : closing + 2
    if (isLine) end = source.indexOf('\n', at) === -1 ? source.length : source.indexOf('\n', at)
    const part = source.slice(at, end)
    kept += isLine || closing !== -1 ? part.replace(/[^\r\n]/g, ' ') : part
    beginsLine = part === '\n' || (beginsLine && (/^[ \t\r]$/.test(part) || closing !== -1))
    at = end
  }
  return kept
}
