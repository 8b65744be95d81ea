import { setTimeout as sleep } from 'node:timers/promises'
import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import type { CommandWord, HelperReplies } from '../../../shared/desktop/helper/commands.ts'

/** A command of the native helper, as its caller gave it. */
export interface Asked {
  /** The arguments after the command's name. */
  args: readonly string[]
  /** The helper's standard input. */
  input: string
  /** Ends the command at its next step. */
  signal: AbortSignal
}

export type Command<Reply = object> = (asked: Asked) => Reply | Promise<Reply>
/** Some of the helper's commands, by their words. */
export type Commands = { [Word in CommandWord]?: Command<HelperReplies[Word]> }

/** Makes the helper answer `ok: false` with this code and any further facts. */
export class Refusal extends Error {
  readonly facts: object
  constructor(word: string, facts: object = {}) {
    super(word)
    this.facts = facts
  }
}

/** The error of an action that an app hasn't confirmed. It may have happened, so it must not be repeated unseen. */
export const MAYBE_ACTED = 'maybe-acted'

export const pause = (ms: number, signal: AbortSignal) => sleep(ms, undefined, { signal })

const LOOK_EVERY_MS = 20
/** On a busy machine a single look may take longer than the app has to show the change. */
const MIN_LOOKS = 3

/** Polls until an app shows the requested change or the time is up. Returns whether it did. */
export async function shows(look: () => Promise<boolean>, ms: number, signal: AbortSignal): Promise<boolean> {
  const deadline = performance.now() + ms
  for (let looks = 1; !(await look()); looks++) {
    if (looks >= MIN_LOOKS && performance.now() > deadline) return false
    await pause(LOOK_EVERY_MS, signal)
  }
  return true
}

/** Splits arguments into options ("--name=value", or "--name" for true) and the rest. */
export function readOptions(args: readonly string[]) {
  const options: Record<string, string> = {}
  const rest: string[] = []
  for (const arg of args) {
    const [, name, value = 'true'] = /^--([a-z-]+)(?:=(.*))?$/s.exec(arg) ?? []
    if (name) options[name] = value
    else rest.push(arg)
  }
  return { options, rest }
}

/** Reads numbers that must all be there. */
export function numbersOf(args: readonly (string | undefined)[]): number[] {
  const numbers = args.map((arg) => (arg?.trim() ? Number(arg) : Number.NaN))
  if (!numbers.every(Number.isFinite)) throw new Refusal('usage')
  return numbers
}

export function pointOf(args: readonly string[]): Point {
  const [x, y] = numbersOf([args[0], args[1]])
  return { x: x!, y: y! }
}

export function frameOf([left, top, wide, high]: readonly (string | undefined)[]): Frame {
  const [x, y, w, h] = numbersOf([left, top, wide, high]) as [number, number, number, number]
  if (w < 1 || h < 1) throw new Refusal('invalid-rect')
  return { x, y, w, h }
}

/** Reads the request that some commands take on their input. */
export function requestOf<T>(input: string): T {
  try {
    const request = JSON.parse(input)
    if (request && typeof request === 'object') return request
  } catch {
    // Reported below.
  }
  throw new Refusal('usage')
}
