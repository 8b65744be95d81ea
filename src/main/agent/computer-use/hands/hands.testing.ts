import { vi } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { createActGate, ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { createDangerConsents } from '../../../safety/gate/acts/danger-consent.ts'
import { createEffectLedger } from '../../../safety/gate/effect-ledger.ts'
import { createLoopGate } from '../../../safety/gate/loop-gate.ts'
import { createOutflow } from '../../../safety/outflow/outflow.ts'
import type { HandsGateStep, HandsQuestion, HandsRequest } from '../../tools/hands-contract.ts'
import type { ComputerAct } from '../executor/computer-act.ts'
import { createRefusedDrafts } from '../keys/refused-drafts.ts'
import type { ToolsetUse } from '../toolset/computer-toolset.ts'
import type { ActOutcome, Capture, MainHandsDeps } from './deps.ts'
import { createMainHands } from './main-hands.ts'

/**
 * Rows stack without overlapping, each 20 high: row 1 spans y 20 to 40. `more` is spread last, so
 * it can replace any default.
 */
export const row = (
  index: number,
  tag: string,
  label: string,
  more: Partial<GuideElement> = {},
): GuideElement => ({
  index,
  tag,
  label,
  bbox: { x: 0, y: index * 20, w: 100, h: 20 },
  inViewport: true,
  target: { id: label },
  ...more,
})

/**
 * The id comes from the name alone, so two uses of one tool share an id.
 */
export const use = (name: string, input: JsonObject = {}) => ({
  type: 'tool_use',
  id: `call_${name}`,
  name,
  input,
})
export const sequence = (...steps: JsonObject[]) => use('act_sequence', { steps })
/**
 * It carries neither checks nor a script, so the run ends as done but not verified.
 */
export const FINISH = use('finish', { wrap_up: 'Done.' })

interface Overrides {
  computerAct?: Partial<ComputerAct>
  accessibility?: Partial<MainHandsDeps['accessibility']>
  turnClient?: Partial<NonNullable<MainHandsDeps['backend']['turnClient']>>
}

/** The hands on a chat window that is twice as large as the model's picture of it. Each turn is a list of tool uses. */
export function handsOnFakeScreen(turns: JsonObject[][], overrides: Overrides = {}) {
  const outflow = createOutflow()
  const screen = {
    capture: {
      frontApp: 'Chat',
      elements: [row(0, 'textfield', 'Message'), row(1, 'button', 'Send')],
    } as Partial<Capture>,
    title: 'Chat',
    draft: '',
    /** The inputs that reached the screen. */
    inputs: [] as JsonObject[],
    // Tests replace this to change the screen in answer to an input. It runs after the input is
    // recorded and the draft updated.
    afterInput() {},
    /** The executor's answers to the next inputs, in place of success. */
    refusals: [] as ActOutcome[],
  }
  // The observation fields are dropped so that `inputs` holds just what a test would compare.
  async function act({
    observationId: _id,
    requireObservation: _required,
    ...input
  }: JsonObject): Promise<ActOutcome> {
    // Each act takes one refusal off the queue. A refused act is not recorded and leaves the draft
    // alone, and the refusal's own fields win over those that `heldNow` adds.
    const refusal = screen.refusals.shift()
    if (refusal && !refusal.ok) return { ...(await heldNow(refusal)), ...refusal }
    screen.inputs.push(input)
    if (input.action === 'type') screen.draft += input.text
    // Any key empties the draft, as Return does in a chat that sends the message.
    if (input.action === 'key') screen.draft = ''
    screen.afterInput()
    return { ok: true }
  }
  /** What the executor adds to a control that it holds. */
  async function heldNow({ danger }: ActOutcome): Promise<Partial<ActOutcome>> {
    // Judges Return on the focused control as a preview, to get the question and message that the
    // real gate would give. A refusal without `danger` gets nothing added.
    const control = ofFocus(await deps.accessibility.readFocusedElement())
    const judged = danger && (await actGate.judgeAct({ act: 'key', key: 'return', control, preview: true }))
    if (!judged) return {}
    const { question, message } = judged
    return { kind: danger === 'publish' ? 'post' : danger, question, message }
  }
  const requests: { role: string; content: JsonObject[] }[][] = []
  let clock = 0
  const computerAct = {
    computerTurn: vi.fn(
      async (): Promise<Capture> => ({
        ok: true,
        screenshot: 'AAAA',
        width: 2048,
        height: 1280,
        ...screen.capture,
      }),
    ),
    execAction: (input: object) => act({ ...input }),
    axAction: (input: object) => act({ ...input }),
    async computerToolset({ toolUse: { id, name, input } }: { toolUse: ToolsetUse }) {
      const exec = await act({ action: name, ...input })
      return {
        result: { type: 'tool_result', tool_use_id: id, toolset_name: 'computer', content: 'ok' },
        exec,
      }
    },
    computerToolsetSignal: vi.fn(),
    judgeAct: (input) => actGate.judgeAct(input),
    prepareInput: async () => {},
    lastObserved: () => null,
    dangerConsent: vi.fn(),
    endDangerConsent: vi.fn(),
    commandConsent: vi.fn(),
    // By default a script check cannot confirm a finish; a test that needs one passes its own
    // `runAppScript`.
    runAppScript: async () => ({ ok: false, error: 'confirm-required: it controls apps on your Mac' }),
    ...(overrides.computerAct as object),
  } satisfies Partial<Record<keyof ComputerAct, unknown>> & Pick<ComputerAct, 'judgeAct'>
  const loopGate = createLoopGate({
    mode: 'enforce',
    ledger: createEffectLedger(),
    standingApprovals: () => [],
    log() {},
  })
  // The callbacks read `screen` when they are called, so a change made by a test in mid-run is
  // what the gate judges next.
  const actGate = createActGate({
    loopGate: () => loopGate,
    memory: { freshRows: () => screen.capture.elements ?? [] },
    consents: createDangerConsents(),
    screenFacts: async () => ({
      front: { name: screen.capture.frontApp ?? '', bundle: '' },
      window: screen.title,
      url: screen.capture.url ?? '',
    }),
    frontWindow: async () => ({ pid: 1 }),
    readWindowRows: async () => screen.capture.elements ?? [],
    readFocus: async () => deps.accessibility.readFocusedElement(),
    protectedPathCheck: () => null,
  })
  const deps = {
    computerAct,
    accessibility: {
      // Focus rests on a text field that holds the current draft, so typed text can be read back
      // from it.
      readFocusedElement: async () => ({
        none: false,
        role: 'AXTextField',
        subrole: '',
        autocomplete: false,
        value: screen.draft,
      }),
      ...overrides.accessibility,
    },
    perception: {
      settle: async () => {},
      pixelRows: async () => null,
      live: { cancelAllWaits() {} },
    },
    apps: {
      runningAppsDetailed: async (): Promise<{ name: string; pid: number }[]> => [],
      resolveOpenBrowser: async () => '',
    },
    input: { cancelSynthInput: vi.fn(), setActiveInputSignal: () => () => {} },
    browsers: { defaultBrowser: () => '', defaultApps: () => ({}) },
    backend: {
      frameStore: { putFrame: () => 'fr_1' },
      turnClient: {
        prepareFrame() {},
        async stream({ messages }: { messages: (typeof requests)[number] }) {
          // The messages are cloned because a list that grows later would otherwise change the
          // earlier records.
          requests.push(structuredClone(messages))
          // The nth request gets the nth turn. Once the list is used up, the model just asks for
          // another screenshot, so a script that should end needs a finish.
          return { success: true, content: turns[requests.length - 1] ?? [use('screenshot')] }
        },
        ...overrides.turnClient,
      },
    },
    loopGate: { dropToken() {} },
    outflow: () => outflow,
    log: { append() {} },
    onTurn: vi.fn<MainHandsDeps['onTurn']>(),
    refusedDrafts: createRefusedDrafts(),
    // Half the capture's 2048 by 1280, so the model's point 100, 50 must reach the screen as 200,
    // 100.
    normalizeFrame: async () => ({ ok: true, base64: 'BBBB', width: 1024, height: 640 }),
    atlasKnowledge: async () => null,
    savedScripts: { keep: vi.fn(async () => {}), offer: async () => '' },
    findCommands: ({ app, query }: { app: string; query: string }) =>
      query === 'gap' ? '' : `${query} in ${app}`,
    handoffToBackground: vi.fn<MainHandsDeps['handoffToBackground']>(async () => ({
      ok: false,
      reason: 'background-acting-off',
    })),
    runsScripts: true,
    // Each reading is one later than the last, which keeps time the same in every test run.
    now: () => clock++,
  }

  const ask = vi.fn(async (_question: HandsQuestion) => true)
  const stop = new AbortController()
  const run = (effect: 'read' | 'change' | 'send' = 'change', more: Partial<HandsRequest> = {}) => {
    const step = { ask_id: 'a', id: 's', confirmed: false, effect }
    const request = { askId: 'a', turnId: 's', task: 'the task', step, signal: stop.signal, ...more }
    const { stop_before, destination, ...facts }: HandsGateStep = request.step
    // The gate's step must begin before the hands run. It is built from `request.step`, so a step
    // passed in `more` replaces the default here too.
    loopGate.begin({
      ask_id: 'a',
      step_id: 's',
      plan_effect: facts.effect,
      stop_before: stop_before === 'send' ? 'send' : undefined,
      destination: destination && { ...destination, expect: destination.display, loose: true },
    })
    // The hands are new for each run, while the screen, gates and request count carry over, so a
    // second run goes on with the next unused turn.
    return createMainHands(deps as unknown as MainHandsDeps).run(request, ask)
  }
  /** What the model was sent last, in the given turn. */
  const toldIn = (turn: number) => JSON.stringify(requests[turn - 1]?.at(-1))
  return { screen, deps, ask, stop, run, requests, toldIn }
}
