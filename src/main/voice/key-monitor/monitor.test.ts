/*
 * Runs push-to-talk with fake child processes on a fake clock, and checks how the key monitor is
 * restarted, judged and replaced. A test prints lines as the child, ends it or advances the clock,
 * and then reads the health, the list of children and the reported places. One group covers
 * monitors that exit and another those that run but stop responding. The tests after them cover a
 * new trigger, the microphone permission, secure input and the limit on debug lines.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { TAP_DEFER_MS } from '../../../shared/ipc/ptt.ts'
import { reportError } from '../../logging/error-reports.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { pushToTalkForTests } from '../push-to-talk.testing.ts'
import { CRASH_LOOP_LIMIT, HEALTHY_MS, PARKED_RETRY_MS } from './restarts.ts'
import { READY_DEADLINE_MS, WEDGE_COOLDOWN_MS, WEDGE_RESTART_LIMIT } from './wedges.ts'

// Replaced so that the tests can read the calls. They are cleared before each test, since the
// counts below are exact.
vi.mock('../../logging/error-reports.ts', () => ({ reportError: vi.fn() }))
vi.mock('../../telemetry/analytics/track.ts', () => ({ track: vi.fn() }))

beforeEach(() => {
  // The fake timers also replace Date, so code that compares times moves along with the timers.
  vi.useFakeTimers()
  vi.clearAllMocks()
})
afterEach(() => void vi.useRealTimers())

/**
 * Runs due timers but does not wait for promises. A test that depends on a promise needs the async
 * variant.
 */
const pass = vi.advanceTimersByTime
/**
 * Object() turns a missing context into an empty object, so the lookup gives undefined instead of
 * throwing.
 */
const reportedPlaces = () => vi.mocked(reportError).mock.calls.map(([, context]) => Object(context).where)

/** Advances the clock until the condition holds. Returns how long that took. */
function passUntil(condition: () => boolean): number {
  const start = Date.now()
  // Steps of 50 ms let a delay of 500 come back as exactly 500. The upper bound makes a condition
  // that never holds fail in the test's own assertion instead of looping forever.
  while (!condition() && Date.now() - start < 2 * PARKED_RETRY_MS) pass(50)
  return Date.now() - start
}

function setUp(...args: Parameters<typeof pushToTalkForTests>) {
  const ptt = pushToTalkForTests(...args)
  return {
    ...ptt,
    // The children are counted at the call, so it has to be called before the clock reaches the
    // restart.
    untilRespawn() {
      const count = ptt.children.length
      return passUntil(() => ptt.children.length > count)
    },
    untilKilled: () => passUntil(() => ptt.child().signals.length > 0),
  }
}

