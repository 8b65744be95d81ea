import { ANSWER_MODES, POST as real } from '../../../../service/endpoints/functions/desktop-answer.ts'
import { json, signedIn } from '../../../../service/http/endpoint.ts'
import { byMode } from '../../../../service/http/modes.ts'
import type { CoarseLocation } from '../../../../src/shared/backend/protocol/lookups.ts'

const PRACTICE_LOCATION: CoarseLocation = { city: 'Portland', region: 'Oregon', country: 'US' }

/** The real function, with a place for the practice Mac to be in. */
export const POST = signedIn(
  byMode({ ...ANSWER_MODES, geo: async () => json({ location: PRACTICE_LOCATION }) }),
  real.maxBytes,
)
