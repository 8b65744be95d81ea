/** Carries out one tool use of the model, other than those that end the run. */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { menuPathRefusal } from '../../../desktop/menus/menu-path.ts'
import { dialogFileToReceipt, parseDialogFileInput } from '../file-dialogs/request.ts'
import { ACTION_FAILED_TEXT } from '../toolset/failure-texts.ts'
import { COMPUTER_MEMBERS, OBSERVE_MEMBERS } from '../toolset/members.ts'
import { appScript } from './app-script.ts'
import { type ToolResult, type ToolUse, targetLabelFrom, toolResultText } from './bookkeeping.ts'
import { pressedLabel } from './clicked-row.ts'
import { noteOutcome, performWithConsent } from './consent.ts'
import { formatDomSnapshotForModel } from './context/dom-snapshot.ts'
import type { ActOutcome } from './deps.ts'
import { normalizeZoomRect, pointsOutsideFrame, scaleModelInputToCapture } from './geometry.ts'
import { addReceipt, type Run } from './run.ts'
import { actSequence, formatActSequenceStatusLine } from './sequence/act-sequence.ts'
import { judgeStep } from './sequence/judge-step.ts'
import { parseAxMenuPath } from './sequence/steps.ts'
import { normalizeHighlightTargets } from './targets.ts'
import { executeZoom } from './zoom.ts'

export const failed = (content: string): ToolResult => ({ content, is_error: true })
/**
 * Takes the error text that noteOutcome returns; no text means that the act went through.
 */
const resultOf = (error: string | undefined, content = 'Done.'): ToolResult =>
  error ? failed(error) : { content }

async function runSequence(run: Run, input: JsonObject): Promise<ToolResult> {
  const status = await actSequence(run, listOf(input.steps))
  const snapshot = formatDomSnapshotForModel(status.domSnapshot)
  // Text from the page is recorded with its URL as the source, as showScreen does for the text of
  // the screen.
  if (snapshot)
    run.deps.outflow(run.request.askId).read({ text: snapshot, from: textOr(status.domSnapshot?.url, '') })
  const texts = [formatActSequenceStatusLine(status), snapshot].filter(Boolean)
  const zoomed = status.zoomFrameRef ? [{ type: 'frame', id: status.zoomFrameRef }] : []
  // A failed sequence keeps its status line, snapshot and picture, so the model can see how far it
  // came.
  return {
    content: [...texts.map((text) => ({ type: 'text', text })), ...zoomed],
    ...(!status.ok && { is_error: true }),
  }
}

async function callToolset(run: Run, { id, name, input: given }: ToolUse): Promise<ToolResult> {
  const { deps, screen, shown } = run
  // Checked before scaling, because the model's coordinates and the size named in the message are
  // both in pixels of the screenshot it was shown.
  if (pointsOutsideFrame(given, shown?.frame))
    return failed(
      `Not executed: the coordinate is outside the ${shown?.frame?.modelW}x${shown?.frame?.modelH} screenshot.`,
    )
  const input = scaleModelInputToCapture(given, shown?.frame)
  const toolUse = { type: 'tool_use', id, name, input, toolset_name: 'computer' } as const
  // The guard is read inside the closure, so each run of it takes the guard of the screen at that
  // moment.
  const perform = () =>
    run.attempt(
      () => deps.computerAct.computerToolset({ toolUse, extras: { guard: screen.current().guard } }),
      undefined,
    )
  const reply = await performWithConsent(run, perform, (each) => each?.exec)
  if (!reply) return failed(ACTION_FAILED_TEXT)

  const { content, is_error } = reply.result
  const { x, y } = reply.exec ?? {}
  // The reply is in capture pixels and the model thinks in screenshot pixels, so it is scaled
  // back: x = 500 in a capture 2000 wide becomes 250 in a screenshot 1000 wide.
  if (name === 'cursor_position' && shown?.frame && x !== undefined && y !== undefined) {
    const { modelW, modelH, capW, capH } = shown.frame
    return { content: `X=${Math.round((x * modelW) / capW)},Y=${Math.round((y * modelH) / capH)}` }
  }
  // The screen may have moved on during the wait, so the rows read before it must not be relied
  // on.
  if (name === 'wait') screen.outdate()
  // Tools that only observe have no act to note, so their replies skip this step and cannot fail
  // through it.
  const error = reply.exec && !OBSERVE_MEMBERS.includes(name) ? noteOutcome(run, name, reply.exec) : undefined
  return error ? failed(error) : { content: reply.exec?.note ?? content, ...(is_error && { is_error }) }
}

