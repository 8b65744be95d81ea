import type { Rectangle } from '../../../platform/screen.ts'
import { isIslandMode } from '../../../shared/island/sizes.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import type { AnswerKeyboard } from './answer-keyboard.ts'
import type { Keyboard } from './keyboard.ts'
import { awaitsKeyboard, guideActive, type IslandModel, mayFallBehind } from './model.ts'
import { type IslandEffect, type IslandPhaseEvent, islandModeToPhase, reduceIslandPhase } from './phase.ts'
import { applyIslandLevel } from './stacking.ts'

const MIN_HEIGHT_OVERRIDE = 10
const MAX_HEIGHT_OVERRIDE = 1200

interface ModeOptions {
  expanded?: boolean | undefined
  askId?: string | null
  /** Lets the working strip replace a permission card that is still up. */
  forceSetupExit?: boolean
  takesText?: boolean
}

interface ModesDeps {
  keyboard: Keyboard
  place(): number | undefined
  refreshStacking(): void
  callOffRetract(): void
  synthInputHot(): boolean
  answerKeyboard: Pick<AnswerKeyboard, 'hasAnswered' | 'takeWithAnswer' | 'takeWithQuestion'>
}

export type Modes = ReturnType<typeof createModes>

const rounded = (value: unknown) => (Number.isFinite(value) ? Math.round(value as number) : undefined)

const describe = (area: Rectangle | null) => (area ? `${area.x},${area.y} ${area.width}x${area.height}` : '-')

/** Runs the phase reducer and applies its effects to the window. */
export function createModes(model: IslandModel, deps: ModesDeps) {
  const { answerKeyboard, keyboard } = deps
  let loggedInteractive: boolean | undefined

  function reduce(event: IslandPhaseEvent): IslandEffect[] {
    const { state, effects } = reduceIslandPhase(model.phase, event)
    model.phase = state
    return effects
  }

  const currentAsk = () => model.content.askId || null

  function applyFocus(): void {
    const { mode } = model.view
    // A quick answer is there before the page has reported the strip of its ask.
    if (mode === 'working' && answerKeyboard.hasAnswered()) return
    const focusable = model.phase.focusable || model.view.takesText === true
    // The strips rarely take the keyboard, so an island that was opened during an ask takes it with the answer.
    if (focusable && awaitsKeyboard(model)) keyboard.take()
    else keyboard.setFocusable(focusable)
    if (mode === 'question') void answerKeyboard.takeWithQuestion()
    else void answerKeyboard.takeWithAnswer()
  }

  function applyInteractivity(): void {
    const { window } = model
    if (!window) return
    if (model.retracting && !mayFallBehind(model)) deps.callOffRetract()
    deps.refreshStacking()
    if (model.retracting) {
      window.setClickThrough(true, true)
      return
    }
    const phase = islandModeToPhase(model.view.mode)
    if (model.phase.phase !== phase) reduce({ type: 'transition', phase, askId: currentAsk() })
    reduce({ type: 'pointer', ...model.pointer, standDown: guideActive(model) && deps.synthInputHot() })
    const { interactive, overIsland, inGutter, hoveringPill, standDown } = model.phase
    window.setClickThrough(!interactive, true)
    if (interactive === loggedInteractive) return
    loggedInteractive = interactive
    console.log(
      `[jarn-island] clicks ${interactive ? 'TAKEN' : 'pass through'} mode=${model.view.mode} over=${overIsland} gutter=${inGutter} pill=${hoveringPill} standDown=${standDown} win=${describe(window.bounds())} ask=${describe(model.granted)}`,
    )
  }

  /** Returns the granted height, or undefined when the mode is unknown or refused or there is no window. */
  function setIslandMode(
    mode: string,
    height?: number,
    width?: number,
    options: ModeOptions = {},
  ): number | undefined {
    if (!isIslandMode(mode)) return undefined
    const changed = mode !== model.view.mode
    const kept = changed ? undefined : model.view
    const askedHeight = rounded(height)
    const heightOverride =
      askedHeight === undefined
        ? kept?.heightOverride
        : clamp(askedHeight, MIN_HEIGHT_OVERRIDE, MAX_HEIGHT_OVERRIDE)
    const widthOverride = rounded(width) ?? kept?.widthOverride
    const effects = reduce({
      type: 'transition',
      phase: islandModeToPhase(mode),
      askId: options.askId === undefined ? currentAsk() : options.askId,
      expanded: options.expanded ?? (changed ? mode !== 'panel' : undefined),
      heightOverride,
      widthOverride,
      // A card that is gone protects nothing. Without this the window would keep the card's size.
      forceSetupExit: options.forceSetupExit === true || !model.content.permission,
    })
    if (effects.length === 0) return undefined
    model.view = { mode, heightOverride, widthOverride, takesText: options.takesText }
    if (!model.window) return undefined
    const granted = deps.place()
    applyInteractivity()
    // A question that only reports a new size must not take the keyboard back from the user.
    if (changed || mode !== 'question') applyFocus()
    if (!model.phase.expanded) applyIslandLevel(model.window)
    return granted
  }

  return {
    setIslandMode,
    applyInteractivity,
    applyFocus,

    enterShownPhase(): void {
      reduce({ type: 'show', phase: islandModeToPhase(model.view.mode) })
      applyInteractivity()
      applyFocus()
    },

    enterIdlePhase: () => void reduce({ type: 'reset_to_idle' }),
  }
}
