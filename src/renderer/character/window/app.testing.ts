/*
 * Opens the real `App` for a test on a stubbed window, a fake bridge and a fake clock. Default
 * answers for the bridge are set first, then `prepare` may change them, and only then is the app
 * built. The returned helpers emit what the island or the main process would send, wait for the
 * page to settle, and read back the recorded bridge calls. A loop run stays pending until `end`
 * resolves it.
 */
import { onTestFinished, vi } from 'vitest'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { JOBS_IPC } from '../../../shared/ipc/jobs.ts'
import { LOOP_IPC } from '../../../shared/ipc/loop.ts'
import { SKILLS_IPC } from '../../../shared/ipc/skills.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import type { ConfirmCard, LoopEvent } from '../../../shared/loop/events.ts'
import type { LoopOutcome, LoopRunReply } from '../../../shared/loop/outcome.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { fakeVoiceService } from '../live-line/host/voice-service.testing.ts'
import { cardOf, outcomeOf } from '../outcomes/records.testing.ts'
import { App } from './app.ts'

const { auth, island, loop, memory } = IPC_DOMAIN

/**
 * Conditional over a bare type parameter, so `Omit` applies to each event kind by itself. A plain
 * `Omit` on the union would keep just the fields that the kinds share.
 */
type EventFields<Event = LoopEvent> = Event extends LoopEvent ? Omit<Event, 'ask_id'> : never

/** The character window on the real bridge, with a fake clock. The test plays the user and the main process. */
export async function openWindow(prepare?: (main: ReturnType<typeof installFakeBridge>) => void) {
  const stored = new Map<string, string>()
  const localStorage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  }
  vi.useFakeTimers()
  vi.stubGlobal('window', Object.assign(new EventTarget(), { localStorage, navigator: { onLine: true } }))
  const main = installFakeBridge()
  const running = new Map<string, (reply: LoopRunReply) => void>()
  let userId = 'ada'
  main.answer(auth, 'jarn:auth:session', () => ({
    userId,
    email: null,
    expiresAt: '',
    lifecycle: 'signed-in',
  }))
  main.answer(
    loop,
    LOOP_IPC.run,
    ({ ask_id }) => new Promise<LoopRunReply>((resolve) => running.set(ask_id, resolve)),
  )
  // Each heard turn is told of the user's skills.
  main.answer(memory, SKILLS_IPC.list, () => [])
  main.answer(IPC_DOMAIN.background, JOBS_IPC.ask, () => ({ ok: false, handled: false, line: '' }))
  main.answer(IPC_DOMAIN.voice, 'jarn:audio:outputState', () => ({ muted: false, volume: 50 }))
  main.answer(island, 'jarn:pointing:context', () => ({ text: '', images: [] }))
  const readings: string[] = []
  vi.spyOn(window.jarn.route, 'call').mockImplementation(async ({ body }) => {
    // Other modes never settle, so code that awaits them stays waiting throughout the test.
    if (body.mode !== 'reply') return new Promise(() => {})
    // With choices `yes, no`, a queued `no` gives 1; an empty queue finds nothing, and the -1
    // becomes null. Each call in reply mode uses up one reading.
    const choice = (body.choices as string[]).indexOf(readings.shift() ?? '')
    return { ok: true, status: 200, body: { success: true, choice: choice < 0 ? null : choice } }
  })
  prepare?.(main)

  const voice = fakeVoiceService()
  const app = new App(window, voice.startLine)
  // The app is released while the fake clock and the stubbed window are still there, since its
  // releases may touch both.
  onTestFinished(() => {
    app.dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  const requests = () => main.calls(loop, LOOP_IPC.run).map(([request]) => request)
  const lastAskId = () => requests().at(-1)?.ask_id ?? ''
  // The default id is worked out at each call, so an event goes to the newest ask unless the test
  // names an older one.
  const send = (event: EventFields, ask_id = lastAskId()) =>
    main.emit(loop, LOOP_IPC.event, { ...event, ask_id })
  await wait()

  return {
    app,
    main,
    voice,
    stored,
    /** The choices that the model reads from the next words that are not plain. Without one, they mean none. */
    readings,
    wait,
    requests,
    send,
    /** What the island shows: all patches so far, merged. */
    island: (): IslandState => Object.assign({}, ...main.calls(island, 'jarn:island:update').flat()),
    verdicts: () => main.calls(loop, LOOP_IPC.confirm).flat(),
    stops: () => main.calls(loop, LOOP_IPC.stop),
    taskEvents: () =>
      main
        .calls(memory, 'jarn:track')
        .map(([{ event }]) => event)
        .filter((event) => event.startsWith('task_')),

    /** Returns the id of the newest loop ask. */
    async ask(text: string) {
      main.emit(island, 'guide:ask', text)
      await wait()
      return lastAskId()
    },
    async reply(text: string) {
      main.emit(island, 'guide:answer', text)
      await wait()
      return lastAskId()
    },
    stop: () => main.emit(island, 'notch:close', { userInitiated: true }),
    async signInAs(id: string) {
      // Changed before the event goes out, so that a session read made in response already gets
      // the new user.
      userId = id
      main.emit(auth, 'jarn:authChanged', true, id)
      await wait()
    },

    showCard: (fields: Partial<ConfirmCard> = {}) => send(cardOf(fields)),
    answer: (text: string, extras?: Extract<LoopEvent, { kind: 'answer' }>['extras'], askId?: string) =>
      send({ kind: 'answer', step: 's1', artifact: 'a-1', text, extras }, askId),
    async end(fields: Partial<LoopOutcome> = {}, askId = lastAskId()) {
      // An id without a run is ignored, and ending the same run twice has no further effect.
      running.get(askId)?.({ ok: true, outcome: outcomeOf({ ask_id: askId, ...fields }) })
      await wait()
    },
  }
}
