const MARKER_START = /\[\[(?:TASK_STEPS|TASK_LEDGER|RESULT):/

/** The length of the JSON object at the start of the text; 0 when there is none. */
function objectLength(text: string): number {
  if (!text.startsWith('{')) return 0
  let depth = 0
  let inString = false
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (inString && char === '\\') at++
    else if (char === '"') inString = !inString
    else if (!inString && char === '{') depth++
    else if (!inString && char === '}' && --depth === 0) return at + 1
  }
  return text.length
}

/** Removes the model's bookkeeping markers, such as [[RESULT:{…}]], from words that the user may see. */
export function stripLedgerMarkers(text: string): string {
  if (!text.includes('[[')) return text.trim()
  let kept = ''
  let rest = text
  for (let marker = MARKER_START.exec(rest); marker; marker = MARKER_START.exec(rest)) {
    kept += rest.slice(0, marker.index)
    const body = rest.slice(marker.index + marker[0].length)
    const end = body.indexOf(']]', objectLength(body))
    rest = end < 0 ? '' : body.slice(end + 2)
  }
  return `${kept}${rest}`.replace(/[ \t]{2,}/g, ' ').trim()
}
