import { json, withKey } from '../../endpoint.ts'
import type { LearnReply } from '../../protocol.ts'

/** What an ask taught about the user: nothing, while nobody reads it. */
export const POST = withKey(() => json({ facts: [], rules: [] } satisfies LearnReply))
