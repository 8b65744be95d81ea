import type { SetupStep } from '../../../../../shared/setup/card-steps.ts'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import { readPerms } from '../../../../shared/permissions/permissions.ts'

/** After the restart the step finds every permission granted, and ends by itself. */
const AFTER_PERMS_STEP: SetupStep = 'perms'
const RELAUNCH_ANSWER_MS = 5000

/**
 * Ends the step. Resolves to "restarting" when Jarn restarts for the screen recording grant, and then nothing more
 * may happen on this stage. `beforeRestart` shows that a restart is coming, and resolves when it may begin.
 */
export async function finishPerms(beforeRestart: () => Promise<void>): Promise<'restarting' | 'continued'> {
  const perms = await readPerms()
  if (!perms?.screenPending) return 'continued'
  await beforeRestart()
  const relaunch = () => window.jarnStage.relaunchForScreen(AFTER_PERMS_STEP)
  const answer = await settledWithin(relaunch, RELAUNCH_ANSWER_MS, null)
  return answer?.ok ? 'restarting' : 'continued'
}
