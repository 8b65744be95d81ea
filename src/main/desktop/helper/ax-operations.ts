import type { Point } from '../../../platform/screen.ts'
import type {
  CommandLine,
  CommandWord,
  HelperCommands,
  RowFlag,
} from '../../../shared/desktop/helper/commands.ts'
import type { Lane } from '../../../shared/desktop/helper/daemon.ts'
import { laneForAxCommand } from '../../../shared/desktop/helper/lanes.ts'
import type { AxRunOptions } from './run-result.ts'

const SPANS_MAX = 200
/** The time allowed for input on top of its own duration. */
const INPUT_TIMEOUT_MS = 4000
export const DRAG_TIMEOUT_MS = 12_000
const KEY_MS = 20

type Button = 'left' | 'right' | 'middle'

/** An operation's request to the helper. */
export interface Asked {
  line: CommandLine
  /** Where it acts; absent when it only reads. */
  at?: readonly Point[]
  options?: AxRunOptions
  /** The command's JSON input. */
  input?: object
  /** The name under which it is recorded, if different from its command. */
  label?: CommandWord
}

type Ask<Reply> = (asked: Asked) => Promise<Reply>

export const isPlace = ({ x, y }: Point): boolean => Number.isFinite(x) && Number.isFinite(y)
/** Rounds to an integer, halves upward, as the helper expects. */
export const whole = (number: number) => `${Math.round(number)}` as const
export const place = ({ x, y }: Point) => [whole(x), whole(y)] as const

/** The command line without omitted arguments. */
export const wordsOf = ({ line }: Asked): string[] =>
  (line as readonly (string | undefined)[]).filter((word) => word !== undefined)

export const typingTimeoutMs = (text: string, delayMs = 0): number =>
  INPUT_TIMEOUT_MS + text.length * (KEY_MS + delayMs)

/** The operations that both systems' helpers have. */
export const createOperations = <Reply>(ask: Ask<Reply>) => ({
  input: {
    click: (at: Point, button: Button = 'left', count = 1, modifiers: readonly string[] = []) =>
      ask({
        line:
          count === 1 && modifiers.length === 0
            ? ['clickat', ...place(at), button]
            : ['modifier_click', ...place(at), modifiers.join('+') || 'none', button, `${count}`],
        at: [at],
        label: modifiers.length > 0 ? 'modifier_click' : 'clickat',
      }),
    move: (at: Point) => ask({ line: ['mouse_move', ...place(at)], at: [at] }),
    drag: (path: readonly Point[], button: Button = 'left') =>
      ask({
        line: ['left_click_drag', ...path.flatMap(place), button],
        at: path,
        options: { timeout: DRAG_TIMEOUT_MS },
      }),
    mouseDown: (at: Point, button: Button = 'left') =>
      ask({ line: ['mouse_down', ...place(at), button], at: [at] }),
    mouseUp: (at?: Point, button: Button = 'left') =>
      ask(
        at ? { line: ['mouse_up', ...place(at), button], at: [at] } : { line: ['mouse_up', button], at: [] },
      ),
    scroll: (at: Point, amount: number, horizontal = false) =>
      ask({ line: ['scrollat', ...place(at), whole(amount), horizontal ? 'h' : undefined], at: [at] }),
    keyChord: (chord: string) => ask({ line: ['keys', chord], at: [] }),
    holdKey: (key: string, ms: number) =>
      ask({ line: ['hold_key', key, whole(ms)], at: [], options: { timeout: INPUT_TIMEOUT_MS + ms } }),
  },

  ax: {
    focusedElement: () => ask({ line: ['focused'] }),
    hitTest: (at: Point) => ask({ line: ['hittest', ...place(at)] }),
    dump: (args: HelperCommands['dump']['words'] = [], options: AxRunOptions = {}) =>
      ask({ line: ['dump', ...args], options }),
    pressAt: (at: Point, extra: readonly RowFlag[] = []) =>
      ask({ line: ['pressat', ...place(at), ...extra], at: [at] }),
    typeAt: (at: Point, text: string, extra: readonly RowFlag[] = []) =>
      ask({
        line: ['typeat', ...place(at), ...extra, text],
        at: [at],
        options: { timeout: typingTimeoutMs(text) },
      }),
    typeFocus: (text: string) =>
      ask({ line: ['typefocus', text], at: [], options: { timeout: typingTimeoutMs(text) } }),
  },

  app: {
    frontApp: () => ask({ line: ['frontapp'] }),
    frontWindow: () => ask({ line: ['frontwindow'] }),
    runningApps: () => ask({ line: ['runningapps'] }),
    listWindows: () => ask({ line: ['listwindows'] }),
    raiseWindow: (handle: number, pid: number) => ask({ line: ['raise', `${handle}`, `${pid}`], at: [] }),
    closeWindow: (handle: number, pid: number, asked = false) =>
      ask({ line: ['closewindow', `${handle}`, `${pid}`, asked ? '--asked' : undefined], at: [] }),
    moveWindow: (numbers: readonly number[]) =>
      ask({ line: ['movewindow', ...numbers.map((number) => `${number}` as const)], at: [] }),
    windowState: (handle: number, pid: number, state: string) =>
      ask({ line: ['windowstate', `${handle}`, `${pid}`, state], at: [] }),
    audioVolume: (target?: number | string) =>
      ask({ line: ['audiovol', ...(target === undefined ? [] : [String(target)])] }),
    audioMute: (muted?: boolean) =>
      ask({ line: ['audiomute', muted === undefined ? undefined : muted ? '1' : '0'] }),
  },

  ocr: {
    ocrImage: (path: string, crop?: string) =>
      ask({ line: ['ocr', path, crop ? `--crop=${crop}` : undefined] }),
  },
})

interface AxSpan {
  lane: Lane
  method: string
  ms: number
  ok: boolean
  reason?: string
}

/** Records the outcomes of the latest operations. */
export function createRecorder() {
  const spans: AxSpan[] = []

  function note(
    { line: [word], label: method = word }: Asked,
    startedAt: number,
    failure?: { reason?: string | undefined },
  ) {
    const { reason } = failure ?? {}
    spans.push({
      lane: laneForAxCommand(method) ?? 0,
      method,
      ms: Date.now() - startedAt,
      ok: !failure,
      ...(reason ? { reason } : {}),
    })
    if (spans.length > SPANS_MAX) spans.shift()
  }

  return {
    spans: spans as readonly AxSpan[],
    record:
      <Reply extends object>(ask: Ask<Reply>): Ask<Reply> =>
      async (asked) => {
        const startedAt = Date.now()
        try {
          const reply = await ask(asked)
          note(asked, startedAt, 'error' in reply ? (reply.error as { reason?: string }) : undefined)
          return reply
        } catch (error) {
          note(asked, startedAt, error as { reason?: string })
          throw error
        }
      },
  }
}
