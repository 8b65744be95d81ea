/*
 * Turns one call of the model into input for an injected executor and builds the tool result that
 * goes back. toolResultFor registers a state for the call and runs the base class, which asks
 * approve through its confirm hook and dispatches to the method of the member's name. Those
 * methods check the model's fields before #act or #exec sends anything. The state carries the
 * approval, the raw outcomes and a crash between these steps. Refusals and stops become error
 * results, while a crash is thrown to the caller unless the call was aborted.
 */
import {
  BetaAbstractComputerToolset20260801,
  type BetaComputerConfirmContext,
  type BetaToolsetContent,
  type BetaToolsetCallContext as Context,
  ToolError,
} from '@anthropic-ai/sdk/helpers/beta/toolsets/index'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { type ExecOutcome, execFailureText, STOPPED_TEXT } from './failure-texts.ts'
import {
  checkCount,
  checkDuration,
  checkKey,
  checkModifiers,
  checkPoint,
  checkRegion,
  fitsModelImage,
  type ImageSize,
  isInside,
  MEMBER_LIMITS,
  refuse,
} from './input-checks.ts'
import { COMPUTER_MEMBERS, memberPoints, OBSERVE_MEMBERS, type Point } from './members.ts'

const SCROLL_DIRECTIONS = ['up', 'down', 'left', 'right']

export interface ObservationRef {
  observationId?: string
  requireObservation?: boolean
}

export interface ToolsetExtras {
  /** Added to every input that the call sends. */
  guard?: ObservationRef
  /** Given to the call's capture. */
  observe?: ObservationRef
}

export interface ToolsetUse {
  type: 'tool_use'
  id: string
  name: string
  input: JsonObject
  toolset_name: 'computer'
}

/**
 * Built by the member methods from checked fields, so the model's raw input does not reach the
 * executor. The guard is spread in last and wins over a field of the same name.
 */
export interface ToolsetExecInput extends ObservationRef {
  action: string
  coordinate?: Point
  start_coordinate?: Point
  text?: string
  scroll_direction?: string
  scroll_amount?: number
  /** In seconds. */
  duration?: number
  region?: [number, number, number, number]
}

type CaptureOutcome = Pick<ExecOutcome, 'ok' | 'screenshot' | 'width' | 'height' | 'focusChanged'>

export interface ToolsetDeps<Exec, Capture> {
  /** Returns a refusal, or null when the member may send its input. */
  preflight(member: string, input: JsonObject, points: Point[]): Promise<Exec | null>
  /**
   * An outcome with ok false becomes text for the model; a rejection counts as a crash and goes to
   * the caller of toolResultFor.
   */
  exec(input: ToolsetExecInput, options: { dialogChecked: boolean }): Promise<Exec>
  capture(observe: ObservationRef): Promise<Capture>
  /** The size of the last screenshot. */
  geometry(): ImageSize | null
}

/**
 * The raw outcomes stand beside the result on a refusal as well as on success, so the caller can
 * read more than the text.
 */
export interface ToolsetCallResult<Exec = ExecOutcome, Capture = CaptureOutcome> {
  result: {
    type: 'tool_result'
    tool_use_id: string
    toolset_name: 'computer'
    content: BetaToolsetContent | string
    is_error?: true
  }
  /** The outcome of the call's last action, or the refusal that stopped it. */
  exec?: Exec
  capture?: Capture
}

/**
 * Lives for one toolResultFor call. approve sets dialogChecked, and the next #exec uses it up.
 */
interface CallState<Exec, Capture> extends ToolsetExtras {
  dialogChecked: boolean
  sideChannel: { exec?: Exec; capture?: Capture }
  /** An exception that is no refusal. The base class would show its message to the model. */
  crash?: { error: unknown }
}

/**
 * The values are unknown because they come from the model; each needs a check before use.
 */
type Input<Field extends string> = Partial<Record<Field, unknown>>
type ClickInput = Input<'coordinate' | 'text'>
type Execute = BetaAbstractComputerToolset20260801['execute']

/**
 * Throws a ToolError, so that a stop ends as an error result and is not taken for a crash.
 */
function throwIfStopped({ signal }: Context): void {
  if (signal?.aborted) throw new ToolError(STOPPED_TEXT)
}

