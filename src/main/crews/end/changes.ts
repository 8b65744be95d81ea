/*
 * Builds the controls for what an ended crew changed: review reads the diff, apply and undo write
 * to the project, and dismiss only stamps a time. A write settles any older interrupted write,
 * takes the writer lease, saves a `pending` intent and only then touches the project.
 * `run.changes` is the state they share. When a failure leaves the result uncertain, its `pending`
 * field stays until `settleInterrupted` can read from the project what happened.
 */
import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import type { CrewControlReply } from '../../../shared/crews/controls.ts'
import { type CrewChanges, isCrewActive } from '../../../shared/crews/crew.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { isWorkspaceConflict } from '../../tasks/contract/project-copies.ts'
import { isNothingApplied } from '../../tasks/project-copy/refusals.ts'
import { CrewChangesError } from '../contract/workspaces.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import type { CrewSaving } from '../record/crew-saving.ts'
import { type LiveCrew, shortId, writerHolder, writerLeaseOf } from '../record/live-crew.ts'

const CREW_DIFF_MAX = 200_000
const LINE_MAX = 300
const FILES_NAMED = 3
const CREW_NO_CHANGES_LINE = 'The Jarns changed no files of your project.'
const CREW_NO_WRITER_LINE = 'None of these Jarns worked on your project files, so there is nothing to apply.'
const CREW_COPY_GONE_LINE = "The Jarns' copy of this project was cleaned up. Ask again to redo the work."
const STILL_WORKING = 'The Jarns are still working. Check their changes when they finish.'
const NOT_READ = 'The changes could not be read. Try again in a moment.'
const NOT_DONE = { apply: 'Not applied', undo: 'Not undone' }
/**
 * The state that proves each action worked; `write` compares it with what the project shows after
 * a failure.
 */
const DONE = { apply: 'applied', undo: 'undone' } as const
const UNTOUCHED = 'Nothing in your project was changed.'
const MAY_BE_WRITTEN = 'Jarn will look at your project before the next try. Check it if you cannot wait.'

type Write = 'apply' | 'undo'

interface ChangesDeps extends Pick<CrewManagerDeps, 'workspaces' | 'leases' | 'redact'> {
  saving: Pick<CrewSaving, 'changed' | 'persistIntent'>
}

/** "a.ts, b.ts, c.ts and 2 more" */
const namedFiles = (files: readonly string[]): string =>
  files.slice(0, FILES_NAMED).join(', ') +
  (files.length > FILES_NAMED ? ` and ${files.length - FILES_NAMED} more` : '')

/** Whether the failed apply or undo left the project as it was. */
const isUntouched = (error: unknown): boolean =>
  isWorkspaceConflict(error) || isNothingApplied(error) || error instanceof CrewChangesError

