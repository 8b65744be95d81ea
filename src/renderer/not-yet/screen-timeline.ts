/** The screen timeline counts as switched off. */
export const screenTimeline = {
  markScreenTimelineTask() {},
}
