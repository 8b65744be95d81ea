import { json, withKey } from '../../../../service/http/endpoint.ts'
import type { LearnReply } from '../../../../src/shared/backend/protocol/asks.ts'

/** What an ask taught about the user: nothing, while nobody reads it. */
export const POST = withKey(() => json({ facts: [], rules: [] } satisfies LearnReply))
