/*
 * Turns a failed call into one sentence for the user, chosen by the HTTP status and worded for the
 * tool that was called. The body of the reply matters only for a 403, where `reasonOf` helps to
 * tell a missing permission from a file the account cannot open.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { ServiceError } from '../session/failures.ts'

const MISSING_SCOPE = /SCOPE_INSUFFICIENT|insufficientPermissions/i

/**
 * Takes the first reason in `details`, then that of the first entry in `errors`, and falls back to
 * the `status` text.
 */
function reasonOf(body: JsonObject): string {
  const error = asObject(body.error) ?? {}
  const reasons = [...objectsOf(error.details), ...objectsOf(error.errors).slice(0, 1)].map(({ reason }) =>
    textOr(reason, ''),
  )
  return reasons.find(Boolean) ?? textOr(error.status, '')
}

/** What to tell the user of a call that failed. */
export function errorText(tool: string, error: unknown): string {
  // Errors of other kinds carry no status to sort by, such as a timeout.
  if (!(error instanceof ServiceError)) return 'Could not reach Google. Try again in a moment.'
  const makesDoc = tool === 'create_doc'
  const what = makesDoc ? 'a new doc' : tool === 'read_sheet' ? 'that spreadsheet' : 'that document'
  const { status, body } = error
  // Has to come before the general 403 below, which would send the user to check a link when
  // reconnecting is what helps.
  if (status === 403 && MISSING_SCOPE.test(reasonOf(body)))
    return makesDoc
      ? 'Google has not given Jarn permission to make docs. Turn on changes for Google in Connections, then reconnect it.'
      : 'Google has not given Jarn permission for this. Reconnect Google in Connections.'
  if (status === 403 || status === 404)
    return makesDoc
      ? 'Google would not let Jarn make a new doc with this account.'
      : `Jarn could not open ${what}. Check the link, and that the Google account connected to Jarn can open it.`
  if (status === 400) return `Google could not read ${what} with those details. Check the link and the range.`
  if (status === 429) return 'Google is limiting requests right now. Try again in a minute.'
  return `Google could not answer for ${what} right now.`
}
