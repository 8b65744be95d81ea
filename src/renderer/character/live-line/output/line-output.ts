import type { Line } from '../line.ts'
import type { LineOutput, OutputServices } from '../parts/output.ts'
import { ReplyOverride } from './guards/override.ts'
import { StreamGuards } from './guards/stream-guards.ts'
import { watchResponses } from './response-events.ts'
import { ResponseQueue } from './speech/queue.ts'
import { Speaker } from './speech/speaker.ts'
import { TaskStart } from './speech/task-start.ts'
import { Playback } from './tracking/playback.ts'
import { Utterances } from './tracking/utterances.ts'
import { VoiceResponses } from './voice-responses.ts'
import { VoiceTurns } from './voice-turns.ts'

export function createLineOutput(line: Line, services: OutputServices): LineOutput {
  const responses = new VoiceResponses()
  const voiceTurns = new VoiceTurns(line)
  const taskStart = new TaskStart(line)
  const override = new ReplyOverride(line)
  const playback = new Playback(services)
  const utterances = new Utterances({
    line,
    responses,
    readRms: () => playback.readRms(),
    onClosed: () => voiceTurns.deleteCoveredReadAloud(),
    onTalkedOver: () => speaker.dropHeldLines({ handOff: true }),
  })
  const queue: ResponseQueue = new ResponseQueue({
    line,
    responses,
    taskStart,
    cutPending: () => guards.cutPending,
  })
  const guards = new StreamGuards({
    line,
    responses,
    utterances,
    retry: (script) => queue.add(script, { first: true }),
  })
  const speaker: Speaker = new Speaker({
    line,
    services,
    queue,
    taskStart,
    unheard: () => utterances.unheard,
  })
  watchResponses({ line, responses, queue, guards, override, taskStart, voiceTurns })

  return {
    get speaking() {
      return utterances.audible || line.slot.inFlight || queue.waiting
    },
    get audible() {
      return utterances.audible
    },
    get playing() {
      return utterances.audible
    },
    get lineInProgress() {
      const playing = utterances.current
      // The user has heard a line whose last sound is only draining.
      const response = playing?.sending ? playing.response : undefined
      const script = response ? response.script : responses.scriptOf(line.slot.active)
      if (script) return script.kind === 'beat' ? '' : script.text
      return response && !response.generating ? response.transcript.trim() : ''
    },

    get unheardLines() {
      return utterances.unheard.map(({ text }) => text)
    },

    speak: (text, options) => speaker.speak(text, options),
    narrate: (kind, text) => speaker.narrate(kind, text),
    deliverAnswer: (facts, options) => speaker.deliverAnswer(facts, options),
    speakAgain: (text) => speaker.speakAgain(text),
    acknowledgeStart: (ask) => speaker.sayStartLine(ask),
    dropHeldLines: (options) => speaker.dropHeldLines(options),
    requestResponse: (reason) => queue.requestResponse(reason),
    drain: () => queue.drain(),
    noteTaskStarted: () => taskStart.noteTaskStarted(),

    armOverride: (ask) => override.arm(ask),
    dropDenial: () => override.dropReply(),
    fireDenialOverride: (ask, reply, kind) => override.fire(ask, reply, kind),

    cutPlayback(reason) {
      const playing = utterances.current
      guards.cancelPendingCut()
      utterances.cut(reason)
      // The service refuses to truncate an item beyond the end of its audio, or outside the conversation.
      const isTruncatable = playing?.sending && playing.response?.script?.kind !== 'answer'
      const itemId = isTruncatable && playing.response?.itemId
      return itemId ? { itemId, playedMs: playing.playedMs } : undefined
    },
    setMuted: (muted) => playback.setMuted(muted),
    attach(stream) {
      playback.attach(stream, line.input.audioContext)
      utterances.startProbe()
    },
    dispose() {
      guards.cancelPendingCut()
      queue.dispose()
      utterances.dispose()
      playback.dispose()
    },
  }
}
