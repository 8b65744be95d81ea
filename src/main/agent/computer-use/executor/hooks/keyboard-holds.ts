/*
 * Decides whether a key or a text may go to the control that has the focus. `keyHold` sorts a
 * chord into send, paste, button, delete or Return and puts it before the act gate, and
 * `beforeType` does the same for text after checking the focus. Two pieces of state last for a
 * run: the last navigation input, fed by `noteInput`, and the apps in which a text field has had
 * the focus. `runStart` clears both.
 */
import { normalizeCombo } from '../../../../../shared/desktop/keys.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { isPasswordField } from '../../../../../shared/safety/password-fields.ts'
import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { typingVerdict } from '../../../../desktop/accessibility/typing-verdict.ts'
import { isTerminalTarget } from '../../../../desktop/focus/app-keys.ts'
import { type AppRef, sameApp } from '../../../../desktop/focus/same-app.ts'
import {
  isNavigationReturn,
  type NavInput,
  noteNavInput,
  switcherMissed,
} from '../../../../desktop/guards/navigation-input.ts'
import { keyDelayFor } from '../../../../desktop/input/typing.ts'
import { type ActGate, type ActInput, ofFocus } from '../../../../safety/gate/acts/act-gate.ts'
import {
  BUTTON_ROLE_RE,
  labelHold,
  returnHold,
  returnPrompt,
} from '../../../../safety/gate/acts/label-hold.ts'
import { extractPaths } from '../../../../safety/gate/acts/typed-paths.ts'
import type { DangerHold } from '../../../../safety/gate/enforced-outcome.ts'
import { deletesSelection } from '../../../../safety/gate/facts/delete-keys.ts'
import { isPasteChord } from '../../../../safety/gate/facts/paste-chords.ts'
import { isSendChord } from '../../../../safety/gate/facts/send-chords.ts'
import { isTextInputAction } from '../../focus/pin-rules.ts'
import type { RunState } from '../../focus/run-state.ts'
import type { Desktop } from '../deps.ts'

/**
 * Tested against the normalised chord. It covers plain Enter and Enter with Cmd or Ctrl; Enter
 * with Alt or Shift falls to the button pattern below.
 */
const RETURN_CHORD_RE = /^(?:(?:cmd|ctrl)\+)?enter$/
/** A focused button is pressed by these keys, with or without Shift. */
const BUTTON_KEY_RE = /^(?:(?:alt\+)?(?:shift\+)?space|(?:alt\+|shift\+|alt\+shift\+)enter)$/

/**
 * Either a refusal that can be returned as the action's result, or what the typing needs: the
 * pause between keys, the field's value beforehand, and whether nothing had the focus.
 */
export type TypeCheck =
  | (ExecActionResult & { ok: false })
  | { ok: true; submitKey: string; keyDelayMs: number; value?: string; unfocused: boolean }

