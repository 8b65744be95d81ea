/*
 * Carries the room's sound to pages and native helpers, and what pages play to the speaker.
 * `equip` puts a binding and a script into a session's new documents; their news arrives as
 * `bindingCalled` events, which record the document and answer it with an update. Helpers get a
 * constant stream of chunks instead. `say` plays into the room, sends updates to the recorded
 * documents and then waits until they have delivered the sound.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Peer } from '../../../src/platform/chromium/peer.ts'
import type { WatcherCalls } from '../../../src/platform/chromium/protocol.ts'
import { bytesOf, rmsOf, samplesOf } from '../../speech/pcm.ts'
import { synthesise } from '../../speech/voice.ts'
import type { DevTools } from '../chromium/devtools.ts'
import type { StateKeeper } from '../state.ts'
import { replaceMicrophone } from './page-microphone.ts'
import type { SoundNews, SoundUpdate } from './page-protocol.ts'
import { tapSpeaker } from './page-speaker.ts'
import { createRoom, NOISE_PEAK, ROOM_RATE } from './room.ts'
import { createSpeaker } from './speaker.ts'

const BINDING = 'tellMacSound'
/** The time that sound takes from a page's microphone through the page's own audio graph. */
const INPUT_LATENCY_MS = 150
/** A page whose audio context is suspended never delivers its sound. */
const DELIVERY_TIMEOUT_MS = 10_000

/**
 * The block's value is its last expression, the race, which `awaitPromise` then waits for. Without
 * pending sound the list stays empty and the race ends at once.
 */
const UNTIL_DELIVERED = `{
  const detail = []
  dispatchEvent(new CustomEvent('practice-sound-pending', { detail }))
  Promise.race([Promise.all(detail), new Promise((resolve) => setTimeout(resolve, ${DELIVERY_TIMEOUT_MS}))])
}`

/**
 * The binding is taken out of the global scope before the page's own scripts run. The two
 * functions are inserted as source text, so the values they need are passed as arguments.
 */
const PAGE_SCRIPT = `{
  const send = globalThis.${BINDING}
  delete globalThis.${BINDING}
  const tell = (news) => send(JSON.stringify(news))
  ;(${replaceMicrophone})(tell, { rate: ${ROOM_RATE}, noisePeak: ${NOISE_PEAK} })
  ;(${tapSpeaker})(tell)
}`

interface SoundDeps {
  devtools: DevTools
  state: StateKeeper
  /** The file name of the page that a session shows. */
  pageAt(session: string): string | undefined
}

export type MacSound = ReturnType<typeof createSound>

/** The practice Mac's microphone and speaker, for Jarn's pages and for the native helper. */
export function createSound({ devtools, state, pageAt }: SoundDeps) {
  const room = createRoom()
  const speaker = createSpeaker()
  /** The documents that have used the microphone or listed the devices. */
  const documents = new Map<string, { session: string; contextId: number; isListening: boolean }>()
  // Holds the function that stops each helper's stream.
  const helpers = new Map<Peer<WatcherCalls>, () => void>()

  function update({ session, contextId, isListening }: NonNullable<ReturnType<typeof documents.get>>) {
    // A document that isn't listening still learns about the headset, but gets no sound.
    const utterances = isListening ? room.playing() : []
    const detail: SoundUpdate = {
      headset: state.facts().headset,
      utterances: utterances.map(({ samples, startAt }) => ({
        b64: bytesOf(samples).toString('base64'),
        startAt,
      })),
    }
    // `contextId` picks the one document within the session, such as a frame.
    const expression = `dispatchEvent(new CustomEvent('practice-sound', ${JSON.stringify({ detail })}))`
    devtools.tell('Runtime.evaluate', { expression, contextId }, session)
  }

  /** On a busy machine a page's microphone starts late and runs slower than the clock. */
  async function untilPagesHaveHeard(): Promise<void> {
    const listening = [...documents.values()].filter(({ isListening }) => isListening)
    // A page that closes during the wait rejects its call, which must not make `say` fail.
    await Promise.allSettled(
      listening.map(({ session, contextId }) =>
        devtools.send(
          'Runtime.evaluate',
          { expression: UNTIL_DELIVERED, contextId, awaitPromise: true },
          session,
        ),
      ),
    )
  }

  function forgetDocuments(session: string | undefined) {
    for (const [key, document] of documents) if (document.session === session) documents.delete(key)
  }

  devtools.on('Runtime.bindingCalled', ({ name, payload, executionContextId: contextId }, session) => {
    if (name !== BINDING || !session) return
    const news: SoundNews = JSON.parse(payload)
    // Returns early, so a page that just plays sound isn't recorded as a document.
    if (news.kind === 'played')
      return speaker.played({ samples: samplesOf(Buffer.from(news.b64, 'base64')), rate: news.rate }, news.at)
    // The same form of key is used to delete the document when its context is destroyed.
    const key = `${session} ${contextId}`
    const document = documents.get(key) ?? { session, contextId, isListening: false }
    documents.set(key, document)
    if (news.kind === 'microphone') document.isListening = news.open
    // This is the reply that the page's `readDevices` waits for. It comes after `isListening` is
    // set, so a microphone that has just opened also gets the utterance in progress.
    update(document)
  })
  devtools.on('Runtime.executionContextDestroyed', ({ executionContextId }, session) => {
    documents.delete(`${session} ${executionContextId}`)
  })
  devtools.on('Runtime.executionContextsCleared', (_, session) => forgetDocuments(session))
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => forgetDocuments(sessionId))
  state.onChange(({ headset }) => {
    // An undefined `headset` means there is nothing new to tell the pages.
    if (headset !== undefined) documents.forEach(update)
  })

  function closeForHelper(helper: Peer<WatcherCalls>): void {
    helpers.get(helper)?.()
    helpers.delete(helper)
  }

  return {
    /** Gives the session's later documents the microphone and the speaker. */
    equip(session: string): void {
      // Comes first, because the script reads the binding as soon as a document starts.
      devtools.tell('Runtime.addBinding', { name: BINDING }, session)
      devtools.tell('Page.addScriptToEvaluateOnNewDocument', { source: PAGE_SCRIPT }, session)
    },

    openForHelper(helper: Peer<WatcherCalls>): void {
      // A second stream would deliver each chunk twice, and its stop function would replace the
      // first one's.
      if (helpers.has(helper)) return
      const stop = room.listen((samples, endAt) =>
        helper.tell('microphoneSound', {
          b64: bytesOf(samples).toString('base64'),
          rms: rmsOf(samples),
          endAt,
        }),
      )
      helpers.set(helper, stop)
    },
    closeForHelper,

    /** Resolves when the microphones have picked up the last word. */
    async say(text: string): Promise<void> {
      // `endAt` includes the wait for earlier sounds: if 2 s are still playing, a 1 s sentence
      // ends in about 3 s.
      const { endAt } = room.play(await synthesise(text))
      // Sent right away, since pages schedule the sound by its start time.
      documents.forEach(update)
      // Waits in three steps: for the clock to pass the end, for slower pages to deliver, then for
      // the sound to get through their audio graphs.
      await sleep(Math.max(0, endAt - Date.now()))
      await untilPagesHaveHeard()
      await sleep(INPUT_LATENCY_MS)
    },

    // One entry for each helper and each listening document, so names can repeat. A session
    // without a page name is left out.
    microphoneUsers: (): string[] => [
      ...[...helpers.keys()].map(() => 'helper'),
      ...[...documents.values()].flatMap(
        ({ session, isListening }) => (isListening && pageAt(session)) || [],
      ),
    ],
    takeSpeakerSound: speaker.take,
  }
}