describe('exits', () => {
  test('backs off, reports a crash loop once, and then tries every few minutes and after a wake', () => {
    const { monitor, child, children, health, untilRespawn } = setUp()
    monitor.startPttMonitor()
    // The first monitor and four restarts make five quick exits, which is the crash loop limit.
    // The wait doubles each time until then.
    for (const delayMs of [500, 1000, 2000, 4000]) {
      child().exit(1)
      // The array is filled from left to right, so the health is read before untilRespawn moves
      // the clock. Other expectations below depend on the same order.
      expect([health(), untilRespawn()]).toEqual(['starting', delayMs])
    }
    child().exit(1)
    // One millisecond short of the parked retry, so there is no sixth child yet. The next
    // millisecond starts it.
    pass(PARKED_RETRY_MS - 1)
    expect([health(), children.length, reportedPlaces()]).toEqual([
      'dead',
      CRASH_LOOP_LIMIT,
      ['ptt.crash_loop'],
    ])
    pass(1)
    expect(children.length).toBe(CRASH_LOOP_LIMIT + 1)
    child().exit(1)

    // No time passes before the new child prints, which shows that a wake does not wait for the
    // parked retry.
    monitor.onWake('wake')
    child().print('ready')
    expect(health()).toBe('ok')
  })

  test('a monitor that ran for a while before each exit is never a crash loop', () => {
    const { startReady, child, untilRespawn } = setUp()
    startReady()
    // Twice as many exits as the limit allows. Each wait is still the first one of 500 ms, because
    // a run of HEALTHY_MS clears the count.
    for (let round = 0; round < 2 * CRASH_LOOP_LIMIT; round++) {
      pass(HEALTHY_MS)
      child().exit(1)
      expect(untilRespawn()).toBe(500)
      child().print('ready')
    }
    expect(reportedPlaces()).toEqual([])
  })

  test.each([
    ['ptt-monitor requires Accessibility', 'not-trusted'],
    ['no Input Monitoring access', 'input-monitoring'],
  ])('parks after "%s", and starts at once after the grant', (line, reason) => {
    const { monitor, child, seen, health, untilRespawn } = setUp()
    function refuse() {
      // The exit can be emitted before the line that explains it has been read.
      child().emit('exit', 1, null)
      child().warn(line)
      child().emit('close', 1, null)
    }
    monitor.startPttMonitor()
    refuse()
    expect([health(), seen.grantChecks]).toEqual([reason, 1])
    // The first refusal still gets an ordinary restart. Only the second one leads to the long
    // wait.
    untilRespawn()
    refuse()
    expect(untilRespawn()).toBe(PARKED_RETRY_MS)
    refuse()
    // After three refusals there are still just two health values and one analytics event, as a
    // repeated reason is not sent again.
    expect(seen.health).toEqual(['starting', reason])
    expect(vi.mocked(track).mock.calls.map(([event]) => event)).toEqual(['ptt_permission_missing'])

    // The child that prints next was started by this call, since the clock has not moved.
    monitor.unpark('it was granted')
    child().print('ready')
    expect(health()).toBe('ok')
  })

  test('does not park when the grant arrives just before the refused monitor exits', () => {
    const { monitor, child, untilRespawn } = setUp()
    monitor.startPttMonitor()
    child().warn('not trusted')
    child().exit(1)
    untilRespawn()
    child().warn('not trusted')
    // The grant falls between the line that explains the refusal and the exit. That line is then
    // out of date, so the next wait is the second step of the back-off, 1000 ms, and not the
    // parked one.
    monitor.unpark('it was granted')
    child().exit(1)
    expect(untilRespawn()).toBe(1000)
  })

  test('a monitor that a late parked retry started is restarted after its exit', () => {
    const { monitor, child, untilRespawn } = setUp()
    monitor.startPttMonitor()
    // One round more than the limit, so the last child comes from a parked retry.
    for (let round = 0; round <= CRASH_LOOP_LIMIT; round++) {
      child().warn('not trusted')
      child().exit(1)
      untilRespawn()
    }
    child().print('ready hb=3600')
    pass(HEALTHY_MS)
    child().exit(1)
    // A healthy run brings even a parked monitor back to the first delay.
    expect(untilRespawn()).toBe(500)
  })

  test('tells the user once, after a retry, that the helper is missing, and recovers when it is back', () => {
    const { world, monitor, child, seen, health, untilRespawn } = setUp()
    world.helperPath = null
    monitor.startPttMonitor()
    // The first failure gives a reason but no notice yet, as a retry may still find the helper.
    expect([health(), seen.notices.length]).toEqual(['helper-missing', 0])
    pass(60_000)
    expect([seen.notices.length, reportedPlaces()]).toEqual([1, ['ptt.binary_missing']])

    // The path is looked up again at each retry, so the helper's return needs no new start.
    world.helperPath = 'jarn-ax'
    untilRespawn()
    child().print('ready')
    expect(health()).toBe('ok')
  })

  test('says once what a version without a helper lacks, and does not try again', () => {
    const { world, monitor, seen, health } = setUp()
    Object.assign(world, { helperPath: null, helperState: 'not-included' })
    monitor.startPttMonitor()
    pass(60_000)
    // A timer count of zero proves that no retry is waiting, which a longer wait alone could not
    // show.
    expect([health(), reportedPlaces(), vi.getTimerCount()]).toEqual(['not-included', [], 0])
    expect(seen.notices).toEqual([expect.stringMatching(/yet.*click to talk/)])
  })

  test('retries a helper that cannot be executed', () => {
    const { monitor, child, health, untilRespawn } = setUp()
    monitor.startPttMonitor()
    // Node leaves the pid undefined when a spawn fails, and reports the failure through 'error'.
    child().pid = undefined
    child().emit('error', Object.assign(new Error('spawn ENOEXEC'), { code: 'ENOEXEC' }))
    expect([health(), reportedPlaces(), untilRespawn()]).toEqual([
      'helper-missing',
      ['ptt.spawn_failed'],
      500,
    ])
  })

  // The rows lie on both sides of each crash rule: 300 ms is inside the window of 3000 and 10,000
  // is outside, and exit code 1 is a crash on Windows but not on macOS.
  test.each([
    { system: 'darwin', code: null, signal: 'SIGSEGV', afterMs: 300, keepsMic: false },
    { system: 'darwin', code: null, signal: 'SIGSEGV', afterMs: 10_000, keepsMic: true },
    { system: 'darwin', code: 1, signal: null, afterMs: 300, keepsMic: true },
    { system: 'win32', code: 1, signal: null, afterMs: 300, keepsMic: false },
  ] as const)('an exit in mid-hold ends the hold: %o', ({ system, code, signal, afterMs, keepsMic }) => {
    const { startReady, child, eventNames, untilRespawn } = setUp(system)
    startReady()
    child().print('down', 'mic on')
    pass(afterMs)
    child().exit(code, signal)
    // The release can no longer come from a process that has ended, so the exit itself must end
    // the hold.
    expect(eventNames().at(-1)).toBe('ptt:up')
    untilRespawn()
    // The arguments of the next child show whether capture by the helper is still allowed.
    expect(child().args.includes('--mic')).toBe(keepsMic)
  })

  test('nothing starts again after the stop', () => {
    const { startReady, monitor, child, children, voiceSlot, health } = setUp()
    startReady()
    child().print('down')
    // After this time the press is a hold and owns the voice slot, so the stop has something to
    // free.
    pass(TAP_DEFER_MS)
    monitor.stopPttMonitor()
    child().exit(null, 'SIGTERM')
    monitor.onWake('wake')
    pass(PARKED_RETRY_MS)
    expect([children.length, child().signals, health()]).toEqual([1, ['SIGTERM'], 'dead'])
    expect(voiceSlot.currentVoiceSlot().owner).toBe('free')
  })
})

