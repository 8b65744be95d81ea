import { realtimeSpeechCancellation } from '../../../../../shared/voice/realtime/client-events.ts'
import { askCounters, diagNote } from '../../../diagnostics/ask-diagnostics.ts'
import type { Line } from '../../line.ts'
import { excerpt } from '../../state/masked.ts'
import { OUT_CHARS_PER_SEC } from '../tracking/judge.ts'
import type { Utterances } from '../tracking/utterances.ts'
import type { Script, VoiceResponse, VoiceResponses } from '../voice-responses.ts'
import { evaluateOpenerStreamGuard } from './opener.ts'
import { isParrotedBeat } from './parroted-beat.ts'
import { verbatimStartVerdict } from './verbatim.ts'

/** The speaking rate is an estimate, and the last word of the kept sentence must not be clipped. */
const KEPT_SENTENCE_SLACK_MS = 250
const PARROTED = 'parroted'
/** The voice says that it can't see the screen. */
const DENIAL = 'capability-denial'

interface GuardDeps {
  line: Pick<Line, 'channel' | 'context' | 'slot'>
  responses: VoiceResponses
  utterances: Utterances
  retry(script: Script): void
}

/** Cuts a scripted response whose growing transcript shows that the voice is saying something else. */
export class StreamGuards {
  readonly #deps: GuardDeps
  readonly #judged = new WeakSet<VoiceResponse>()
  #rewriteHits = 0
  #cutTimer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: GuardDeps) {
    this.#deps = deps
  }

  get cutPending(): boolean {
    return this.#cutTimer !== undefined
  }

  inspect(response: VoiceResponse): void {
    const { script } = response
    if (response.cut || this.#judged.has(response) || !this.#isAlone(response)) return
    if (script?.kind === 'read-aloud') this.#inspectReading(response, script)
    // A finding may name any app, and its result already counts as told.
    else if (script?.kind === 'beat' && script.style !== 'finding') this.#inspectBeat(response, script)
  }

  cancelPendingCut(): void {
    clearTimeout(this.#cutTimer)
    this.#cutTimer = undefined
  }

  /** A cut empties the whole audio buffer, so it must hold no other response. */
  #isAlone(response: VoiceResponse): boolean {
    const { line, responses } = this.#deps
    const [first, second] = responses.unplayed
    return first === response && !second && (!line.slot.inFlight || line.slot.active?.id === response.id)
  }

  #inspectReading(response: VoiceResponse, script: Script & { kind: 'read-aloud' }): void {
    const said = response.transcript
    const verdict = verbatimStartVerdict(script.text, said, !response.generating)
    if (verdict !== 'pending') this.#judged.add(response)
    if (verdict !== 'rewrite') return
    this.#rewriteHits += 1
    diagNote('voice.verbatim.rewrite', said.length)
    const log = (what: string) => console.log(`[jarn-realtime] verbatim guard: ${what}: ${excerpt(said, 80)}`)
    if (script.retry) {
      log(`retry also rewrote; letting it play (${this.#rewriteHits} this session)`)
      return
    }
    log(`cut a rewrite after ${said.length} chars, retrying once`)
    this.#cut(response, 'verbatim guard: rewrite cut')
    this.#deps.retry({ ...script, retry: true })
  }

  #inspectBeat(response: VoiceResponse, script: Script & { kind: 'beat' }): void {
    const said = response.transcript
    const verdict = script.style === 'opener' ? evaluateOpenerStreamGuard(said) : undefined
    if (verdict?.action === 'clear_denial') this.#cutBeat(response, verdict.reason)
    else if (isParrotedBeat(said, script.text, this.#deps.line.context.screenApps))
      this.#cutBeat(response, PARROTED)
    else if (verdict?.action === 'stop_after_sentence')
      this.#cutAfter(response, verdict.keepText, verdict.reason)
  }

  /** The transcript runs ahead of the sound, so the cut waits until the kept text has been heard. */
  #cutAfter(response: VoiceResponse, keepText: string, reason: string): void {
    response.transcript = keepText
    response.cut = true
    const playing = this.#deps.utterances.current
    const playedMs = playing?.response === response ? playing.playedMs : 0
    const keptMs = (keepText.length / OUT_CHARS_PER_SEC) * 1000 + KEPT_SENTENCE_SLACK_MS
    this.cancelPendingCut()
    this.#cutTimer = setTimeout(() => {
      this.#cutTimer = undefined
      if (this.#isAlone(response)) this.#cutBeat(response, reason)
    }, keptMs - playedMs)
  }

  #cutBeat(response: VoiceResponse, reason: string): void {
    if (reason === PARROTED) askCounters().parrotedBeats += 1
    else if (reason.startsWith(DENIAL)) askCounters().perceptionReplaced += 1
    console.log(`[jarn-realtime] beat guard: cut (${reason}): ${excerpt(response.transcript, 80)}`)
    this.#cut(response, `beat guard: ${reason}`)
  }

  /** The response keeps the slot until the service confirms its end. */
  #cut(response: VoiceResponse, cause: string): void {
    response.cut = true
    this.#deps.utterances.cut(cause)
    for (const event of realtimeSpeechCancellation(response.generating)) this.#deps.line.channel.send(event)
  }
}
