import type { MessageEndpoint } from '../../platform/messages.ts'
import type { PageConfig, SignInProvider } from '../../shared/ipc/account.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { textOr } from '../../shared/util/json.ts'
import { type DesktopConfig, supabaseEnvOf } from '../config/configuration.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import type { SupabaseAuth } from './auth-client.ts'
import { offeredProviders } from './offered-providers.ts'
import { sessionLifecycle, toInfo } from './session.ts'

interface AccountOpsDeps {
  messages: MessageEndpoint
  config: DesktopConfig
  auth: SupabaseAuth
  devBuild: boolean
  version: string
  getDeviceId(): Promise<string>
  openSignIn(why: string): unknown
}

/** Registers the account ops for pages. Tokens never leave the main process. */
export function registerAccountOps({
  messages,
  config,
  auth: account,
  devBuild,
  version,
  getDeviceId,
  openSignIn,
}: AccountOpsDeps): void {
  const { supabaseUrl } = config
  const backend = supabaseEnvOf(supabaseUrl)
  const pageConfig: PageConfig = {
    supabaseUrl,
    supabaseEnv: backend === 'production' ? 'prod' : backend,
    devBuild,
    version,
  }

  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.auth)
  const fromUser = { callers: USER_PAGES }
  ipc.handle('jarn:auth:session', fromUser, async () => {
    const session = await account.getCurrentSession().catch(() => null)
    return session && { ...toInfo(session), lifecycle: sessionLifecycle(session, Date.now()) }
  })
  ipc.handle('jarn:auth:isSessionUnreadable', fromUser, () => account.sessions.isUnreadable())
  ipc.handle('jarn:auth:config', fromUser, () => pageConfig)
  ipc.handle('jarn:auth:deviceId', fromUser, () => getDeviceId().catch(() => ''))
  ipc.handle('jarn:auth:openSignIn', fromUser, () => {
    openSignIn('page')
  })
  ipc.handle('jarn:auth:offeredProviders', fromUser, () => offeredProviders(config))
  ipc.handle('jarn:auth:signInWithPassword', fromUser, (_event, email, password) =>
    account.signInWithPassword(textOr(email, ''), textOr(password, '')),
  )
  ipc.handle('jarn:auth:signUpWithPassword', fromUser, (_event, email, password) =>
    account.signUpWithPassword(textOr(email, ''), textOr(password, '')),
  )
  ipc.handle('jarn:auth:signInWithProvider', fromUser, (_event, provider) =>
    account.signInWithProvider(provider as SignInProvider),
  )
  ipc.handle('jarn:auth:cancelProviderSignIn', fromUser, () => account.cancelProviderSignIn())
  ipc.handle('jarn:auth:sendPasswordReset', fromUser, (_event, email) =>
    account.sendPasswordReset(textOr(email, '')),
  )
  ipc.handle('jarn:auth:resendConfirmation', fromUser, (_event, email) =>
    account.resendConfirmation(textOr(email, '')),
  )
  ipc.handle('jarn:auth:signOut', fromUser, () => account.signOut())
}
