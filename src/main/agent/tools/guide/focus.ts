import { isHandleId } from '../../../../shared/loop/plan/ids.ts'
import type { Handles } from '../../names/handles.ts'
import { namesSameApp } from '../../names/similarity.ts'
import type { OpenDeps } from '../open/deps.ts'
import { focusHandle } from '../open/focus-handle.ts'

/** Brings the window to guide on to the front. Resolves to null for a handle that names nothing. */
export async function focusForGuide(target: string, deps: OpenDeps, handles: Pick<Handles, 'get'>) {
  const activate = async (app: string) => ({ ok: (await deps.activateApp(app)).ok, app })
  if (isHandleId(target)) {
    const handle = handles.get(target)
    if (!handle) return null
    const { ok } = await focusHandle(handle, deps)
    // A window on another desktop cannot be raised.
    return !ok && handle.kind === 'window' ? activate(handle.app) : { ok, app: handle.app }
  }
  const app = (await deps.frontApp()) ?? undefined
  const isInFront = target.toLowerCase() === 'front' || (!!app && namesSameApp(app, target))
  return isInFront ? { ok: true, app } : activate(target)
}
