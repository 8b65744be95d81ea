/*
 * Turns an advisor note into an update with a single operation for one project's plan, and
 * remembers the last update sent so that it can be marked done later. buildCtoPlanUpdate gets its
 * project from matchProject, which prefers the project of the session and otherwise scores aliases
 * against the words of the conversation. createPlanRecorder keeps the latest update in its
 * closure: noteAskStarted has no effect until recordNote has stored one, and resetForAccount drops
 * it.
 */
import type { ProjectPlanUpdate } from '../../../shared/ipc/project-plans.ts'
import type { CtoNote } from '../../../shared/island/records.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { type ProjectRef, slug } from '../../shared/projects/names.ts'
import {
  matchRoadmapProject,
  type ProjectStatus,
  shortRepoName,
} from '../../shared/projects/roadmap/project-status.ts'

const SEGMENT_MIN = 3

interface NoteContext {
  note: CtoNote
  ask: string
  answer: string
  sessionProject: ProjectRef | null
  roadmapList: readonly ProjectStatus[]
}

/** The length of the alias when the words hold it, else 0. The last of several segments may be the start of its word. */
function aliasScore(alias: string, words: readonly string[]): number {
  const segments = normText(alias).split(' ')
  const last = segments.at(-1) ?? ''
  // A lone short alias such as "ui" would turn up in too many conversations, so it scores 0, as
  // does an empty one.
  if (segments.length === 1 && last.length < SEGMENT_MIN) return 0
  const mayExpand = segments.length > 1 && last.length >= SEGMENT_MIN
  // With the segments "web" and "app", the words "fix web application" match at start 1, because
  // "application" starts with "app". Past the end of the words the lookup gives undefined, which
  // matches no segment.
  const matchesAt = (start: number) =>
    segments.every((segment, at) =>
      mayExpand && at === segments.length - 1
        ? words[start + at]?.startsWith(segment)
        : words[start + at] === segment,
    )
  // The score counts letters without spaces, so "web app" (6) beats "web" (3) when both occur.
  return words.some((_, start) => matchesAt(start)) ? segments.join('').length : 0
}

function matchProject({ ask, answer, sessionProject, roadmapList }: NoteContext): ProjectStatus | undefined {
  const { name = '', path = '' } = sessionProject ?? {}
  const ofSession = matchRoadmapProject(roadmapList, name) ?? matchRoadmapProject(roadmapList, path)
  if (ofSession) return ofSession
  const words = normText(`${ask} ${answer}`).split(' ')
  const [best, second] = roadmapList
    .map((project) => ({
      project,
      score: Math.max(0, ...project.aliases.map((alias) => aliasScore(alias, words))),
    }))
    .sort((a, b) => b.score - a.score)
  // The winner must be strictly ahead: scores of 6 and 3 pick the first, while 6 and 6, or 0 and
  // 0, pick none.
  if (best && best.score > (second?.score ?? 0)) return best.project
  // For a session project that is not on the list, undefined makes buildCtoPlanUpdate fall back on
  // the session's own name and path. Without a session project the first entry is used, if there
  // is one.
  return sessionProject ? undefined : roadmapList[0]
}

/** The update that lists an advisor note in the plan of the project that the conversation is about. */
export function buildCtoPlanUpdate(context: NoteContext): ProjectPlanUpdate | null {
  const { note, ask, sessionProject } = context
  const matched = matchProject(context)
  const [text, repoKey] = [note.insight.trim(), matched?.key ?? '']
  const name = matched?.name || sessionProject?.name || ''
  const projectPath = matched?.projectPath || sessionProject?.path || ''
  if (!text || !(name || projectPath || repoKey)) return null
  const projectName = name || shortRepoName(repoKey) || 'project'
  const { question, tryAsk, tryLabel, kind: ctoKind, badge } = note
  return {
    projectId: projectPath
      ? `path:${projectPath}`
      : repoKey
        ? `repo:${repoKey}`
        : `name:${projectName.toLowerCase()}`,
    projectName,
    ...presentFields({ projectPath, repoKey }),
    ops: [
      {
        op: 'upsertAction',
        key: `cto:${slug(note.id || text.slice(0, 48))}`,
        text,
        ...presentFields({ why: oneLine(ask, 160), question, ask: tryAsk, tryLabel }),
        ctoKind,
        badge,
        owner: tryAsk ? 'jarn' : 'user',
        source: 'cto',
      },
    ],
  }
}

/** Lists each shown note in its project's plan, and marks the latest one done when the user runs its ask. */
export function createPlanRecorder(send: (updates: ProjectPlanUpdate[]) => void) {
  let recorded: ProjectPlanUpdate | null = null
  const askKey = (ask: string) => oneLine(ask).toLowerCase()
  return {
    recordNote(context: NoteContext): void {
      const update = buildCtoPlanUpdate(context)
      // A note that yields no update leaves the previously recorded one in place, still open to
      // being marked done.
      if (!update) return
      recorded = update
      send([update])
    },
    noteAskStarted(ask: string): void {
      const action = recorded?.ops[0]
      if (!recorded || action?.op !== 'upsertAction' || !action.ask || askKey(action.ask) !== askKey(ask))
        return
      send([
        {
          ...recorded,
          ops: [{ op: 'setActionStatus', key: action.key, status: 'done', evidence: 'Acted on with Jarn' }],
        },
      ])
      // Cleared after sending, so running the same ask again does not send the status twice.
      recorded = null
    },
    resetForAccount(): void {
      recorded = null
    },
  }
}
