import type { Point } from '../../../shared/desktop/frame.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

type CharacterBridge = Pick<Window['jarnSetup'], 'flyTo' | 'scale' | 'art' | 'visible'>

/** Passes on calls to the character only while one is shown. It can always be sent back to the pointer. */
export function characterCalls(api: CharacterBridge, shown: () => boolean) {
  const ifShown = (call: () => unknown) => shown() && withoutWaiting(call)
  return {
    flyTo: (point: Point | null) => (point ? ifShown : withoutWaiting)(() => api.flyTo(point)),
    scale: (factor: number) => ifShown(() => api.scale(factor)),
    art: (id: string | null) => ifShown(() => api.art(id)),
    visible: (on: boolean) => ifShown(() => api.visible(on)),
  }
}