/** Every turn ends with a screenshot, so taking one here too would only send the picture twice. */
const screenshot = (): ToolResult => ({ content: 'The screenshot follows.' })

async function zoom(run: Run, input: JsonObject): Promise<ToolResult> {
  // Scaled first, so the region is already in capture pixels when it is checked and zoomed.
  const rect = normalizeZoomRect(scaleModelInputToCapture(input, run.shown?.frame))
  if (!rect) return failed('Not executed: region must be [x0, y0, x1, y1] in screenshot pixels.')
  const zoomed = await executeZoom(run, rect)
  return zoomed.ok ? { content: [{ type: 'frame', id: zoomed.frameRef }] } : failed(zoomed.error)
}

/**
 * Goes by the exact name of the app that was in front at the last observation. The result is
 * undefined when no running app has that name.
 */
async function frontPid({ deps, screen }: Run): Promise<number | undefined> {
  const { app } = screen.current()
  return (await deps.apps.runningAppsDetailed()).find(({ name }) => name === app)?.pid
}

const MENU_REFUSALS = {
  'dangerous-item':
    'Not executed: menus never run a command that sends, deletes or pays. Use its button, the context menu or a key: the user is asked there.',
  'quit-item': 'Not executed: menus never quit an app or end the session.',
}

async function pressMenu(run: Run, input: JsonObject): Promise<ToolResult> {
  const path = parseAxMenuPath(input)
  const refusal = menuPathRefusal(path)
  // Refused paths end here, before the gate is consulted or the user is asked anything.
  if (refusal) return failed(MENU_REFUSALS[refusal])
  // The command is judged as a click on a menu item with the last title, so "File > Export" is
  // judged as "Export". The sequence is made up for this one call: with no input emitted and no
  // text filled, the check for unseen text before a payment ends at once.
  const verdict = await judgeStep(
    { run, app: run.screen.current().app, inputEmitted: false },
    { op: 'ax_click' },
    { targetEl: { tag: 'menuitem', label: path.at(-1) ?? '' } },
  )
  if (!verdict.ok) return failed(verdict.hint)
  // Read only after the judgement, which may have waited for the user, so that it belongs to the
  // screen as it is known then.
  const { guard } = run.screen.current()
  const { computerAct } = run.deps
  // The process is looked up anew on each press. Without one nothing is pressed, and the outcome
  // is a plain failure.
  async function press(): Promise<ActOutcome> {
    const pid = await frontPid(run)
    return pid ? computerAct.menuPress({ path, ...guard, pid }) : { ok: false, error: 'app-unknown' }
  }
  const perform = () => run.attempt(press, { ok: false })
  // Passes on the question that judgeStep has already put to the user, if there was one, so that
  // the consent step knows of it.
  const outcome = await performWithConsent(run, perform, (each) => each, verdict.asked?.question)
  return resultOf(noteOutcome(run, 'click', outcome))
}

