import type { Point } from '../../../shared/desktop/frame.ts'
import type { InputReply } from '../../../shared/desktop/helper/commands.ts'
import { type Command, numbersOf, pointOf, Refusal, readOptions } from './command.ts'

/** How far one turn of the wheel scrolls, in points. */
const NOTCH = 100

const WAYS = {
  up: { axis: 'v', sign: -1 },
  down: { axis: 'v', sign: 1 },
  left: { axis: 'h', sign: -1 },
  right: { axis: 'h', sign: 1 },
} as const

const isWay = (word: string): word is keyof typeof WAYS => Object.hasOwn(WAYS, word)

/**
 * Scrolls the innermost view at the point that has such a scroll bar, by this many points. Returns the bar's place
 * before and after, from 0 to 1. Refuses with "pid-scroll-unsupported".
 */
export type ScrollView = (
  at: Point,
  axis: 'v' | 'h',
  by: number,
) => Promise<{ pid: number; before: number; after: number }>

/** The command that scrolls without the user's pointer. */
export const createQuietScroll =
  (scrollView: ScrollView): Command<InputReply> =>
  async ({ args }) => {
    const { options, rest } = readOptions(args)
    const [amount] = numbersOf([options.amount ?? '1']) as [number]
    const { dir = '' } = options
    if (!isWay(dir)) throw new Refusal('bad-direction')
    if (options.mods) throw new Refusal('pid-scroll-unsupported')
    const { axis, sign } = WAYS[dir]
    const { pid, before, after } = await scrollView(pointOf(rest), axis, sign * amount * NOTCH)
    return {
      ok: true,
      method: 'ax-scroll',
      pid,
      changed: after !== before,
      verifiable: true,
      atEdge: sign < 0 ? after <= 0 : after >= 1,
      cursorMoved: false,
      scroll: { axis, before, after },
    }
  }
