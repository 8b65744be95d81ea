/*
 * Asks the backend for a short name for a session, and limits both what goes out and what comes
 * back. The session is reduced to a few redacted and capped texts, and the reply is cleaned and
 * then refused unless it has the size of a name. An empty text means that there is no name, while
 * a rejected call is passed on to the caller.
 */
import type { SessionNameRequest } from '../../../../shared/backend/protocol/session-name.ts'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { SESSION_NAME_BODY_CAPS as caps } from '../../../../shared/coding/session-name-caps.ts'
import { redactText } from '../../../../shared/redaction/scrub/scrub.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { capitalised } from '../../../../shared/util/words.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'

const TIMEOUT_MS = 12_000
const SESSION_NAME_MIN_WORDS = 2
const SESSION_NAME_MAX_WORDS = 8
const NAME_CHARS = 48

/**
 * Redacts the whole text before the cut, as a secret cut in half might no longer be recognised.
 */
const safe = (text: string, max: number) =>
  cutCharsSafe(redactText(text, Number.POSITIVE_INFINITY).trim(), max).trimEnd()

/** What the service gets of a session, without secrets, addresses and home folders. */
export function sessionNameBody(session: AgentSession): SessionNameRequest {
  // Blank steps go first, so that they don't use up the places of the last few.
  const steps = session.recentActivity.map(({ line }) => safe(line, caps.recentStep)).filter(Boolean)
  return {
    doneSummary: safe(session.doneSummary, caps.doneSummary),
    ...presentFields({
      projectName: safe(session.projectName, caps.projectName),
      firstUserAsk: safe(session.firstUserAsk, caps.firstUserAsk),
      lastUserAsk: safe(session.lastUserAsk, caps.lastUserAsk),
      recentSteps: steps.slice(-caps.recentSteps),
    }),
  }
}

/** A name that fits into a row; empty when the model wrote something else. */
export function cleanSessionName(raw: string): string {
  const line = raw.replaceAll('\r', '').trim()
  if (line.includes('\n')) return ''
  // The order matters: in "Fix login flow". the full stop hides the closing quote from the first
  // pass, so quotes are stripped again after the punctuation.
  const name = line
    .replace(/^(?:session name|session|title|name)\s*:\s*/i, '')
    .replace(/^["'`“”‘’]+|["'`“”‘’]+$/g, '')
    .replace(/[—–]+/g, ' ')
    .replace(/[.!?,;:\s]+$/, '')
    .replace(/["'`“”‘’]+$/, '')
    .replace(/\s+/g, ' ')
    .trim()
  const words = name.split(' ').length
  // An empty name still splits into one word, so the minimum refuses it as well.
  const fits = name.length <= NAME_CHARS && words >= SESSION_NAME_MIN_WORDS && words <= SESSION_NAME_MAX_WORDS
  return fits ? capitalised(name) : ''
}

/** Returns an empty text when nobody is signed in or the service gives no name. */
export const createNameFetcher = (callAsUser: CallAsUser) => async (session: AgentSession) => {
  const request = sessionNameBody(session)
  if (!request.doneSummary) return ''
  const { ok, body } = await callAsUser('desktop-session-name', { ...request }, { timeoutMs: TIMEOUT_MS })
  return ok ? cleanSessionName(textOr(body?.name, '')) : ''
}