/** Where no documentation helps, the window's own buttons and their tooltips may. */
async function findCommand(run: Run, input: JsonObject): Promise<ToolResult> {
  const { app, url, guard } = run.screen.current()
  const query = trimmedText(input.query)
  const found = run.deps.findCommands({ app, url, query })
  // A documented answer ends the search; the window is scanned only when there is none.
  if (found) return { content: found }
  const scan = async () => {
    const pid = await frontPid(run)
    return pid ? run.deps.computerAct.windowControls({ pid, query, ...guard }) : []
  }
  const controls = await run.attempt(scan, [])
  // Once the scan has found controls, the rows read before it count as old and the screen is read
  // anew for the next act.
  if (controls.length > 0) run.screen.outdate()
  const listed = controls.map(({ label, role, group }) => `${role} "${label}"${group && ` in "${group}"`}`)
  const none = `Nothing that fits is documented for ${app || 'this app'}.`
  return { content: listed.length > 0 ? `${none} Its window has: ${listed.join('; ')}.` : none }
}

async function activateApp(run: Run, input: JsonObject): Promise<ToolResult> {
  const name = trimmedText(input.app)
  const { guard } = run.screen.current()
  const outcome = await run.attempt<ActOutcome>(() => run.deps.computerAct.activateApp({ name, ...guard }), {
    ok: false,
  })
  return resultOf(noteOutcome(run, 'activate_app', outcome))
}

async function dialogFile(run: Run, input: JsonObject): Promise<ToolResult> {
  const request = parseDialogFileInput(input)
  // Input that cannot be parsed never reaches the dialog code and ends in the same general failure
  // as a call without a result.
  const result =
    request && (await run.attempt(() => run.deps.dialogFile(request, run.request.signal), undefined))
  if (!result) return failed(ACTION_FAILED_TEXT)
  // Noted before the receipt is looked at, since a dialog that reports a failure may still have
  // changed the screen.
  run.screen.noteAct('dialog_file')
  const { ok, out = '' } = dialogFileToReceipt(result)
  return ok ? { content: out } : failed(out)
}

async function highlight(run: Run, input: JsonObject): Promise<ToolResult> {
  // Regions in pixels are read against the screenshot that the model was shown last. Entries that
  // name nothing usable are dropped here, so they do not count in the total below.
  const targets = normalizeHighlightTargets(input.targets, run.shown?.frame)
  const reply = await run.attempt(() => run.deps.computerAct.overlayHighlight(targets), undefined)
  // With six targets of which one is drawn and five wait, the model reads "Highlighted 1 of 6. 5
  // more will follow as the user clicks."
  const later = reply?.queued.length ? ` ${reply.queued.length} more will follow as the user clicks.` : ''
  const content = `Highlighted ${reply?.drawn.length ?? 0} of ${targets.length}.${later}`
  return reply?.ok ? { content } : failed(content)
}

/**
 * Looked up before the members of the computer toolset, so a name found in both is handled here.
 */
const OWN_TOOLS = new Map<string, (run: Run, input: JsonObject) => ToolResult | Promise<ToolResult>>([
  ['screenshot', screenshot],
  ['zoom', zoom],
  ['ax_menu', pressMenu],
  ['find_command', findCommand],
  ['activate_app', activateApp],
  ['dialog_file', dialogFile],
  ['highlight', highlight],
  ['app_script', appScript],
])

export async function runToolUse(run: Run, use: ToolUse): Promise<ToolResult> {
  const { name, input } = use
  // A sequence writes a receipt for each of its acts.
  if (name === 'act_sequence') return runSequence(run, input)
  const own = OWN_TOOLS.get(name)
  // An unknown name returns before the receipt is written, so receipts list only tools that exist.
  if (!own && !COMPUTER_MEMBERS.includes(name)) return failed(`Not executed: there is no tool "${name}".`)
  const result = await (own ? own(run, input) : callToolset(run, use))
  // Written for failures as well, with the result's text as the error. The label is looked up in
  // the rows shown to the model, not in the newer ones that the act may have led to.
  addReceipt(run, {
    action: name,
    targetLabel: targetLabelFrom(input, run.shown?.observation.elements ?? []),
    pressed: pressedLabel(run, use),
    verified: !result.is_error,
    error: result.is_error && toolResultText(result),
  })
  return result
}
