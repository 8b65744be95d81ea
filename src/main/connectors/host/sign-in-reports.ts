import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorAuthMode } from '../../../shared/connectors/connection.ts'
import { errorCode } from '../../storage/disk-full.ts'
import type { Catalog } from '../contract/catalog.ts'
import { ConnectorAuthError, SecureStorageUnavailable } from '../contract/errors.ts'

const SIGN_IN_MODES: readonly ConnectorAuthMode[] = ['registered', 'cimd', 'dcr', 'static']
const isSignIn = (mode: ConnectorAuthMode | undefined) => mode !== undefined && SIGN_IN_MODES.includes(mode)

export type Track = (event: string, properties: Record<string, unknown>) => void

/** Says nothing of an error but its kind: a message may name an address or an account. */
function signInFailureReason(error: unknown): string {
  if (error instanceof ConnectorAuthError) return error.code
  if (error instanceof SecureStorageUnavailable) return 'secure_storage'
  return errorCode(error) ?? (error instanceof Error ? error.name : 'error')
}

/** Reports how a sign-in went. Turning on a local source and adding an open server are no sign-ins. */
export async function withSignInReports<Result>(
  { track, catalog }: { track: Track; catalog: Pick<Catalog, 'isBuiltIn'> },
  entry: ConnectorCatalogEntry | undefined,
  signIn: (onMode: (mode: ConnectorAuthMode) => void) => Promise<Result>,
): Promise<Result> {
  const [first] = entry?.authModes ?? []
  if (!entry || entry.local || entry.alwaysOn || !isSignIn(first)) return signIn(() => {})

  let mode = first === 'static' || entry.authModes.length === 1 ? first : 'unknown'
  // The name of a server that the user added is private.
  const service = catalog.isBuiltIn(entry.id) ? entry.id : 'custom'
  const startedAt = performance.now()
  const ms = () => Math.max(0, Math.round(performance.now() - startedAt))
  track('connector_signin_started', { service, mode })
  try {
    const result = await signIn((found) => {
      if (isSignIn(found)) mode = found
    })
    track('connector_signin_finished', { service, mode, ms: ms() })
    return result
  } catch (error) {
    track('connector_signin_failed', { service, mode, reason: signInFailureReason(error), ms: ms() })
    throw error
  }
}
