/*
 * Lists and changes the roadmap projects of one account. The handler opens the account's store,
 * lets change carry out the requested mode and then returns the store as it stands. Two paths make
 * a roadmap: assess works from a survey of a folder, plan from the text of an idea. Both make a
 * draft, have it sharpened and save it, and both look the project up again after the slow steps,
 * because other requests may have changed it.
 */
import {
  type ProjectSurvey,
  type RoadmapReply,
  RoadmapRequest,
} from '../../../src/shared/backend/protocol/roadmap.ts'
import { projectName } from '../../../src/shared/roadmap/project-name.ts'
import { type Call, json, MEGABYTE, readJson, type Service, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { assessFolder, keepApplicable, keepDates } from '../../roadmap/assess.ts'
import { ideaName, planIdea, readIdea } from '../../roadmap/idea.ts'
import { findLiveSite } from '../../roadmap/live-site.ts'
import { sharpen } from '../../roadmap/sharpen.ts'
import { openRoadmaps, type RoadmapProjects } from '../../roadmap/store.ts'

interface Context {
  call: Call
  service: Service
  projects: RoadmapProjects
}

const now = () => new Date().toISOString()

/**
 * The key is that of the folder. If no project has it yet, an idea with the same project name is
 * taken over.
 */
async function assess({ call, service, projects }: Context, key: string, survey: ProjectSurvey) {
  // The folder of an idea goes on with the plan that was made for it.
  const ideaKey = projects.find(key) ? undefined : projects.ideaNamed(projectName(key))
  const from = ideaKey ?? key
  // This copy only supplies the idea for sharpening and shows whether the project existed. What is
  // saved comes from the later lookup.
  const before = projects.find(from)
  const site = await findLiveSite(survey.sites)
  const draft = assessFolder(key, { survey, site, at: now() })
  const roadmap = await sharpen(call, service, draft, { survey, idea: before?.idea })
  // The user may have removed the project or saved a stack plan in the meantime.
  const earlier = projects.find(from)
  // A project that was there before and is gone now was removed, so saving would bring it back.
  // One that never existed passes.
  if (before && !earlier) return
  // The dates are carried over from the earlier roadmap, and the idea and stack plan are kept.
  projects.save({
    roadmap: keepDates(keepApplicable(roadmap), earlier?.roadmap),
    idea: earlier?.idea ?? '',
    plan: earlier?.plan ?? {},
  })
  // The idea's own entry goes only after the new one is saved, so a failure before that leaves the
  // idea in place.
  if (ideaKey) projects.remove(ideaKey)
}

/**
 * Serves new ideas and the renewal of old ones. For a new one both lookups find nothing, and the
 * plan starts empty.
 */
async function plan({ call, service, projects }: Context, key: string, idea: string) {
  const before = projects.find(key)
  const draft = planIdea(idea, key, projectName(key), now())
  const roadmap = await sharpen(call, service, draft, { idea })
  // Looked up again so that a stack plan saved during sharpening is not overwritten with an older
  // one.
  const earlier = projects.find(key)
  if (before && !earlier) return
  projects.save({ roadmap: keepApplicable(roadmap), idea, plan: earlier?.plan ?? {} })
}

async function change(context: Context, request: RoadmapRequest): Promise<void> {
  const { projects } = context
  // Listing changes nothing. The handler returns the store in any case.
  if (request.mode === 'list') return
  if (request.mode === 'from_idea') {
    // The key must be a free one, or a second idea with the same name could land on the first
    // project.
    const key = projects.freeIdeaKey(ideaName(readIdea(request.idea).text), request.idea)
    await plan(context, key, request.idea)
    return projects.setActive(key)
  }

  const { repo_full_name: key } = request
  if (request.mode === 'map_folder') {
    await assess(context, key, request.survey as ProjectSurvey)
    return projects.setActive(key)
  }
  if (request.mode === 'remove_project') return projects.remove(key)

  // The modes from here on need a project that exists, while mapping a folder may create one.
  const known = projects.find(key)
  if (!known) throw new Refusal(404, 'no_such_project', 'There is no such project.')
  if (request.mode === 'set_active') return projects.setActive(key)
  if (request.mode === 'save_stack_plan') return projects.save({ ...known, plan: request.plan })
  // What is left is a renewal. A survey leads to a new assessment, even for a project that began
  // as an idea.
  if (request.survey) return assess(context, key, request.survey as ProjectSurvey)
  // Without a survey, only a project still at the stage "idea" with its text kept can be planned
  // again.
  if (known.roadmap.stage !== 'idea' || !known.idea)
    throw new Refusal(409, 'no_survey', 'The project can only be assessed with its folder.')
  return plan(context, key, known.idea)
}

/** Keeps the roadmaps of an account: what is there in each project, and what comes next. */
export const POST = signedIn(async (call, service) => {
  const request = readJson(call, RoadmapRequest)
  const projects = openRoadmaps(service.sql, call.session.user.id)
  await change({ call, service, projects }, request)
  return json({
    store: projects.store(),
    connected: false,
    repos: [],
    ...(request.mode !== 'list' && { saved: true }),
  } satisfies RoadmapReply)
}, 4 * MEGABYTE)
