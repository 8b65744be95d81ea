/*
 * Runs scripted asks through the instant start and the side calls together, then checks which
 * lane's plan is logged, what gets opened and whether the planner is called or aborted. The helper
 * `ask` supplies one planner function for large and small calls alike: a call flagged fast, first,
 * cardAnswer or quickAnswer waits `smallMs`, and an unflagged one waits PLANNER_MS. Those two
 * delays settle which reply lands first, so they are what makes a side call win or lose. Cases
 * change the scripted replies, the lane's dependencies, the tool outcomes or the request through
 * Options, and read the result from the log and the recorded arrays.
 */
import { describe, expect, it, vi } from 'vitest'
import { emptyInterpretation, type WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { ReadOrders } from '../../../safety/orders/reading.ts'
import type { Planner } from '../../loop/planner/records.ts'
import { answerPlan, fakeClockForTests, plan, startScriptedAsk, step } from '../../loop/turn/loop.testing.ts'
import { desktop } from '../../situation/desktop.testing.ts'
import { createFastLane, type FastLaneDeps } from '../fast-lane.ts'
import type { FastDeps } from './deps.ts'
import { instantStart } from './instant-start.ts'
import { createSideCalls } from './side-calls.ts'

fakeClockForTests()

/**
 * Twenty times the default 100 ms of a small call, so a side call lands first unless a case gives
 * it a longer `smallMs`.
 */
const PLANNER_MS = 2000
const openPlan = (target: string, given: Partial<WirePlan> = {}) =>
  plan([step('s1', 'open', { target })], given)

/**
 * `planned` is indexed by the planner's turn and `small` by the flag of the call it answers.
 * `readOrders` is not picked out by `ask`, so it reaches startScriptedAsk through `...more`.
 */
interface Options {
  planned?: WirePlan[]
  small?: { fast?: WirePlan; first?: WirePlan; cardAnswer?: WirePlan; quickAnswer?: WirePlan }
  smallMs?: number
  lane?: Partial<FastLaneDeps>
  askClass?: string
  request?: Partial<LoopRequest>
  opens?: boolean
  readOrders?: ReadOrders
}

/** Runs an ask against a slow planner and quick side calls. */
async function ask(
  said: string,
  { planned = [], small = {}, smallMs = 100, lane, askClass, request, opens = true, ...more }: Options = {},
) {
  // Holding the signals gives both facts that cases need: the length says how often the planner
  // was called, and each signal says whether that call was aborted.
  const plannerCalls: AbortSignal[] = []
  const opened: string[] = []
  const rollBack = vi.fn(async () => {})
  const planner: Planner = async (call, signal) => {
    // A call that carries none of the four flags is the planner's own, and only those are
    // recorded.
    const kind = (['fast', 'first', 'cardAnswer', 'quickAnswer'] as const).find((flag) => call[flag])
    if (!kind) plannerCalls.push(signal)
    // An unscripted small call gets a plan without steps, which the card answer, first move and
    // quick answer turn down. The planner's reply is picked by log length: an empty log takes
    // planned[0], and past the end of the list it answers "Planned.".
    const reply = kind
      ? (small[kind] ?? plan([], { next: 'continue' }))
      : (planned[call.log.length] ?? answerPlan('Planned.'))
    await pause(kind ? smallMs : PLANNER_MS)
    return { ok: true, plan: reply, ms: 1 }
  }
  const fast: FastDeps = {
    lane: createFastLane({
      now: Date.now,
      sleep: pause,
      instantInputs: async () => ({ installed: [], world: { links: [], folders: [] } }),
      // With no answers by default, the judge stays out of cases about other lanes. A case that
      // needs it replaces this through `lane`, which is spread afterwards.
      judge: async () => ({ status: 'unconfigured', mode: 'off', answers: {} }),
      ...lane,
    }),
    judgeAskClass: async () => (askClass ? { choice: askClass, band: 'act', ms: 9 } : undefined),
    // Slack makes its web address count as a native app's. The list also must not be empty, since
    // an address is refused when no apps are known at all.
    nativeApps: async () => ['Slack'],
    localProjects: () => [],
    // Only port 3000 is up, so an open of localhost:5173 is given back as a dev server that is
    // down.
    probe: async (_host, port) => port === 3000,
    hasUserCard: () => true,
    hasAttachments: () => false,
    rollBack,
  }
  const running = startScriptedAsk([], {
    request: { said, ...request },
    situation: desktop(said, { tools: ['open', 'answer', 'service'] }),
    ...more,
    plan: planner,
    fastStarts: [instantStart(fast)],
    sideCalls: createSideCalls(fast),
    tools: {
      service: {
        gate: 'self',
        async run() {
          await pause(1000)
          return opens ? { ok: true, out: 'Fusion works.' } : { ok: false, error: 'service_error' }
        },
      },
      open: {
        gate: 'none',
        async run({ step: { target = '', input } }) {
          // The suffix lets one array show both the target and whether the step demanded tiling.
          opened.push(input.mustTile ? `${target} must tile` : target)
          // `reused: false` with an app and a url is what the first move needs to treat the result
          // as a new tab that can be rolled back. The front probe below reports the same url as
          // the last open.
          return opens
            ? { ok: true, reused: false, data: { app: 'Safari', url: target } }
            : { ok: false, error: 'not_found' }
        },
      },
    },
    probe: { front: async () => ({ app: 'Safari', url: opened.at(-1) }) },
  })
  const outcome = await running.finish()
  return {
    ...running,
    ...outcome,
    opened,
    plannerCalls,
    rollBack,
    lanes: running.logged('plan').map(({ lane }) => lane),
  }
}

describe('an instant ask', () => {
  it('is done without calling the planner', async () => {
    expect(await ask('Open Notes')).toMatchObject({
      status: 'done',
      turns: 1,
      opened: ['Notes'],
      plannerCalls: [],
      lanes: ['instant'],
    })
  })

  it('tells the tool when placing a window is the whole ask', async () => {
    // The step aims at the id w2 instead of the name Notes, and carries `mustTile` in its input.
    expect((await ask('put Notes on the left')).opened).toEqual(['w2 must tile'])
  })

  // The instant start passes over a search plan, so the research side call takes it up while the
  // planner's call is under way. The turn is still logged as "instant", because the lane name
  // comes from the decider.
  it('searches beside the planner when the ask tells nothing private, and leaves a failed search to it', async () => {
    const small = { quickAnswer: answerPlan('It works.') }
    const { lanes, calls, lines } = await ask('fusion news', { small })
    // The quick answer cites ws1 because the search is the verified step it was made from.
    expect([lanes, calls.at(-1)?.step.uses]).toEqual([['instant', 'quick_answer'], ['ws1']])
    expect(lines.join()).not.toContain('ack')
    // Only the first two lanes are compared, as what follows the planner's takeover is not the
    // point here.
    expect((await ask('fusion news', { small, opens: false })).lanes.slice(0, 2)).toEqual([
      'instant',
      'planner',
    ])
    // With this reading of the orders the research call yields nothing, so the planner's plan is
    // the only one logged.
    const readOrders = async () => ({ orders: [], names: [], sends: [] })
    expect((await ask('fusion news', { small, readOrders })).lanes).toEqual(['planner'])
  })

  it('goes to the planner when its step fails', async () => {
    expect((await ask('Open Notes', { opens: false })).lanes.slice(0, 2)).toEqual(['instant', 'planner'])
  })

  it.each([
    ['is for later', 'Open Notes at 5', {}],
    ['is for a spoken time', 'Open Notes at half past six', {}],
    ['is for a spoken number of minutes later', 'Open Notes in forty-five minutes', {}],
    ['answers a question', 'Open Notes', { follows: 'earlier-ask' }],
    ['points at something', 'Open Notes', { pointing: true }],
  ] as const)('is left to the planner when it %s', async (_name, said, request) => {
    // The small model is scripted to open Notes in each row, so an empty `opened` proves that the
    // side calls held back too, not just the instant start.
    expect(await ask(said, { request, small: { fast: openPlan('Notes') } })).toMatchObject({
      opened: [],
      lanes: ['planner'],
    })
  })

  it('pauses the one of two players that plays, and plays on Spotify what was named', async () => {
    const lane: Partial<FastLaneDeps> = {
      // Both apps can play and pause, so `playingPlayer` has to settle which one "the music"
      // means.
      media: (app) => (['Spotify', 'Notes'].includes(app) ? { play: true, pause: true } : undefined),
      runMedia: async () => ({ ok: true, verified: true }),
      playingPlayer: async () => 'Spotify',
      playSpotify: async (query) => ({ ok: true, verified: true, say: `Playing ${query} on Spotify.` }),
    }
    expect((await ask('Pause the music', { lane })).lines).toEqual(['step: Paused Spotify.'])
    expect((await ask('Play blue on Spotify', { lane })).lines).toEqual(['step: Playing blue on Spotify.'])
    // A corrected or negated name is not a plain request for one title, so the planner has to see
    // it.
    for (const said of ['Play red, no, blue on Spotify', 'Play blue, not red, on Spotify'])
      expect((await ask(said, { lane })).lanes).toContain('planner')
  })

  // Builds a player from its state text, whose tab-separated parts are state, track and artist. A
  // text starting with "paused" means no player is playing; anything else, even an empty text,
  // names Spotify. `heard` is set apart from it, so a case can make the sound and the state text
  // disagree.
  const player = (out: string, heard: boolean): Partial<FastLaneDeps> => ({
    media: (app) => (app === 'Spotify' ? { play: true, pause: true } : undefined),
    runMedia: async () => ({ ok: true, verified: true, out }),
    playingPlayer: async () => (out.startsWith('paused') ? undefined : 'Spotify'),
    audioPlaying: async () => heard,
  })

  // An empty state text leaves the sound to decide: silence confirms a pause, and sound confirms a
  // skip. "pause Spotify" holds despite sound, because the text itself says paused. A paused
  // player while something is heard cannot answer "What's playing?", and silence after "resume"
  // confirms nothing, so both go on to the planner.
  it.each([
    ['Pause the music', player('', false), 'step: Paused Spotify.'],
    ['Turn the music off for a second', player('', false), 'step: Paused Spotify.'],
    ["What's playing?", player('playing\tBlue\t', true), 'step: "Blue" is playing on Spotify.'],
    ["What's playing?", player('paused\tBlue\tJoni', false), 'step: Spotify is paused on "Blue" by Joni.'],
    [
      "What's playing?",
      { ...player('playing\tBlue\t', true), runningApps: async () => [] },
      'step: "Blue" is playing on Spotify.',
    ],
    ['next song', player('', true), 'step: Skipped to the next track in Spotify.'],
    ['pause Spotify', player('paused\tBlue', true), 'step: Paused Spotify.'],
    ["What's playing?", player('paused\tBlue\tJoni', true), undefined],
    ['resume Spotify', player('', false), undefined],
  ])('%j is answered by the player only when its state confirms it', async (said, lane, line) => {
    const { lanes, lines } = await ask(said, { lane })
    // A step that is not confirmed still shows "instant" first, because the plan is logged before
    // its result is checked.
    expect(lanes).toEqual(line ? ['instant'] : ['instant', 'planner'])
    if (line) expect(lines).toEqual([line])
  })

  it('leaves the sound of a browser to the planner while the music player is silent', async () => {
    // Spotify is paused yet sound is heard, so it comes from elsewhere. Even a judge that picks
    // Notes with 0.95 must not turn that into a media step.
    const lane: Partial<FastLaneDeps> = {
      ...player('paused\tBlue', true),
      media: (app) => (['Spotify', 'Notes'].includes(app) ? { play: true, pause: true } : undefined),
      // "Pause what is playing in Notes".
      judge: async () => ({
        status: 'ok',
        mode: 'live',
        answers: { lane_action: { choice: 'o2', band: 'act', probabilities: { o2: 0.95 } } },
      }),
    }
    for (const said of ['Pause the music', 'next song'])
      expect((await ask(said, { lane })).lanes).toEqual(['planner'])
  })
})

describe('the one-step call', () => {
  it("wins over a slow planner, reuses the address's tab, and aborts the planner", async () => {
    // The small reply lands at 100 ms against the planner's 2000. The address is already open in a
    // tab, so the step is aimed at t2 instead of opening it again.
    const { opened, lanes, plannerCalls, ms } = await ask('where are my issues', {
      small: { fast: openPlan('https://github.com/issues') },
    })
    expect([opened, lanes, plannerCalls[0]!.aborted, ms < PLANNER_MS]).toEqual([['t2'], ['fast'], true, true])
  })

  // The first three rows are turned down because of their address and the fourth because of its
  // effect. The last would be allowed but arrives at 2001 ms, one after the planner's plan.
  it.each([
    ['an app would open the address', openPlan('https://app.slack.com/'), 100],
    ['the address is a guess at a local project', openPlan('https://lantern.dev/'), 100],
    ['the dev server is down', openPlan('http://localhost:5173/'), 100],
    ['its step changes something', plan([step('s1', 'open', { target: 'Notes', effect: 'change' })]), 100],
    ['it comes after the plan', openPlan('Notes'), PLANNER_MS + 1],
  ])('runs nothing when %s', async (_name, fast, smallMs) => {
    expect(await ask('take me there', { small: { fast }, smallMs })).toMatchObject({
      opened: [],
      lanes: ['planner'],
    })
  })

  // Both rows get the same answer from the small model. It is used only when the question needs no
  // context or saved facts; otherwise the one-step call gives it back.
  it.each([
    ['What is a quorum?', 'fast'],
    ['what is the roadmap?', 'planner'],
  ])('leaves the answer to %j to the lane %s', async (said, lane) => {
    expect((await ask(said, { small: { fast: answerPlan('Quick.') } })).lanes).toEqual([lane])
  })
})

// The band is "act" in each row, so the band alone is not enough: the mode must be live and the
// probability high. 0.95 passes and 0.6 does not.
it.each([
  ['live', 0.95, ['judge']],
  ['live', 0.6, ['planner']],
  ['shadow', 0.95, ['planner']],
])("follows the judge's pick in the mode %s with probability %d: %j", async (mode, p, lanes) => {
  const judge = async () => ({
    status: 'ok',
    mode,
    answers: { lane_action: { choice: 'o3', band: 'act', probabilities: { o3: p } } },
  })
  expect(await ask('the design thing', { lane: { judge } })).toMatchObject({
    lanes,
    opened: lanes[0] === 'judge' ? ['t3'] : [],
  })
})

// The second row names an app that is not in front, and the third has another class. Either one is
// enough to keep the screen lane out.
it.each([
  ['click the blue button', 'screen_act', 'screen_act'],
  ['click the blue button in Notes', 'screen_act', 'planner'],
  ['click the blue button', 'plan_step', 'planner'],
])('with Safari in front, %j of the class %s is left to the lane %s', async (said, askClass, lane) => {
  expect((await ask(said, { askClass })).lanes[0]).toBe(lane)
})

it('answers from the user card, and from what a step has read, before the planner does', async () => {
  expect((await ask('Where do I live?', { small: { cardAnswer: answerPlan('In Lima.') } })).lanes).toEqual([
    'card_answer',
  ])
  // The interpretation matters as much as the read: a quick answer is tried only when the ask is
  // to be answered and its last step was a verified read.
  const looks = plan([step('see', 'look')], {
    next: 'continue',
    interpretation: emptyInterpretation('answer', 'answer'),
  })
  const { lanes, calls } = await ask('Read me the page', {
    planned: [looks],
    small: { quickAnswer: answerPlan('It rains.') },
  })
  expect(lanes).toEqual(['planner', 'quick_answer'])
  // The id is "q" plus the turn, here 1, since the planner's look was turn 0.
  expect(calls.at(-1)!.step).toMatchObject({ id: 'q1', text: 'It rains.', uses: ['see'] })
})

describe('a first move', () => {
  const target = 'https://maps.test/'
  // The plan ends with "continue" because opening the map does only the first half of the ask.
  const first = plan([step('first_open', 'open', { target })], { next: 'continue' })
  const said = 'Open the map and find Lima'

  it("counts as the plan's own first step", async () => {
    const planned = [
      plan([step('go', 'open', { target }), step('find', 'computer', { after: ['go'], text: 'find Lima' })]),
    ]
    const { opened, states, rollBack, logged } = await ask(said, { planned, small: { first } })
    // The address is opened once although both the first move and the plan ask for it. The result
    // is filed under the plan's own id, `go`, and there is nothing to roll back.
    expect([opened, states, rollBack.mock.calls]).toEqual([
      [target],
      { go: 'verified', find: 'verified' },
      [],
    ])
    // The first action is timed from the early open, before the planner's 2000 ms are over.
    expect(logged('end')[0]!.ttfa_ms).toBeLessThan(PLANNER_MS)
  })

  it('is rolled back when the plan opens something else', async () => {
    const { opened, rollBack, logged } = await ask(said, { planned: [openPlan('Maps')], small: { first } })
    // The rollback gets the app and url of the new tab, and w1 as the window that was in front
    // when the ask began.
    expect([opened, rollBack.mock.calls]).toEqual([
      [target, 'Maps'],
      [[{ app: 'Safari', url: target }, 'w1']],
    ])
    // The dropped step stays in the log, marked by `via`, while the plan's own step has no such
    // mark.
    expect(logged('step').map(({ via }) => via)).toEqual(['first_dropped', undefined])
  })
})
