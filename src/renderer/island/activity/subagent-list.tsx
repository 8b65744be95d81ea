/*
 * Shows subagents as a compact list with a status mark, name, elapsed time, current step and
 * progress bar. `subagentItem` turns a subagent of a session into the neutral `SubagentItem`, and
 * `SubagentList` draws such items without knowing where they came from.
 */
import type { ComponentProps } from 'react'
import type { AgentSubagent } from '../../../shared/coding/live-work.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { classNames } from '../../shared/class-names.ts'
import text from '../controls/text.module.css'
import { Mark, ProgressBar } from '../tiles/agent-plan.tsx'
import styles from './activity.module.css'
import { friendlyStep } from './steps.ts'

/**
 * `subagentItem` leaves `model` and `progress` unset; the list simply shows less when they are
 * missing.
 */
export interface SubagentItem {
  id: string
  name: string
  model?: string
  elapsed?: string
  detail?: string
  /** From 0 to 100. */
  progress?: number
  done: boolean
}

export function subagentItem({
  agentId,
  label,
  state,
  currentTool,
  startedAt,
  updatedAt,
}: AgentSubagent): SubagentItem {
  // Measured up to the last update and not to now, so the time stands still between updates. An
  // update stamped before the start counts as 0. 59 seconds reads "59s" and 150 reads "2m"; a
  // `startedAt` of 0 shows no time.
  const seconds = Math.max(0, Math.round((updatedAt - startedAt) / 1000))
  const done = state === 'done'
  return {
    id: agentId,
    name: label,
    done,
    detail: done ? undefined : friendlyStep(currentTool, 'present'),
    elapsed: startedAt ? (seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m`) : undefined,
  }
}

/**
 * A done item gets a full bar whatever its `progress` says. Otherwise a given value is held within
 * 0 to 100, so 130 draws as 100.
 */
export function SubagentList({
  agents,
  className,
  ...list
}: { agents: SubagentItem[] } & ComponentProps<'ul'>) {
  return (
    <ul className={classNames(styles.subagents, className)} data-slot="subagent-list" {...list}>
      {agents.map(({ id, name, model, elapsed, detail, progress, done }) => (
        <li key={id} title={detail || name}>
          <Mark status={done ? 'done' : 'running'} />
          <span className={text.oneLine}>{name}</span>
          <code>{[model, elapsed].filter(Boolean).join(' ')}</code>
          {detail && <small className={text.oneLine}>{detail}</small>}
          <ProgressBar aria-label={name} percent={done ? 100 : progress && clamp(progress, 0, 100)} />
        </li>
      ))}
    </ul>
  )
}