describe('wedges', () => {
  test('releases the hold of a silent monitor, and abandons a process that survives both signals', () => {
    const { startReady, child, children, eventNames, untilRespawn } = setUp()
    startReady(1)
    child().print('down')
    // The fake process ignores both signals, yet a new monitor must start without waiting for its
    // exit.
    untilRespawn()
    expect(eventNames()).toEqual(['ptt:keydown', 'ptt:down', 'ptt:up'])
    expect([children[0]!.signals, reportedPlaces()]).toEqual([['SIGTERM', 'SIGKILL'], ['ptt.heartbeat_lost']])

    // A late line from the abandoned process must open no hold beside the new monitor's, so the
    // number of events stays at three.
    children[0]!.print('down')
    pass(TAP_DEFER_MS)
    expect(eventNames()).toHaveLength(3)
  })

  test('does not blame the monitor for a sleep or for time in which Jarn did not run', () => {
    const { startReady, monitor, child, health } = setUp()
    // Setting the time moves the clock without running a timer, as when the process is paused. The
    // second that follows lets the overdue checks run.
    const stall = (ms: number) => {
      vi.setSystemTime(Date.now() + ms)
      pass(1000)
    }
    startReady(1)
    stall(60_000)
    // Three short gaps in a row, which must not add up to a silence of the monitor.
    for (let tick = 0; tick < 3; tick++) stall(900)
    pass(1)
    // From here on neither a stall line nor a minute of silence may lead to a kill.
    monitor.onSuspend()
    child().warn('ptt-monitor-stall: main=7000')
    pass(60_000)
    expect([child().signals, health()]).toEqual([[], 'ok'])
  })

  // A reported stall kills at once, after 0 ms. A monitor that prints nothing gets the whole
  // deadline for becoming ready.
  test.each([
    ['reports a blocked run loop', ['ready'], 0, 'ptt.heartbeat_lost'],
    ['never arms its tap', [], READY_DEADLINE_MS, 'ptt.never_ready'],
  ])('kills a monitor that %s', (_name, lines, afterMs, place) => {
    const { monitor, child, untilKilled } = setUp()
    monitor.startPttMonitor()
    child().print(...lines)
    if (lines.length > 0) child().warn('ptt-monitor-stall: main=7000')
    expect([untilKilled(), reportedPlaces()]).toEqual([afterMs, [place]])
  })

  test('waits out a cool-down when restarts do not help, but still ends the hold at once', () => {
    const { startReady, child, eventNames, health, untilKilled, untilRespawn } = setUp()
    startReady(1)
    // One round more than the limit on restarts, so the child that is left at the end is in the
    // cool-down.
    for (let round = 0; round <= WEDGE_RESTART_LIMIT; round++) {
      expect(untilKilled()).toBeLessThan(5000)
      child().exit(null, 'SIGTERM')
      untilRespawn()
      child().print('ready')
    }
    child().print('down')
    pass(10_000)
    // The hold ends and the health turns dead although the process has not been killed yet.
    expect([eventNames().at(-1), health()]).toEqual(['ptt:up', 'dead'])
    // The margin leaves room for time that has already gone by, including the 10 seconds above.
    expect(untilKilled()).toBeGreaterThan(WEDGE_COOLDOWN_MS - 30_000)
    expect(child().signals).toEqual(['SIGTERM'])
    // Many kills, but each place is reported once.
    expect(reportedPlaces()).toEqual(['ptt.heartbeat_lost', 'ptt.wedge_loop'])
  })
})

