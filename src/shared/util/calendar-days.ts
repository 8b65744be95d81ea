const DAY_MS = 24 * 60 * 60_000

const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0)

/** How many midnights lie between the two times; negative when `to` is the earlier one. */
export const calendarDays = (from: number, to: number): number =>
  // Rounded, because a day with a change of clocks is an hour longer or shorter.
  Math.round((midnight(to) - midnight(from)) / DAY_MS)
