import type { Answers } from '../../../src/platform/chromium/peer.ts'
import type { HardwareCalls, HardwareState, SensorEvent } from '../../../src/platform/chromium/protocol.ts'
import { createListeners } from '../../../src/shared/util/listeners.ts'
import type { StateKeeper } from '../state.ts'

const KNOCK_PEAK_MG = 420

export type Hardware = ReturnType<typeof createHardware>

/** The Mac's push-to-talk keys, motion sensor, lid and volume, and whether another app is in a call. */
export function createHardware(mac: StateKeeper) {
  const state: HardwareState = {
    keysHeld: false,
    lidClosed: false,
    volume: 0.6,
    muted: false,
    inCall: false,
    monitorFault: null,
  }
  const events = createListeners<[SensorEvent]>('the practice Mac’s sensors')

  function report(): SensorEvent {
    const { permissions, headset } = mac.facts()
    return { kind: 'state', ...state, permissions, headset }
  }

  function change(next: Partial<HardwareState>): void {
    Object.assign(state, next)
    events.emit(report())
  }
  mac.onChange(({ permissions, headset }) => (permissions || headset !== undefined) && events.emit(report()))

  const answers: Answers<HardwareCalls> = {
    hardware: () => state,
    setHardware: change,
    knock: ({ count }) => events.emit({ kind: 'knock', count, peakMg: KNOCK_PEAK_MG }),
  }

  return {
    state: state as Readonly<HardwareState>,
    change,
    answers,
    /** Calls the listener with the current state, and then with each event. Returns an unsubscribe function. */
    watch(listener: (event: SensorEvent) => void): () => void {
      listener(report())
      return events.add(listener)
    },
  }
}
