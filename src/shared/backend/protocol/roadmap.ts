import { z } from 'zod'
import { type ProjectRoadmap, type RoadmapStore, STACK_ROLES } from '../../roadmap/roadmap.ts'
import { text } from './common.ts'

const key = text.max(200)
const names = (most: number) => z.array(text.max(400)).max(most)

/** What the files of a project show. */
export const ProjectSurvey = z.object({
  folder: text.max(400),
  /** The current commit; empty outside a repository, and before the first commit. */
  commit: z.string().max(64),
  branch: z.string().max(250),
  /** The web page of its repository. */
  repository: z.url().max(2000).optional(),
  /** There is a copy of its repository elsewhere, with or without a web page. */
  hasRemote: z.boolean().optional(),
  /** Relative paths, with "/" between their parts. */
  files: names(3000),
  /** The packages that it depends on, and the names of its packages' scripts. */
  packages: names(1000),
  scripts: names(200),
  /** The names of the analytics tools whose calls or tags its code has. */
  analytics: names(20),
  /** It installs a command, or is published for other projects. */
  isLibrary: z.boolean(),
  description: z.string().max(500),
  readme: z.string().max(4000),
  /** Addresses at which it may run. */
  sites: z.array(z.url().max(2000)).max(5),
})
export type ProjectSurvey = z.output<typeof ProjectSurvey>

/** "project-roadmap" */
export const RoadmapRequest = z.discriminatedUnion('mode', [
  z.object({ mode: z.literal('list') }),
  z.object({ mode: z.literal('set_active'), repo_full_name: key }),
  /** Assesses a project again. Without a survey, by what was found the last time. */
  z.object({ mode: z.literal('refresh'), repo_full_name: key, survey: ProjectSurvey.optional() }),
  /** Assesses a folder, and makes its project the active one. */
  z.object({
    mode: z.literal('map_folder'),
    repo_full_name: key.startsWith('local:'),
    survey: ProjectSurvey,
  }),
  z.object({ mode: z.literal('from_idea'), idea: text.max(4000) }),
  z.object({
    mode: z.literal('save_stack_plan'),
    repo_full_name: key,
    plan: z.partialRecord(z.enum(STACK_ROLES), z.string().max(120)),
  }),
  z.object({ mode: z.literal('remove_project'), repo_full_name: key }),
])
export type RoadmapRequest = z.input<typeof RoadmapRequest>

export interface RoadmapReply {
  store: RoadmapStore
  connected: boolean
  repos: ProjectRoadmap['repo'][]
  /** Only after a change. */
  saved?: boolean
}
