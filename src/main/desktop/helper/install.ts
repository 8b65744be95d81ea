import type { Jarn } from '../../jarn.ts'
import { reportError } from '../../logging/error-reports.ts'
import { createHelperChildren } from './helper-children.ts'
import { createHelperHealth } from './helper-health.ts'
import { createHelperPath } from './helper-path.ts'
import { listProcesses, reapOrphanedHelpers } from './orphaned-helpers.ts'

export type Helper = ReturnType<typeof createHelper>

export function createHelper({ os, application }: Jarn['platform']) {
  const path = createHelperPath({
    os,
    application,
    developmentPath: process.env.JARN_AX_PATH,
    reportError,
  })
  return { ...path, ...createHelperHealth({ ...path, os }), ...createHelperChildren() }
}

export function installHelper(jarn: Jarn): void {
  const { os } = jarn.platform
  const { axBinaryPath, verifyHelperAtLaunch } = jarn.helper
  void verifyHelperAtLaunch()
  const helper = axBinaryPath()
  if (os.name === 'darwin' && helper)
    void reapOrphanedHelpers({ ps: () => listProcesses(os), helperPaths: [helper] })
}
