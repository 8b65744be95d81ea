import { clamp } from '../../../../src/shared/util/clamp.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'
import { type Commands, numbersOf } from './command.ts'

export const createAudioCommands = ({ hardware }: MacForHelper, sight: Sight): Commands => ({
  audiovol({ args }) {
    const [volume] = numbersOf(args)
    if (volume !== undefined) hardware.change({ volume: clamp(volume, 0, 1) })
    return { ok: true, volume: hardware.state.volume }
  },
  audiomute({ args: [muted] }) {
    if (muted !== undefined) hardware.change({ muted: muted === '1' })
    return { ok: true, muted: hardware.state.muted }
  },
  async meeting() {
    const { name, bundle } = await sight.front()
    const { inCall } = hardware.state
    return {
      ok: true,
      mic: { other: inCall, device: inCall },
      camera: false,
      calendar: { current: false },
      front: name,
      frontBundle: bundle,
    }
  },
})
