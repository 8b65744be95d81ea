/*
 * Ends a crew whose workers have settled. It places the finished files, asks the lead for an
 * answer, tidies that answer, tears the crew down, counts what is left to look at and sets the
 * final status last. The steps pass their results on through the live record, so their order
 * matters. A crew that was stopped before any worker had a task takes another path.
 */
import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import type { CrewStatus } from '../../../shared/crews/crew.ts'
import { spokenOutcomeOf } from '../../../shared/speech/tasks/spoken-outcome.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import type { LeadTurn } from '../plan/lead-turn.ts'
import { type LiveCrew, specOf } from '../record/live-crew.ts'
import { crewCost } from '../schedule/crew-budget.ts'
import { missingOf, plainOutcome, synthesisMessage } from './synthesis-message.ts'
import { tidyCrewOutcome } from './tidy-outcome.ts'

const SPOKEN_MAX = 260

interface SynthesisDeps extends Pick<CrewManagerDeps, 'workspaces' | 'redact'> {
  leadTurn: LeadTurn
  teardown(live: LiveCrew): Promise<void>
  endStoppedBeforeStart(live: LiveCrew): Promise<void>
  changed(live: LiveCrew): void
  isDisposed(): boolean
}

/**
 * Completed workers alone are not enough: if two of two completed but one owes x.md, the crew is
 * 'partial'. With none completed it is 'canceled' after the user's own stop and 'failed'
 * otherwise, also when Jarn stopped it for a reason. An empty list of workers counts as
 * 'completed', since zero of zero are done.
 */
function finalStatus(live: LiveCrew): CrewStatus {
  const { run, stopped, stopReason } = live.record
  const done = run.workers.filter(({ state }) => state === 'completed')
  const isComplete =
    done.length === run.workers.length && done.every((worker) => missingOf(live, worker).length === 0)
  if (isComplete) return 'completed'
  if (done.length > 0) return 'partial'
  // The user need not be told of their own stop.
  return stopped && !stopReason ? 'canceled' : 'failed'
}

/** Returns the function that ends a crew whose workers have all settled, with one answer. */
export function createSynthesis(deps: SynthesisDeps) {
  const { leadTurn, workspaces, redact, changed } = deps

  // Does not throw: a failed turn gives an empty string, and the caller then uses the plain
  // outcome.
  async function leadAnswer(live: LiveCrew): Promise<string> {
    const { id } = live.record.run
    try {
      const content = await leadTurn(live, [{ role: 'user', content: synthesisMessage(live) }], {
        role: 'lead_synthesis',
        crewId: id,
      })
      // Only text blocks count; a reply without any also ends up as an empty string.
      return content
        .flatMap(({ type, text }) => (type === 'text' && typeof text === 'string' ? [text] : []))
        .join('\n')
        .trim()
    } catch (error) {
      console.warn('[jarn-crew] synthesis turn failed; reporting the parts as they are:', messageOf(error))
      return ''
    }
  }

  /** Puts the files of the workers that have finished into the project's copy, among the writer's changes. */
  async function placeFiles(live: LiveCrew): Promise<void> {
    // Files that could not be placed are noted in the worker's report. This has to happen before
    // the lead's turn, because the lead reads the reports.
    const { run, reports } = live.record
    for (const { id } of run.workers.filter(({ state }) => state === 'completed')) {
      const { places = [] } = specOf(live, id) ?? {}
      const failed = places.length > 0 ? await workspaces.placeArtifacts(live.paths, id, places) : []
      if (failed.length > 0)
        reports[id] =
          `${reports[id] ?? ''}\nNot in the project, because they could not be put there: ${failed.join(', ')}.`
    }
  }

  /** Finds out whether the crew left something to look at. */
  async function recordLeftovers(live: LiveCrew): Promise<void> {
    const { run } = live.record
    // Without a workspace there is no diff to take. A failed count is only logged, so the crew
    // still ends.
    if (run.workspacePath) {
      try {
        const { files } = await workspaces.crewChangesDiff(live.paths)
        if (files > 0) run.changes = { files, state: 'unapplied' }
      } catch (error) {
        console.warn("[jarn-crew] the crew's changes could not be counted:", messageOf(error))
      }
    }
    // The card is shown for recorded changes, for any artifact or for a failed worker.
    run.doneCard =
      run.changes !== undefined ||
      run.workers.some(({ artifacts, state }) => artifacts.length > 0 || state === 'failed')
  }

  return async function synthesize(live: LiveCrew): Promise<void> {
    const { run, stopped, stopReason } = live.record
    if (stopped && !run.workers.some(({ taskId }) => taskId)) return deps.endStoppedBeforeStart(live)
    run.status = 'synthesizing'
    // Announces the new status before the slow steps begin.
    changed(live)
    await placeFiles(live)
    const answer = await leadAnswer(live)
    // The next start of the application takes the turn again.
    if (deps.isDisposed()) return
    // The stop reason goes in front of the plain outcome only; the lead has already received it in
    // its prompt.
    const text = stripEmDashes(redact(answer || plainOutcome(run, stopReason)))
    run.outcome = tidyCrewOutcome(text)
    run.spokenOutcome = stripEmDashes(spokenOutcomeOf(run.outcome, SPOKEN_MAX))
    await deps.teardown(live)
    await recordLeftovers(live)
    run.costUsd = crewCost(run)
    // Set after the last await, so nobody sees a final status while the outcome, changes or cost
    // are still missing.
    run.status = finalStatus(live)
    changed(live)
  }
}
