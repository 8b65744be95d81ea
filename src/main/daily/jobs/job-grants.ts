import { randomUUID } from 'node:crypto'
import { isConsequentialJob } from '../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import {
  isStandingGrantAllowed,
  type ProposedGrant,
  type StandingGrant,
} from '../../../shared/loop/standing-grant.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { wholeWords } from '../../../shared/util/phrase-pattern.ts'
import {
  classifyStandingEffect,
  foldGrantValue,
  inspectWriteArgsForStanding,
} from '../../safety/gate/services/standing-approval.ts'

const MAX_GRANTS = 20
const MAX_DESTINATION_CHARS = 200
/** The user allows the write for this job, however quietly it runs. */
const HIGHEST_RUNG = 4

/** What a run of a job has written to a connected service. */
export interface ServiceWrite {
  service: string
  /** The tool's name as the model sees it. */
  tool: string
  args: JsonObject
}

export type JobGrant = Omit<ProposedGrant, 'classId'> & {
  classId?: string
  /** "read" for a destination that only stands in what the run has read. */
  destinationFrom?: string
}

/**
 * Returns the approval that the user could give after the write, or null when each such write needs their yes. The job's
 * own words must name the destination: one that a run has read may be somebody else's choice.
 */
export function grantForWrite(
  job: ScheduledJob,
  { service, tool, args }: ServiceWrite,
): ProposedGrant | null {
  const effect = classifyStandingEffect(service, tool)
  const { hasSecret, destinations } = inspectWriteArgsForStanding(args)
  const [destination] = destinations
  if (!effect || hasSecret || !destination || destinations.length > 1) return null
  const isNamed = !job.isPlanned && wholeWords(destination).test(foldGrantValue(job.ask))
  if (!isNamed || isConsequentialJob(job)) return null
  const isGranted = job.standingGrants?.some(
    (grant) => grant.effect === effect && grant.destination === destination,
  )
  return isGranted
    ? null
    : { classId: `job:${job.id}`, effect, destination, channel: 'service', maxRung: HIGHEST_RUNG }
}

/** Adds the approval to the job and returns it. Throws, with a message for the user, when it is refused. */
export function addGrant(job: ScheduledJob, grant: JobGrant): StandingGrant {
  if (!isStandingGrantAllowed(grant))
    throw new Error('Money, delete, and read-derived destinations cannot receive a standing approval.')
  if (isConsequentialJob(job))
    throw new Error('Jobs involving money or deletion cannot receive a standing approval.')
  const { classId = `job:${job.id}`, effect, channel, maxRung } = grant
  const destination = oneLine(grant.destination ?? '', MAX_DESTINATION_CHARS) || undefined
  const known = job.standingGrants?.find(
    (each) =>
      !each.revokedAt &&
      each.classId === classId &&
      each.effect === effect &&
      each.destination === destination &&
      each.channel === channel,
  )
  if (known) {
    known.maxRung = maxRung
    return known
  }
  const added: StandingGrant = {
    id: randomUUID(),
    classId,
    effect,
    maxRung,
    grantedAt: new Date().toISOString(),
    ...(destination && { destination }),
    ...(channel && { channel }),
  }
  job.standingGrants = [...(job.standingGrants ?? []), added].slice(-MAX_GRANTS)
  return added
}
