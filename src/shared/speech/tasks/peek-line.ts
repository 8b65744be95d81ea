import { type SignInPrompt, signInQuestionLine } from './sign-in.ts'

const NAME_CHARS = 40

/** Returns the line with which the closed island reports a background task that ended or waits. */
export function backgroundPeekLine(task: {
  status: string
  projectName?: string
  signIn?: SignInPrompt
}): string {
  const name = task.projectName?.trim().slice(0, NAME_CHARS) || 'A background task'
  if (task.status === 'waiting_for_input')
    return task.signIn ? signInQuestionLine(task.signIn) : `${name} is waiting on you.`
  return task.status === 'failed' ? `${name} did not finish.` : `${name} finished.`
}
