/*
 * Checks a value of unknown shape and returns it as a typed crew link, or throws one fixed error
 * that does not say which field failed.
 */
import { z } from 'zod'
import { CREW_ROLES, CREW_SURFACES, type TaskCrewLink } from './task.ts'

export const CREW_ID_RE = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/
/** A worker's id also names its folder, so it can't be "." or "..". */
export const CREW_WORKER_ID_RE = /^[A-Za-z\d][\w-]{0,39}$/
export const CREW_LABEL_MAX = 24

/**
 * A label of spaces fails, and unknown keys are dropped from the result.
 */
const CrewLink: z.ZodType<TaskCrewLink> = z.object({
  crewId: z.string().regex(CREW_ID_RE),
  workerId: z.string().regex(CREW_WORKER_ID_RE),
  label: z.string().max(CREW_LABEL_MAX).regex(/\S/),
  role: z.enum(CREW_ROLES),
  surfaces: z.array(z.enum(CREW_SURFACES)),
})

export function crewLinkOf(value: unknown): TaskCrewLink {
  const { data } = CrewLink.safeParse(value)
  if (!data) throw new Error('Invalid crew worker.')
  return data
}
