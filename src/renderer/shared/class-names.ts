/** Joins class names and drops those that are switched off. */
export const classNames = (...names: (string | false | null | undefined)[]) => names.filter(Boolean).join(' ')
