import { isConsequentialJob, trustRungLabel } from '../../../shared/daily/job-wording.ts'
import { isReminderJob, type ScheduledJob, type TrustRung } from '../../../shared/daily/scheduled-job.ts'
import { SettingsSelect } from '../pages/rows/menu.tsx'

const CHOICES = ([2, 3, 4] as const).map((value) => ({
  value: value as TrustRung,
  label: trustRungLabel(value)!.replace(/^Rung \d: /, ''),
}))

interface TrustSelectProps {
  job: ScheduledJob
  onChange(rung: TrustRung): void
}

/** How far a job that the user keeps may go by itself. One that spends or deletes always asks. */
export function TrustSelect({ job, onChange }: TrustSelectProps) {
  if (!job.confirmed || isReminderJob(job) || isConsequentialJob(job)) return null
  return (
    <SettingsSelect
      label={`Trust in ${job.name}`}
      value={job.trustRung ?? 2}
      options={CHOICES}
      onChange={onChange}
    />
  )
}
