/*
 * Times two delays on an open voice line: from key press to silence, and from key release to the
 * first sound of the answer. A script in the character page samples the played stream and notes
 * the moments, while the practice voice service supplies the times of its own events. Each turn
 * interrupts the story of the turn before, so the turns run one after another, and medians are
 * reported.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import { inBenchWorld, median } from './bench-world.testing.ts'

const TURNS = 7
const ASK = 'Tell me a story'

/**
 * Notes in the character page when the voice becomes audible or silent, and when a press counts as a hold. It
 * samples the played element, because the practice speaker reports in blocks of 43 ms.
 */
const WATCH_VOICE = `{
  window.bench = { soundAt: 0, silentAt: 0, downAt: 0 }
  jarn.onPttDown(() => Object.assign(bench, { downAt: Date.now(), soundAt: 0, silentAt: 0 }))
  const source = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'srcObject')
  void Object.defineProperty(HTMLMediaElement.prototype, 'srcObject', { ...source, set(stream) {
    source.set.call(this, stream)
    if (!stream) return
    const context = new AudioContext()
    const analyser = new AnalyserNode(context, { fftSize: 512 })
    context.createMediaStreamSource(stream).connect(analyser)
    const samples = new Float32Array(512)
    setInterval(() => {
      analyser.getFloatTimeDomainData(samples)
      if (this.muted) bench.silentAt ||= Date.now()
      else if (bench.silentAt && samples.some((sample) => Math.abs(sample) > 0.02)) bench.soundAt ||= Date.now()
    }, 4)
  } })
}`

export default function measureLiveLine(): Promise<Figure[]> {
  return inBenchWorld(
    async ({ person, speech, voice }) => {
      const jarn = controlJarn(() => person)
      // A falsy reading counts as not yet there and is tried again. That is why the page's time
      // stamps start at 0.
      const until = <T>(what: string, read: () => T | Promise<T>) =>
        retry(async () => (await read()) || Promise.reject(new Error(`Timed out waiting for ${what}.`)))
      const noted = (name: string) => jarn.run<number>('index.html', `bench.${name}`)

      speech.addPhrases(ASK)
      await until('the push-to-talk keys', async () => (await jarn.keysHealth()) === 'ok')
      // Must run before the first ask: the patched setter watches only streams that are assigned
      // after it is installed.
      await jarn.run('index.html', WATCH_VOICE)
      await jarn.ask(ASK)
      const line = (await until('the line', () => voice.openSessions()[0]))!
      const lastAt = (type: string) => line.events(type).at(-1)?.at ?? 0
      await until('the first answer', () => lastAt('output_audio_buffer.started'))

      /** Interrupts the story by asking for it again. */
      async function timeTurn() {
        // Lets the story play for a moment, so that there is a voice for the press to silence.
        await sleep(1000)
        await jarn.holdKeys()
        await sleep(500)
        await person.call('say', { text: ASK })
        await sleep(300)
        // The press resets both time stamps, so they belong to this hold. A press at 1000 and
        // silence at 1060 give 60 ms; the page samples every 4 ms.
        const silenceMs = (await noted('silentAt')) - (await noted('downAt'))
        // Taken before the call, so that the time for delivering the release counts as overhead
        // too.
        const releasedAt = Date.now()
        await jarn.releaseKeys()
        // Not while the turn is being answered, whose time this would add to.
        await sleep(2000)
        // The page notes a sound only once it has noted a silence, so the tail of the interrupted
        // story is not taken for the answer.
        const soundAt = await until('the answer', () => noted('soundAt'))
        const transcribingMs =
          lastAt('conversation.item.input_audio_transcription.completed') -
          lastAt('input_audio_buffer.commit')
        // Both service spans are differences between the service's own time stamps. If sound comes
        // 1500 ms after release, with 600 ms of transcribing and 800 ms of answering, 100 ms
        // remain as overhead.
        const answeringMs = lastAt('output_audio_buffer.started') - lastAt('response.create')
        return { silenceMs, overheadMs: soundAt - releasedAt - transcribingMs - answeringMs }
      }

      const turns = []
      // Awaited one by one, since every turn needs the previous answer to interrupt.
      while (turns.length < TURNS) turns.push(await timeTurn())
      return [
        {
          name: 'From release to the first sound on an open line, over the voice service’s time',
          value: median(turns.map(({ overheadMs }) => overheadMs)),
          unit: 'ms',
          limit: 150,
        },
        {
          name: 'From a hold’s start to the voice’s silence',
          value: median(turns.map(({ silenceMs }) => silenceMs)),
          unit: 'ms',
          limit: 100,
        },
      ]
    },
    '',
    { withVoice: true },
  )
}
