import type { ToolReceipt } from '../../loop/tool-contract.ts'
import { launchApp, launchPath } from './launch.ts'
import { openAddress } from './open-address.ts'
import type { OpenRun } from './run.ts'

/** Opens a repository, project, saved link or app that the user's world knows by its id. */
export async function openWorld(run: OpenRun, id: string): Promise<ToolReceipt> {
  const target = run.deps.worldTarget(id)
  if (!target) {
    const out = 'that world id is not something open can bring forward; use its name, URL or path'
    return { ok: false, error: 'not_openable', out }
  }
  if ('url' in target) return openAddress(run, target.url)
  if (!('path' in target)) return launchApp(run, target.app)
  const app = run.inApp || target.app || ''
  if (!app && (await run.deps.isDirectory(target.path))) {
    const out =
      'no code editor is known for this folder; use session start for a project folder, or files reveal to show it'
    return { ok: false, error: 'is_folder', out }
  }
  return launchPath(run, target.path, app)
}
