const QUOTED = /"(?:\\.|[^"\\\n])*"/g

/**
 * Puts the words of others in quotes, such as the title of an invitation or the name of a download. In an ask, none of
 * them then counts as an order of the user's.
 */
export const quoted = (text: string): string => (/["\n]|\\$/.test(text) ? JSON.stringify(text) : `"${text}"`)

/** Leaves out the quoted phrases. People also quote single names: 'add it to "Groceries"'. */
export const withoutQuoted = (text: string): string =>
  text.replace(QUOTED, (phrase) => (phrase.includes(' ') ? ' ' : phrase))
