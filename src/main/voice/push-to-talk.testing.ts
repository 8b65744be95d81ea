import type { SystemName } from '../../platform/operating-system.ts'
import type { DomainEventPayload } from '../../shared/ipc/ipc.ts'
import type { IslandState } from '../../shared/island/state.ts'
import type { HelperState } from '../desktop/helper/helper-health.ts'
import { fakeChildren } from './fake-child.testing.ts'
import { createPttHold, type PttHold } from './hold/hold.ts'
import { createPresses } from './hold/presses.ts'
import { createVoiceSlot } from './hold/voice-slot.ts'
import { createKeyMonitor, type KeyMonitor } from './key-monitor/monitor.ts'
import { createReportOnce } from './report-once.ts'

/** The real hold, press handling and key monitor over fake helper processes. The monitor is not started yet. */
export function pushToTalkForTests(system: SystemName = 'darwin') {
  const { children, child, spawn } = fakeChildren()
  const world = {
    helperPath: 'jarn-ax' as string | null,
    helperState: 'ok' as HelperState,
    hasWindow: true,
    capturing: false,
    signedOut: false,
    mayRecord: true,
    /** What system tools print, by their paths. */
    tools: {} as Record<string, string>,
  }
  const seen = {
    /** What the character page received. */
    events: [] as DomainEventPayload[],
    island: {} as IslandState,
    health: [] as string[],
    notices: [] as string[],
    taps: 0,
    capturedHolds: 0,
    grantChecks: 0,
  }
  const page = {
    isDestroyed: () => false,
    send: (_channel: string, payload: unknown) => void seen.events.push(payload as DomainEventPayload),
  }
  const voiceSlot = createVoiceSlot()
  const common = {
    reportOnce: createReportOnce(),
    getCharacterWindow: () => (world.hasWindow ? { page, isDestroyed: () => false } : null),
    stopHelperMic: (reason: string): void => monitor.stopHelperMic(reason),
  }
  const hold: PttHold = createPttHold({
    ...common,
    voiceSlot,
    showIsland() {},
    updateIsland: (patch) => Object.assign(seen.island, patch),
    monitorStatus: () => ({ alive: monitor.isPttMonitorAlive(), parked: monitor.isParked() }),
    restartMonitor: (why) => monitor.restartMonitorAfterWake(why),
  })
  const presses = createPresses({
    ...common,
    hold,
    capturing: () => world.capturing,
    onCapturedHold: () => seen.capturedHolds++,
    onConfirmedDown: () => world.signedOut,
    onTap: () => seen.taps++,
  })
  const monitor: KeyMonitor = createKeyMonitor({
    ...common,
    presses,
    os: {
      name: system,
      spawn: (_path, args) => spawn(args),
      run: async (tool) => ({ code: 0, stdout: world.tools[tool] ?? '', stderr: '' }),
    },
    helper: {
      axBinaryPath: () => world.helperPath,
      trackHelperChild: (started) => started,
      helperShutdownBegun: () => false,
      helperState: () => world.helperState,
      countedApp: () => 'Jarn',
      noteHelperExecFailure: (code) => code === 'ENOEXEC',
      noteHelperOk() {},
    },
    helperMicAllowed: () => world.mayRecord,
    onMods() {},
    onChange: ({ reason }) => seen.health.push(reason),
    recheckGrants: () => seen.grantChecks++,
    setupRunning: () => false,
    notice: (line) => seen.notices.push(line),
  })
  hold.onHoldChange(({ action }) => {
    if (action !== 'start') monitor.rearmForMicrophone()
  })

  return {
    world,
    seen,
    children,
    child,
    voiceSlot,
    hold,
    monitor,
    eventNames: () => seen.events.map(({ ev }) => ev),
    health: () => monitor.getPttHealth().reason,
    /** A long heartbeat keeps the watchdog out of tests that are about something else. */
    startReady(heartbeatSeconds = 3600) {
      monitor.startPttMonitor()
      child().print(`ready hb=${heartbeatSeconds} trigger=${monitor.getPttTrigger()}`)
    },
  }
}
