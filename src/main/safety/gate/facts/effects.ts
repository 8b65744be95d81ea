import { chordOf, isSubmitChord } from '../../../../shared/desktop/keys.ts'
import type { CommitEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { fieldOf, MENU_ITEM_ROLES, NAV_ROLES, NON_BUTTON_EDIT_ROLES, roleOf, TOGGLE_ROLES } from './roles.ts'
import {
  isCodeOrSqlEditorField,
  isDocumentText,
  isOwnApp,
  isPublishSurface,
  isSpreadsheetEditField,
  isWebGameSurface,
  opensReply,
} from './surfaces.ts'
import {
  type EffectSource,
  type GateAct,
  type GateControl,
  type GateEffect,
  type GateHost,
  isCommitEffect,
  type StructuralEffect,
} from './vocabulary.ts'

const NAV_KEYS: ReadonlySet<string> = new Set([
  ...'up down left right pageup pagedown home end'.split(' '),
  ...'tab shift+tab escape ctrl+tab ctrl+shift+tab cmd+f ctrl+f cmd+l ctrl+l'.split(' '),
])

/** In a text field these move the cursor, select or copy. */
const SELECT_CHORD_RE =
  /^(?:(?:cmd|ctrl)\+[ac]|(?:(?:cmd|ctrl|alt|shift)\+)+(?:left|right|up|down|home|end))$/
/** These change the field's text, which is still a draft afterwards. */
const EDIT_CHORD_RE =
  /^(?:(?:cmd|ctrl)\+(?:shift\+)?[vxz]|(?:(?:cmd|ctrl|alt|shift)\+)*(?:backspace|delete)|(?:shift\+)?(?:[a-z\d]|space))$/

export interface ActFacts {
  act: GateAct
  key?: string
  control?: GateControl
  host?: GateHost
  /** The caller knows that Return goes to a search or switcher field. */
  navigation?: boolean
  /** The step has already typed into a field of this form. */
  filled?: boolean
  /** No field of the page holds a text. */
  empty_page?: boolean
}

function keyEffect({ key: given = '', control, host, navigation }: ActFacts): StructuralEffect {
  const key = chordOf(given)
  if (NAV_KEYS.has(key)) return 'read'
  if (!isSubmitChord(given)) {
    const chord = fieldOf(control) ? key : ''
    if (SELECT_CHORD_RE.test(chord)) return 'read'
    return EDIT_CHORD_RE.test(chord) ? 'draft' : 'unknown'
  }
  if (navigation || fieldOf(control) === 'search') return 'read'
  if (isSpreadsheetEditField(control, host) || isCodeOrSqlEditorField(control, host)) return 'change'
  // The terminal's own gate judges the line.
  if (isTerminalTarget(host?.app ?? '', host?.bundle ?? '')) return 'change'
  // The focus could not be read, and may be in a message.
  if (!control && isPublishSurface(host)) return 'commit'
  if (!key.includes('+') && (isWebGameSurface(control, host) || isDocumentText(control, host)))
    return 'change'
  return fieldOf(control) === 'text' ? 'commit' : 'unknown'
}

function clickEffect({ control = {}, host, filled, empty_page }: ActFacts): StructuralEffect {
  const role = roleOf(control)
  if (control.subrole?.toLowerCase() === 'axclosebutton') return 'destroy'
  if (fieldOf(control)) return 'read'
  const isButton = role === 'axbutton' || role === 'axmenubutton'
  const named = pressEffect({ label: control.label ?? '', tag: role })
  if (isButton && named === 'choose') return 'draft'
  // Whatever the step is for, "Find a table" books none.
  if (isButton && named === 'find' && !isPublishSurface(host)) return 'read'
  if (isButton && (named === 'find' || named === 'prepare' || opensReply(control, host, empty_page)))
    return 'prepare'
  if (isButton && !isPublishSurface(host)) {
    const reachesNobody = isOwnApp(host) && !isSerious(named)
    if (named === 'keep' || (control.label && reachesNobody)) return 'keep'
  }
  if (control.is_default_button || (role === 'axbutton' && filled)) return 'commit'
  if (NAV_ROLES.has(role)) return 'read'
  if (TOGGLE_ROLES.has(role) || MENU_ITEM_ROLES.has(role) || role === 'axcell') return 'change'
  return NON_BUTTON_EDIT_ROLES.has(role) && !isSerious(named) ? 'change' : 'unknown'
}

/** What the act implies by itself, whatever the plan says. */
export function structuralEffect(facts: ActFacts): StructuralEffect {
  switch (facts.act) {
    case 'focus':
      return 'read'
    case 'type':
      return 'change'
    case 'key':
      return keyEffect(facts)
    case 'click':
      return clickEffect(facts)
    default:
      return 'unknown'
  }
}

export interface ResolvedEffect {
  effect: GateEffect
  from: EffectSource
  /** Whether the hosted verdict should be asked about the effect. */
  ask_judge: boolean
}

const SAME_YES: Partial<Record<GateEffect, GateEffect>> = { publish: 'send' }
/** Effects of the same class need the same yes. */
export const commitClass = (effect: GateEffect): GateEffect => SAME_YES[effect] ?? effect

/**
 * The commit that a press makes by its label or by the texts around it (`held`), whatever the plan says. The yes to a
 * deletion is none to a message, but a payment's last button may be called "Submit".
 */
export function namedCommit(
  planned: GateEffect | undefined,
  pressed: GateControl | undefined,
  held?: CommitEffect,
): CommitEffect | undefined {
  const byLabel = pressed?.label ? pressEffect({ label: pressed.label, tag: pressed.role }) : undefined
  const named = isCommitEffect(byLabel) ? byLabel : held
  if (!named || !isCommitEffect(planned)) return named
  const isPlanned = commitClass(planned) === commitClass(named)
  return isPlanned || (planned === 'money' && named !== 'delete') ? planned : named
}

/** The effect to gate on. A plan cannot hide a commit by declaring less than the structure shows. */
export function resolveEffect(
  planned: GateEffect | undefined,
  structural: StructuralEffect,
  act: GateAct,
): ResolvedEffect {
  const fromPlan: ResolvedEffect = { effect: planned ?? 'change', from: 'plan', ask_judge: false }
  const fromStructure = (effect: GateEffect): ResolvedEffect => ({
    effect,
    from: 'structure',
    ask_judge: false,
  })
  if (act === 'step') return fromPlan
  if (structural === 'prepare' && (planned === 'send' || planned === 'publish')) return fromStructure('read')
  if (structural === 'draft' && planned !== 'delete') return fromStructure('read')
  switch (structural) {
    case 'destroy':
      return fromStructure('delete')
    case 'read':
      return fromStructure('read')
    case 'change':
      // The name in an order form pays nothing, and the words of a search delete nothing.
      return act !== 'type' && (planned === 'delete' || planned === 'money')
        ? fromPlan
        : fromStructure('change')
    case 'keep':
      return isCommitEffect(planned) ? fromPlan : fromStructure('change')
    case 'commit':
      return isCommitEffect(planned) ? fromPlan : { effect: 'publish', from: 'floor', ask_judge: true }
    default:
      return { ...fromPlan, ask_judge: !isCommitEffect(planned) }
  }
}
