import type { Point } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { CommandWord, HelperInputs } from '../../../shared/desktop/helper/commands.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { laneForAxCommand } from '../../../shared/desktop/helper/lanes.ts'
import {
  type Asked,
  createOperations,
  createRecorder,
  isPlace,
  place,
  typingTimeoutMs,
  whole,
  wordsOf,
} from './ax-operations.ts'
import { type AxDaemonMacClient, errResp } from './mac-daemon-client.ts'

/** What the backend may do. It is queried on each call, so that a change takes effect at once. */
export interface AxPolicy {
  /** The user's switch for reading and controlling other applications. */
  axControlAllowed(): boolean
  /** Whether macOS grants the Accessibility permission. */
  accessibilityTrusted(): boolean
  /** Aborted by a stop, which also ends the helper's current input. */
  inputSignal(): AbortSignal | undefined
  /** Returns what has moved at the point since it was observed. */
  layoutCheck?(at: Point): string | undefined
}

interface AxBackendDeps {
  client: Pick<AxDaemonMacClient, 'call'>
  axBinaryPath(): string | null
  policy: AxPolicy
}

/** Leaves time to report a dialog that stays open. */
const DIALOG_ANSWER_MS = 1000
const PASTEBOARD_TIMEOUT_MS = 1000

/** These read other applications or change their windows, without the pointer or the keyboard. */
const accessibilityCommands: ReadonlySet<CommandWord> = new Set<CommandWord>([
  'apptabs',
  'axfind',
  'dump',
  'focused',
  'hittest',
  'leavefullscreen',
  'movewindow',
  'raisewindow',
  'selection',
  'terminaltext',
  'textmarkers',
])

export type AxBackend = ReturnType<typeof createAxBackend>

/** The Mac helper's operations over its daemon. They never reject. */
export function createAxBackend({ client, axBinaryPath, policy }: AxBackendDeps) {
  function refusal([word]: Asked['line'], at: readonly Point[]): AxRpcReply | undefined {
    // A pressed button must be released even after a stop, wherever the pointer is.
    const releases = word === 'mouse_up'
    if (!releases && policy.inputSignal()?.aborted) return errResp(1, 'aborted', 'aborted')
    if (!policy.axControlAllowed() || !policy.accessibilityTrusted())
      return errResp(1, 'permission_denied', 'input-unavailable')
    if (!at.every(isPlace)) return errResp(1, 'invalid_params', 'Invalid coordinate')
    const moved = !releases && at.map((point) => policy.layoutCheck?.(point)).find(Boolean)
    return moved ? errResp(1, 'stale_target', moved) : undefined
  }

  const allowedFor = (word: CommandWord, acts: boolean): (() => boolean) | undefined =>
    acts || accessibilityCommands.has(word) ? policy.axControlAllowed : undefined

  const { record, spans } = createRecorder()
  const ask = record(async (asked): Promise<AxRpcReply> => {
    const { line, at, options = {}, input } = asked
    const [word] = line
    const lane = laneForAxCommand(word) ?? 0
    const refused = at && refusal(line, at)
    if (refused) return refused
    const helperPath = axBinaryPath()
    if (!helperPath) return errResp(lane, 'unavailable', 'ax-missing')
    const params = { args: wordsOf(asked), ...(input ? { input: JSON.stringify(input) } : {}) }
    return client.call(helperPath, lane, word, params, {
      signal: options.signal ?? (at && word !== 'mouse_up' ? policy.inputSignal() : undefined),
      allowed: allowedFor(word, at !== undefined),
      timeoutMs: options.timeout,
    })
  })

  const both = createOperations(ask)
  return {
    ...both,
    spans,

    input: {
      ...both.input,
      /** Positive values scroll up and left; 30 units are one notch of the wheel. */
      scroll: (at: Point, dx: number, dy: number, modifiers: readonly string[] = []) =>
        ask({
          line: ['scrollby', ...place(at), whole(dx), whole(dy), modifiers.join('+') || 'none'],
          at: [at],
        }),
      /** A delay of 0 uses the helper's default. The signal stops it between two characters. */
      typeText: (text: string, delayMs = 0, signal?: AbortSignal) =>
        ask({
          line: delayMs > 0 ? ['typeraw', `--delay-ms=${whole(delayMs)}`, text] : ['typeraw', text],
          at: [],
          options: { timeout: typingTimeoutMs(text, delayMs), ...(signal ? { signal } : {}) },
        }),
    },

    ax: {
      ...both.ax,
      selection: () => ask({ line: ['selection'] }),
      terminalText: (pid: number) => ask({ line: ['terminaltext', `${pid}`] }),
      axSemantic: (at: Point, operation: string, argument?: string) =>
        ask({ line: ['axsemantic', ...place(at), operation, argument], at: [at] }),
      axFind: (query: HelperInputs['axfind'], signal?: AbortSignal) =>
        ask({ line: ['axfind'], input: query, options: signal ? { signal } : {} }),
      textMarkers: (of: HelperInputs['textmarkers'], signal?: AbortSignal) =>
        ask({ line: ['textmarkers'], input: of, options: signal ? { signal } : {} }),
      dialogFile: (request: HelperInputs['dialogfile'], signal?: AbortSignal) => {
        const { op, timeoutMs } = request
        return ask({
          line: ['dialogfile'],
          input: request,
          ...(op === 'inspect' ? {} : { at: [] }),
          options: {
            ...(signal ? { signal } : {}),
            ...(timeoutMs ? { timeout: timeoutMs + DIALOG_ANSWER_MS } : {}),
          },
        })
      },
    },

    app: {
      ...both.app,
      listWindows: (probe = true) => ask({ line: ['listwindows', probe ? undefined : '--no-ax-probe'] }),
      displays: () => ask({ line: ['displays'] }),
      /** `from` is the window's current frame, which distinguishes it from the process's other windows. */
      moveWindow: (pid: number, to: Frame, from?: Frame) =>
        ask({ line: ['movewindow', `${pid}`, ...sides(to), ...(from ? sides(from) : [])] }),
      raiseWindow: (pid: number, id?: number, from?: Frame) => {
        const place =
          from && (['x', 'y', 'w', 'h'] as const).map((side) => `--${side}=${from[side]}` as const)
        const number = id === undefined ? [] : [`--id=${id}` as const]
        return ask({ line: ['raisewindow', `--pid=${pid}`, ...number, ...(place ?? [])] })
      },
      leaveFullscreen: (pid: number) => ask({ line: ['leavefullscreen', `--pid=${pid}`] }),
      appTabs: (pid: number) => ask({ line: ['apptabs', `${pid}`] }),
      pbState: ({ types = false, fieldText }: { types?: boolean; fieldText?: string } = {}) => {
        const asksField = fieldText !== undefined
        return ask({
          line: ['pbstate', types ? '--types' : undefined, asksField ? '--field' : undefined],
          ...(asksField ? { input: { text: fieldText } } : {}),
          options: { timeout: PASTEBOARD_TIMEOUT_MS },
        })
      },
    },
  }
}

const sides = ({ x, y, w, h }: Frame) => [x, y, w, h].map((side) => `${side}` as const)
