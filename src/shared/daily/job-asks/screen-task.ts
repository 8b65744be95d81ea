/** "Open Slack", but also "open Gmail and summarize the unread mail", which a connected service does. */
const ON_SCREEN = /^(?:open|launch|switch to|bring up|close|quit|hide|minimi[sz]e|click|press|scroll|join)\b/i

/** Whether a task may need the user's screen, which no scheduled run touches. The planner tells whether it does. */
export const mayNeedScreen = (task: string): boolean => ON_SCREEN.test(task.trim())
