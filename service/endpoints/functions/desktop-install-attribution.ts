/*
 * Matches a fresh install to a recent website visit and returns what that visit was attributed to.
 * Without a match the reply is just ok.
 */
import { InstallLookup, type InstallReply } from '../../../src/shared/backend/protocol/attribution.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

const MATCH_WINDOW_MS = 24 * 3600_000

/** Each visit accounts for one install. The newest unclaimed visit is used. */
export const POST = withKey((call, { sql }) => {
  readJson(call, InstallLookup)
  // Choosing and marking happen in one statement, so two installs can't claim the same visit.
  const visit = sql.get`UPDATE visits SET install_found = 1 WHERE id = (
      SELECT id FROM visits WHERE install_found = 0 AND at > ${Date.now() - MATCH_WINDOW_MS} ORDER BY at DESC LIMIT 1
    ) RETURNING id, attribution`
  const reply: InstallReply = { ok: true }
  if (visit) {
    const { ph_did, ...attribution } = JSON.parse(String(visit.attribution))
    Object.assign(reply, { aid: visit.id, attribution, ph_did })
  }
  return json(reply)
})
