import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { ComputerFocusGuard } from '../../../desktop/focus/computer-focus-guard.ts'
import type { TaskWindow } from '../../../desktop/focus/restore-task-window.ts'
import type { AppRef } from '../../../desktop/focus/same-app.ts'
import { TaskFocusPin } from '../../../desktop/focus/task-focus-pin.ts'
import { isUserActive } from '../../../desktop/focus/user-idle.ts'
import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { type ActWindow, createDangerConsents } from '../../../safety/gate/acts/danger-consent.ts'
import { createObservationMemory } from '../../../safety/gate/acts/observation-memory.ts'
import type { Desktop } from '../executor/deps.ts'

const ACTIVATE_TIMEOUT_MS = 5000

interface FocusListing {
  rows: readonly DesktopWindow[]
  titlesReadable: boolean
  at: number
}

export type RunState = ReturnType<typeof createRunState>

/** The state that the observation, the checks and the actions of a run share, and the reads that all of them make. */
export function createRunState({ platform, apps, windows, perception, accessibility, permissions }: Desktop) {
  const { userIdle } = perception
  /** The ask in which the user was last led to the Accessibility setting. */
  let ledInAsk: string | undefined
  return {
    pin: new TaskFocusPin(),
    guard: new ComputerFocusGuard({ idle: userIdle, now: Date.now }),
    memory: createObservationMemory(),
    consents: createDangerConsents(),
    /** Empty outside a run. */
    ask: '',
    /** The user may ask the same twice. */
    askId: '',
    taskWindow: null as TaskWindow | null,
    /** When the run's last input began; 0 before the first. */
    lastActionAt: 0,
    /** The app that the last observation showed; null once an action of the run may have changed the front. */
    observedFront: null as AppRef | null,
    lastFocusListing: null as FocusListing | null,

    userInputIdle: userIdle,
    userActive: () => isUserActive(userIdle()),
    /** Whether macOS lets Jarn click and type. If not, the user is led to the setting, once for each ask. */
    mayAct(reason: string): boolean {
      if (permissions.accessibilityTrusted()) return true
      if (ledInAsk !== this.askId) permissions.checkAccessibility(reason)
      ledInAsk = this.askId
      return false
    },
    readFront: () => apps.getFrontmostAppInfo({ quiet: true }),
    isJarn: ({ name, bundle }: AppRef) => apps.isJarnApp(name, bundle),

    /** The window that an act goes to, which a consent is bound to. */
    async frontWindow(): Promise<ActWindow> {
      const [front, list, focus] = await Promise.all([
        apps.getFrontmostAppInfo({ quiet: true }),
        windows.listWindows({ fresh: true, quiet: true, axProbe: false }),
        accessibility.readFocusedElement().catch(() => null),
      ])
      const { pid, windowId } = apps.focusOwnerWindow(list.windows, front, process.pid, list.caps.titles) ?? {
        pid: 0,
      }
      // Editors may change blanks and line breaks when they lose the focus to a question.
      const draft =
        focus && ofFocus(focus)?.in_field === 'text' && oneLine(`${focus.label ?? ''}|${focus.value ?? ''}`)
      return { pid, windowId, ...(draft && { draft }) }
    },

    /** Starts an app on macOS or brings it forward. Returns the error, or an empty string. */
    async activate({ name, bundle }: { name: string; bundle?: string }): Promise<string> {
      // With a path, the system would run any program on the disk.
      if (!bundle && name.includes('/')) return 'not-an-app-name'
      apps.focusGuard.intendedRaise()
      const args = bundle ? ['-b', bundle] : ['-a', name]
      const run = await platform.os
        .run('/usr/bin/open', args, { timeoutMs: ACTIVATE_TIMEOUT_MS })
        .catch(() => null)
      return run?.code === 0 ? '' : run?.stderr.trim() || 'open-failed'
    },
  }
}
