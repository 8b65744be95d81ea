/*
 * Turns a failed call into one sentence for the user. The checks run from the specific to the
 * general and the first match wins, so the bare status is reported last.
 */
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { isTimeout, ServiceError } from '../session/failures.ts'

const NOT_FOUND = ['ErrorItemNotFound', 'itemNotFound']
/**
 * Matches anywhere in the code and in either case, so a 400 with `NotSupported` reads as a limit
 * of the account.
 */
const NOT_FOR_THIS_ACCOUNT = /unsupported|notsupported|personal/i
const MAX_CODE_CHARS = 60

/** What to tell the user of a call that failed. */
export function graphErrorText(tool: string, error: unknown): string {
  if (isTimeout(error)) return 'Microsoft took too long to answer.'
  if (!(error instanceof ServiceError)) return 'Could not reach Microsoft.'
  const { status, body } = error
  const code = textOr(asObject(body.error)?.code, '')
  if (status === 404 || NOT_FOUND.includes(code)) return 'Microsoft could not find that item.'
  if (status === 403 || (status === 400 && NOT_FOR_THIS_ACCOUNT.test(code)))
    return tool.startsWith('teams_')
      ? 'Teams chats need a work or school Microsoft account, and the organisation must allow it.'
      : 'Microsoft would not allow that for this account. Changes may be off for it in Connections.'
  if (status === 429) return 'Microsoft is busy. Try again in a minute.'
  // An empty code adds nothing: a 500 without one gives "Microsoft returned 500."
  return `Microsoft returned ${status}${code && ` (${code.slice(0, MAX_CODE_CHARS)})`}.`
}
