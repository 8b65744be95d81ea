/*
 * Turns the HTTP status of a key check into an error for the user, from the clearest cases down to
 * 404, which is what remains at the end. The code `denied` means that the key itself was refused,
 * `timeout` that a later try may work, and `unsupported` that the check couldn't be done this way.
 */
import { ConnectorAuthError } from '../contract/errors.ts'

/** Returns what to tell the user of the status with which a pasted key was checked, or undefined when it works. */
export function keyCheckProblem(
  service: string,
  status: number,
  isMcp: boolean,
): ConnectorAuthError | undefined {
  if (status >= 200 && status < 300) return undefined
  if (status === 401 || status === 403) return new ConnectorAuthError('That key did not work.', 'denied')
  if (status === 429)
    return new ConnectorAuthError(
      `${service} is getting too many requests right now, so Jarn could not check the key. Try again in a minute.`,
      'timeout',
    )
  if (status >= 500)
    return new ConnectorAuthError(
      `${service} had a problem on its side while Jarn checked the key. Try again in a moment.`,
      'timeout',
    )
  // Takes what the checks above leave, such as 302 or 400, and shows the number because no clearer
  // cause is known. The order matters: moved up, this would also catch 429 and 500.
  if (status !== 404)
    return new ConnectorAuthError(
      `${service} did not accept the key check (status ${status}).`,
      'unsupported',
    )
  return new ConnectorAuthError(
    isMcp
      ? `Jarn could not find an MCP server at ${service}'s address.`
      : `Jarn could not find the place where ${service} checks keys. Try again later.`,
    'unsupported',
  )
}