test('a new trigger is armed only after the hold in progress', () => {
  const { startReady, monitor, child, children, untilRespawn } = setUp('win32')
  startReady()
  child().print('down')
  // The change arrives in mid-hold. A restart here would lose the release, so the old child and
  // the old trigger stay until the keys are up.
  monitor.rearmForTrigger('ctrl-space')
  pass(5000)
  expect([children.length, monitor.getArmedTrigger()]).toEqual([1, 'rctrl'])
  child().print('up')
  untilRespawn()
  expect([children[0]!.signals, child().args[1]]).toEqual([['SIGTERM'], '--trigger=ctrl-space'])
})

test('a monitor that started before the microphone was granted records from the second hold on', () => {
  const { world, startReady, child, children } = setUp()
  const hold = () => {
    child().print('down')
    pass(5000)
    // Nothing may be killed while the keys are down, not even to gain the microphone.
    expect(child().signals).toEqual([])
    child().print('up')
  }
  world.mayRecord = false
  startReady()
  hold()
  expect([children.length, child().args]).toEqual([1, expect.not.arrayContaining(['--mic'])])
  // Granted between two holds. The running monitor has no '--mic', so the release of the next hold
  // replaces it.
  world.mayRecord = true
  hold()
  expect([children[0]!.signals, child().args]).toEqual([['SIGTERM'], expect.arrayContaining(['--mic'])])
  child().print('ready')
  hold()
  // The third hold causes no further restart, as this child already has the argument.
  expect(children.length).toBe(2)
})

// The name comes from the outermost app in the path, so iTerm is named and not its helper. The
// login window yields no name.
test.each([
  ['/Applications/iTerm.app/Contents/Frameworks/Helper.app/Contents/MacOS/Helper', 'iTerm'],
  ['/System/Library/CoreServices/loginwindow.app/Contents/MacOS/loginwindow', undefined],
])('names the holder of secure input from the path %s', async (path, holder) => {
  const { world, startReady, monitor, child, health } = setUp()
  // Prepared answers of two system tools: the first gives the process id of the holder, the second
  // the path of that process.
  world.tools = { '/usr/sbin/ioreg': '({"kCGSSessionSecureInputPID"=512})', '/bin/ps': `${path}\n` }
  startReady()
  // A line may arrive in two reads.
  child().stdout.emit('data', 'alive holds=0 sec')
  child().print('ure=1')
  // Moves no time, but lets the promises behind the lookup settle before the health is read.
  await vi.advanceTimersByTimeAsync(0)
  expect(monitor.getPttHealth()).toEqual({ alive: false, reason: 'secure-input', holder })
  child().print('alive holds=0 secure=0')
  expect(health()).toBe('ok')
})

test('logs five debug lines a minute, and then how many it dropped', () => {
  const { startReady, child } = setUp()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  startReady()
  child().warn(...Array(60).fill('ptt-monitor-debug: event'), 'tap disabled by timeout')
  pass(60_000)
  child().warn('ptt-monitor-debug: event')
  expect(warn.mock.calls.flat().slice(5)).toEqual([
    '[jarn-desktop] ptt-monitor [tap-disabled]: tap disabled by timeout',
    '[jarn-desktop] ptt-monitor: 55 debug lines suppressed in the last minute',
  ])
  warn.mockRestore()
})
