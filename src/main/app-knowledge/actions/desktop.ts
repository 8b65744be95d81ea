import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Accessibility } from '../../desktop/accessibility/install.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import type { Input } from '../../desktop/input/install.ts'
import { nativePasteboardBridge } from '../../desktop/input/pasteboard-bridge.ts'
import type { Menus } from '../../desktop/menus/install.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { Windows } from '../../desktop/windows/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'

const OPEN_TIMEOUT_MS = 3000
const RUN_TIMEOUT_MS = 10_000
const OUTPUT_MAX_BYTES = 1_000_000

/** A text element or control of an application. */
export interface ActionRow {
  tag: string
  label: string
}

export interface FieldState {
  match: 'contains' | 'absent' | 'unreadable'
  occurrences?: number
}

/** What an action does and reads on the desktop. A failure is false, 0, "", null or an empty list. */
export interface ActionDesktop {
  frontBundle(): Promise<string>
  /** Launches the application, or brings it to the front. */
  activate(bundleId: string): Promise<boolean>
  /** Opens an address of any scheme in its default application. */
  openUrl(address: string): Promise<boolean>
  pressKeys(chord: string): Promise<boolean>
  pressMenu(pid: number, path: readonly string[]): Promise<boolean>
  run(program: string, args: readonly string[]): Promise<boolean>
  /** 0 when no window of the application is on the screen. */
  findPid(bundleId: string): Promise<number>
  /** `complete` is false when elements may be missing. */
  read(pid: number): Promise<{ rows: readonly ActionRow[]; complete: boolean }>
  windowIds(bundleId: string): Promise<number[]>
  /** Whether the focused field holds a text. Null where the system does not tell. */
  focusedField(text: string): Promise<FieldState | null>
}

export interface ActionDesktopDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run' | 'openAddress'>
  toolchain: Pick<Toolchain, 'resolveExecutable' | 'backgroundEnvironment'>
  helper: Pick<Helper, 'runHelperOnce' | 'getMacDaemonStack'>
  apps: Pick<Apps, 'getFrontmostAppInfo'>
  windows: Pick<Windows, 'listWindows'>
  input: Pick<Input, 'pressKeyCombo'>
  menus: Pick<Menus, 'pressMenu'>
  accessibility: Pick<Accessibility, 'elementsAtDetailed'>
}

export function createActionDesktop(deps: ActionDesktopDeps): ActionDesktop {
  const { os, toolchain, helper, apps, windows, input, menus, accessibility } = deps
  const pasteboard = nativePasteboardBridge({
    os,
    axControlAllowed,
    runHelperOnce: helper.runHelperOnce,
    macBackend: () => helper.getMacDaemonStack().backend,
  })

  /** Whether the work succeeded. Its result may tell a failure by `ok` or by an exit code. */
  async function did(work: () => Promise<unknown>): Promise<boolean> {
    try {
      const { ok = true, code = 0 } = Object(await work())
      return ok === true && code === 0
    } catch {
      return false
    }
  }

  async function windowsOf(bundleId: string) {
    const list = await windows.listWindows({ fresh: true, quiet: true }).catch(() => ({ windows: [] }))
    return list.windows.filter(({ bundle }) => bundle === bundleId)
  }

  return {
    frontBundle: async () => (await apps.getFrontmostAppInfo({ quiet: true })).bundle,
    activate: async (bundleId) =>
      os.name === 'darwin' &&
      /^[A-Za-z\d][\w.-]{0,199}$/.test(bundleId) &&
      did(() => os.run('/usr/bin/open', ['-b', bundleId], { timeoutMs: OPEN_TIMEOUT_MS })),
    openUrl: (address) => did(() => os.openAddress(address)),
    pressKeys: (chord) => did(() => input.pressKeyCombo(chord)),
    pressMenu: (pid, path) => did(() => menus.pressMenu(pid, path)),
    run: (program, args) =>
      did(() =>
        os.run(toolchain.resolveExecutable(program), args, {
          timeoutMs: RUN_TIMEOUT_MS,
          maxBytes: OUTPUT_MAX_BYTES,
          cwd: os.homeFolder,
          environment: toolchain.backgroundEnvironment(),
          cleanEnvironment: true,
        }),
      ),
    findPid: async (bundleId) => (await windowsOf(bundleId)).find(({ onScreen }) => onScreen)?.pid ?? 0,
    async read(pid) {
      try {
        const { elements, completeness } = await accessibility.elementsAtDetailed({ pid, quiet: true })
        return { rows: elements, complete: completeness.complete }
      } catch {
        return { rows: [], complete: false }
      }
    },
    windowIds: async (bundleId) => (await windowsOf(bundleId)).map(({ id }) => id),
    async focusedField(text) {
      const state = await pasteboard.state({ fieldText: text }).catch(() => null)
      return state && { match: state.field, occurrences: state.occurrences }
    },
  }
}
