import { trimEndChars } from '../../../util/trim-chars.ts'
import type { InlinePart } from '../records.ts'
import { resolveTaskArtifact } from './artifact.ts'

const TASK_TOKEN = new RegExp(
  [
    /(?<!`)`+(?<code>[^`]+)`+/,
    /\*\*(?<strong>(?:[^*]|\*(?!\*))+)\*\*/,
    /\*(?<em>[^*\s][^*\n]*)(?<!\s)\*/,
    /\[(?<title>[^\]\n]{0,500})\]\((?<target><[^>\n]{0,2000}>|(?:[^\s()]|\([^()\n]*\)){1,2000})(?:\s+"[^"\n]*")?\)/,
    /(?<bare>https?:\/\/[^\s<>()*`]+|(?<![^\s(])(?:(?:\.?\/[\w.%+-]+){2,}|[a-z]:[\\/](?:[\w.%+-]+[\\/])*[\w.%+-]*\.\w+))/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gi',
)

/** The folders at the root of a disk in which a task may have left a file without an extension. */
const DISK_ROOT = /^\/(?:Applications|etc|home|Library|mnt|opt|private|root|tmp|Users|usr|var|Volumes)\//

/** Whether a path that stands in the text may name a file, and not a route of a site such as "/api/checkout". */
const mayBeFile = (path: string) => !path.startsWith('/') || DISK_ROOT.test(path) || /\.\w+$/.test(path)

export const taskTokens = (text: string) => [...text.matchAll(TASK_TOKEN)]

function partsOfToken(groups: Record<string, string | undefined>, artifactRoot?: string): InlinePart[] {
  const { title = '', target, bare = '' } = groups
  const kind = (['code', 'strong', 'em'] as const).find((each) => groups[each])
  if (kind) return [{ kind, text: groups[kind]! }]
  if (target) {
    const artifact = resolveTaskArtifact(target, title, artifactRoot)
    return [artifact ? { kind: 'link', text: artifact.title, artifact } : { kind: 'text', text: title }]
  }
  const text = trimEndChars(bare, '.,;!?')
  const artifact = mayBeFile(text) ? resolveTaskArtifact(text, text, artifactRoot) : undefined
  return [
    artifact ? { kind: 'link', text, artifact } : { kind: 'text', text },
    { kind: 'text', text: bare.slice(text.length) },
  ]
}

/** Splits a line of a task's result at its marks and links. A refused link stays as text. */
export function taskResultInline(text: string, artifactRoot?: string): InlinePart[] {
  const parts: InlinePart[] = []
  let end = 0
  for (const { 0: token, index, groups = {} } of taskTokens(text)) {
    parts.push({ kind: 'text', text: text.slice(end, index) }, ...partsOfToken(groups, artifactRoot))
    end = index + token.length
  }
  parts.push({ kind: 'text', text: text.slice(end) })
  return parts.filter((part) => part.text)
}
