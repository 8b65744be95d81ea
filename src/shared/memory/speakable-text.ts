import { oneLine } from '../util/one-line.ts'

const MARKUP_RE = /`|\*\*|\]\(|^[#>*•-]/

const withoutMarkup = (text: string) =>
  oneLine(
    text
      .replaceAll('`', '')
      .replace(/\*\*(\w(?:[^*]*[^\s*/])?)\*\*/g, '$1')
      .replace(/\[([^[\]]+)\]\(https?:[^\s()]+\)/g, '$1')
      .replace(/^(?:(?:#{1,6}|[>*•-]) )+/, ''),
  )

/** One line without Markdown. Paths and identifiers stay as they are, and a second pass changes nothing. */
export function speakableText(raw: string): string {
  let text = oneLine(raw)
  while (MARKUP_RE.test(text)) {
    const plainer = withoutMarkup(text)
    if (plainer === text) break
    text = plainer
  }
  return text
}
