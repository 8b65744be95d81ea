/*
 * Spreads a sign-in or sign-out through the main process and its windows, and makes one
 * authenticated backend call. Both parts are factories that take their dependencies once and
 * return a plain function. The broadcast updates the recorded state first, then the areas, then
 * the windows, and each stage may rely on the one before.
 */
import type { AppWindow, Windows } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { parseJson } from '../../shared/util/json.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { noteSignedIn } from '../ipc/boot-snapshot.ts'
import { emitToWindows } from '../ipc/domain-events.ts'
import { postFunction } from './edge-post.ts'

const REFLECT_TIMEOUT_MS = 25_000

export interface AuthBroadcastDeps {
  windows: Pick<Windows, 'all'>
  getIslandWindow(): AppWindow | null
  getCharacterWindow(): AppWindow | null
  userId(): string | undefined
  /** Runs every area's step. */
  changeAccount(signedIn: boolean): void
  bringSetupFront(reason: string): void
}

/** Returns the function that notifies all areas, and then all windows, of a sign-in or sign-out. */
export function createAuthBroadcast(deps: AuthBroadcastDeps) {
  return function broadcastAuth(signedIn: boolean): void {
    // Must precede `changeAccount`, because a step there may read the recorded state and would
    // otherwise see the old one.
    noteSignedIn(signedIn)
    deps.changeAccount(signedIn)
    const first = [deps.getIslandWindow(), deps.getCharacterWindow()].filter((window) => window !== null)
    // A set keeps insertion order and drops repeats: island and character from the getters, then
    // setup, character, island from `all`, gives island, character, setup.
    const windows = new Set([...first, ...deps.windows.all()])
    // A sign-out sends `null` even if an id is still known, and so does a sign-in without an id.
    const userId = (signedIn && deps.userId()) || null
    emitToWindows(windows, IPC_DOMAIN.auth, 'jarn:authChanged', signedIn, userId)
    if (signedIn) runSteps('bringing the setup to the front', () => deps.bringSetupFront('signed in'))
  }
}

/** Returns the memory's backend call, which rejects when there is no response. */
export function createReflectFetch(config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>) {
  return async function reflectFetch(
    accessToken: string,
    body: unknown,
  ): Promise<{ status: number; body: unknown }> {
    const options = { token: accessToken, timeoutMs: REFLECT_TIMEOUT_MS }
    const response = await postFunction(config, 'desktop-user-reflect', body, options)
    // An error status does not reject, so callers must check `status`. A body that is not JSON,
    // such as an HTML error page with status 502, becomes `null`, while a body that breaks off
    // rejects.
    return { status: response.status, body: parseJson(await response.text()) ?? null }
  }
}
