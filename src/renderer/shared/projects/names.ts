import type { ActiveWorkContext } from '../../../shared/coding/work-context.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'

export interface ProjectRef {
  name: string
  path?: string
}

const NOT_A_PROJECT = new Set(
  `desktop documents downloads library applications users home code src projects repos tmp untitled new settings
  dashboard login orgs notifications marketplace explore pulls issues account docs features topics`.split(
    /\s+/,
  ),
)
const HOST_OR_APP_RE =
  /^(?:localhost|[\d.:]+$|(?:safari|(?:google )?chrome|firefox|arc|finder|terminal|iterm2?|xcode|cursor|(?:vs |visual studio )code|slack|notes|mail|github|jarn)$)|\.(?:com|io|dev|app|so|ai|org|net|co)$/i
const HOME_PATH_RE = /(?:^|\s)((?:~|\/Users\/[^\s/]+)(?:\/[^\s/—–|()]+)+)/

/** The form in which project names are compared. */
export const slug = (name: string): string => normText(name).replaceAll(' ', '-')

export const okName = (name: string | undefined): name is string =>
  name !== undefined &&
  /^(?=.*\p{L})[\p{L}\p{N}][\p{L}\p{N} ._-]{1,59}$/u.test(name) &&
  !NOT_A_PROJECT.has(slug(name))

/** Older versions filed memories under sites and apps too. */
export const isProjectName = (name: string | undefined): name is string =>
  okName(name) && !HOST_OR_APP_RE.test(name)

const folderKey = (path: string) => trimEndChars(path.trim().replaceAll('\\', '/'), '/')
export const lastPart = (path: string): string => folderKey(path).split('/').at(-1) ?? ''

/** The project in a path, or in a window title such as "notes.md — my-app". */
export function projectFromTitle(title: string): ProjectRef | null {
  const path = HOME_PATH_RE.exec(title)?.[1] ?? ''
  if (okName(lastPart(path))) return { name: lastPart(path), ...(path.startsWith('/') && { path }) }
  const name =
    title
      .split(/\s[—–]\s/)
      .slice(1)
      .at(-1)
      ?.trim() ?? ''
  // A terminal's title ends with its size, such as "80x24".
  const isSlug = /^(?!\d+x\d+$)[a-z\d][\w.-]+$/i.test(name) && /[-_]|^[a-z\d]+$/.test(name)
  return isSlug && okName(name) ? { name } : null
}

/** The coding session's project that the path belongs to; without a path, the one that a terminal stands in. */
export function resolveProjectName(work: ActiveWorkContext | undefined, path?: string): string | null {
  const { sessions = [], terminals = [] } = work ?? {}
  const session = path
    ? sessions.find(({ projectPath }) => isWithin(path, projectPath) || isWithin(projectPath, path))
    : (terminals.flatMap(
        ({ cwd }) => sessions.find(({ projectPath }) => isWithin(cwd, projectPath)) ?? [],
      )[0] ?? sessions[0])
  return (session && (session.projectName || lastPart(session.projectPath))) || null
}
