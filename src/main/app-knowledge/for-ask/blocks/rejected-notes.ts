import type { AtlasRejected } from '../../../../shared/atlas/document.ts'
import type { KnowledgeTool } from '../tools/knowledge-tool.ts'

const singularWords = (text: string): string[] =>
  text
    .toLowerCase()
    .split(/[^a-z\d]+/)
    .map((word) => word.replace(/s$/, ''))
    .filter(Boolean)

/** What comes after the scheme and host, or after the scheme of an application's own link. */
const pathOf = (url: string): string => url.replace(/^[a-z][a-z\d+.-]*:(?:\/\/[^/?#]*(?=\/))?/i, '')

/** Warns of the dead links of the named tools that an ask may lead to. */
export function rejectedNotes(
  ask: string,
  named: readonly KnowledgeTool[],
  rejected: readonly AtlasRejected[],
): string {
  const words = new Set(singularWords(ask))
  return rejected
    .filter(({ bundleId }) => named.some((tool) => tool.bundleId === bundleId))
    .filter(({ url }) => singularWords(pathOf(url)).some((word) => words.has(word)))
    .map(
      ({ url }) =>
        `Atlas note: the link ${url} is known NOT to work (checked by hand: it opens nothing). Do not try it; use the app's own navigation instead.`,
    )
    .join('\n')
}
