import type { MessageEndpoint } from '../../platform/messages.ts'
import type { PageConfig, SignInProvider } from '../../shared/ipc/account.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { textOr } from '../../shared/util/json.ts'
import { type DesktopConfig, supabaseEnvOf } from '../config/configuration.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import type { SupabaseAuth } from './auth-client.ts'
import { sessionLifecycle, toInfo } from './session.ts'

interface AccountOpsDeps {
  messages: MessageEndpoint
  config: DesktopConfig
  auth: SupabaseAuth
  devBuild: boolean
  getDeviceId(): Promise<string>
  openSignIn(why: string): unknown
}

/** Registers the account ops for pages. Tokens never leave the main process. */
export function registerAccountOps({
  messages,
  config: { supabaseUrl },
  auth: account,
  devBuild,
  getDeviceId,
  openSignIn,
}: AccountOpsDeps): void {
  const { auth } = IPC_DOMAIN
  const backend = supabaseEnvOf(supabaseUrl)
  const pageConfig: PageConfig = {
    supabaseUrl,
    supabaseEnv: backend === 'production' ? 'prod' : backend,
    devBuild,
  }

  registerDomainOp(messages, auth, 'jarn:auth:session', async () => {
    const session = await account.getCurrentSession().catch(() => null)
    return session && { ...toInfo(session), lifecycle: sessionLifecycle(session, Date.now()) }
  })
  registerDomainOp(messages, auth, 'jarn:auth:config', () => pageConfig)
  registerDomainOp(messages, auth, 'jarn:auth:deviceId', () => getDeviceId().catch(() => ''))
  registerDomainOp(messages, auth, 'jarn:auth:openSignIn', () => {
    openSignIn('page')
  })
  registerDomainOp(messages, auth, 'jarn:auth:signInWithPassword', (_event, email, password) =>
    account.signInWithPassword(textOr(email, ''), textOr(password, '')),
  )
  registerDomainOp(messages, auth, 'jarn:auth:signUpWithPassword', (_event, email, password) =>
    account.signUpWithPassword(textOr(email, ''), textOr(password, '')),
  )
  registerDomainOp(messages, auth, 'jarn:auth:signInWithProvider', (_event, provider) =>
    account.signInWithProvider(provider as SignInProvider),
  )
  registerDomainOp(messages, auth, 'jarn:auth:cancelProviderSignIn', () => account.cancelProviderSignIn())
  registerDomainOp(messages, auth, 'jarn:auth:sendPasswordReset', (_event, email) =>
    account.sendPasswordReset(textOr(email, '')),
  )
  registerDomainOp(messages, auth, 'jarn:auth:resendConfirmation', (_event, email) =>
    account.resendConfirmation(textOr(email, '')),
  )
  registerDomainOp(messages, auth, 'jarn:auth:signOut', () => account.signOut())
}
