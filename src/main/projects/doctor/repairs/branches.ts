/*
 * Holds the repairs that move work onto a branch or back out of a half-finished operation. Each
 * one refuses first if its precondition fails, then takes a safety point, then runs a single git
 * command and turns its error into a failed outcome that still carries the backup. The two that
 * create a branch go on without a safety point, but the abort insists on one.
 */
import { isObjectId, snapshotBefore } from '../safety-points.ts'
import { failed, isRefName, optionalSafetyPoint, type Repair, refused, timeStamp } from './repair.ts'

/** Puts the commits of a detached HEAD onto a branch. */
export const fixDetached: Repair = async (context) => {
  if (!context.before.detachedHead)
    return refused('You are already on a branch, so there is nothing to rescue.')
  // A rebase detaches HEAD while it runs, so a detached HEAD alone doesn't mean that commits are
  // loose.
  if (context.before.inProgress)
    return refused(
      `A ${context.before.inProgress} is half finished here. We have to finish it or back out of it first.`,
    )
  const backup = await optionalSafetyPoint(context)
  const branch = `rescued-${timeStamp()}`
  try {
    // Starts the branch at the current commit, so uncommitted edits stay in the folder.
    await context.git.run(context.root, ['switch', '--quiet', '-c', branch])
    return {
      ok: true,
      message: `Your recent work was floating loose where it is easy to lose. I moved it onto a new branch called ${branch}, so it is safe now. When you are ready I can merge it into your main branch.`,
      backup,
      details: { branch },
    }
  } catch (error) {
    const safe = backup ? ' Your snapshot is safe.' : ''
    return failed(error, `I could not create the rescue branch.${safe}`, backup)
  }
}

/** Puts a lost commit onto a branch of its own. */
export const createRescueBranch: Repair = async (context) => {
  const { sha = '', name } = context.options
  // A missing `sha` becomes an empty text and has to pass the same check. A ref name will do as
  // well as an object id.
  if (!isObjectId(sha) && !isRefName(sha)) return refused('That does not look like a valid commit to rescue.')
  const backup = await optionalSafetyPoint(context)
  // An unusable name is replaced without a word, so the message and `details` name the branch that
  // was really made.
  const branch = isRefName(name) ? name : `recovered-${timeStamp()}`
  try {
    // Without a force option, git fails on a name that is taken and doesn't move that branch. The
    // user's current branch stays checked out.
    await context.git.run(context.root, ['branch', branch, sha])
    return {
      ok: true,
      message: `I put that work on a new branch called ${branch}, so you can get back to it. Nothing else was touched.`,
      backup,
      details: { branch },
    }
  } catch (error) {
    return failed(error, 'I could not create that branch.', backup)
  }
}

/** Undoes a half-finished merge, rebase, cherry-pick or revert. */
export const abortInProgress: Repair = async (context) => {
  const { git, root, before } = context
  const { inProgress } = before
  if (!inProgress) return refused('There is no half-finished merge or rebase to back out of.')
  let backup: Awaited<ReturnType<typeof snapshotBefore>>
  try {
    // An abort throws away conflict resolutions in the working tree, so a failed snapshot ends the
    // repair here.
    backup = await snapshotBefore(git, root)
  } catch (error) {
    return failed(
      error,
      'I could not safely back up your files first, so I stopped and changed nothing. Your in-progress work is exactly as you left it. Please try again in a moment.',
    )
  }
  // Last chance to stop. This throws out of the repair, and `repairNow` answers that nothing was
  // changed. The abort below gets no signal, so it isn't cut off halfway.
  context.signal?.throwIfAborted()
  try {
    // The operation's name serves as the git command: "rebase" runs `git rebase --abort`.
    await git.run(root, [inProgress, '--abort'])
    return {
      ok: true,
      message: `I backed out of the half-finished ${inProgress} and put you back where you were before it started. Nothing was lost.`,
      backup,
    }
  } catch (error) {
    return failed(error, `I could not back out of the ${inProgress} cleanly. Your snapshot is safe.`, backup)
  }
}
