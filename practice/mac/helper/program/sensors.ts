/*
 * Offers the practice Mac's push-to-talk keys and microphone in the form that the helper's key
 * monitor expects. `keyWatch.start` asks the Mac for its sensor states and keeps the latest in
 * `state`, which `isHidden` and `microphone.open` consult. The keys must therefore be watched
 * before the microphone can open.
 */
import type { KeyWatch, Microphone } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import { TRIGGER_KEYS } from '../../../../src/helper/program/modes/ptt-monitor.ts'
import type { Answers, Peer } from '../../../../src/platform/chromium/peer.ts'
import type { HelperCalls, SensorEvent, WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'
import type { PttTrigger } from '../../../../src/shared/voice/ptt-trigger.ts'

type SensedState = Extract<SensorEvent, { kind: 'state' }>

/**
 * The first reason wins. Input monitoring counts as broken only once it is denied, whereas
 * accessibility must have been granted.
 */
function whyBroken({ permissions, monitorFault }: SensedState, onMac: boolean): string | undefined {
  if (onMac && permissions.accessibility !== 'granted') return 'not-trusted'
  if (onMac && permissions.input === 'denied') return 'input-monitoring-denied'
  return monitorFault === 'crash' ? 'crash' : undefined
}

/** The practice Mac's keys and microphone, as its key monitor uses them. */
export function createSensors(
  mac: Peer<HelperCalls>,
  listeners: Partial<Answers<WatcherCalls>>,
  trigger: PttTrigger,
  onMac: boolean,
): { keyWatch: KeyWatch; microphone: Microphone } {
  // The person holds only push-to-talk keys, whichever they are.
  const keys = TRIGGER_KEYS[trigger][0]!
  let state: SensedState | undefined
  let silent = false

  // Silence replaces the output of the whole process and is not undone. Writes still return true,
  // so callers carry on as if their lines had been sent.
  function simulateFault({ monitorFault }: SensedState): void {
    if (monitorFault === 'freeze') process.kill(process.pid, 'SIGSTOP')
    if (monitorFault !== 'silence') return
    silent = true
    process.stdout.write = () => true
  }

  return {
    keyWatch: {
      isHidden: () => state?.monitorFault === 'secure-input',
      // The first state settles the promise: it rejects if something is broken already. Later
      // breakages go to `lost` instead. Keys held in that first state are not reported.
      start: (changed, lost) =>
        new Promise((resolve, reject) => {
          listeners.sensed = (next) => {
            if (next.kind !== 'state') return
            const before = state
            state = next
            const why = whyBroken(next, onMac)
            if (!before) {
              if (why) reject(new Error(why))
              else resolve()
              return
            }
            if (why) lost(why)
            if (next.monitorFault !== before.monitorFault) simulateFault(next)
            const { keysHeld, monitorFault } = next
            // A press during secure input is dropped, but a release is passed on even then, so no
            // key stays down for the listener.
            if (keysHeld === before.keysHeld || (keysHeld && monitorFault === 'secure-input')) return
            for (const key of keys) changed(key, keysHeld)
          }
          // Told only after the listener is in place, so that the first state, which the promise
          // waits for, cannot be missed.
          mac.tell('watchSensors')
        }),
    },
    microphone: {
      async open(heard) {
        // Before any state has arrived, this also refuses, as if there were no permission.
        if (state?.permissions.microphone !== 'granted') throw new Refusal('not-permitted')
        if (state.headset) throw new Refusal('wireless-input')
        if (state.lidClosed) throw new Refusal('lid-closed')
        // `silent` is checked for each sound, because the fault may begin while the microphone is
        // open.
        listeners.microphoneSound = (sound) => {
          if (!silent) heard(sound)
        }
        mac.tell('openMicrophone')
      },
      close: () => mac.tell('closeMicrophone'),
    },
  }
}
