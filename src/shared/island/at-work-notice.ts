/** Answers a tap of the talk keys while an ask runs. The island shows it no longer than that. */
export const AT_WORK_NOTICE = 'Still at work. Hold the keys to talk.'
