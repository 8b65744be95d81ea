import { credentialFreeUrl } from '../lines.ts'
import type { ResultArtifact } from '../records.ts'
import { withoutMarks } from '../session-result.ts'

const CONTROL_OR_BACKSLASH = /[\p{Cc}\\]/u
const SCHEME = /^[a-z][\w+.-]*:/i

/** The segments of a path; undefined when it could lead anywhere but where it seems to. */
function safeSegments(path: string): string[] | undefined {
  const segments = path.split('/').filter((segment) => segment && segment !== '.')
  const unsafe = CONTROL_OR_BACKSLASH.test(path) || /[?#]|^\/\//.test(path) || segments.includes('..')
  return unsafe ? undefined : segments
}

function decoded(target: string): string | undefined {
  try {
    return decodeURIComponent(target)
  } catch {
    return undefined
  }
}

function filePathOf(target: string, artifactRoot: string): string | undefined {
  const path = decoded(target)
  const segments = path && safeSegments(path)
  if (!segments || path.startsWith('/') !== target.startsWith('/')) return undefined
  if (path.startsWith('/')) return `/${segments.join('/')}`
  const root = artifactRoot.startsWith('/') && safeSegments(artifactRoot)
  return root && segments.length > 0 ? `/${[...root, ...segments].join('/')}` : undefined
}

/** The file or page that a link in a task's result names; undefined when the target is refused. */
export function resolveTaskArtifact(
  raw: string,
  written: string,
  artifactRoot = '',
): ResultArtifact | undefined {
  const target = raw.replace(/^<|>$/g, '')
  if (!target || CONTROL_OR_BACKSLASH.test(target)) return undefined
  const title =
    withoutMarks(written)
      .replace(/^\*(.*)\*$/s, '$1')
      .trim() || 'Open artifact'
  if (SCHEME.test(target)) {
    const url = credentialFreeUrl(target)
    return url && { title, target: url.href, kind: 'web' }
  }
  const path = filePathOf(target, artifactRoot)
  return path ? { title, target: path, kind: 'file' } : undefined
}
