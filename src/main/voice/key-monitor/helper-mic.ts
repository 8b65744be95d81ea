/*
 * Tracks the microphone that the helper process opens, and passes its sound to the character
 * window while a press wants it. A control line saying "on" begins a capture, chunks flow while
 * `forwarding` is set, and a stop, a failure or the exit of the process ends that. If the process
 * crashes soon after the microphone came on, capture by the helper stays off for the rest of the
 * run.
 */
import type { ChildProcess } from 'node:child_process'
import type { SystemName } from '../../../platform/operating-system.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'
import type { ReportOnce } from '../report-once.ts'
import { micStopRequest, parseHelperMicChunk, parseHelperMicControl } from './protocol.ts'

const PTT_HELPER_MIC_CRASH_WINDOW_MS = 3000
/**
 * Signals of a process that failed by itself. SIGTERM and SIGKILL are absent, because the app uses
 * them to end the monitor.
 */
const CRASH_SIGNALS: (string | null)[] = ['SIGABRT', 'SIGTRAP', 'SIGILL', 'SIGSEGV', 'SIGBUS']

interface HelperMicDeps {
  system: SystemName
  getCharacterWindow(): WindowTarget | null
  wantsHelperAudio(): boolean
  reportOnce: ReportOnce
}

/** The microphone that the key monitor opens at a press, before the character page could open its own. */
export function createHelperMic({ system, getCharacterWindow, wantsHelperAudio, reportOnce }: HelperMicDeps) {
  const { ptt } = IPC_DOMAIN
  // `isOn` follows what the helper says about the microphone, `forwarding` whether its chunks are
  // still wanted. They differ after "off", when the last chunks may still pass.
  let capture: { child: ChildProcess; onAt: number; isOn: boolean; forwarding: boolean } | undefined
  let disabled = false

  function stopHelperMic(reason: string): void {
    if (!capture) return
    // Cleared at once, so chunks that arrive before the helper obeys the request are dropped.
    capture.forwarding = false
    if (capture.isOn) capture.child.stdin?.write(micStopRequest(reason))
  }

  return {
    stopHelperMic,
    /** True for the rest of the run once the helper has crashed on opening the microphone. */
    isDisabled: () => disabled,
    forget(): void {
      capture = undefined
    },

    handleChunk(line: string): void {
      const chunk = capture?.forwarding && parseHelperMicChunk(line)
      if (chunk) emitDomainEvent(getCharacterWindow(), ptt, 'ptt:mic-chunk', chunk)
    },

    handleHelperMicControl(child: ChildProcess, line: string): void {
      const control = parseHelperMicControl(line)
      if (!control) return
      const window = getCharacterWindow()
      if (control.state === 'on') {
        // Set before the check below, because stopHelperMic needs the capture to know which
        // process to write to.
        capture = { child, onAt: Date.now(), isOn: true, forwarding: true }
        // The press may be over by the time the helper reports its microphone. The page is then
        // told nothing and the microphone is closed again.
        if (!window || !wantsHelperAudio()) {
          stopHelperMic(window ? 'press not forwarded' : 'no character window')
          return
        }
      } else if (control.state === 'off') {
        // The end of the sound may still be in its own pipe.
        if (capture) capture.isOn = false
      } else {
        if (capture) capture.forwarding = false
        console.log(
          `[jarn-desktop] ptt: helper mic ${control.state} (${control.reason ?? 'no reason'}), the app opens its own`,
        )
      }
      emitDomainEvent(window, ptt, 'ptt:mic', control)
    },

    noteHelperMicExit(code: number | null, signal: string | null): void {
      // Without an open microphone the time is infinite, so such an exit never passes the test of
      // the crash window.
      const sinceMs = capture?.isOn ? Date.now() - capture.onAt : Number.POSITIVE_INFINITY
      capture = undefined
      // On Windows any exit code other than 0 counts as a crash. Elsewhere code 1 is an ordinary
      // failure, and only the listed signals count.
      const crashed = CRASH_SIGNALS.includes(signal) || (system === 'win32' && code !== null && code !== 0)
      if (!crashed || sinceMs > PTT_HELPER_MIC_CRASH_WINDOW_MS) return
      disabled = true
      console.warn(
        `[jarn-desktop] ptt: the monitor exited ${sinceMs}ms after starting the microphone (code=${code} signal=${signal}); helper capture is OFF for this run, the app opens its own`,
      )
      reportOnce('ptt-monitor exited right after starting the microphone', {
        where: 'ptt.helper_mic_exit',
        data: { code: code ?? -1, signal: signal ?? 'none', since_ms: sinceMs },
      })
      // The page may be counting on sound from the process that just ended, so it has to hear that
      // none will come.
      emitDomainEvent(getCharacterWindow(), ptt, 'ptt:mic', { state: 'failed', reason: 'helper-exited' })
    },
  }
}