const jpeg = (data: string) => ({ data, mediaType: 'image/jpeg' as const })

/** Answers the model's calls of the "computer" toolset. Every member that sends input passes `approve` first. */
export class JarnComputerToolset<
  Exec extends ExecOutcome = ExecOutcome,
  Capture extends CaptureOutcome = CaptureOutcome,
> extends BetaAbstractComputerToolset20260801 {
  readonly #deps: ToolsetDeps<Exec, Capture>
  /** Keyed by the call's block, so that two calls with one id stay apart. */
  readonly #calls = new WeakMap<object, CallState<Exec, Capture>>()
  /**
   * Keyed by the id, since that is all a caller of finishWait has. An entry exists only while its
   * wait runs.
   */
  readonly #finishers = new Map<string, AbortController>()

  constructor(deps: ToolsetDeps<Exec, Capture>) {
    // The arrow function reads `this` only when a call comes in. By then super has returned and
    // #deps is set.
    super({ confirm: (context) => this.approve(context) })
    this.#deps = deps
  }

  async approve(context: BetaComputerConfirmContext): Promise<boolean> {
    const { member } = context
    if (!COMPUTER_MEMBERS.includes(member)) return false
    // These members skip the preflight, so they also leave dialogChecked false.
    if (OBSERVE_MEMBERS.includes(member)) return true
    throwIfStopped(context)
    const call = this.#callOf(context)
    // A shallow copy, so a preflight that sets or removes a field does not change the call's own
    // input.
    const input = { ...context.input }
    const refusal = await this.#deps.preflight(member, input, memberPoints(member, input))
    if (refusal) {
      // Stored before the throw, because the ToolError carries only the text and toolResultFor
      // returns the refusal beside it.
      call.sideChannel.exec = refusal
      throw new ToolError(execFailureText(refusal))
    }
    call.dialogChecked = true
    return true
  }

  /** Rejects only for a failure that is neither a refusal nor a stop. */
  async toolResultFor(
    given: ToolsetUse,
    { signal, extras }: { signal?: AbortSignal; extras?: ToolsetExtras } = {},
  ): Promise<ToolsetCallResult<Exec, Capture>> {
    // The copy is the key of the state, which #callOf finds by identity. A caller may pass the
    // same object twice and still get two states, but run must receive this very copy.
    const toolUse = { ...given }
    const call: CallState<Exec, Capture> = { ...extras, dialogChecked: false, sideChannel: {} }
    this.#calls.set(toolUse, call)
    const base = { type: 'tool_result', tool_use_id: toolUse.id, toolset_name: this.toolsetName } as const
    try {
      const content = await this.run({ toolUse, toolUseBlock: toolUse, signal }, toolUse)
      return { result: { ...base, content }, ...call.sideChannel }
    } catch (error) {
      // A recorded crash means that a ToolError may only wrap it, so its message is not used as a
      // refusal.
      const refusal = error instanceof ToolError && !call.crash ? error.message : undefined
      // An abort outranks a crash: an executor that throws after the signal fired still gives the
      // stopped text.
      const content = refusal ?? (signal?.aborted ? STOPPED_TEXT : undefined)
      // Throws the recorded exception itself, not what the base class made of it.
      if (content === undefined) throw call.crash?.error ?? error
      return { result: { ...base, content, is_error: true }, ...call.sideChannel }
    }
  }

  /** Ends the call's running `wait` as a success. Returns whether there was one. */
  finishWait(id: string): boolean {
    // The abort ends the sleep in `wait`. The entry is deleted at once, so a second call for the
    // same id returns false.
    this.#finishers.get(id)?.abort()
    return this.#finishers.delete(id)
  }

  abortActive(): void {
    // Deleting entries during this loop is fine, as a Map's iterator carries on with those that
    // remain.
    for (const id of this.#finishers.keys()) this.finishWait(id)
  }

  /**
   * Without a registered state the call gets a fresh one: no guard, no approval, and whatever is
   * written to it is lost.
   */
  #callOf({ toolUse }: Context): CallState<Exec, Capture> {
    return (toolUse && this.#calls.get(toolUse)) ?? { dialogChecked: false, sideChannel: {} }
  }

  #point(value: unknown, field?: string): Point {
    return checkPoint(value, this.#deps.geometry(), field)
  }

  async #exec(context: Context, input: ToolsetExecInput): Promise<Exec> {
    throwIfStopped(context)
    const call = this.#callOf(context)
    // Takes the flag out before it is reset, so this action still gets the approval's value.
    const { guard, dialogChecked, sideChannel } = call
    // The approval's check serves only the first press of a repeated key.
    call.dialogChecked = false
    // Each action overwrites the one before, so after a repeated key the last press is what the
    // caller sees.
    sideChannel.exec = await this.#deps.exec({ ...input, ...guard }, { dialogChecked })
    return sideChannel.exec
  }

  /**
   * Throws on a failed outcome, which also ends a repeated key at the first press that fails.
   */
  async #act(context: Context, input: ToolsetExecInput): Promise<void> {
    const outcome = await this.#exec(context, input)
    if (!outcome.ok) throw new ToolError(execFailureText(outcome))
  }

  async #cursorPx(): Promise<Point> {
    // Calls the executor directly, since #exec would use up the approval's check before the click
    // and leave the lookup as the call's outcome.
    const { ok, x, y } = await this.#deps.exec({ action: 'cursor_position' }, { dialogChecked: false })
    const size = this.#deps.geometry()
    if (!ok || x === undefined || y === undefined || !size)
      refuse('the cursor position is unavailable. Give a coordinate.')
    // With an 800x600 screenshot, a cursor at [900, 20] is refused, because the model could not
    // have seen what lies there.
    return isInside([x, y], size)
      ? [x, y]
      : refuse('the cursor is outside the screenshot. Give a coordinate.')
  }

  async #click(context: Context, action: string, { coordinate: given, text }: ClickInput): Promise<void> {
    // Checked before the cursor lookup, so a wrong modifier costs no call to the executor.
    const modifiers = checkModifiers(text)
    // A null coordinate counts as a missing one, and the click then goes to where the cursor is.
    const coordinate = given === undefined || given === null ? await this.#cursorPx() : this.#point(given)
    await this.#act(context, { action, coordinate, ...modifiers })
  }

  protected override async execute(...[context, name, input]: Parameters<Execute>): ReturnType<Execute> {
    try {
      return await super.execute(context, name, input)
    } catch (error) {
      // Notes the exception here, before the base class can turn it into a message. A ToolError is
      // a refusal or a stop and passes unmarked.
      if (!(error instanceof ToolError)) this.#callOf(context).crash = { error }
      throw error
    }
  }

  protected override async screenshot(context: Context) {
    throwIfStopped(context)
    const { observe = {}, sideChannel } = this.#callOf(context)
    const capture = await this.#deps.capture(observe)
    // Stored before the checks, so the caller also gets a capture that is refused below.
    sideChannel.capture = capture
    // Tested before the general failure, which would tell the model to try once more.
    if (capture.focusChanged) refuse('the front window changed; observation stopped.')
    if (!capture.ok || !capture.screenshot) throw new ToolError('Screenshot failed. Try once more.')
    if (!fitsModelImage(capture)) refuse('the screenshot is larger than the model accepts.')
    return jpeg(capture.screenshot)
  }

  protected override async zoom(context: Context, input: Input<'region'>) {
    const region = checkRegion(input.region, this.#deps.geometry())
    // Uses #exec and not #act, so a failed zoom gets its own short text.
    const outcome = await this.#exec(context, { action: 'zoom', region })
    if (!outcome.ok || !outcome.screenshot) throw new ToolError('Zoom failed. Try once more.')
    if (!fitsModelImage(outcome)) refuse('the zoomed image is larger than the model accepts.')
    return jpeg(outcome.screenshot)
  }

  protected override async cursor_position(context: Context) {
    // Goes through #exec, unlike #cursorPx, because here the position is the call's result. A
    // cursor outside the screenshot is reported, not refused.
    const { ok, x, y } = await this.#exec(context, { action: 'cursor_position' })
    if (!ok || x === undefined || y === undefined) throw new ToolError('The cursor position is unavailable.')
    return { x, y }
  }

  protected override left_click(context: Context, input: ClickInput) {
    return this.#click(context, 'left_click', input)
  }

  protected override right_click(context: Context, input: ClickInput) {
    return this.#click(context, 'right_click', input)
  }

  protected override middle_click(context: Context, input: ClickInput) {
    return this.#click(context, 'middle_click', input)
  }

  protected override double_click(context: Context, input: ClickInput) {
    return this.#click(context, 'double_click', input)
  }

  protected override triple_click(context: Context, input: ClickInput) {
    return this.#click(context, 'triple_click', input)
  }

  protected override mouse_move(context: Context, input: Input<'coordinate'>) {
    return this.#act(context, { action: 'mouse_move', coordinate: this.#point(input.coordinate) })
  }

  protected override left_mouse_down(context: Context) {
    // With no input given, the button goes down at the cursor, and only if that lies inside the
    // screenshot.
    return this.#click(context, 'left_mouse_down', {})
  }

  protected override left_mouse_up(context: Context) {
    // Asks for no position, so a held button can be released even when the cursor has left the
    // screenshot.
    return this.#act(context, { action: 'left_mouse_up' })
  }

  protected override left_click_drag(context: Context, input: ClickInput & Input<'start_coordinate'>) {
    // The fields are checked in the order written, modifiers first, and one that fails stops the
    // drag before anything is sent.
    return this.#act(context, {
      action: 'left_click_drag',
      ...checkModifiers(input.text),
      start_coordinate: this.#point(input.start_coordinate, 'start_coordinate'),
      coordinate: this.#point(input.coordinate),
    })
  }

  protected override scroll(
    context: Context,
    input: ClickInput & Input<'scroll_direction' | 'scroll_amount'>,
  ) {
    // An omitted coordinate and a null one are treated alike: the field is left out, with no
    // cursor lookup as for a click.
    const { coordinate = null } = input
    return this.#act(context, {
      action: 'scroll',
      scroll_direction:
        SCROLL_DIRECTIONS.find((direction) => direction === input.scroll_direction) ??
        refuse('scroll_direction must be up, down, left or right.'),
      scroll_amount: checkCount(input.scroll_amount, 'scroll_amount', MEMBER_LIMITS.scrollAmount),
      ...checkModifiers(input.text),
      ...(coordinate !== null && { coordinate: this.#point(coordinate) }),
    })
  }

  protected override type_(context: Context, { text }: Input<'text'>) {
    // Only an empty text is refused; one of spaces alone is typed.
    if (typeof text !== 'string' || !text) refuse('the text is empty.')
    // The length counts UTF-16 units, so many emoji take two or more.
    if (text.length > MEMBER_LIMITS.typeChars)
      refuse(`type at most ${MEMBER_LIMITS.typeChars} characters at a time.`)
    return this.#act(context, { action: 'type', text })
  }

  protected override async key(context: Context, input: Input<'text' | 'repeat'>) {
    const text = checkKey(input.text, 'name one key or key combination, such as Return or cmd+s.')
    const repeat = checkCount(input.repeat ?? 1, 'repeat', MEMBER_LIMITS.keyRepeat)
    // Each press is an action of its own, so a stop takes effect between presses: five presses
    // aborted during the second end after two. Only the first carries the approval's check.
    for (let press = 0; press < repeat; press++) await this.#act(context, { action: 'key', text })
  }

  protected override hold_key(context: Context, input: Input<'text' | 'duration'>) {
    return this.#act(context, {
      action: 'hold_key',
      text: checkKey(input.text, 'name one key or key combination to hold.'),
      duration: checkDuration(input.duration, MEMBER_LIMITS.holdKeySeconds),
    })
  }

  protected override async wait(context: Context, input: Input<'duration'>) {
    // The model gives seconds and the sleep takes milliseconds, so 50 becomes 50000.
    const ms = checkDuration(input.duration, MEMBER_LIMITS.waitSeconds) * 1000
    const id = context.toolUse?.id ?? ''
    const finisher = new AbortController()
    // Registered before the sleep begins, so finishWait can find the wait for as long as it runs.
    this.#finishers.set(id, finisher)
    await sleepAbortable(
      ms,
      context.signal ? AbortSignal.any([context.signal, finisher.signal]) : finisher.signal,
    )
    this.#finishers.delete(id)
    // Either signal ends the sleep, but only the call's own signal makes it an error; a wait ended
    // by finishWait returns normally.
    throwIfStopped(context)
  }
}
