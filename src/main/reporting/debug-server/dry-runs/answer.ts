/*
 * Provides a debug route that asks a page for an answer and returns it as the response body. For
 * the staging function it first takes out a grant for the ask, then calls the page, and reads from
 * the grant whether staging really answered. Input errors give status 400, a missing page 503 and
 * a failed call 500.
 */
import type { AppWindow } from '../../../../platform/windows.ts'
import { cutValue, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type DebugRoute, pageOf, readFields, refuse } from '../route.ts'
import { callDryRun, DRY_ASK_MAX } from './page-call.ts'
import type { StagingGrants } from './staging-grants.ts'

const ANSWER_FN = 'desktop-answer'
const STAGING_ANSWER_FN = 'desktop-answer-next'
const BODY_MAX = 16_000
const APP_MAX = 120
const AMBIGUOUS =
  'another answer with the same ask ran during the staging call, so this answer cannot be attributed to a function'

function answerDryInput(text: string) {
  // A body over the limit is treated as one without fields, so it ends in the same refusal as a
  // missing ask.
  const { edgeFn = ANSWER_FN, ...fields } = text.length <= BODY_MAX ? readFields(text) : {}
  const ask = trimmedText(fields.ask, DRY_ASK_MAX)
  if (!ask || (edgeFn !== ANSWER_FN && edgeFn !== STAGING_ANSWER_FN)) return null
  return { ask, frontApp: cutValue(fields.frontApp, APP_MAX), edgeFn }
}

/** Has the character page fetch an answer without showing it, and reports which function gave it. */
export function answerDryRoute(
  getCharacterWindow: () => AppWindow | null,
  grants: StagingGrants,
): DebugRoute {
  return async (text) => {
    const request = answerDryInput(text)
    if (!request)
      return refuse(400, 'ask required; edgeFn, when given, is desktop-answer or desktop-answer-next')
    const page = pageOf(getCharacterWindow())
    if (!page) return refuse(503, 'no window')
    const { ask, edgeFn } = request
    // Has to exist before the page is called, since its outcome tells which function served this
    // ask.
    const grant = edgeFn === STAGING_ANSWER_FN ? grants.grantStagingAnswer(ask) : undefined
    try {
      const reply = await callDryRun(page, 'answer-dry', request)
      // Read before `finally` revokes the grant. It is undefined when staging was not requested.
      const outcome = grant?.outcome()
      if (outcome === 'ambiguous') return { body: { ok: false, edgeFn, error: AMBIGUOUS } }
      const record = asObject(reply)
      // Names the function that answered, not the one requested: unless the outcome is "staged",
      // that is the regular one. A reply that is not an object has no place for the name and is
      // passed on as it is.
      return { body: record ? { ...record, edgeFn: outcome === 'staged' ? edgeFn : ANSWER_FN } : reply }
    } catch (error) {
      return { status: 500, body: { ok: false, edgeFn, error: messageOf(error) } }
    } finally {
      // Runs on each way out, including the early return and a failed call, so a grant does not
      // outlast its request.
      grant?.revoke()
    }
  }
}
