/*
 * Builds the list of links to show for rows of documentation, keeping the first row for an address
 * and passing over addresses that aren't https.
 */
import type { SourceLink } from '../../../../shared/ipc/app-knowledge.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { docsLine } from './text.ts'

const LABEL_MAX = 80

/** The https pages behind some rows of a tool, each once. */
export function sourceLinks(
  rows: readonly { tool: string; title: string; sourceUrl: string }[],
  max = Number.POSITIVE_INFINITY,
): SourceLink[] {
  const links = new Map<string, SourceLink>()
  for (const { tool, title, sourceUrl } of rows) {
    if (links.size >= max) break
    if (!sourceUrl.startsWith('https://') || links.has(sourceUrl)) continue
    const label = trimmedText(docsLine(`${tool} docs: ${title}`), LABEL_MAX)
    // docsLine empties a label that gives orders to a model, which leaves just the tool's name to
    // show.
    links.set(sourceUrl, { label: label || `${tool} docs`, url: sourceUrl })
  }
  return [...links.values()]
}