/** Lets the user check what a crew changed, put it into the project and take it out again. */
export function createChangesControls({ workspaces, leases, redact, saving }: ChangesDeps) {
  const { changed, persistIntent } = saving

  /** Says why, and that the project is unchanged only when that is certain. */
  function changesRefusal({ record: { run } }: LiveCrew, action: Write, error: unknown): string {
    // Reads `run.changes` as it is at the time of the call, so the caller must restore or settle
    // the changes first.
    const refused = NOT_DONE[action]
    if (isWorkspaceConflict(error)) {
      // Five conflicting paths read "a.ts, b.ts, c.ts and 2 more". With no paths the string is
      // empty, and the `&&` below drops the parentheses too.
      const files = namedFiles(error.files.map(({ path }) => path))
      return `${refused}: ${run.projectName} changed in the same places since the Jarns started${files && ` (${files})`}. ${UNTOUCHED}`
    }
    // Redacts the whole message before splitting it, then keeps the first line that is not blank.
    const lines = redact(messageOf(error)).split(/\r?\n/)
    const line = stripEmDashes(lines.map((each) => each.trim()).find(Boolean) ?? '')
    // The error's own text is shown only for the kinds of error that leave the project as it was.
    if (isUntouched(error) && line) return cutCharsSafe(line, LINE_MAX)
    // A `pending` that is still set means that nobody knows yet what reached the project, so this
    // line promises nothing about it.
    if (run.changes?.pending)
      return `${refused} completely: something went wrong on the way. ${MAY_BE_WRITTEN}`
    return `${refused}: the changes do not fit ${run.projectName} as it is now. ${UNTOUCHED}`
  }

  /** Reads from the project whether an apply or undo that was cut off had its effect. */
  async function settleInterrupted(live: LiveCrew): Promise<void> {
    const { run } = live.record
    const { changes } = run
    if (isCrewActive(run) || !changes?.pending) return
    const { files, at, pending, state } = changes
    // A failed read counts as no answer: `pending` stays, and a later try can ask again.
    const settled = await workspaces.settle(live.paths, pending).catch(() => null)
    if (!settled) return
    // The state to return to when an interrupted apply had no effect: 'undone' stays 'undone'.
    // 'applied' can stand beside a pending apply when that apply followed an undo that was never
    // settled; the project has just shown otherwise, so it becomes 'unapplied'.
    const before = state === 'applied' ? 'unapplied' : state
    // `settled.applied` tells whether the changes are in the project, not whether the pending
    // action worked. For an interrupted undo, true gives 'applied' again and false gives 'undone'.
    // The new object has no `pending`, which closes the intent.
    run.changes = {
      files,
      state: settled.applied ? 'applied' : pending === 'undo' ? 'undone' : before,
      ...(at && { at }),
      ...(settled.note && { note: settled.note }),
    }
    console.log(
      `[jarn-crew] ${shortId(live)}: an interrupted ${pending} was read from the project: the changes are ${settled.applied ? 'in it' : 'not in it'}`,
    )
    changed(live)
  }

  async function review(live: LiveCrew): Promise<CrewControlReply> {
    const { run } = live.record
    try {
      const { text, files } = await workspaces.crewChangesDiff(live.paths)
      // Fills in the changes only when none are recorded, so a review cannot turn 'applied' or
      // 'undone' back into 'unapplied'.
      if (files > 0 && !run.changes) {
        run.changes = { files, state: 'unapplied' }
        run.doneCard = true
        changed(live)
      }
      return {
        ok: true,
        diff: cutCharsSafe(text, CREW_DIFF_MAX),
        ...(files === 0 && { line: CREW_NO_CHANGES_LINE }),
      }
    } catch (error) {
      return { ok: false, line: error instanceof CrewChangesError ? error.message : NOT_READ }
    }
  }

  /** The changes after the write. Undefined when there was nothing to apply. */
  async function written(
    live: LiveCrew,
    action: Write,
    writer: NonNullable<ReturnType<typeof writerHolder>>,
    before: CrewChanges | undefined,
  ): Promise<CrewChanges | undefined> {
    const { id } = live.record.run
    const at = () => new Date().toISOString()
    if (action === 'apply') {
      // Zero files gives undefined, and `write` then puts the earlier state back instead of
      // recording an empty apply.
      const { files, note } = await workspaces.crewWriterApply(live.paths, id, writer)
      return files === 0
        ? undefined
        : { files, state: 'applied', at: at(), ...(note && { note: redact(note) }) }
    }
    const { merged, note: more } = await workspaces.crewWriterUndo(live.paths, id, writer)
    const kept =
      merged.length > 0 &&
      `Took the Jarns' change out of ${namedFiles(merged)} and kept the edits you made after it.`
    const note = [kept, more].filter(Boolean).join(' ')
    // An undo reports merged files but no total, so the count from before is carried over.
    return { files: before?.files ?? 0, state: 'undone', at: at(), ...(note && { note }) }
  }

  async function write(live: LiveCrew, action: Write): Promise<CrewControlReply> {
    const { run } = live.record
    const refuse = (line: string): CrewControlReply => ({ ok: false, line })
    const writer = writerHolder(live)
    if (!writer) return refuse(CREW_NO_WRITER_LINE)
    await settleInterrupted(live)
    const before = run.changes
    // These checks hold only when the state is settled. While an older write is still uncertain,
    // both actions are let through, because the recorded state does not tell what the project
    // contains.
    if (!before?.pending) {
      if (action === 'apply' && before?.state === 'applied')
        return refuse(`These changes are already in ${run.projectName}.`)
      if (action === 'undo' && before?.state !== 'applied')
        return refuse('Only applied changes can be undone.')
    }
    // Only an apply is refused when the crew's copy is gone; an undo goes on without this check.
    if (action === 'apply' && !(await workspaces.loadCrewWorkspace(live.paths)))
      return refuse(CREW_COPY_GONE_LINE)
    const key = writerLeaseOf(run.id)
    // Taken before the `try`, so a refused lease is not released by the `finally` below.
    const lease = leases.acquire(key, writer)
    if (!lease.ok) return refuse(lease.line)

    // Puts back exactly what was there before this write, including an older `pending` or no
    // changes at all.
    const restoreChanges = () => {
      if (before) run.changes = before
      else delete run.changes
      changed(live)
    }
    try {
      // The defaults serve a crew without recorded changes; `before` overrides them, and the new
      // `pending` overrides any older one.
      run.changes = { files: 0, state: 'unapplied', ...before, pending: action }
      // The intent has to be saved before the project is touched. Otherwise an application that
      // dies in the middle of the write would leave no sign that there is something to settle.
      if (!persistIntent(live)) {
        restoreChanges()
        return refuse(
          `${NOT_DONE[action]}: Jarn could not save its own record first, so it left your project alone.`,
        )
      }
      const changes = await written(live, action, writer, before)
      if (!changes) {
        restoreChanges()
        return refuse(CREW_NO_CHANGES_LINE)
      }
      run.changes = changes
      run.doneCard = true
      changed(live)
      return { ok: true }
    } catch (error) {
      if (isUntouched(error)) restoreChanges()
      else {
        // The project tells what happened, now or at a later try. Until then the saved intent stays.
        changed(live)
        await settleInterrupted(live)
        // The write can throw after it has had its full effect. When the project shows the wanted
        // state, the user gets a success.
        if (!run.changes?.pending && run.changes?.state === DONE[action]) return { ok: true }
      }
      return refuse(changesRefusal(live, action, error))
    } finally {
      leases.release(key, writer)
    }
  }

  return {
    settleInterrupted,

    /** Call it on the crew's queue. */
    async changesControl(live: LiveCrew, action: Write | 'review' | 'dismiss'): Promise<CrewControlReply> {
      const { run } = live.record
      // Covers all four actions, so a crew that is still active cannot even be dismissed.
      if (isCrewActive(run)) return { ok: false, line: STILL_WORKING }
      if (action === 'review') return review(live)
      if (action !== 'dismiss') return write(live, action)
      run.dismissedAt = new Date().toISOString()
      changed(live)
      return { ok: true }
    },
  }
}
