import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { AppActions } from '../../../app-knowledge/actions/fire.ts'
import { cardCovers } from '../../../app-knowledge/skill-cards/find-cards.ts'
import type { SelectedTab } from '../../../coding/tab-choice/select-tab.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'
import { closeTabsOf } from '../../loop/checks/close-tabs.ts'
import { type CloseTabsResult, closeTabsText } from '../../loop/os/close-tabs.ts'
import type { LoopTool, StepTrace, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { HandsGateStep, HandsRequest } from '../../tools/hands-contract.ts'
import { handsResultToReceipt } from '../../tools/hands-receipt.ts'
import type { ComputerAct } from '../executor/computer-act.ts'
import { type DialogFileRequest, parseDialogFileInput } from '../file-dialogs/request.ts'
import type { MainHands } from '../hands/main-hands.ts'
import type { HandsProgress } from '../hands/run.ts'
import { DENIED } from '../hands/show-screen.ts'
import type { KeysDeps } from '../keys/deps.ts'
import { parseActions } from '../keys/grammar/parse.ts'
import type { KeysAction } from '../keys/grammar/records.ts'
import { checkFirstPress, runKeys } from '../keys/run-keys.ts'
import { traceText } from '../keys/trace.ts'
import { commandStep } from './command-step.ts'
import { type FrontWindowDeps, focusWindow } from './front-window.ts'
import { gateStepOf } from './gate-step.ts'
import { goalWithContent, goalWithEndState, sessionFromThread } from './goal.ts'
import { type SkillActions, type SkillDeps, skillActions } from './skill-step.ts'
import { createStepAsk } from './step-questions.ts'
import { withTrace } from './step-trace.ts'

const HANDS_BUDGET_MS = 240_000
const CHAT_APP = /\b(?:chat|messages|slack|discord|teams|whatsapp|telegram|signal|messenger)\b/i
const SWITCHED_OFF: ToolReceipt = {
  ok: false,
  error: 'not_allowed',
  out: 'the user has turned off "Use your apps" in Jarn\'s Profile, so nothing was clicked or typed; tell them',
}

export interface ComputerToolDeps extends FrontWindowDeps {
  /** False while the user has switched clicking and typing off. */
  mayUseApps(): boolean
  mayAct: ComputerAct['mayAct']
  /** Resolves to null when none of the ids is a tab. */
  closeTabs(ids: readonly string[], signal: AbortSignal): Promise<CloseTabsResult | null>
  /** Keeps the screenshots of one step on disk. */
  frames?: { begin(askId: string, stepId: string): void; take(): Promise<NonNullable<StepTrace['frames']>> }
  /** Opens the step in the loop gate and pins its app, until `run` ends. `run` gets that app. */
  gateStep<Result>(
    context: ToolRunContext,
    step: HandsGateStep,
    run: (target: HandsRequest['target']) => Promise<Result>,
  ): Promise<Result>
  hands: MainHands
  /** Selects the terminal tab that the ask means. Null when the step's window is no terminal, or the ask names no tab. */
  selectTab(context: ToolRunContext): Promise<SelectedTab>
  dialogStep(request: DialogFileRequest, context: ToolRunContext): Promise<ToolReceipt>
  keysFor(askId: string): KeysDeps
  skills: SkillDeps
  appActions: AppActions
}

function writesIntoChat({ step, situation, interpretation }: ToolRunContext): boolean {
  const row = [...situation.windows, ...situation.tabs].find(({ id }) => id === step.target)
  const app = row?.app ?? (step.target && step.target !== 'front' ? step.target : situation.front.app)
  return CHAT_APP.test(app) || CHAT_APP.test(interpretation?.destination?.kind ?? '')
}

/** A plan may write its message only into the keys, beside a name and an address. */
const longestText = (actions: readonly KeysAction[]): string =>
  actions
    .map((action) => ('type' in action ? action.type : 'paste' in action ? action.paste : ''))
    .reduce((longest, text) => (text.length > longest.length ? text : longest), '')

/** The tool for steps that act on the screen: by a list of keys, a skill, an app's command, a file dialog or the hands. */
export function computerTool(deps: ComputerToolDeps): LoopTool {
  async function closeTabs(ids: string[], { signal }: ToolRunContext): Promise<ToolReceipt> {
    const result = await deps.closeTabs(ids, signal)
    if (!result)
      return { ok: false, error: 'stale_id', out: 'none of those tabs is open; look at the desktop again' }
    const out = closeTabsText(result)
    return result.left.length === 0
      ? { ok: true, out, data: { task_state: 'closed' } }
      : { ok: false, error: 'not_closed', out }
  }

  /** Carries out a list of actions, from the planner or from a skill card. */
  async function keysStep(
    context: ToolRunContext,
    given: unknown = context.step.input.do,
    skill?: SkillActions,
  ): Promise<ToolReceipt> {
    const { step, signal, confirmed, confirm, interpretation } = context
    const parsed = parseActions(given)
    if (!parsed.ok)
      return {
        ok: false,
        error: 'bad_input',
        out: `input.do was refused (${parsed.error}); nothing was pressed`,
      }
    const effect = isCommitEffect(skill?.verb.effect) ? skill.verb.effect : step.effect
    const { actions } = parsed
    // Any chord may be the one that deletes, so the whole step is asked about first.
    const needsYes = effect === 'delete' && !confirmed && !interpretation?.constraints.stop_before
    const firstPress = 'press' in actions[0]! && actions[0].press
    if (needsYes && !firstPress) return { ok: false, error: 'needs_confirm' }
    const refusal = await focusWindow(context, deps)
    if (refusal) return refusal
    const keys = deps.keysFor(context.ask_id)
    if (skill) {
      const front = await keys.desktop.front()
      if (!front || !cardCovers(skill.card, front))
        return {
          ok: false,
          error: 'not_front',
          out: `${skill.card.app} is not in front; nothing was pressed`,
        }
    }

    if (needsYes && firstPress) {
      const result = await checkFirstPress(firstPress, keys, { effect, signal })
      return result?.stopped
        ? { ok: false, error: result.stopped.reason, out: traceText(result, actions) }
        : { ok: false, error: 'needs_confirm' }
    }
    const planned = gateStepOf(context, JSON.stringify(actions))
    planned.message_is_guess = !planned.message
    planned.message ||= longestText(actions)
    const gateStep = skill && isCommitEffect(effect) ? { ...planned, effect } : planned
    const result = await deps.gateStep(context, gateStep, async () => {
      const ran = await runKeys(actions, keys, {
        effect,
        signal,
        recipient: recipientOf(gateStep.destination),
        chat: writesIntoChat(context),
        confirm: confirm && (async (question) => (await confirm(question)) === true),
        composes: skill?.verb.composes,
        never: skill?.verb.never,
      })
      const { stopped } = ran
      // A "no" of the user is no failure, and a download needs no permission.
      const hasFailed = stopped && stopped.reason !== 'held' && !signal.aborted
      const neededInput = hasFailed && !('wait_download' in actions[stopped.at]!)
      return neededInput && !deps.mayAct('keys') ? null : ran
    })
    if (!result) return { ok: false, error: DENIED.input.error, out: DENIED.input.summary }
    const { stopped, trace, downloadedPath, pressed } = result
    const draft = stopped?.draft && { text: stopped.draft, app: (await keys.desktop.front())?.name ?? '' }
    const data = presentFields({ downloadedPath, unread: !trace.at(-1)?.expect?.pass, draft, pressed })
    return { ok: !stopped, out: traceText(result, actions), data, ...(stopped && { error: stopped.reason }) }
  }

  async function skillStep(context: ToolRunContext): Promise<ToolReceipt> {
    const found = skillActions(context, deps.skills)
    if ('ok' in found) return found
    const receipt = await keysStep(context, found.actions, found)
    const { ok, data } = receipt
    // A step that pressed nothing, or was stopped, says nothing about the skill.
    if (data && !context.signal.aborted) deps.skills.record(found.ref, { ok, verified: !data?.unread })
    return receipt
  }

  async function handsStep(context: ToolRunContext): Promise<ToolReceipt> {
    const { ask_id, step, signal, situation, interpretation, confirmed } = context
    const text = step.text?.trim()
    if (!text)
      return {
        ok: false,
        error: 'bad_input',
        out: 'computer needs a goal in text, or a list of actions in input.do',
      }
    const refusal = await focusWindow(context, deps)
    if (refusal) return refusal

    const tab = await deps.selectTab(context)
    if (tab && 'question' in tab)
      return {
        ok: false,
        error: 'needs_user',
        out: 'no terminal tab fits the project that the user named; nothing was typed. Ask which one they mean',
        data: { question: tab.question, choices: tab.candidates },
      }

    const directScreenAct = step.input.directScreenAct === true
    const request = {
      askId: ask_id,
      turnId: step.id,
      task: [
        tab?.line,
        goalWithContent(goalWithEndState(text, step.done_when), step.content_ref, interpretation),
      ]
        .filter(Boolean)
        .join('\n'),
      budgetMs: HANDS_BUDGET_MS,
      step: gateStepOf(context, text),
      signal,
      ...presentFields({
        window: step.target,
        confirmed,
        directScreenAct,
        session: sessionFromThread(situation.thread),
      }),
    }
    const questions = createStepAsk(context)
    const trace = { turns: [], gates: [] } as Required<Pick<StepTrace, 'turns' | 'gates'>>
    const progress: HandsProgress = ({ turns = [], gates = [], beat }) => {
      trace.turns.push(...turns)
      trace.gates.push(...gates)
      if (beat) context.beat?.(beat)
    }
    deps.frames?.begin(ask_id, step.id)
    const result = await deps.gateStep(context, request.step, (target) =>
      deps.hands.run({ ...request, target }, questions.ask, progress),
    )
    const frames = (await deps.frames?.take().catch(() => undefined)) ?? []
    const held = questions.heldPost()
    const out = `nothing was sent; plan this as a step with its true effect, so that the user is asked: ${held}`
    const receipt = held ? { ok: false, error: 'held', out } : handsResultToReceipt(result)
    const traced = withTrace(receipt, trace, frames)
    const after = frames.find(({ frame }) => frame === result.lastObservation)?.shot
    return after ? { ...traced, data: { ...traced.data, shots: { after } } } : traced
  }

  async function run(context: ToolRunContext): Promise<ToolReceipt> {
    const { step } = context
    const tabs = closeTabsOf(step)
    if (tabs) return closeTabs(tabs, context)
    if (!deps.mayUseApps()) return SWITCHED_OFF
    const isDialogStep = step.action === 'dialog_file' || 'dialog_file' in step.input
    const dialog = isDialogStep ? parseDialogFileInput(step.input.dialog_file ?? step.input) : null
    if (dialog)
      return deps.gateStep(context, gateStepOf(context, JSON.stringify(dialog)), () =>
        deps.dialogStep(dialog, context),
      )
    if (trimmedText(step.input.skill)) return skillStep(context)
    if (trimmedText(step.input.command)) return commandStep(context, deps.appActions)
    return step.input.do === undefined ? handsStep(context) : keysStep(context)
  }

  return { lane: 'screen', gate: 'self', run }
}
