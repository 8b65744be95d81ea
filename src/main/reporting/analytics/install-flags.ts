/** This install has finished a real ask, outside the setup. */
export const REAL_ASK_KEY = 'realAskCompleted'
/** Whether the user's first task is still to be coached, and whether that is done with. */
export const FIRST_TASK_COACHING_KEY = 'firstTaskCoaching'
export const FIRST_TASK_COACHING_DONE_KEY = 'firstTaskCoachingDone'
