/*
 * Splits Markdown text into headings and the lines under them. Text before the first heading goes
 * into a leading section of level 0, and a section with neither a heading nor visible text is
 * dropped at the end.
 */
import { trimEndChars } from '../util/trim-chars.ts'
import { isFence } from './normalize-text.ts'
import { stripMd } from './strip-markdown.ts'

export interface DocSection {
  /** 0 for the text before the first heading. */
  level: number
  heading: string
  lines: string[]
  body: string
}

/** "## Title ##" loses its closing run, "## C#" keeps its sign. */
function withoutClosingRun(heading: string): string {
  const cut = trimEndChars(heading.trimEnd(), '#')
  return cut.endsWith(' ') ? cut : heading
}

export function sectionize(text: string, max = Number.POSITIVE_INFINITY): DocSection[] {
  const sections: Omit<DocSection, 'body'>[] = [{ level: 0, heading: '', lines: [] }]
  let inCode = false
  for (const line of text.split('\n')) {
    if (sections.length > max) break
    // The fence is checked before the heading, so a "# comment" line inside a code block stays an
    // ordinary line of the current section.
    if (isFence(line)) inCode = !inCode
    const [, marks, heading] = (!inCode && /^(#{1,6})\s+(\S.*)/.exec(line)) || []
    if (marks)
      sections.push({ level: marks.length, heading: stripMd(withoutClosingRun(heading!)), lines: [] })
    else sections.at(-1)!.lines.push(line)
  }
  return sections
    .filter(({ heading, lines }) => heading || lines.some((line) => line.trim()))
    .map((section) => ({ ...section, body: section.lines.join('\n') }))
}
