/*
 * Runs inside a page and answers its requests for a microphone with a stream made from the
 * practice Mac's sound. A request first asks the Mac for an update, to learn which devices exist,
 * then opens an input that plays into its own audio context. Later "practice-sound" events reach
 * the open inputs through the shared `inputs` set, and each input schedules the utterances it
 * hasn't started yet. News of opening and stopping goes back through `tell`.
 */
import type { SoundUpdate, TellSound } from './page-protocol.ts'

/** Replaces a page's audio inputs with the practice Mac's. It is sent to the page as text, so it imports no values. */
export function replaceMicrophone(tell: TellSound, { rate, noisePeak }: { rate: number; noisePeak: number }) {
  if (!navigator.mediaDevices) return
  const builtIn = {
    id: 'built-in',
    audioinput: 'MacBook Pro Microphone',
    audiooutput: 'MacBook Pro Speakers',
  }
  const headset = { id: 'headset', audioinput: 'Practice AirPods', audiooutput: 'Practice AirPods' }
  const inputs = new Set<{ deviceId: string; hear(update: SoundUpdate): void; unplug(): void }>()
  /** One promise for each utterance that an open input has not delivered to its end. */
  const playing = new Set<Promise<void>>()
  // Undefined until the first update, so that one fires no `devicechange`: undefined equals
  // neither true nor false in the comparison.
  let hasHeadset: boolean | undefined

  addEventListener('practice-sound-pending', (event) => {
    const { detail } = event as CustomEvent<Promise<void>[]>
    // Fills the sender's own array while the event is being dispatched, so the sender can read it
    // right after.
    detail.push(...playing)
  })

  addEventListener('practice-sound', (event) => {
    const update = (event as CustomEvent<SoundUpdate>).detail
    for (const input of inputs)
      if (input.deviceId === headset.id && !update.headset) input.unplug()
      else input.hear(update)
    const changed = hasHeadset === !update.headset
    hasHeadset = update.headset
    if (changed) navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
  })

  /** The system's default comes first. */
  async function readDevices() {
    // Listens before it asks. The lasting listener above was added earlier and so runs first,
    // which means `hasHeadset` is set when this resolves.
    await new Promise((resolve) => {
      addEventListener('practice-sound', resolve, { once: true })
      tell({ kind: 'update-wanted' })
    })
    return hasHeadset ? [headset, builtIn] : [builtIn]
  }

  function open(deviceId: string, label: string): MediaStream {
    const context = new AudioContext({ sampleRate: rate, latencyHint: 'balanced' })
    const output = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
    const track = output.stream.getAudioTracks()[0]!
    // Updates repeat an utterance for as long as it plays; its start time identifies it, so it is
    // scheduled once.
    const started = new Set<number>()
    const openedAt = Date.now()
    const stopped = Promise.withResolvers<void>()

    function play(samples: Float32Array<ArrayBuffer>, inSeconds: number, loop = false) {
      const buffer = new AudioBuffer({ length: samples.length, sampleRate: rate })
      buffer.copyToChannel(samples, 0)
      const source = new AudioBufferSourceNode(context, { buffer, loop })
      source.connect(output)
      // A negative time skips into the sound: -1.5 starts now, 1.5 s into the buffer.
      source.start(context.currentTime + Math.max(0, inSeconds), Math.max(0, -inSeconds))
      return source
    }

    const input = {
      deviceId,
      hear({ utterances }: SoundUpdate) {
        for (const { b64, startAt } of utterances.filter((each) => !started.has(each.startAt))) {
          started.add(startAt)
          const pcm = new Int16Array(Uint8Array.from(atob(b64), (char) => char.charCodeAt(0)).buffer)
          const samples = Float32Array.from(pcm, (sample) => sample / 32768)
          // Only what was said before the device opened is lost. An update that arrives late delays the sound.
          const inMs = startAt < openedAt ? startAt - openedAt : Math.max(0, startAt - Date.now())
          // Begun 2000 ms before the device opened, a sound plays from its second 2. Begun after
          // the opening but received 300 ms late, it plays whole from now.
          const source = play(samples, inMs / 1000)
          const ended = new Promise<void>((resolve) => {
            source.addEventListener('ended', () => resolve())
            // A stopped input never plays to its end, so stopping must settle the promise too, or
            // those who wait for delivery would be held up.
            void stopped.promise.then(resolve)
          })
          playing.add(ended)
          void ended.then(() => playing.delete(ended))
        }
      },
      unplug() {
        track.stop()
        // A track that was stopped by a script does not fire the event itself.
        track.dispatchEvent(new Event('ended'))
      },
    }
    const settings = { ...track.getSettings(), deviceId, groupId: deviceId }
    Object.defineProperty(track, 'label', { value: label })
    track.getSettings = () => settings
    track.stop = () => {
      MediaStreamTrack.prototype.stop.call(track)
      // False on a second stop, so the context is closed and the news sent once.
      if (!inputs.delete(input)) return
      stopped.resolve()
      void context.close()
      tell({ kind: 'microphone', open: inputs.size > 0 })
    }
    // One second of noise, looped for as long as the input is open.
    const noise = new Float32Array(rate).map(() => (Math.random() * 2 - 1) * noisePeak)
    play(noise, 0, true)
    // Must precede the news, because the Mac answers it with an update that is handed to the
    // inputs in this set.
    inputs.add(input)
    tell({ kind: 'microphone', open: true })
    return output.stream
  }

  const { getUserMedia } = MediaDevices.prototype
  MediaDevices.prototype.getUserMedia = async function (constraints) {
    if (!constraints?.audio || constraints.video) return getUserMedia.call(this, constraints)
    const asked = Object(constraints.audio).deviceId
    // A plain id, a list, `exact` and `ideal` all become one list. With `audio: true` it is
    // [undefined], which names no device, so the default is opened.
    const wanted: string[] = [asked?.exact ?? asked?.ideal ?? asked].flat()
    const devices = await readDevices()
    const named = devices.find(({ id }) => wanted.includes(id))
    if (!named && asked?.exact && !wanted.includes('default')) throw new OverconstrainedError('deviceId')
    const { id, audioinput } = named ?? devices[0]!
    return open(id, audioinput)
  }

  MediaDevices.prototype.enumerateDevices = async () => {
    const devices = await readDevices()
    // The default device is listed twice for each kind, first under the id "default". With the
    // headset that makes three entries a kind.
    return (['audioinput', 'audiooutput'] as const).flatMap((kind) =>
      [devices[0]!, ...devices].map((device, at) => {
        const label = at === 0 ? `Default - ${device[kind]}` : device[kind]
        const info = { kind, label, deviceId: at === 0 ? 'default' : device.id, groupId: device.id }
        return { ...info, toJSON: () => info }
      }),
    )
  }
}
