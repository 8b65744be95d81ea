import type { Line } from '../../speech/speaker.ts'

const WITHOUT_KEYS = { text: 'Here is something that you can ask me. Press "Show me" to see what I do.' }

/** Returns the line that invites the user to ask. Without the permissions for the keys, it must not name them. */
export const invitation = (line: Line, canHoldKeys: boolean): Line => (canHoldKeys ? line : WITHOUT_KEYS)
