import type { TellSound } from './page-protocol.ts'

/** Reports what a page plays to the practice Mac. It is sent to the page as text, so it imports no values. */
export function tapSpeaker(tell: TellSound) {
  const BLOCK_SAMPLES = 2048
  const SILENCE = 0.001
  const connect = AudioNode.prototype.connect as (this: AudioNode, ...args: unknown[]) => AudioNode
  const disconnect = AudioNode.prototype.disconnect as (this: AudioNode, ...args: unknown[]) => void
  const contextTaps = new WeakMap<BaseAudioContext, AudioNode>()
  const tappedElements = new WeakSet<HTMLMediaElement>()

  function createTap(context: BaseAudioContext, volume: () => number): AudioNode {
    // A worklet would need the page's content policy to allow it.
    const tap = context.createScriptProcessor(BLOCK_SAMPLES, 1, 1)
    const rate = context.sampleRate
    const blockMs = (BLOCK_SAMPLES / rate) * 1000
    /** Zero after silence. Blocks of one sound must join exactly, however late their events are. */
    let at = 0
    tap.onaudioprocess = ({ inputBuffer }) => {
      const gain = volume()
      const samples = inputBuffer.getChannelData(0).map((sample) => Math.max(-1, Math.min(1, sample * gain)))
      const isSilent = samples.every((sample) => Math.abs(sample) < SILENCE)
      at = isSilent ? 0 : at ? at + blockMs : Date.now() - blockMs
      if (isSilent) return
      const bytes = new Uint8Array(Int16Array.from(samples, (sample) => sample * 32767).buffer)
      tell({ kind: 'played', b64: btoa(String.fromCharCode(...bytes)), rate, at })
    }
    connect.call(tap, context.destination)
    return tap
  }

  function tapBefore(target: unknown): AudioNode | undefined {
    if (!(target instanceof AudioDestinationNode && target.context instanceof AudioContext)) return undefined
    const { context } = target
    // The Mac mutes a context by giving it a sink of the type "none".
    const volume = () => (Object(Object(context).sinkId).type === 'none' ? 0 : 1)
    if (!contextTaps.has(context)) contextTaps.set(context, createTap(context, volume))
    return contextTaps.get(context)
  }

  function tapElement(element: HTMLMediaElement) {
    if (tappedElements.has(element)) return
    const { srcObject } = element
    const stream: MediaStream = srcObject instanceof MediaStream ? srcObject : Object(element).captureStream()
    if (stream.getAudioTracks().length === 0) return
    tappedElements.add(element)
    const context = new AudioContext()
    const tap = createTap(context, () => (element.muted ? 0 : element.volume))
    connect.call(context.createMediaStreamSource(stream), tap)
    const listening = new AbortController()
    function untap() {
      listening.abort()
      tappedElements.delete(element)
      void context.close()
    }
    for (const event of ['pause', 'emptied']) element.addEventListener(event, untap, listening)
  }

  Object.assign(AudioNode.prototype, {
    connect(this: AudioNode, ...args: unknown[]) {
      const tap = tapBefore(args[0])
      if (tap) connect.call(this, tap)
      return connect.apply(this, args)
    },
    disconnect(this: AudioNode, ...args: unknown[]) {
      disconnect.apply(this, args)
      const tap = tapBefore(args[0])
      if (tap) disconnect.call(this, tap)
    },
  })

  const onPlaying = ({ target }: Event) => tapElement(target as HTMLMediaElement)
  addEventListener('playing', onPlaying, true)
  // The events of an element outside the document do not reach the window.
  const { play } = HTMLMediaElement.prototype
  HTMLMediaElement.prototype.play = function () {
    this.addEventListener('playing', onPlaying)
    return play.call(this)
  }
  // With autoplay, a stream plays without a call of `play`.
  const source = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'srcObject')!
  Object.defineProperty(HTMLMediaElement.prototype, 'srcObject', {
    ...source,
    set(this: HTMLMediaElement, stream) {
      this.addEventListener('playing', onPlaying)
      source.set!.call(this, stream)
    },
  })
}
