/** This install has finished a real ask, outside the setup. */
export const REAL_ASK_KEY = 'realAskCompleted'
/** Whether the first task's coaching is pending or finished. */
export const FIRST_TASK_COACHING_KEY = 'firstTaskCoaching'
export const FIRST_TASK_COACHING_DONE_KEY = 'firstTaskCoachingDone'
