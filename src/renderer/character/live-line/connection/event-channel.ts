import { createListeners } from '../../../../shared/util/listeners.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type ClientEvent, MAX_MESSAGE_BYTES } from '../../../../shared/voice/realtime/client-events.ts'
import type { ServerEvent, ServerEventOf } from '../../../../shared/voice/realtime/server-events.ts'

type DataChannel = Pick<RTCDataChannel, 'readyState' | 'send'>

/** Sends the line's events, and passes the service's events to the parts that subscribed. */
export class EventChannel {
  readonly #listeners = createListeners<[ServerEvent]>('[jarn-realtime] server event')
  #dataChannel: DataChannel | undefined

  get isOpen(): boolean {
    return this.#dataChannel?.readyState === 'open'
  }

  attach(dataChannel: DataChannel | undefined): void {
    this.#dataChannel = dataChannel
  }

  /** Returns false when the event was lost: the channel is not open, or the message is too large. */
  send(event: ClientEvent): boolean {
    if (!this.#dataChannel || !this.isOpen) return false
    const message = JSON.stringify(event)
    try {
      // Some versions of Chromium close the channel on a message that is too large.
      if (new TextEncoder().encode(message).length > MAX_MESSAGE_BYTES) throw new Error('too large')
      this.#dataChannel.send(message)
      return true
    } catch (error) {
      console.warn(`[jarn-realtime] ${event.type} was not sent: ${messageOf(error)}`)
      return false
    }
  }

  /**
   * Subscribes for the life of the line. The response slot and the user's turns already reflect the event, except
   * that the slot is freed after the listeners of "response.done". Late events of a cancelled response or of an
   * interrupted turn do not arrive.
   */
  on<Type extends ServerEvent['type']>(type: Type, listener: (event: ServerEventOf<Type>) => void): void {
    this.#listeners.add((event) => {
      if (event.type === type) listener(event as ServerEventOf<Type>)
    })
  }

  emit(event: ServerEvent): void {
    this.#listeners.emit(event)
  }
}
