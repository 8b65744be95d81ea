/*
 * Turns the state of a background task into the sentences on its card. Each helper covers one
 * topic and yields nothing when the topic does not apply. backgroundTaskCardLines puts the results
 * in a fixed order and drops the blanks.
 */
import type { SpokenTask } from './spoken-task.ts'

const MAX_LISTED = 3

/**
 * Units are decimal, and small files are raised to 1 MB: 200,000 bytes would otherwise round to "0
 * MB".
 */
const sizeOf = (bytes: number) =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.max(1, Math.round(bytes / 1e6))} MB`

/**
 * An empty reason also falls back to the general text. Any other provider, or no runner, gives no
 * line.
 */
function runnerLine({ runner, model }: SpokenTask): string | undefined {
  if (runner?.provider === 'local')
    return `Running locally: ${runner.reason || 'the cloud agent service is not available for this task'}.`
  if (runner?.provider === 'managed')
    return `Running on Claude's managed agent service${model ? ` (${model})` : ''}.`
  return undefined
}

/**
 * A command may still be set after the task has moved on, so the status must also say that it is
 * waiting.
 */
function heldLine({ status, heldCommand: held }: SpokenTask): string | undefined {
  if (!held || status !== 'waiting_for_input') return undefined
  return held.host
    ? `Waiting for your okay to look around on ${held.host} over ssh, starting with ${held.command}.`
    : `Waiting for your okay to run ${held.command}${held.reason ? `: it ${held.reason}` : ''}.`
}

/**
 * The stop is mentioned only while the task is paused or waiting for input, when continuing is up
 * to the user.
 */
function budgetLine({ status, budgetStop }: SpokenTask): string | undefined {
  if (!budgetStop || (status !== 'paused' && status !== 'waiting_for_input')) return undefined
  return `${budgetStop.kind === 'paused' ? 'Paused at' : 'Close to'} its spending safety net. Continue to keep going.`
}

function workspaceLines({ workspaceContract }: SpokenTask) {
  if (!workspaceContract) return []
  const { kind, includesUncommitted, skipped = [], note, dependencies } = workspaceContract
  const listed = skipped.slice(0, MAX_LISTED).map(({ path, bytes }) => `${path} (${sizeOf(bytes)})`)
  // With five skipped files, three are listed and the line ends in "and 2 more".
  const more = skipped.length - listed.length
  return [
    kind === 'git'
      ? `Works on a private copy of your project at its current commit${includesUncommitted ? ' with your uncommitted changes' : ''}. Your project changes only when you apply the result.`
      : 'Works on a private copy of your folder. Your folder changes only when you apply the result.',
    listed.length > 0 && `Not copied: ${listed.join(', ')}${more > 0 ? ` and ${more} more` : ''}.`,
    note,
    dependencies === 'linked' && 'Uses your installed dependencies (node_modules).',
    dependencies === 'missing' &&
      'Dependencies are not installed; the task installs them in its copy if it needs them.',
  ]
}

/** Returns the status lines of a task's card. */
export function backgroundTaskCardLines(task: SpokenTask): string[] {
  // Without a conflict the whole chain gives undefined, and the empty list then suppresses the
  // line below.
  const conflicts = task.applyConflict?.files.slice(0, MAX_LISTED).map(({ path }) => path) ?? []
  // Entries may be false, undefined or an empty string; the final flatMap removes them all, so
  // helpers need not filter their own.
  return [
    task.status === 'running' && task.activity,
    runnerLine(task),
    heldLine(task),
    budgetLine(task),
    ...workspaceLines(task),
    conflicts.length > 0 &&
      `Not applied: you changed the same lines in ${conflicts.join(', ')} while the task ran.`,
    task.workspacePruned &&
      'The private copy was cleaned up to save disk space; the changes are kept as a patch.',
    task.baseNote,
    task.applyNote,
  ].flatMap((line) => line || [])
}
