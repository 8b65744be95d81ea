import type { ResultArtifact, ResultBlock } from './records.ts'

/** The heading or bullet that a trimmed line is; undefined for a line of a paragraph. */
export function markedLine(line: string): ResultBlock | undefined {
  const [whole, marker = ''] = /^(#{1,6}|[-*+]|\d+[.)])\s+/.exec(line) ?? []
  if (!whole) return undefined
  const text = line.slice(whole.length)
  if (marker.startsWith('#')) return { kind: 'heading', text }
  return { kind: 'bullet', text, marker: /\d/.test(marker) ? marker : '•' }
}

/** Keeps the first artifact of each target. */
export function uniqueArtifacts(artifacts: ResultArtifact[]): ResultArtifact[] {
  return [...Map.groupBy(artifacts, ({ target }) => target).values()].map(([first]) => first!)
}

/** The parsed form of an http or https address without a user name or a password. */
export function credentialFreeUrl(target: string): URL | undefined {
  const url = /^https?:\/\//i.test(target) ? URL.parse(target) : null
  return url && !url.username && !url.password ? url : undefined
}
