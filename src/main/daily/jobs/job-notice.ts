import type { ActionTag } from '../../../shared/daily/operations.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { NotifyRequest } from '../notifications/router.ts'

/** What the user is told of a job. */
export interface JobNotice {
  type: 'job-trial' | 'job-file-action' | 'job-result' | 'job-failed' | 'job-paused' | 'job-reminder'
  jobId: string
  urgency?: 'low' | 'normal'
  title: string
  body: string
  /** One sentence on why the user is told. */
  why?: string
  actionTag?: ActionTag
  /** What the user may answer. */
  replies?: string[]
}

export const shortId = ({ id }: Pick<ScheduledJob, 'id'>): string => id.slice(0, 8)

/** A reminder is also said. Everything else is only shown. */
export function jobNotice({
  type,
  jobId,
  urgency,
  title,
  body,
  why,
  actionTag,
  replies,
}: JobNotice): NotifyRequest {
  // Without the body, which may quote the user's mail.
  console.log(`[jarn-jobs] notice ${type} ${shortId({ id: jobId })}`)
  const isReminder = type === 'job-reminder'
  return {
    kind: isReminder ? 'reminder' : 'job',
    title,
    body,
    urgency: isReminder ? 'high' : (urgency ?? 'normal'),
    speak: isReminder,
    key: `${jobId}:${type}`,
    ...presentFields({ why, actionTag, replies }),
  }
}
