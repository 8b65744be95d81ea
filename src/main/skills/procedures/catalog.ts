import { z } from 'zod'
import { PROJECT_CAPABILITY, type SkillCapability } from './capability.ts'
import { PROCEDURES, type Procedure } from './procedures.ts'

/** Raise it with every change of a procedure: a task that was prepared with an older one is refused. */
const VERSION = '2026-10-04.1'
const VERIFICATION =
  'Reproduce the reported symptom, run the relevant check after the change, and inspect the real result. A patch or successful build alone does not verify the original symptom.'
const RECOVERY =
  'Preserve the goal and evidence. Inspect current state before retrying any interrupted action; never assume a missing result means the action failed.'

export interface CatalogSkill extends Procedure {
  version: string
  capability: SkillCapability
}

/** The skills that a task was told to follow. */
export interface SkillSelection {
  project: string
  skills: { id: string; version: string }[]
}

const Selection = z.object({
  project: z
    .string()
    .max(4096)
    .refine((text) => text.trim() !== ''),
  skills: z
    .array(
      z.object({
        id: z.string().regex(/^[a-z\d-]{1,80}$/),
        version: z.string().regex(/^[a-z\d.-]{1,80}$/i),
      }),
    )
    .max(12),
})

export function skillById(id: string): CatalogSkill | undefined {
  const procedure = PROCEDURES.find((each) => each.id === id)
  return procedure && { ...procedure, version: VERSION, capability: PROJECT_CAPABILITY }
}

/** Returns undefined when nothing was selected, and throws for anything that is no selection. */
export function validatedSkillSelection(value: unknown): SkillSelection | undefined {
  if (value === undefined || value === null) return undefined
  const { data } = Selection.safeParse(value)
  if (!data) throw new Error('Invalid task skill selection.')
  return data
}

const textOf = ({ name, steps, proof, readOnly }: Procedure): string =>
  [
    `How an expert does this kind of work (${name}):`,
    ...steps.map((step, index) => `${index + 1}. ${step}`),
    `It is done when: ${proof} ${readOnly ? 'Change no file.' : VERIFICATION}`,
    RECOVERY,
  ].join('\n')

/** What a worker is told of the procedures that were selected, or else of the one that fits its goal. */
export function procedureNote(goal: string, selected: readonly { id: string }[] = []): string {
  const chosen = selected.flatMap(({ id }) => skillById(id) ?? [])
  const fitting = PROCEDURES.filter(({ fits }) => fits.test(goal)).slice(0, 1)
  const procedures = chosen.length > 0 ? chosen : fitting
  return procedures.map((procedure) => `\n\n${textOf(procedure)}`).join('')
}
