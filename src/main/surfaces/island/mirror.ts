import type { SystemName } from '../../../platform/operating-system.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { localizeOwnLine } from '../../../shared/island/platform-wording.ts'
import { type IslandState, RESET_STATE } from '../../../shared/island/state.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { guideActive, type IslandModel } from './model.ts'

interface MirrorDeps {
  system: SystemName
  /** Called with the merged state after every update and reset. */
  onContent(content: Readonly<IslandState>): void
  onGuideChanged(): void
}

/** Rewords Jarn's own lines for Windows. What the user said and the text of answers stay as they are. */
export function localizeIslandLines(patch: IslandState, system: SystemName): IslandState {
  if (system !== 'win32') return patch
  const localized = { ...patch }
  const lines = ['question', 'sessionPeek', 'intent', 'workingLabel'] as const
  for (const key of patch.transcriptBy === 'jarn' ? ([...lines, 'transcript'] as const) : lines) {
    const line = patch[key]
    if (typeof line === 'string') localized[key] = localizeOwnLine(line, system)
  }
  const { paused, permission } = patch
  if (paused?.text) localized.paused = { ...paused, text: localizeOwnLine(paused.text, system) }
  if (permission?.reason) {
    localized.permission = { ...permission, reason: localizeOwnLine(permission.reason, system) }
  }
  return localized
}

/** Sends changes of the island's state to its page. */
export function createMirror(model: IslandModel, deps: MirrorDeps) {
  const taps = createListeners<[IslandState]>('island update')

  const send = (patch: IslandState) =>
    emitDomainEvent(model.window, IPC_DOMAIN.island, 'island:update', patch)

  function apply(patch: IslandState): void {
    const wasActive = guideActive(model)
    Object.assign(model.content, patch)
    deps.onContent(model.content)
    if (guideActive(model) !== wasActive) deps.onGuideChanged()
    send(patch)
  }

  return {
    /** Subscribes to every update, but not to resets. Returns an unsubscribe function. */
    onIslandUpdate: taps.add,

    updateIsland(change: IslandState): void {
      const patch = localizeIslandLines(change, deps.system)
      taps.emit(patch)
      apply(patch)
    },

    reset: () => apply(RESET_STATE),

    /** For a page that has just loaded: a permission card or a held question must survive a page crash. */
    resend: () => send(model.content),
  }
}