/** Checks the focused control before text is typed, and holds a key that would send, delete or pay. */
export function createKeyboardHolds(
  { accessibility, perception, platform }: Desktop,
  run: RunState,
  actGate: ActGate,
) {
  let navInput: NavInput | null = null
  const textFocusApps = new Set<string>()
  // A failed read becomes null, which means that the focus is unknown. Callers must not take it
  // for "nothing is focused", which is `none` on an element.
  const readFocus = () => accessibility.readFocusedElement().catch(() => null)
  const appKeyOf = ({ bundle, name }: AppRef) => (bundle || name).toLowerCase()

  // Null from the gate lets the input go, and a result that already has an error is returned as it
  // is. Only a hold for consent gets the "Confirm required" error added, with its danger and label
  // kept as fields.
  async function hold(input: ActInput, fallback: string, oldHold?: DangerHold) {
    const held = await actGate.gatedHold(input, { fallback, oldHold })
    if (!held || 'error' in held) return held
    const { danger, label } = held
    console.log(`[jarn-danger] receipt blocked ${JSON.stringify({ danger, label, key: input.key })}`)
    return { ok: false as const, ...held, error: `Confirm required (${danger}) on "${label}".` }
  }

  function verdictOn(focus: FocusedElement | null, front: AppRef) {
    const facts = perception.live.windowFacts()
    // The feed may still describe another app, so its URL counts only if it belongs to the front
    // app. Otherwise the verdict gets no host or path.
    const url = facts && sameApp({ name: facts.app, bundle: '' }, front) ? URL.parse(facts.url) : null
    const page = { host: url?.hostname ?? '', path: url?.pathname ?? '', ask: run.ask }
    const appKey = appKeyOf(front)
    // The verdict comes before the app is added to the set, so it sees only text focus from
    // earlier checks or from `noteFieldFocus`.
    const verdict = typingVerdict(focus, front.name, page, { appHadTextFocus: textFocusApps.has(appKey) })
    if (ofFocus(focus)?.in_field) textFocusApps.add(appKey)
    if (!verdict.ok) {
      console.log(
        `[jarn-desktop] type held in "${front.name}": ${verdict.reason} (focused role=${focus?.role || '-'} subrole=${focus?.subrole || '-'})`,
      )
    }
    return verdict
  }

  /** A typed space presses the focused button, and only a space sent as a key is judged as a press. */
  function typedSpaceRefusal(text: string, focus: FocusedElement | null) {
    if (!text.includes(' ') || !focus || !BUTTON_ROLE_RE.test(focus.role)) return null
    const label = focus.label ?? ''
    // Refuses only for a button whose label would itself be held. A space on another button is let
    // through here.
    if (!labelHold({ tag: focus.role, label }, run.memory.freshRows())) return null
    const error = `button-focused: the focus is on the "${label}" button, which a typed space would press. Click the field you want to type into, or click the button.`
    return { ok: false as const, error }
  }

  /**
   * Null lets the key go. A key that passes may be recorded as a commit, so it must be pressed next. `adds` is the text
   * that is typed before a Return.
   */
  async function keyHold(combo: string, front: AppRef, adds = ''): Promise<ExecActionResult | null> {
    // A chord that can't be normalised gets a key that neither pattern above matches.
    const key = normalizeCombo(combo)?.signature ?? ''
    const isReturn = RETURN_CHORD_RE.test(key)
    const isStillInFront = async () => !front.name || sameApp(await run.readFront(), front)
    // Send chords come before the exit for terminals and before any focus read, so they are held
    // whatever has the focus. Their recheck therefore compares only the front app.
    if (isSendChord(combo, front.name))
      return hold({ site: 'publish_chord', act: 'key', key, isTargetUnchanged: isStillInFront }, 'Send', {
        danger: 'publish',
        label: 'Send',
      })
    if (!isTextInputAction('key', combo) || isTerminalTarget(front.name, front.bundle)) return null
    // While the run is pinned, a Return needs a current observation, because its label and rows
    // would otherwise describe an older screen.
    if (isReturn && run.pin.armed() && run.memory.isStale()) return { ok: false, error: 'no-capture' }

    const focus = await readFocus()
    const control = ofFocus(focus)
    async function isTargetUnchanged(): Promise<boolean> {
      const [isInFront, now] = await Promise.all([isStillInFront(), readFocus()])
      // Only a role or label that differs counts as a change. If either read found no focus, the
      // front app alone decides.
      return isInFront && (!focus || !now || (now.role === focus.role && now.label === focus.label))
    }
    // Stands before the paste branch, so the clipboard is not read for a password field.
    if (focus && isPasswordField(focus)) return verdictOn(focus, front)
    if (isPasteChord(combo)) {
      // An unreadable clipboard counts as empty text, and the paste still goes to the gate.
      const pasted = await platform.clipboard.readText().catch(() => '')
      return hold({ site: 'paste_chord', act: 'type', control, pasted }, 'Paste')
    }
    if (BUTTON_KEY_RE.test(key) && focus && BUTTON_ROLE_RE.test(focus.role)) {
      const named = labelHold({ tag: focus.role, label: focus.label ?? '' }, run.memory.freshRows())
      return hold({ site: 'space_key', act: 'click', control, isTargetUnchanged }, combo, named)
    }
    if (deletesSelection(key, control))
      return hold({ site: 'delete_key', act: 'key', key, control, isTargetUnchanged }, 'Delete', {
        danger: 'destructive',
        label: 'Delete',
      })
    if (!isReturn) return null

    const navigation = isNavigationReturn(navInput, front.name, focus)
    if (navigation)
      console.log(
        `[jarn-danger] Return in "${front.name}" goes to a search or switcher field: navigation, not held`,
      )
    // Plain Enter is judged as a Return, while Cmd+Enter or Ctrl+Enter is judged as a publishing
    // chord with the chord itself as its fallback label.
    const [site, fallback] = key === 'enter' ? ['return_key', 'Return'] : ['publish_chord', combo]
    // Outside a text field a Return may press a button, so the prompt and the hold are taken from
    // the focus and the fresh rows. An unknown control counts as outside.
    const pressesButton = !navigation && !control?.in_field
    const rows = run.memory.freshRows()
    const prompt = pressesButton ? returnPrompt(focus, rows) : undefined
    return hold(
      { site, act: 'key', key, control, navigation, adds, prompt, isTargetUnchanged },
      fallback,
      pressesButton ? returnHold(focus, rows) : undefined,
    )
  }

  // The order matters: a missed switcher, then a space that would press a button, then the verdict
  // on the focus, and the gate last, so that no consent is asked for text that would be refused
  // anyway.
  async function beforeType(text: string, front: AppRef): Promise<TypeCheck> {
    const frontApp = () => perception.live.front()?.app
    // The typing waits for the focus alone, so the helper is asked for it first.
    const reading = readFocus()
    // The front app is noted before the wait, so that a switch during the focus read shows below
    // and the screen facts are left out.
    const [screen, appBefore] = [actGate.readScreen(), frontApp()]
    const focus = await reading
    if (switcherMissed(navInput, front.name, focus)) {
      console.log(
        `[jarn-desktop] type held in "${front.name}": the quick switcher is not focused (focus is in a message box)`,
      )
      return {
        ok: false,
        error: `switcher-not-open: the jump-to / quick-switcher field in ${front.name} did not open; the focus is still in a message box, so nothing was typed. Press the switcher shortcut again (or click the app's search or "Jump to" box), take a screenshot to see the field is focused, then type the name.`,
      }
    }
    // Checks only up to the first tab, which moves the focus on. In "Ann", tab, "two words" the
    // space belongs to a later control, so the text passes this check.
    const pressesButton = typedSpaceRefusal(text.split('\t')[0]!, focus)
    if (pressesButton) return pressesButton
    const verdict = verdictOn(focus, front)
    const input: ActInput = {
      site: 'before_type',
      act: 'type',
      control: ofFocus(focus),
      content: { text, from: 'read' },
      target_paths: extractPaths(text),
      // The app that has come up since may be a password manager.
      screen: frontApp() === appBefore ? screen : undefined,
    }
    if (verdict.ok)
      return (
        (await hold(input, 'type')) ?? {
          ...verdict,
          keyDelayMs: keyDelayFor(focus),
          value: focus?.value,
          unfocused: !!focus?.none,
        }
      )
    // The gate logs its own refusal of a password field.
    if (verdict.reason === 'secure-field')
      await actGate.judgeAct({ ...input, old: { decision: 'deny', kind: verdict.reason } })
    // The refusal stands whatever the gate answered, since that answer is not used.
    return verdict
  }

  return {
    keyHold,
    beforeType,

    /** Refuses all writing while a password field has the focus, and text that would press the focused button. */
    async writingRefusal(text: string, front: AppRef): Promise<ExecActionResult | null> {
      // Looks at the focus alone and never asks the gate, so null here doesn't replace the checks
      // of `beforeType`.
      const focus = await readFocus()
      return focus && isPasswordField(focus) ? verdictOn(focus, front) : typedSpaceRefusal(text, focus)
    },

    /** The run has put the focus into a text field. Without any focus later, typed text would be lost. */
    noteFieldFocus: (front: AppRef) => void textFocusApps.add(appKeyOf(front)),

    // Builds on the previous value, so inputs must be reported in the order they were sent, or the
    // next Return or text is judged against the wrong one.
    noteInput(action: string, text: string, front: AppRef): void {
      navInput = noteNavInput(navInput, action, text, front.name)
    },

    // Without this, a search opened in the previous run could make the first Return of the new one
    // pass as navigation.
    runStart(): void {
      navInput = null
      textFocusApps.clear()
    },
  }
}
