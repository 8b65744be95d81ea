import { oneLine } from '../util/one-line.ts'

export interface PageLink {
  label: string
  url: string
}

/** Matches the lines that `linkLines` writes. */
export const LINK_LINE_RE = /^- .* -> https?:\/\/\S+$/gm

/** Writes each web address once, as "- label -> address", until the lines would be too long. */
export function linkLines(
  links: Iterable<PageLink>,
  {
    labelMax,
    maxChars,
    maxLines = Number.POSITIVE_INFINITY,
  }: { labelMax: number; maxChars: number; maxLines?: number },
): string[] {
  const lines = new Map<string, string>()
  let chars = 0
  for (const link of links) {
    const [url, label] = [link.url.trim(), oneLine(link.label, labelMax)]
    if (!/^https?:\/\//i.test(url) || lines.has(url) || label.length < 2) continue
    const line = `- ${label} -> ${url}`
    chars += line.length + 1
    if (chars > maxChars || lines.size === maxLines) break
    lines.set(url, line)
  }
  return [...lines.values()]
}
