import type { LearnReply } from '../../../../src/shared/backend/protocol.ts'
import { json, withKey } from '../../endpoint.ts'

/** What an ask taught about the user: nothing, while nobody reads it. */
export const POST = withKey(() => json({ facts: [], rules: [] } satisfies LearnReply))
