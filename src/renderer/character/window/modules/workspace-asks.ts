/*
 * Takes asks about workspaces, either straight from the user's words or as an order that the loop
 * hands back. Both run through a host bound to one run, so a command still waiting on something
 * falls silent once a newer ask has begun. Open questions live in `commands` between asks: the
 * reply arrives as a new ask and is tried against them before it is read as a new command. A
 * teardown puts a fresh object in place of `commands`.
 */
import type { WorkspaceOrder } from '../../../../shared/loop/events.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { CommandHost, WorkspacesBridge } from '../../workspaces/command-host.ts'
import { matchWorkspaceAsk } from '../../workspaces/workspace-ask.ts'
import { ANOTHER_NAME, createWorkspaceCommands } from '../../workspaces/workspace-commands.ts'

/**
 * For an order handed back that no command takes. A user's ask that is not taken is passed on
 * without a word.
 */
const NOT_UNDERSTOOD_LINE = 'I could not tell which workspace you mean.'

interface WorkspaceAsksDeps {
  jarn: WorkspacesBridge &
    Pick<Window['jarn'], 'platform' | 'openApp' | 'openUrl' | 'inputType' | 'inputKey' | 'frontmostApp'>
  controller: GuideController
}

/** Once its run is stale, the host shows nothing and no longer opens, types or presses anything. */
function recipeHost(
  { jarn, controller }: WorkspaceAsksDeps,
  run: number,
  renewQuestion: (choice?: string) => void,
): CommandHost {
  const { task, island, speaker, questions, local } = controller
  // Compares with the run the host was made for, so a host must not be kept for a later ask.
  const stale = () => task.stale(run)
  const shown =
    <Args extends unknown[]>(show: (...args: Args) => void) =>
    (...args: Args) => {
      if (!stale()) show(...args)
    }
  // A stale step resolves to { ok: false } instead of throwing, so the command sees the same form
  // of result as from a step that failed.
  const acted =
    <Args extends unknown[]>(act: (...args: Args) => Promise<{ ok: boolean }>) =>
    async (...args: Args) =>
      stale() ? { ok: false } : act(...args)

  // Any platform but win32 counts as darwin. The bridge methods are handed over without their
  // object, so they must not rely on `this`. Reading the frontmost app is not tied to the run,
  // unlike the steps that act.
  return {
    platform: jarn.platform === 'win32' ? 'win32' : 'darwin',
    stale,
    islandShow: shown(() => island.islandShow()),
    narrate: shown((text: string) => island.narrate(text)),
    voice: shown((line: string) => speaker.voice(line)),
    finish: shown((message: string, ok: boolean) =>
      ok ? local.finishLocal(message) : local.finish(message, '', false),
    ),
    askQuestion: shown((question: Parameters<CommandHost['askQuestion']>[0]) =>
      questions.presentHeldQuestion({
        ...question,
        onReply(reply, source, choice) {
          // Has to come before the start below, because the new ask is checked against the open
          // questions in `commands`.
          renewQuestion(choice)
          // "Call it Thesis 2" also says which name.
          const words = choice === undefined || choice === ANOTHER_NAME ? reply : choice
          void controller.start(words, { source })
        },
      }),
    ),
    openApp: acted(jarn.openApp),
    openUrl: acted(jarn.openUrl),
    inputType: acted(jarn.inputType),
    inputKey: acted(jarn.inputKey),
    frontmostApp: jarn.frontmostApp,
  }
}

/** Lists, saves, opens and deletes workspaces without the loop. */
export function mountWorkspaceAsks(deps: WorkspaceAsksDeps) {
  const { jarn, controller } = deps
  const { task, telemetry } = controller
  // Replaced on teardown, so read it through this variable each time instead of keeping the
  // object.
  let commands = createWorkspaceCommands({ jarn })

  async function loopWorkspaceCommand(run: number): Promise<boolean> {
    const { ask } = task
    const makeHost = () => recipeHost(deps, run, commands.renewQuestion)
    // The order matters: replies to open questions come before matchWorkspaceAsk, so words that
    // could be either go to the question first.
    const rungs = [
      {
        name: 'workspace-name-reply',
        applies: commands.workspaceNamePending,
        attempt: () => commands.tryWorkspaceNameReply(ask, makeHost),
      },
      {
        name: 'workspace-pick-reply',
        applies: commands.workspacePickPending,
        attempt: () => commands.tryWorkspacePickReply(ask, makeHost),
      },
      {
        name: 'workspace-replace-reply',
        applies: commands.workspaceReplacePending,
        attempt: () => commands.tryWorkspaceReplaceReply(ask, makeHost),
      },
      {
        name: 'workspace-ask',
        applies: () => matchWorkspaceAsk(ask) !== undefined,
        attempt: () => commands.tryWorkspaceCommand(ask, makeHost(), { door: true }),
      },
    ]
    for (const { name, applies, attempt } of rungs) {
      // Called when its turn comes, so it sees what an earlier attempt may have changed. A rung
      // that applies but does not take the ask leaves it to the next.
      if (!applies()) continue
      const isTaken = await attempt()
      // Looked at before isTaken. A run that was overtaken is closed as aborted under its own
      // number and still claimed, so the old ask goes no further.
      if (task.stale(run)) {
        telemetry.finalizeTask('workspace', 'aborted', {}, run)
        return true
      }
      if (!isTaken) continue
      task.active = false
      telemetry.routeLog('workspace', name)
      // Only an explicit false counts as giving up; a task without a finished state is logged as
      // done.
      telemetry.finalizeTask(
        'workspace',
        task.getState().finished?.ok === false ? 'gave_up' : 'done',
        {},
        run,
      )
      return true
    }
    return false
  }

  /** The task stays open until the command has ended it. */
  async function carryOut(order: WorkspaceOrder): Promise<void> {
    const run = task.runId
    const host = recipeHost(deps, run, commands.renewQuestion)
    const isTaken = await commands.tryWorkspaceCommand(task.ask, host, { verdict: order })
    // On a stale run the active flag and the island belong to the newer ask, so only the telemetry
    // of the old run is closed.
    if (!task.stale(run)) {
      task.active = false
      if (!isTaken) controller.local.finish(NOT_UNDERSTOOD_LINE, NOT_UNDERSTOOD_LINE, false)
      telemetry.routeLog('workspace', 'handed-back')
    }
    telemetry.finalizeTask('workspace', task.stale(run) ? 'aborted' : isTaken ? 'done' : 'gave_up', {}, run)
  }
  // True means that the order was accepted, not that it is done. The user learns the outcome from
  // the host.
  controller.carryOutWorkspace = (order) => {
    withoutWaiting(() => carryOut(order))
    return true
  }

  return {
    // Looks up `commands` on each call, so after a teardown the fresh object answers.
    questionPending: () => commands.workspaceQuestionPending(),
    release: releaseAll(
      controller.askClaims.register('workspaces', { asTask: loopWorkspaceCommand }),
      // Forgets an open question for a name or a pick.
      controller.onTeardown(() => {
        commands = createWorkspaceCommands({ jarn })
      }),
    ),
  }
}
