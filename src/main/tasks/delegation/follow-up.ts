import type { TaskDeliverTarget } from '../../../shared/tasks/task.ts'

/** The ask that pastes a finished draft into the user's application; null when there is nothing to paste. */
export function delegateFollowup(
  deliver: TaskDeliverTarget | undefined,
  draftPath: string | undefined,
): string | null {
  if (deliver?.kind !== 'app' || !draftPath) return null
  const app = deliver.app || deliver.display
  return `Paste the finished draft at ${draftPath} into a new page in my ${app} app: read the file, open the ${app} Mac app (the installed app, not its website), create a new page, paste it, then look to check its title is there. If the paste cannot be checked, put the draft on my clipboard and say so in one line.`
}
