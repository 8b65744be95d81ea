/*
 * Maps the page's account calls to operations on the `auth` domain, and those for the user's name
 * and world to the `memory` domain. Each call returns the promise of the main process's answer,
 * and nothing is cached here. A page reads the state with a call such as `getSession` and then
 * follows it through `onAuthChanged`, whose return value ends the subscription.
 */
import type { SignInProvider } from '../shared/ipc/account.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function accountMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { auth } = IPC_DOMAIN
  return {
    /** Null when signed out. */
    getSession: () => invokeOp(auth, 'jarn:auth:session'),
    /** Whether a sign-in is saved that the keychain doesn't give. */
    isSessionUnreadable: () => invokeOp(auth, 'jarn:auth:isSessionUnreadable'),
    getConfig: () => invokeOp(auth, 'jarn:auth:config'),
    getDeviceId: () => invokeOp(auth, 'jarn:auth:deviceId'),
    /** Null when signed out or when no name is known. */
    userName: () => invokeOp(IPC_DOMAIN.memory, 'jarn:userName'),
    // Goes to `memory`, as does the read above: an operation is found by its domain and name
    // together, so both must match the main process.
    setUserName: (name: string) => invokeOp(IPC_DOMAIN.memory, 'jarn:userName:set', name),
    worldNames: () => invokeOp(IPC_DOMAIN.memory, 'jarn:world:names'),
    worldProjects: () => invokeOp(IPC_DOMAIN.memory, 'jarn:world:projects'),
    openSignIn: () => invokeOp(auth, 'jarn:auth:openSignIn'),
    offeredProviders: () => invokeOp(auth, 'jarn:auth:offeredProviders'),
    // Arguments travel by position in the envelope, so their order is part of the contract.
    signInWithPassword: (email: string, password: string) =>
      invokeOp(auth, 'jarn:auth:signInWithPassword', email, password),
    signUpWithPassword: (email: string, password: string) =>
      invokeOp(auth, 'jarn:auth:signUpWithPassword', email, password),
    signInWithProvider: (provider: SignInProvider) =>
      invokeOp(auth, 'jarn:auth:signInWithProvider', provider),
    cancelProviderSignIn: () => invokeOp(auth, 'jarn:auth:cancelProviderSignIn'),
    sendPasswordReset: (email: string) => invokeOp(auth, 'jarn:auth:sendPasswordReset', email),
    resendConfirmation: (email: string) => invokeOp(auth, 'jarn:auth:resendConfirmation', email),
    signOut: () => invokeOp(auth, 'jarn:auth:signOut'),
    onAuthChanged: (callback: (signedIn: boolean, userId: string | null) => void) =>
      onDomainEvent(auth, 'jarn:authChanged', callback),
  }
}
