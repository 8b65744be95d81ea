/**
 * Puts the words of others in quotes, such as the title of an invitation or the name of a download. In an ask, none of
 * them then counts as an order of the user's.
 */
export const quoted = (text: string): string => (/["\n]|\\$/.test(text) ? JSON.stringify(text) : `"${text}"`)
