const TURNS = /[\u202a-\u202e\u2066-\u2069]/g

/**
 * Removes the control characters that change the direction of text. With one, a file named "…gnp.command" can read as
 * "dnammoc.png".
 */
export const inReadingOrder = (text: string): string => text.replace(TURNS, '')
