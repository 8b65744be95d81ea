import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { vi } from 'vitest'
import type { SystemName, ToolResult } from '../../platform/operating-system.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createJarnIsland } from '../../preload/jarn-island.ts'
import { createJarnOnboarding } from '../../preload/jarn-onboarding.ts'
import type { PermissionCardPayload } from '../../shared/ipc/permissions.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import type { HelperHealth } from '../desktop/helper/helper-health.ts'
import type { Helper } from '../desktop/helper/install.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { configurePrivacyGate } from '../storage/privacy-gate.ts'
import { installPermissions } from './permissions.ts'

const HELPER = '/Jarn.app/jarn-ax'

interface FakeSystemOptions {
  system?: SystemName
  version?: string
  userData?: string
}

/** Jarn's permission modules on a fake system whose answers the test can change. */
export function startFakeSystem(options: FakeSystemOptions = {}) {
  const { system = 'darwin', version = '1.0.0' } = options
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'jarn-permissions-'))
  configurePrivacyGate({ folder: userData, notice: () => {} })

  const computer = {
    /** What Jarn's own process is told. */
    own: { microphone: 'granted', screen: 'granted', accessibility: true },
    /** What a fresh process is told; null while the helper can't answer. */
    native: { mic: 'granted', screen: 'granted', ax: 'granted', input: 'granted' } as Record<
      string,
      string
    > | null,
    screens: async () => [{ displayId: 1, image: new Uint8Array() }],
    /** Addresses and applications that can be opened. */
    opens: (_target: string) => true,
    signature: 'a1',
    countedApp: 'Jarn',
    ptt: { alive: true, reason: 'ok' } as PttHealth,
    onboarding: false,
    idleSeconds: 0,
  }
  const opened: string[] = []
  const asked: string[] = []
  /** All that happened to Jarn's windows, in order. */
  const steps: string[] = []
  const island = { permission: null as PermissionCardPayload | null }
  const reports: unknown[][] = []

  function open(target: string): boolean {
    if (!computer.opens(target)) return false
    opened.push(target)
    return true
  }

  const run = vi.fn(async (tool: string, args: readonly string[]): Promise<ToolResult> => {
    if (tool === '/usr/bin/open') return { code: open(args.join(' ')) ? 0 : 1, stdout: '', stderr: '' }
    const { native } = computer
    if (args[0] === 'permrequest') asked.push(`helper: ${args[1]}`)
    const answer =
      args[0] === 'permcheck'
        ? { ok: true, ...native }
        : { ok: true, granted: native?.[args[1]!] === 'granted', status: native?.[args[1]!] }
    return { code: 0, stdout: native ? `${JSON.stringify(answer)}\n` : '{"ok":false}', stderr: '' }
  })

  const { messages, connectPage } = createMessageLink()
  const client = connectPage()
  function createWindow(name: string): AppWindow {
    let visible = true
    const note =
      (step: string) =>
      (...args: unknown[]) =>
        void steps.push([name, step, ...args].join(' '))
    const window: Partial<AppWindow> = {
      page: { ...client.page, send: (_channel, event) => note((event as { ev: string }).ev)() },
      isDestroyed: () => false,
      isVisible: () => visible,
      setClickThrough: note('click-through'),
      setFocusable: note('focusable'),
      hide() {
        visible = false
        note('hide')()
      },
      showInactive() {
        visible = true
        note('show')()
      },
    }
    return window as AppWindow
  }
  const windows = { character: createWindow('character'), overlay: createWindow('overlay') }
  const islandWindow = { ...createWindow('island'), page: client.page }
  /** What waits for the summoned island to appear; null while it is not on its way. */
  let waitingForIsland: (() => void)[] | null = null

  const relaunchJarn = vi.fn()
  const setPermissionsProfile = vi.fn()
  let becomeActive = () => {}

  const services = installPermissions({
    memoryPath: join(userData, 'permission-memory.json'),
    platform: {
      application: { version } as never,
      messages,
      os: {
        name: system,
        version: '15.0',
        path: posix,
        homeFolder: '/Users/ada',
        knownFolders: {},
        languages: () => [],
        temporaryRoots: [],
        run,
        spawn: vi.fn(),
        startScript: vi.fn(),
        applicationFor: () => 'Safari',
        openPath: vi.fn(),
        showInFolder: vi.fn(),
        trash: async () => {},
        openAddress: async (address) => {
          if (!open(address)) throw new Error('nothing opens it')
        },
      },
      permissions: {
        mediaStatus: (kind) => computer.own[kind],
        async askForMicrophone() {
          asked.push('microphone')
          computer.own.microphone = 'granted'
          return true
        },
        trustedForAccessibility(prompt) {
          if (prompt) asked.push('accessibility')
          return computer.own.accessibility
        },
        decide: vi.fn(),
      },
      power: { idleSeconds: () => computer.idleSeconds } as never,
      screen: { capture: () => computer.screens() } as never,
    },
    helper: {
      helperQuiet: () => false,
      noteHelperExecFailure: () => false,
      noteHelperOk() {},
      helperState: () => 'ok',
      helperSignatureId: async () => computer.signature,
      countedApp: () => computer.countedApp,
    } satisfies Partial<HelperHealth> & { countedApp(): string } as unknown as Helper,
    axBinaryPath: () => (system === 'darwin' ? HELPER : null),
    reportError: (...report) => void reports.push(report),
    isOnboardingOpen: () => computer.onboarding,
    showIsland: () => void steps.push('island show'),
    whenIslandShown: (run) => void (islandWindow.isVisible() ? run() : waitingForIsland?.push(run)),
    updateIsland: (change) => void Object.assign(island, change),
    getPttHealth: () => computer.ptt,
    relaunchJarn,
    onAppActive(listener) {
      becomeActive = listener
    },
    setPermissionsProfile,
    liveWindow: () => windows.character,
    getIslandWindow: () => islandWindow,
    getOverlayWindow: () => windows.overlay,
    stopRingTracker: () => void steps.push('stop ring'),
    hlClear: (reason) => void steps.push(`clear highlights ${reason}`),
    cancelWorkspacePicker: () => void steps.push('cancel picker'),
    hideSettingsPointer: () => void steps.push('hide pointer'),
    setOutlineCompanionPosition: () => void steps.push('no companion'),
    setCoachRingActive: (active) => void steps.push(`coach ring ${active}`),
    stopSnow: () => void steps.push('stop snow'),
    exitTextInputMode: () => void steps.push('character exit text input'),
    setCharacterEngaged: (_window, engaged) => void steps.push(`character engaged ${engaged}`),
  })

  const ipc = createIpcClient(client.endpoint)
  return {
    ...services,
    computer,
    island,
    opened,
    asked,
    steps,
    reports,
    run,
    userData,
    relaunchJarn,
    setPermissionsProfile,
    becomeActive: () => becomeActive(),
    /** Returns the function that lets the island appear. */
    summonIsland() {
      const waiting: (() => void)[] = []
      waitingForIsland = waiting
      return () => {
        islandWindow.showInactive()
        for (const run of waiting) run()
      }
    },
    pages: { island: createJarnIsland(ipc), onboarding: createJarnOnboarding(ipc) },
  }
}
