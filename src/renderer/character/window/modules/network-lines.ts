import { networkState } from '../../../shared/backend/network-state.ts'
import type { GuideController } from '../../controller/guide-controller.ts'

/** Says once why a running ask waits when the network fails, and once that the ask goes on. */
export function mountNetworkLines({ task, island, speaker }: GuideController): () => void {
  let toldRun = -1
  return networkState.subscribe(({ to, line }) => {
    const wasTold = toldRun === task.runId
    if (!task.loopAskId || to === 'degraded' || (to === 'online') !== wasTold) return
    toldRun = wasTold ? -1 : task.runId
    island.narrate(line)
    speaker.voiceLoopLine(line)
  })
}
