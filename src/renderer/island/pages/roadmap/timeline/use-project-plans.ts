/*
 * Keeps a live copy of the plans for the timeline and sends the user's choices back. The plans
 * arrive from the first request, from change events and from the answer to an update, and each
 * replaces the whole list. Both actions share one error text, cleared when a new attempt starts.
 */
import { useEffect, useState } from 'react'
import type { PlanStatus, ProjectPlan } from '../../../../../shared/ipc/project-plans.ts'
import { sendAsk } from '../overview/run-dispatch.ts'
import type { TimelineEntry } from './entries.ts'

/** The plans of all projects, which follow every change, and what the user does with a suggestion. */
export function useProjectPlans() {
  const [plans, setPlans] = useState<readonly ProjectPlan[]>([])
  const [error, setError] = useState('')

  useEffect(() => {
    let isCurrent = true
    const take = (next: readonly ProjectPlan[]) => isCurrent && setPlans(next)
    // Subscribes before asking for the plans, so a change in between is not missed.
    const stop = window.jarn.onProjectPlansChanged(take)
    window.jarn.projectPlans().then(take, () => {})
    return () => {
      isCurrent = false
      stop()
    }
  }, [])

  async function markStatus({ row }: TimelineEntry, status: PlanStatus, evidence?: string): Promise<void> {
    // Milestones come from the roadmap and have no row to update.
    if (!row) return
    setError('')
    const { key, ...plan } = row
    const op = { op: 'setActionStatus', key, status, ...(evidence && { evidence }) } as const
    try {
      setPlans(await window.jarn.projectPlansUpdate([{ ...plan, ops: [op] }]))
    } catch {
      setError('Could not update this activity item. Try again.')
    }
  }

  async function runWithJarn(entry: TimelineEntry): Promise<void> {
    if (!entry.tryAsk) return
    setError('')
    // The suggestion is marked as done after the ask was sent, so a failed start leaves it open to
    // try again.
    if (!(await sendAsk(entry.tryAsk, entry.tryLabel)))
      setError('Could not start this suggestion with Jarn. Try again.')
    else if (entry.status === 'open') await markStatus(entry, 'done', 'Started with Jarn')
  }

  return { plans, error, markStatus, runWithJarn }
}
