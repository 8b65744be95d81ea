import { join } from 'node:path'
import {
  type Command,
  numbersOf,
  Refusal,
  requestOf,
  shows,
} from '../../../../src/helper/program/commands/command.ts'
import type { HelperInputs, HelperReplies } from '../../../../src/shared/desktop/helper/commands.ts'
import { runScript } from '../../chromium/screen-page.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { MacForHelper, MacForTools } from '../deps.ts'
import { callOn } from '../nodes.ts'
import type { ReadWindow, Sight } from '../sight.ts'

/** How long an app may take to close a window after the answer. */
const CLOSE_MS = 150
const DIALOG_MS = 2000

/** What the buttons of a question about unsaved changes say. */
const answers: Record<string, RegExp> = {
  save: /^save/i,
  discard: /^(don.t save|delete|discard)/i,
  cancel: /^cancel/i,
}

/** The command of Windows that tells what blocks input to the apps. */
export const createDesktopState =
  (mac: MacForHelper, sight: Sight): Command<HelperReplies['desktopstate']> =>
  async ({ args }) => {
    const { locked } = mac.state()
    const front = await sight.front()
    const own = { elevated: false, integrity: 'medium' }
    const asked = /^--(hwnd|pid)=(\d+)$/.exec(args[0] ?? '')
    const windows = await sight.windows()
    const factsOf = (window = windows.find(({ app, shown }) => shown && app.pid === front.pid)) => {
      return { hwnd: window?.id ?? 0, pid: window?.app.pid ?? 0, ...own, hung: false, blocksInput: false }
    }
    const target = windows.find(
      ({ id, app }) => (asked?.[1] === 'hwnd' ? id : app.pid) === Number(asked?.[2]),
    )
    return {
      ok: true,
      locked,
      secure: false,
      sessionLocked: locked,
      inputDesktop: locked ? 'Winlogon' : 'Default',
      self: { pid: mac.jarnPid() ?? 0, ...own },
      foreground: factsOf(),
      ...(target ? { target: factsOf(target) } : {}),
      ms: 1,
    }
  }

/** The command that answers a file dialog. */
export const createFileDialogCommand =
  (mac: MacForHelper, sight: Sight): Command<HelperReplies['dialogfile']> =>
  async ({ input, signal }) => {
    const {
      op,
      path = '',
      filename = '',
      pid,
      timeoutMs = DIALOG_MS,
    } = requestOf<HelperInputs['dialogfile']>(input)
    const onScreen = (script: string) => runScript(mac.devtools, mac.screen.session, script)
    const window = `document.querySelector('[data-pid="${Number(pid || (await sight.front()).pid)}"]:has([role=alertdialog])')`
    const field = `${window}?.querySelector('[data-file-dialog]')`
    const kind = await onScreen(`${field}?.dataset.fileDialog`)
    if (op === 'inspect')
      return { ok: true, present: !!kind, ...(!!kind && { hasSaveField: kind === 'save' }) }
    if (!kind || (op !== 'cancel' && op !== kind)) throw new Refusal('no-active-dialog')
    await onScreen(`Object.assign(${field}, { value: ${JSON.stringify(join(path, filename))} })
      .dispatchEvent(new KeyboardEvent('keydown', { key: '${op === 'cancel' ? 'Escape' : 'Enter'}', bubbles: true }))`)
    // A wrong path brings the dialog back, and an existing file raises a question that is the user's to answer.
    if (!(await shows(async () => !(await onScreen(`!!${window}`)), timeoutMs, signal)))
      throw new Refusal('dialog-still-open')
    return { ok: true, method: 'ax' }
  }

/** The button that gives such an answer in a window's question about unsaved changes. */
export function findSaveAnswer(window: ReadWindow | undefined, choice = ''): ScreenElement | undefined {
  const label = Object.hasOwn(answers, choice) ? answers[choice]! : undefined
  return window?.elements.find(
    ({ role, name, group }) => role === 'button' && group.role === 'alertdialog' && label?.test(name),
  )
}

/** Returns whether the window closed. */
export async function pressSaveAnswer(
  { devtools, sight }: Pick<MacForTools, 'devtools' | 'sight'>,
  id: number,
  answer: ScreenElement,
  signal = AbortSignal.timeout(10 * CLOSE_MS),
): Promise<boolean> {
  await callOn(devtools, answer, 'function () { this.click() }')
  return shows(async () => !(await sight.windows()).some((each) => each.id === id), CLOSE_MS, signal)
}

/** The command of Windows that answers a question about unsaved changes. */
export const createSavePrompt =
  (mac: MacForHelper, sight: Sight): Command<HelperReplies['saveprompt']> =>
  async ({ args, signal }) => {
    const [id = 0] = numbersOf(args.slice(0, 1))
    if (!Object.hasOwn(answers, args[2] ?? '')) throw new Refusal('usage')
    const answer = findSaveAnswer(
      (await sight.read()).find((each) => each.id === id),
      args[2],
    )
    if (!answer) throw new Refusal('no-prompt')
    return { ok: true, closed: await pressSaveAnswer({ ...mac, sight }, id, answer, signal) }
  }
