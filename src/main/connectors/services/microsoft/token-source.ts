import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { ConnectionTokenSource } from '../../sessions/connection-token-source.ts'
import { allowedScopes } from './scopes.ts'

/** The access token for Microsoft Graph. A refresh asks for no more than the user granted. */
export class GraphTokenSource extends ConnectionTokenSource {
  constructor(deps: Pick<VendorSessionDeps, 'connection' | 'tokenStore' | 'fetch' | 'now'>) {
    const { connection, tokenStore: store, fetch, now } = deps
    const { scopes } = connection
    super({
      connection,
      store,
      fetch,
      now,
      ...(scopes.length > 0 && { refreshScope: allowedScopes(['offline_access', ...scopes]).join(' ') }),
    })
  }
}
