/*
 * Works out which folder or project a git read is about when nobody said. It ranks hints from the
 * open sessions, the front window's title, the step's target and the focused project, and the
 * first one with text wins. Undefined means that no hint was found.
 */
import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { projectNamedIn } from '../../../../shared/projects/named-in-text.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'

const PATH_IN_TITLE = /(?:~\/|\/Users\/|\/home\/|[a-zA-Z]:\\)[^\s—–|]*/

/**
 * Two sessions in /a give the first of them; /a and /b together, or an empty list, give undefined.
 */
const ofOneFolder = (sessions: SessionRow[]) =>
  new Set(sessions.map(({ cwd }) => cwd)).size === 1 ? sessions[0] : undefined

/** The folder, or the project's name, that a git or GitHub read is about when the step names none. */
export function inferGitRepoFromContext({
  step,
  situation,
}: Pick<ToolRunContext, 'step' | 'situation'>): string | undefined {
  const { window, title = '' } = situation.front
  // A session in the home folder or without one points to no repository, and would spoil the
  // one-folder comparison below.
  const sessions = (situation.sessions ?? []).filter(({ cwd = '' }) => !['', '~'].includes(cwd.trim()))
  const session =
    sessions.find(({ front }) => front) ??
    ofOneFolder(sessions.filter((each) => window && each.window === window)) ??
    projectNamedIn(
      title,
      sessions.map((row) => ({ ...row, projectName: row.project ?? '', projectPath: row.cwd ?? '' })),
    ) ??
    ofOneFolder(sessions)
  // The test's id "project: garden" leaves " garden" here, which the trim below cleans up.
  const project = situation.focus?.find(({ id }) => id.startsWith('project:'))?.id.replace('project:', '')
  return [
    session?.cwd,
    /^(?:~?\/|[a-z]:[\\/]).*/i.exec(step.target ?? '')?.[0],
    PATH_IN_TITLE.exec(title)?.[0],
    project,
  ]
    .map((text) => text?.trim())
    .find(Boolean)
}
