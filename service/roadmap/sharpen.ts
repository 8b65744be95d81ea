import { z } from 'zod'
import type { ProjectSurvey } from '../../src/shared/backend/protocol/roadmap.ts'
import { PHASE_IDS } from '../../src/shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapPhase } from '../../src/shared/roadmap/roadmap.ts'
import { cutCharsSafe } from '../../src/shared/util/cut-text.ts'
import { oneLine } from '../../src/shared/util/one-line.ts'
import { escapeRegExp } from '../../src/shared/util/phrase-pattern.ts'
import type { Call, Service } from '../http/endpoint.ts'
import { finished } from '../http/streamed-reply.ts'
import { untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { ROADMAP_PROMPT } from '../prompts/roadmap.ts'
import { phaseOf } from './assess.ts'

const Sharpened = z
  .object({
    summary: z.string(),
    nature: z.enum([
      'internal_tool',
      'marketing_site',
      'api_backend',
      'library_cli',
      'mobile_app',
      'consumer_product',
    ]),
    phases: z.array(
      z.object({
        id: z.enum(PHASE_IDS),
        evidence: z.array(z.string()),
        steps: z.array(
          z.object({ title: z.string(), detail: z.string(), ask: z.string(), is_done: z.boolean() }),
        ),
      }),
    ),
  })
  .meta({ title: 'project_roadmap' })
type Sharpened = z.output<typeof Sharpened>
const format = outputFormat(Sharpened)

const FILES_SHOWN = 600
const STEPS_MAX = 4
/**
 * An address, or a path outside the project. The ask runs as the user's own words, and the files of a copied project
 * can make the model write one that they never wanted.
 */
const OUTSIDE = /https?:|[^\s`'"(]@\S|(?:^|\s)[~/]/
const EVIDENCE_MAX = 4

/** Matches the name, but not as a part of another path or word. */
const namePattern = (name: string) => new RegExp(`(?<![\\w@./-])${escapeRegExp(name)}(?![\\w@/-])`)

/** Keeps only findings that name a file or package of the project, and takes nothing as done without one. */
function phaseFrom(
  { id, evidence, steps }: Sharpened['phases'][number],
  known: readonly string[],
  at: string,
): RoadmapPhase | null {
  const proven = evidence
    .map((line) => oneLine(line, 200))
    .filter((line) => known.some((name) => line.includes(name) && namePattern(name).test(line)))
    .slice(0, EVIDENCE_MAX)
  const rules = steps.slice(0, STEPS_MAX).map(({ title, detail, ask, is_done }) => ({
    title: oneLine(title, 80),
    detail: oneLine(detail, 200),
    ask: oneLine(ask, 900),
    found: is_done ? proven : [],
  }))
  if (rules.length === 0 || rules.some(({ title, ask }) => !title || !ask || OUTSIDE.test(ask))) return null
  return { ...phaseOf(id, rules, at), evidence: proven }
}

export function applySharpened(
  draft: ProjectRoadmap,
  { summary, nature, phases }: Sharpened,
  survey: ProjectSurvey | undefined,
): ProjectRoadmap {
  const known = [...(survey?.files ?? []), ...(survey?.packages ?? [])]
  const changed = new Map(
    phases.flatMap((phase) => {
      const read = phaseFrom(phase, known, draft.generated_at)
      return read ? [[phase.id, read] as const] : []
    }),
  )
  return {
    ...draft,
    project_summary: oneLine(summary, 300) || draft.project_summary,
    nature,
    phases: draft.phases.map((phase) => changed.get(phase.id) ?? phase),
  }
}

/** The folder's path is left out: it often has the user's name. */
const shownOf = ({ folder, ...survey }: ProjectSurvey) => ({
  ...survey,
  files: survey.files.slice(0, FILES_SHOWN),
  readme: cutCharsSafe(survey.readme, 3000),
})

/** Lets the model correct an assessment by rules. Without a model, or when it fails, the draft stands. */
export async function sharpen(
  call: Call,
  service: Service,
  draft: ProjectRoadmap,
  source: { survey?: ProjectSurvey; idea?: string },
): Promise<ProjectRoadmap> {
  if (!service.settings.model) return draft
  const { survey, idea } = source
  const { project_summary, nature, stack, stage, phases } = draft
  try {
    const { value } = await finished(
      writeStructured(openModel(call, service, { tier: 'balanced', thinking: 'as needed' }), {
        system: [ROADMAP_PROMPT],
        messages: [
          {
            role: 'user',
            content: [
              ...(survey ? [untrusted('survey', shownOf(survey))] : []),
              ...(idea ? [untrusted('idea', idea)] : []),
              untrusted('draft', { summary: project_summary, nature, stack, stage, phases }),
            ],
          },
        ],
        format,
        maxTokens: 12_000,
        read: readWith(Sharpened),
      }),
    )
    return applySharpened(draft, value, survey)
  } catch (error) {
    if (call.signal.aborted) throw error
    service.settings.log(`the roadmap stays as the rules made it: ${error}`)
    return draft
  }
}
