import type { ConnectorSession } from '../contract/session.ts'
import { scrubError, scrubValue, secretParts } from './scrub-key.ts'

/**
 * Keeps a pasted key out of everything that leaves the session. `readSecret` is called at every use, so that the
 * session never holds the key. A key that is replaced during a call is scrubbed in both versions.
 */
export function keySafeSession(
  inner: ConnectorSession,
  readSecret: () => string | null | undefined,
): ConnectorSession {
  const partsNow = () => {
    try {
      return secretParts(readSecret())
    } catch {
      return []
    }
  }
  async function guarded<Result>(work: () => Promise<Result>): Promise<Result> {
    const before = partsNow()
    const parts = () => [...new Set([...before, ...partsNow()])]
    try {
      return scrubValue(await work(), parts())
    } catch (error) {
      throw scrubError(error, parts())
    }
  }
  return {
    listTools: () => guarded(() => inner.listTools()),
    callTool: (name, args, signal) => guarded(() => inner.callTool(name, args, signal)),
    onToolsChanged: (listener) => inner.onToolsChanged?.(listener),
    close: () => inner.close(),
  }
}
