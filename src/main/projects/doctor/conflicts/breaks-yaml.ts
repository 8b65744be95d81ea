import { parseAllDocuments } from 'yaml'
import type { ConflictHunk } from './segments.ts'

export const isYaml = (text: string): boolean =>
  [parseAllDocuments(text)].flat().every(({ errors }) => errors.length === 0)

/**
 * Whether a merge of the lines is no YAML any more, although both versions are. It can set a key twice, which programs
 * refuse.
 */
export function breaksYaml(segments: readonly (string[] | ConflictHunk)[], merged: string): boolean {
  const version = (side: 'ours' | 'theirs') =>
    segments.flatMap((segment) => (Array.isArray(segment) ? segment : segment[side])).join('\n')
  return !isYaml(merged) && isYaml(version('ours')) && isYaml(version('theirs'))
}
