/** The character's faces, as the values of the notch property `expression`. */
export const EXPRESSION = {
  neutral: 0,
  listening: 1,
  thinking: 2,
  working: 3,
  asking: 4,
  happy: 5,
  sad: 6,
} as const

export const REACTIONS = ['hop', 'nod', 'shake', 'celebrate', 'flinch', 'eat'] as const

export type Reaction = (typeof REACTIONS)[number]

export const isReaction = (name: unknown): name is Reaction => REACTIONS.includes(name as Reaction)

export interface NotchProperties {
  expression: number
  /** The mouth's shape while talking, from 1 to 7. With 0 the mouth moves by itself. */
  viseme: number
  /** The voice's level, from 0 to 100. */
  level: number
  /** From -100 to 100; 0 is straight ahead. */
  lookX: number
  lookY: number
  talking: boolean
  tracking: boolean
  asleep: boolean
  attention: boolean
  peek: boolean
  hungry: boolean
}

/** The size of the drawing, and where the head with its side bars lies in it. */
export const ARTBOARD = { w: 120, h: 120 }
export const HEAD = { w: 86, h: 64, cx: 60, cy: 62 }

export interface Pong {
  type: 'jarn-pose-pong'
  nonce: unknown
  alive: boolean
  lost: boolean
  char: string
}

/** What a host posts to a frame page. */
export type HostMessage =
  | { type: 'jarn-rive-state'; state: string }
  | { type: 'jarn-rive-animate'; on: boolean }
  | { type: 'jarn-rive-character'; id: string | null }
  | ({ type: 'jarn-notch-set' } & Partial<NotchProperties>)
  | { type: 'jarn-notch-play'; name: Reaction }
  | { type: 'jarn-notch-hop' }
  | { type: 'jarn-pose-animate'; on: boolean }
  | { type: 'jarn-pose-ping'; nonce: string }

/** What a frame page posts to its host. */
export type FrameMessage =
  | { type: 'jarn-rive-ready' }
  | { type: 'jarn-rive-error' }
  | Pong
  /** `box` places the still in the frame, in fractions of the frame's size. */
  | { type: 'jarn-rive-snap'; src: string; url: string; box: { cx: number; cy: number; size: number } }

export const postToFrame = (frame: HTMLIFrameElement | null, message: HostMessage) =>
  frame?.contentWindow?.postMessage(message, '*')

/** Subscribes to the messages of one frame, and of no other window. Returns an unsubscribe function. */
export function onFrameMessage(
  frame: () => HTMLIFrameElement | null,
  listener: (message: FrameMessage) => void,
): () => void {
  function receive({ source, data }: MessageEvent): void {
    if (source && source === frame()?.contentWindow && typeof data?.type === 'string') listener(data)
  }
  addEventListener('message', receive)
  return () => removeEventListener('message', receive)
}
