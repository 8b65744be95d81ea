/*
 * Assembles one line from its state and its parts, starts its connection and wraps it in the
 * session that callers hold. The parts do not know each other directly: they share the `line`
 * object and reach one another through it. That makes the order strict: first the state, then the
 * parts, then the handler for tool calls, and the connection last. The session keeps no state of
 * its own and passes calls on to the parts.
 */
import { createLineAsks } from './asks/line-asks.ts'
import { createLineContext } from './context/line-context.ts'
import { createLineInput } from './input/line-input.ts'
import { Lifecycle, type LifecycleServices } from './life/lifecycle.ts'
import type { Line } from './line.ts'
import { createLineOutput } from './output/line-output.ts'
import type { AsksServices } from './parts/asks.ts'
import type { InputServices } from './parts/input.ts'
import type { OutputServices } from './parts/output.ts'
import type { RealtimeCallbacks, RealtimeOptions, RealtimeSession } from './session.ts'
import { createLineState } from './state/line-state.ts'
import type { RecordStore } from './state/record-store.ts'
import { Closing } from './turns/closing.ts'
import { ConversationWindow } from './turns/conversation-window.ts'
import { interrupt } from './turns/interrupt.ts'
import { answerFunctionCall } from './turns/tool-calls.ts'

/** What every line of a page is built from. */
export type LineServices = LifecycleServices &
  OutputServices &
  InputServices &
  AsksServices & { records: RecordStore }

/** Builds a line and starts to connect it. No callback runs before the session is returned. */
export function startRealtimeConversation(
  services: LineServices,
  options: RealtimeOptions,
  callbacks: RealtimeCallbacks,
): RealtimeSession {
  // A part gets `line` before the parts after it exist, so these are getters over the constants
  // below. A constructor may store `line`, but reading a part that is not yet assigned throws a
  // ReferenceError. For example, `Lifecycle` must not touch `line.input` while it is being built.
  const line: Line = {
    ...createLineState(services.records, options, callbacks),
    get life() {
      return life
    },
    get window() {
      return window
    },
    get closing() {
      return closing
    },
    get input() {
      return input
    },
    get output() {
      return output
    },
    get asks() {
      return asks
    },
    get context() {
      return context
    },
    interrupt: (how) => interrupt(line, services.offers, how),
  }
  const life = new Lifecycle(line, services)
  const window = new ConversationWindow(line)
  const closing = new Closing(line, services)
  const input = createLineInput(line, services)
  const output = createLineOutput(line, services)
  const asks = createLineAsks(line, services)
  const context = createLineContext(line)
  // Registered before the connection opens, so that no call can arrive without a handler. The
  // channel does not wait for the answer, hence the `void`.
  line.channel.on('response.function_call_arguments.done', (call) => void answerFunctionCall(line, call))

  // `life.open` runs only when all parts are in place. Its promise becomes `opened`, so the caller
  // gets the session without waiting for the connection.
  return sessionOf(line, life, life.open(options))
}

function sessionOf(line: Line, life: Lifecycle, opened: Promise<void>): RealtimeSession {
  // This reads the getters, so it works only after the parts have been assigned.
  const { input, output, asks, context, window, turns } = line
  return {
    id: line.record.id,
    pttMode: line.pttMode,
    opened,
    // A getter, like the three below, so that the caller sees the present state and not the one at
    // the start.
    get closed() {
      return life.closed
    },
    // A closed line never counts as speaking, whatever its output still reports.
    get speaking() {
      return !life.closed && output.speaking
    },
    get capturing() {
      return input.capturing
    },
    get taskActive() {
      return asks.taskActive
    },

    speak: (text, options) => output.speak(text, options),
    narrate: (kind, text) => output.narrate(kind, text),
    deliverAnswer: (facts, options) => output.deliverAnswer(facts, options),
    interrupt: line.interrupt,

    askText: (text) => asks.askText(text),
    answerTurn: (text) => asks.answerTurn(text),
    recordExchange: (exchange) => asks.recordExchange(exchange),
    setTaskActive: (active) => asks.setTaskActive(active),
    // Reads `commitSeq` at the time of the call, so the goal is retired as of the latest committed
    // turn.
    retireVoiceGoal: () => line.goal.consume(turns.commitSeq),

    injectContext: (text) => context.injectContext(text),
    injectImage: (dataUrl, caption) => context.injectImage(dataUrl, caption),

    beginPttCapture: (heldSince, prebuffer, lateHead) =>
      input.beginPttCapture(heldSince, prebuffer, lateHead),
    endPttCapture: () => input.endPttCapture(),
    cancelPttCapture: (reason) => input.cancelPttCapture(reason),
    setPttDrawing: (on) => input.setPttDrawing(on),
    setMuted: (muted) => input.setMuted(muted),
    releaseMic: () => input.releaseMic(),

    openConversationWindow: (ms) => window.open(ms),
    closeConversationWindow: (reason) => window.close(reason),

    stop: () => life.stop(),
    stopWhenQuiet: (cause) => life.stopWhenQuiet(cause),
  }
}
