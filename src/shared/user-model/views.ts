import type { HelpArea, UserGoal, UserTask } from './entry.ts'
import type { UserModel } from './fold.ts'

export const openUserGoals = ({ goals }: UserModel): UserGoal[] =>
  goals.filter(({ status }) => status === 'open')

export const activeUserTasks = ({ tasks }: UserModel): UserTask[] =>
  tasks.filter(({ status }) => status === 'active')

/** The open help areas that were seen at least `min` times, most frequent first. */
export const surfacedHelpAreas = ({ help }: UserModel, min = 2): HelpArea[] =>
  help.filter(({ status, count }) => status === 'open' && count >= min).sort((a, b) => b.count - a.count)
