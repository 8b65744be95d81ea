/*
 * Builds a desktop of fakes around the real run state, checks, act table and loop gate, so that
 * tests exercise the actual decisions. Fakes read the mutable `screen` when they are called, and
 * most input functions append a line to `sent`. A test normally calls `begin`, which opens a gate
 * step, pins Chat and observes, and then spreads the returned guard into its actions. `stop`
 * aborts the input signal that running acts hold.
 */
import { posix } from 'node:path'
import { vi } from 'vitest'
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Point } from '../../../../platform/screen.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { FocusedElement } from '../../../desktop/accessibility/focused-element.ts'
import { createStableHandles } from '../../../desktop/accessibility/stable-handles.ts'
import { createFocusOwner } from '../../../desktop/focus/focus-owner.ts'
import type { SystemModalSnapshot } from '../../../desktop/guards/system-modal.ts'
import { createDeliveryTable } from '../../../desktop/input/delivery-table.ts'
import type { AxRunReply } from '../../../desktop/input/run-reply.ts'
import type { StepFacts } from '../../../safety/gate/act-request.ts'
import { smallestRowAt } from '../../../safety/gate/acts/observation-memory.ts'
import { createEffectLedger } from '../../../safety/gate/effect-ledger.ts'
import { axRole } from '../../../safety/gate/facts/roles.ts'
import { createLoopGate, type LoopGateDeps } from '../../../safety/gate/loop-gate.ts'
import type { TerminalInput } from '../../../safety/terminal/terminal-input.ts'
import { setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { createRunState } from '../focus/run-state.ts'
import { createActTable } from './act-table.ts'
import { createChecks } from './checks.ts'
import type { Desktop } from './deps.ts'

/**
 * Chat is in front at the start and owns the rows. The pids also give the fake window ids, 701 for
 * Chat and 801 for Notes.
 */
export const CHAT = { name: 'Chat', bundle: 'test.chat', appKey: '', pid: 700 }
export const NOTES = { name: 'Notes', bundle: 'test.notes', appKey: '', pid: 800 }
export const MESSAGE_FIELD: FocusedElement = {
  none: false,
  role: 'AXTextField',
  subrole: '',
  autocomplete: false,
  label: 'Message',
}
/**
 * The role stays that of a plain text field, so a check that looks at the role alone can't tell
 * the two fields apart.
 */
export const PASSWORD_FIELD = { ...MESSAGE_FIELD, subrole: 'AXSecureTextField', label: 'Password' }

/** The window lies on a second display, whose screenshot has half its size. */
const DISPLAY_BOUNDS = { x: -2000, y: 100, width: 2000, height: 1200 }
/**
 * In global coordinates, like the rows. It spans x from -1800 to -1000 and y from 200 to 800,
 * which lies inside the display and keeps negative coordinates in play.
 */
const WINDOW = { x: -1800, y: 200, w: 800, h: 600 }

/**
 * Rows are 40 high and start 100 apart, at y 300, 400 and 500, so they don't overlap and a point
 * hits at most one of them.
 */
const rowOf = (tag: string, label: string, index: number): GuideElement => ({
  index,
  tag,
  label,
  bbox: { x: -1700, y: 300 + 100 * index, w: 200, h: 40 },
  inViewport: true,
  target: { source: 'ax', id: label, pid: CHAT.pid },
})

/** The real checks and actions around a desktop that records the input it receives. */
export function fakeDesktop(system: SystemName = 'darwin') {
  // The privacy gate is not part of the desktop object, so it is opened here, before the real code
  // that may consult it is built.
  setPrivacyGate({ axControl: true, screenCapture: true })
  // Tests change these fields between actions to move the focus, swap the front app or raise a
  // dialog. `bounds` is a copy, so a test that edits it leaves the shared constant alone.
  const screen = {
    front: CHAT,
    focus: MESSAGE_FIELD as FocusedElement | null,
    rows: [rowOf('textfield', 'Message', 0), rowOf('button', 'Send', 1), rowOf('button', 'Emoji', 2)],
    display: { id: 2, bounds: { ...DISPLAY_BOUNDS }, workArea: DISPLAY_BOUNDS },
    hitPid: CHAT.pid,
    modal: null as SystemModalSnapshot | null,
    /** Whether macOS lets Jarn click and type. */
    accessibility: true,
    /** Runs after each input, and may return its reply. */
    onInput: (_line: string): Partial<AxRunReply> | undefined => undefined,
  }
  const sent: string[] = []
  // The line is recorded before `onInput` runs, so even an input that fails shows up in `sent`.
  // The reply of `onInput` is spread last and can override `ok` or `changed`.
  const send = async (line: string): Promise<AxRunReply> => {
    sent.push(line)
    return { ok: true, changed: true, ...screen.onInput(line) }
  }
  const at = ({ x, y }: Point) => `${x},${y}`
  // An aborted controller can't be reset, so `stop` replaces it. `inputSignal` reads the variable
  // at each call: acts already running keep the aborted signal, and later ones get a fresh one.
  let stop = new AbortController()
  const ledger = createEffectLedger()
  // Gives no verdict by default. As a mock it lets a test supply one or inspect what was asked.
  const judge = vi.fn<NonNullable<LoopGateDeps['judge']>>(async () => null)
  const loopGate = createLoopGate({
    mode: 'enforce',
    ledger,
    standingApprovals: () => [],
    log() {},
    judge,
    now: () => Date.now(),
  })
  const running = async () => [CHAT, NOTES]
  const runTool = vi.fn(async (_tool: string, _args: readonly string[]) => ({
    code: 0,
    stdout: '',
    stderr: '',
  }))

  // Only the members listed here exist. The cast at the end hides that from the compiler, so code
  // that starts using another member of the desktop fails at run time until a fake is added.
  const desktop = {
    platform: {
      os: { name: system, path: posix, homeFolder: '/Users/ada', run: runTool },
      application: { paths: { userData: '/data/jarn' } },
      clipboard: { writeText: async () => {}, readText: async () => '' },
      power: { idleSeconds: () => 100 },
      screen: {
        displays: () => [screen.display],
        displayNearest: () => screen.display,
        pointer: () => ({ x: 5, y: 5 }),
      },
    },
    helper: {
      axBinaryPath: () => '/helper',
      cancelQueuedInput() {},
      // Skips the first argument and reads the next two as the point. The reply is JSON on stdout,
      // as text, with `ok` false when no row lies there. `hitPid` can differ from the rows' own
      // pid, which imitates another app's window on top.
      async runHelper([, x, y]: string[]) {
        const row = smallestRowAt(screen.rows, { x: Number(x), y: Number(y) })
        const hit = row && { role: row.tag, tag: row.tag, label: row.label, pid: screen.hitPid, ...row.bbox }
        return { stdout: JSON.stringify({ ok: !!row, ...hit }) }
      },
    },
    windows: {
      // Both windows share one rectangle, so position alone does not tell Chat from Notes; pid, id
      // and title do.
      listWindows: async () => ({
        ok: true,
        caps: { titles: true },
        windows: [CHAT, NOTES].map(({ name, bundle, pid }) => ({
          ...WINDOW,
          app: name,
          title: name,
          bundle,
          pid,
          id: pid + 1,
          onScreen: true,
        })),
      }),
    },
    apps: {
      ...createFocusOwner(),
      getFrontmostAppInfo: async () => screen.front,
      getLastUserFrontmostApp: () => screen.front,
      isJarnApp: (name: string) => name === 'Jarn',
      noteFrontmostDisturbed() {},
      invalidateInventory() {},
      frontmostBrowserUrl: async () => '',
      installedAppsCached: async () => ['Chat', 'Notes'],
      runningAppsDetailed: running,
      focusGuard: { intendedRaise() {}, holding: () => false, arm() {}, disarm() {} },
    },
    input: {
      deliveryTable: createDeliveryTable(),
      inputSignal: () => stop.signal,
      untilInputIsFree: async () => {},
      rearmSynthInput() {},
      releaseTrackedInputsBestEffort() {},
      sleep: async () => {},
      typeText: (text: string) => send(`type ${text}`),
      pasteText: (text: string) => send(`paste ${text}`),
      pressKeyComboOpen: (chord: string) => send(`key ${chord}`),
      // Flags are left out and the other words joined with commas, so a verb "press" with
      // "--flag", "3" and "4" is recorded as "press 3,4".
      runAx: ([verb, ...words]: string[]) =>
        send(`${verb} ${words.filter((word) => !word.startsWith('--')).join()}`),
      // The verb differs from that of `clickAtWithMods`, so a test can tell which way a click was
      // sent. Only the point is recorded.
      pidClickAt: (point: Point) => send(`pidclick ${at(point)}`),
      clickAtWithMods: (point: Point) => send(`click ${at(point)}`),
      moveMouseTo: (point: Point) => send(`move ${at(point)}`),
      glideMouseTo: vi.fn(async () => ({ ok: true })),
      mouseDownAt: (point: Point) => send(`down ${at(point)}`),
      dragTo: (from: Point, to: Point) => send(`drag ${at(from)} ${at(to)}`),
    },
    accessibility: {
      ...createStableHandles(),
      frontWindowRect: async () => WINDOW,
      readFocusedElement: async () => screen.focus,
      elementsAtDetailed: async () => ({ elements: screen.rows, partial: false, ms: 0 }),
      recentDumpKills: () => 0,
      runAxSemanticDaemon: async () => ({ handled: true, result: { ok: true } }),
      // Finds the row as `runHelper` does, but answers with an object that holds the AX role and
      // the value, and no pid.
      async runHitTestDaemon(point: Point) {
        const row = smallestRowAt(screen.rows, point)
        return { ok: !!row, role: axRole(row?.tag ?? ''), value: row?.value }
      },
    },
    noteVerdictObservation: () => 1,
    appScripts: { newRun() {}, reset() {} },
    guards: { readSystemModal: async () => screen.modal },
    permissions: { accessibilityTrusted: () => screen.accessibility, checkAccessibility: vi.fn() },
    appMenus: { menuPressBridge: ({ path }: { path: string[] }) => send(`menu ${path.join('>')}`) },
    perception: {
      live: {
        // The feed starts but never has anything to tell, so callers take the path they have for
        // an empty feed.
        start() {},
        read: () => null,
        front: () => null,
        windowFacts: () => null,
      },
      pixelRows: async () => null,
      // Agrees with `idleSeconds` above: 100 seconds are 100,000 ms. Change both together.
      userIdle: () => ({ source: 'os', idleMs: 100_000 }),
      capture: {
        resolveActiveDisplay: () => ({ display: screen.display }),
        // The image is 1000 by 600 for a display of 2000 by 1200, so a pixel counts double and is
        // offset by the display's origin. The centre of Send, at -1600,420 on the desktop, is
        // pixel 200,160: -2000 + 2 × 200 and 100 + 2 × 160.
        captureScreenJpeg: async () => ({
          screenshot: 'anBlZw==',
          width: 1000,
          height: 600,
          displayBounds: DISPLAY_BOUNDS,
        }),
      },
    },
    overlay: {
      pointer: { point() {}, pointAx() {}, pointFocused() {}, lastPoint: () => null },
      hlVeil() {},
    },
    say: vi.fn(),
    browsers: {
      withBrowserDom: vi.fn(async (elements: unknown[]) => ({ elements, domCount: 0, browserNote: '' })),
      browserAct: vi.fn(),
    },
    changeFeed: () => null,
    loopGate: () => loopGate,
  } as unknown as Desktop
  // Terminal checks that raise no objection, so a refusal in a test comes from elsewhere.
  const terminal = {
    gate: { arm() {}, disarm() {}, terminalJob: () => false, askNamesApp() {} },
    check: async () => null,
    terminalRaiseRefused: async () => null,
  } as unknown as TerminalInput

  // The checks and the act table must get this same run state, or a pin or an observation made by
  // one would be unknown to the other.
  const run = createRunState(desktop)
  const { act, forPages } = createActTable(desktop, createChecks(desktop, run, terminal), () => {})
  let observations = 0

  /** Returns the fields that bind an action to this observation. */
  async function observe() {
    // Each observation gets a new id, so a guard kept from an earlier call names an older
    // observation, which is how a test can act on a stale one.
    const guard = { observationId: `observation-${++observations}`, requireObservation: true }
    await act.computerTurn(guard)
    return guard
  }

  return {
    desktop,
    screen,
    sent,
    run,
    act,
    forPages,
    runTool,
    judge,
    observe,

    /** Starts a run in Chat with one open step, and observes. */
    async begin(step: Partial<StepFacts> = {}, ask = 'do it in Chat') {
      // The step is opened first, and the observation comes last so that it is made with the pin
      // in place. `step` is spread last and may replace the ids or the planned effect.
      loopGate.begin({ ask_id: 'ask', step_id: 'step', plan_effect: 'change', ...step })
      await act.taskFocusPin({ ask, app: 'Chat' })
      return observe()
    },

    /** Stops the input and allows it again at once, as the end of a stopped run does. */
    stop(): void {
      stop.abort()
      stop = new AbortController()
    },
  }
}
