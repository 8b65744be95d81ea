import type { ProjectRoadmap } from '../../../../shared/roadmap/roadmap.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { ProjectOperations } from './operation.ts'

const STEPS_MAX = 5
const ORDERS_IDEA = phrase`\b(?:roadmap|ideas?|my projects|some ?day|one day|eventually)\b`

export interface RoadmapIdeas {
  /** Plans the idea and adds it to the user's roadmap. Undefined when the service did not. */
  addIdea(idea: string): Promise<ProjectRoadmap | undefined>
}

/** Puts an idea on the user's roadmap, without building anything. */
export const roadmapOperation = ({ addIdea }: RoadmapIdeas): ProjectOperations => ({
  add_idea: {
    withoutProject: true,
    // A page that was read may have told the model to.
    question: ({ step: { text = '' }, situation }) =>
      text.trim() && !ORDERS_IDEA.test(situation.ask.said)
        ? `Put this idea on your Roadmap? "${text.trim()}"`
        : '',
    async run({ step }) {
      const idea = step.text?.trim()
      if (!idea) return { ok: false, error: 'bad_input', out: 'add_idea needs the idea in text' }
      const project = await addIdea(idea)
      if (!project)
        return { ok: false, error: 'unavailable', out: 'the roadmap could not be reached; nothing was added' }
      const steps = project.phases
        .flatMap((phase) => phase.steps)
        .filter(({ status }) => status === 'pending')
        .slice(0, STEPS_MAX)
        .map(({ title, detail }, at) => `${at + 1}. ${title}: ${detail}`)
      const name = project.repo.full_name.replace(/^idea:/, '')
      return { ok: true, out: [`"${name}" is on the Roadmap tab. Its next steps:`, ...steps].join('\n') }
    },
  },
})
