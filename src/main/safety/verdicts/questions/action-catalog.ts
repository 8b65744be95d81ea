/*
 * Turns one observed screen into the moves a judge may choose from, keyed by move name with the
 * description as value. A system dialog cuts the catalog down to two moves. Otherwise the general
 * moves are there in every case, and the rest are added only when the observation supports them.
 * Key order follows the object literal, and the tests compare that order.
 */
import { textOr } from '../../../../shared/util/json.ts'
import { isTerminalApp } from '../../../../shared/workspaces/terminals.ts'
import { textsOf, type VerdictInput } from '../input.ts'

/**
 * Matches the whole app name in any letter case, so `securityagent` counts but a longer name that
 * merely contains it does not.
 */
const SYSTEM_DIALOG_APP = /^(?:UserNotificationCenter|SecurityAgent|authorizationhost)$/i
const EDITABLE_ROLE = /input|textarea|textfield|textview|editable|combobox|searchfield/i
const PROMPT_APP = /claude|chatgpt|codex/i
const NATIVE_BATCH_APP = /^(?:Notes|Reminders)$/i
/**
 * The word boundaries matter: "add a note" matches, while "denote it" does not.
 */
const NATIVE_BATCH_TASK = /\b(?:note|reminder)s?\b/i

type CatalogContext = VerdictInput['observed'] & { task?: unknown }

function nativeBatch({ installedApps, preparedBatch, task }: CatalogContext): string | undefined {
  const apps = textsOf(installedApps).filter((app) => NATIVE_BATCH_APP.test(app))
  const [batch, ask] = [textOr(preparedBatch, ''), textOr(task, '')]
  if (apps.length === 0) return undefined
  // A prepared batch is offered before the wording of the task is looked at, so it survives an ask
  // that names neither notes nor reminders.
  if (batch)
    return `Execute the prepared app-native creation batch: ${batch}. Choose only if it exactly matches ASK.`
  // An empty ask passes this check and still gets the general offer; only an ask with other
  // wording loses it.
  if (ask && !NATIVE_BATCH_TASK.test(ask)) return undefined
  return `Create the requested new notes or reminders directly using the app scripting interface in ${apps.join(' or ')} in one batch (Claude prepares its contents first). No window or UI controls are needed. Prefer this over launching the app and typing. Only creation in the default container; no editing, due dates or other operations.`
}

/** The moves that the observed screen allows, each with its description. */
export function actionCatalog(context: CatalogContext): Record<string, string> {
  const app = textOr(context.app, '')
  if (SYSTEM_DIALOG_APP.test(app)) {
    return {
      ask_user:
        'A macOS permission or authentication dialog requires the user to respond. Do not operate it.',
      wait: 'The user is responding to the macOS dialog.',
    }
  }
  // A row is dropped only when `enabled` is exactly false; a row without the property counts as
  // enabled. If the sole field is disabled, click, key, scroll, open_menu and type all disappear.
  const rows = (context.elements ?? []).filter(({ enabled }) => enabled !== false)
  const has = (list: unknown) => Array.isArray(list) && list.length > 0
  const batch = nativeBatch(context)
  // Spreading false or undefined adds no key, which lets each condition sit inside the literal
  // without disturbing the order.
  return {
    wait: 'The app is currently loading or a requested operation is still running.',
    done: 'The observed result proves the entire request is complete.',
    ask_user: 'Progress requires missing user information, authentication or permission.',
    other: 'No offered action safely advances the task. Gather structured state or replan.',
    ...(rows.length > 0 && {
      click: 'Press an enabled observed control that advances the current step.',
      key: isTerminalApp(app)
        ? 'Use an offered shortcut in this terminal. cmd+t opens a fresh shell tab if the current tab is occupied by Claude, Codex or another running program. Do not type shell commands into that program.'
        : 'Use one of the offered keyboard shortcuts in the current window.',
      scroll: 'Reveal more content in the current window.',
      open_menu: 'Open an observed menu to reveal its commands.',
    }),
    ...(rows.some(({ role }) => EDITABLE_ROLE.test(role)) && {
      type: PROMPT_APP.test(app)
        ? 'Fill an observed editable prompt or search field. New prompt text requires Claude generation; typing is not submission.'
        : 'Fill an observed editable field with an exact supplied value; request Claude generation if no suitable value exists.',
    }),
    ...(has(context.runningApps) && { activate_app: 'Switch to an observed running app.' }),
    ...(has(context.installedApps) && {
      open_app:
        'Launch a listed installed app needed for the task, even if no window is open. Prefer a matching app-native batch when it can complete the request directly.',
    }),
    ...(has(context.urls) && { open_url: 'Navigate to one of the supplied HTTP(S) destinations.' }),
    ...(batch && { native_batch: batch }),
    vision:
      'The task explicitly requires visual appearance, a canvas, drawing, or graphical UI/UX inspection. Not for a missing browser connection.',
  }
}
