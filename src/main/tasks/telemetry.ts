import type { EventProperties } from '../../shared/analytics/events.ts'
import { isFinished } from '../../shared/tasks/states.ts'
import type { BackgroundTask, TaskRunner } from '../../shared/tasks/task.ts'
import { attempt } from '../../shared/util/attempt.ts'

const TRIGGERS = new Set(
  'launcher delegate offer job crew setup_steps window_handoff explicit handoff_phrase cli github_search remote_machine repo_request'.split(
    ' ',
  ),
)
/** A task that is clearly older than this run of the application was counted by an earlier one. */
const CLOCK_SLACK_MS = 1000

/** The service's codes for not taking a task, without what may be specific to one account. */
const REASONS: [pattern: RegExp, token: string][] = [
  [/^rollout$/, 'rollout'],
  [/^not_configured$/, 'not_configured'],
  [/^agents_not_synced$/, 'updating'],
  [/^watermark$/, 'at_limit'],
  [/^provider_429$/, 'busy'],
  [/^provider_5\d\d$/, 'trouble'],
]

/** Reports to product analytics when a background task has started and when it has ended, once each. */
export function createBackgroundTelemetry(
  track: (event: string, properties: EventProperties) => void,
  now: () => number = Date.now,
) {
  const since = now()
  const started = new Set<string>()
  const ended = new Set<string>()
  const reasons = new Map<string, string>()
  const runners = new Map<string, TaskRunner['provider']>()

  function report(task: BackgroundTask): void {
    const { id, kind, runner, status, outcome, usage } = task
    if (started.has(id) && ended.has(id)) return
    const createdAt = Date.parse(task.createdAt)
    if (!(createdAt >= since - CLOCK_SLACK_MS)) {
      started.add(id)
      ended.add(id)
      return
    }
    const hasEnded = isFinished(task)
    const provider = runner?.provider ?? runners.get(id) ?? (hasEnded ? 'none' : undefined)
    const common = {
      trigger: TRIGGERS.has(task.trigger ?? '') ? task.trigger : 'unknown',
      provider,
      kind,
      surface: task.surface ?? 'project',
    }
    if (provider && !started.has(id)) {
      started.add(id)
      const reason = provider === 'local' && reasons.get(id)
      track('background_task_started', { ...common, ...(reason && { fallback_reason: reason }) })
    }
    if (!hasEnded || !started.has(id)) return
    ended.add(id)
    reasons.delete(id)
    runners.delete(id)
    const cost = usage?.costUsd ?? Number.NaN
    track('background_task_ended', {
      ...common,
      outcome: status,
      ...(outcome && { result: outcome }),
      duration_ms: Math.max(0, now() - createdAt),
      ...(cost >= 0 && Number.isFinite(cost) && { cost_cents: Math.round(cost * 100) }),
    })
  }

  return {
    /** `code` is the service's own reason for not taking the task. */
    onProvider(id: string, provider: TaskRunner['provider'], code = ''): void {
      runners.set(id, provider)
      const token = REASONS.find(([pattern]) => pattern.test(code))?.[1]
      if (provider === 'local' && token) reasons.set(id, token)
    },

    onTasks(tasks: readonly BackgroundTask[]): void {
      for (const task of tasks) attempt(() => report(task))
    },
  }
}
