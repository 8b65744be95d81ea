/*
 * Turns a repository report into the list of issues that the user reads, each with a code, a
 * severity and a message. It works in two stages: a state that makes the rest of the report
 * meaningless gives one blocker alone, and otherwise the rules run over the report and add their
 * issues side by side. The rules are pure functions of the report, so they share no state and run
 * no git.
 */
import { countOf } from '../../../shared/util/words.ts'
import type { RepoIssue, RepoReport } from './report.ts'

/**
 * Gives false when the rule has nothing to say, which `issuesOf` then drops.
 */
type Rule = (report: RepoReport) => RepoIssue | false

/**
 * Takes any value as the condition and looks only at whether it is truthy, so a rule can pass a
 * count, a text or a flag: 0, an empty text, null and undefined all mean no issue. The message is
 * built before this check, so its template must not throw on a report to which the rule doesn't
 * apply.
 */
const issue = (
  applies: unknown,
  code: string,
  severity: RepoIssue['severity'],
  message: string,
): RepoIssue | false => (applies ? { code, severity, message } : false)

/**
 * The order here is the order of the result, as nothing sorts by severity later. Several rules can
 * apply at once: a branch with `behind` 2 and `ahead` 1 gets "behind" first and then "ahead".
 */
const RULES: readonly Rule[] = [
  ({ conflictFiles: { length } }) =>
    issue(
      length,
      'conflict',
      'blocker',
      `${countOf(length, 'file')} ${length === 1 ? 'has' : 'have'} conflict markers in ${length === 1 ? 'it' : 'them'} (the lines with <<<<<<< and >>>>>>>). Your site will not run until these are cleaned up. Nothing is lost, and I can resolve them for you.`,
    ),
  ({ inProgress }) =>
    issue(
      inProgress,
      'in-progress',
      'warn',
      `A ${inProgress} is half finished, which is why things look broken. We can either finish it or safely back out to where you were.`,
    ),
  ({ unborn }) =>
    issue(
      unborn,
      'unborn',
      'warn',
      'Git is set up here but nothing has been saved yet, so there is no history to go back to. I can make your first save.',
    ),
  ({ detachedHead }) =>
    issue(
      detachedHead,
      'detached',
      'warn',
      'You are in a detached state, which means new work here is easy to lose. I can move you back onto a branch safely first.',
    ),
  ({ hasRemote }) =>
    issue(
      !hasRemote,
      'no-remote',
      'warn',
      'Your work is on this computer only. Nothing has been uploaded to GitHub yet, so there is no online backup.',
    ),
  ({ hasRemote, unborn, detachedHead, upstream }) =>
    issue(
      hasRemote && !unborn && !detachedHead && !upstream,
      'no-upstream',
      'warn',
      'This branch is not linked to GitHub yet, so a plain push does not know where to go. I can link it in one step.',
    ),
  ({ behind }) =>
    issue(
      behind,
      'behind',
      'warn',
      `GitHub has ${countOf(behind, 'change')} you do not have yet. It is safest to pull those in before you push.`,
    ),
  ({ ahead }) =>
    issue(
      ahead,
      'ahead',
      'info',
      `You have ${countOf(ahead, 'change')} saved here that ${ahead === 1 ? 'is' : 'are'} not on GitHub yet.`,
    ),
  ({ trackedSecrets: [file] }) =>
    issue(
      file,
      'tracked-secret',
      'warn',
      `A secret file (${file}) is being tracked by git, which can leak your keys if you push. I can stop tracking it. If it has already been pushed, you should also rotate that key.`,
    ),
  ({ riskySetting }) =>
    issue(
      riskySetting,
      'risky-settings',
      'warn',
      `This repository's own settings make git start another program (${riskySetting}), so I did not look for unsaved changes and will not save here until that setting is gone.`,
    ),
  ({ stagedCount, dirtyCount, untrackedCount, conflictFiles, inProgress }) => {
    // With 2 staged, 1 dirty and 3 untracked this is 6. The issue stays out during a conflict or a
    // half-finished operation, where an offer to save would come too early.
    const count = stagedCount + dirtyCount + untrackedCount
    return issue(
      count && conflictFiles.length === 0 && !inProgress,
      'uncommitted',
      'info',
      `You have unsaved changes in ${countOf(count, 'file')}. I can save them for you whenever you are ready.`,
    )
  },
  ({ missingGitignore }) =>
    issue(
      missingGitignore,
      'no-gitignore',
      'info',
      'There is no .gitignore here, so things like node_modules or your .env could get saved by accident. I can add a safe one.',
    ),
]

/** Explains a report to someone who does not know git. */
export function issuesOf(report: RepoReport): RepoIssue[] {
  const { gitInstalled, isRepo, unreadable } = report
  // The first match wins, so the order matters: without git, the user hears about the install and
  // not about a missing repository. `unreadable` is both the condition and the message.
  const only =
    issue(
      !gitInstalled,
      'git-missing',
      'blocker',
      'Git is not installed on this Mac yet, so I cannot save or read your version history until we install it. On a Mac this is a one time setup.',
    ) ||
    issue(unreadable, 'unreadable', 'blocker', unreadable) ||
    issue(
      !isRepo,
      'no-git',
      'blocker',
      'This folder is not being tracked by git yet, so none of your work is saved to a history you can go back to. I can start that for you safely.',
    )
  // `flatMap` flattens the empty array away, so a rule that gave false leaves no gap in the list.
  return only ? [only] : RULES.flatMap((rule) => rule(report) || [])
}
