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

/** The drive of a path as Windows writes it, with either slash. */
const driveOf = (path: string): string => /^[a-z]:(?=[\\/])/i.exec(path)?.[0] ?? ''

const isAbsolute = (path: string): boolean => path.startsWith('/') || driveOf(path) !== ''

function absolutePath(path: string, below: readonly string[] = []): string | undefined {
  const drive = driveOf(path)
  const segments = safeSegments(drive ? path.slice(drive.length).replaceAll('\\', '/') : path)
  const separator = drive ? '\\' : '/'
  return segments && drive + separator + [...segments, ...below].join(separator)
}

function filePathOf(target: string, artifactRoot: string): string | undefined {
  const path = decoded(target)
  if (!path || isAbsolute(path) !== isAbsolute(target)) return undefined
  if (isAbsolute(path)) return absolutePath(path)
  const segments = safeSegments(path)
  return segments?.length && isAbsolute(artifactRoot) ? absolutePath(artifactRoot, segments) : undefined
}

/** The file or page that a link in a task's result names; undefined when the target is refused. */
export function resolveTaskArtifact(
  raw: string,
  written: string,
  artifactRoot = '',
): ResultArtifact | undefined {
  const target = raw.replace(/^<|>$/g, '')
  const isOnDrive = driveOf(target) !== ''
  if (!target || (!isOnDrive && CONTROL_OR_BACKSLASH.test(target))) return undefined
  const title =
    withoutMarks(written)
      .replace(/^\*(.*)\*$/s, '$1')
      .trim() || 'Open artifact'
  if (SCHEME.test(target) && !isOnDrive) {
    const url = credentialFreeUrl(target)
    return url && { title, target: url.href, kind: 'web' }
  }
  const path = filePathOf(target, artifactRoot)
  return path ? { title, target: path, kind: 'file' } : undefined
}
