import { type SignInPrompt, signInQuestionLine } from './sign-in.ts'

const NAME_CHARS = 40

/** Returns the line with which the closed island reports a background task that ended or waits. */
export function backgroundPeekLine(task: {
  status: string
  projectName?: string
  workspaceChanges?: boolean
  applied?: boolean
  crew?: object
  signIn?: SignInPrompt
}): string {
  const name = task.projectName?.trim().slice(0, NAME_CHARS) || 'A background task'
  if (task.status === 'waiting_for_input')
    return task.signIn ? signInQuestionLine(task.signIn) : `${name} is waiting on you.`
  if (task.status === 'failed') return `${name} did not finish.`
  // The changes of a crew's worker go into the shared copy.
  const waits = task.status === 'completed' && task.workspaceChanges && !task.applied && !task.crew
  return waits ? `${name} finished. Its changes wait for “Apply”.` : `${name} finished.`
}
