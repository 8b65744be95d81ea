/** The colour of the bar or curve at this position. */
export const showColor = (index: number): string => `var(--show-${(index % 4) + 1})`
