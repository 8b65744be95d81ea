/*
 * Wires knocking into the main process: it gives the controller its two gestures and a way to
 * start the helper, then exposes the controller's state and its on/off switch to the task pages.
 * The same deps object goes whole to the gesture functions, which is why its type extends theirs.
 */
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { KNOCK_IPC } from '../../../shared/ipc/ptt.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { KnockController, type KnockControllerDeps } from './controller.ts'
import { type KnockGestureDeps, openFirstWorkspace, talk } from './gestures.ts'

interface KnockDeps extends KnockGestureDeps, Pick<KnockControllerDeps, 'storage' | 'busy'> {
  platform: Pick<Platform, 'messages' | 'os' | 'power'>
  helper: Pick<Helper, 'helperFor' | 'trackHelperChild' | 'helperShutdownBegun'>
}

/** Starts the knock controller and registers its ops. */
export function registerKnockIpc(deps: KnockDeps): KnockController {
  const { messages, os, power } = deps.platform
  const { helper, storage, busy } = deps
  const controller = new KnockController({
    storage,
    busy,
    talk: (peakMg) => talk(deps, peakMg),
    workspace: () => runSteps('a triple knock', () => openFirstWorkspace(deps)),
    spawnHelper(args) {
      const path = helper.helperFor('knock')
      // Once helper shutdown has begun no further child is started. Null is the agreed answer for
      // "no helper", which probeSensor reads as no sensor.
      if (!path || helper.helperShutdownBegun()) return null
      try {
        // Only stdout is piped, because the helper reports there as JSON lines.
        const child = os.spawn(path, args, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true })
        return helper.trackHelperChild(child, 'knock')
      } catch {
        return null
      }
    },
  })
  runSteps('loading the knock setting', () => controller.load())
  power.on('resume', () => void controller.restart())
  registerDomainOp(messages, IPC_DOMAIN.voice, KNOCK_IPC.state, { callers: TASK_PAGES }, () =>
    controller.state(),
  )
  // Only a literal true switches knocking on; a page that sends 1 or "true" switches it off.
  registerDomainOp(messages, IPC_DOMAIN.voice, KNOCK_IPC.setEnabled, { callers: TASK_PAGES }, (_event, on) =>
    controller.setEnabled(on === true),
  )
  return controller
}
