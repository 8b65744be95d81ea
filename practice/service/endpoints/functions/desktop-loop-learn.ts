import { json, withKey } from '../../../../service/http/endpoint.ts'
import type { LearnReply } from '../../../../src/shared/backend/protocol/asks.ts'

/** Learns nothing, because there is no memory to read it yet. */
export const POST = withKey(() => json({ facts: [], rules: [] } satisfies LearnReply))
