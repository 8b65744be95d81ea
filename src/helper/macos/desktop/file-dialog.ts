import { basename, dirname, join } from 'node:path'
import { centreOf } from '../../../shared/desktop/frame.ts'
import type { HelperInputs, HelperReplies, UiMapReply } from '../../../shared/desktop/helper/commands.ts'
import type { ElementActions, Elements, Keyboard, Windows } from '../../program/back.ts'
import { type Command, MAYBE_ACTED, Refusal, requestOf, shows } from '../../program/commands/command.ts'
import { typeText } from '../../program/commands/keyboard.ts'
import { type Chord, parseChord } from '../../program/keys.ts'
import { meantFor } from '../../program/meant-element.ts'
import type { ControlMap } from '../elements/ui-map.ts'

const DIALOG_MS = 2000
/** How long the dialog may take to open or close its field for a path, or to show what was typed. */
const FIELD_MS = 1500

/** AppKit's names for the parts of its dialogs, the same in every language. */
const CONFIRM_ID = 'OKButton'
const CANCEL_ID = 'CancelButton'
/** Only a dialog that saves has this field. */
const NAME_FIELD_ID = 'saveAsNameTextField'

/** What the parts are called in English, for dialogs without these names. */
const SAVE = /^(save|export)$/i
const OPEN = /^(open|choose|select|upload|import)$/i
const CANCEL = /^cancel$/i
const NAME_FIELD = /^save as\b/i

const [SELECT_ALL, GO_TO_FOLDER, ENTER, ESCAPE] = ['cmd+a', 'cmd+shift+g', 'enter', 'escape'].map(
  (chord) => parseChord(chord)!,
) as [Chord, Chord, Chord, Chord]

type Control = NonNullable<UiMapReply['rows']>[number]

interface FileDialogDeps extends Pick<ControlMap, 'scan'> {
  elements: Pick<Elements, 'focused'>
  elementActions: ElementActions
  keyboard: Keyboard
  windows: Pick<Windows, 'raise'>
  frontPid(): number
}

interface FileDialog {
  confirm: Control
  cancel: Control
  nameField: Control | undefined
  saves: boolean
}

interface Attempt {
  signal: AbortSignal
  /** False when the user has changed to another app, which would get the keys. */
  isInFront(): boolean
  /** Returns whether the dialog showed it in time. */
  waitFor(look: () => Promise<boolean>): Promise<boolean>
}

/** Returns the command that answers the dialogs in which apps ask for a file or a folder. */
export function createFileDialogCommand(deps: FileDialogDeps): Command<HelperReplies['dialogfile']> {
  const { scan, elements, elementActions, keyboard, windows, frontPid } = deps

  /** Returns a function that finds a control of the app's front window. */
  function controlsOf(pid: number) {
    let rows: Control[] = []
    try {
      rows = scan(pid).rows ?? []
    } catch (error) {
      if ((error as Error).message !== 'no-window') throw error
    }
    return {
      find: (kind: string, name: RegExp) =>
        rows.find(({ role, label }) => role === kind && name.test(label.trim())),
      part: (name: string) => rows.find(({ identifier }) => identifier === name),
      hasButton: (name: string) => rows.some(({ role, label }) => role === 'AXButton' && label === name),
      textFields: rows.filter(({ role, subrole }) => role === 'AXTextField' && subrole !== 'AXSearchField'),
    }
  }

  /** Undefined also when the app has no window. */
  function findDialog(pid: number): FileDialog | undefined {
    const { find, part, textFields } = controlsOf(pid)
    const cancel = part(CANCEL_ID) ?? find('AXButton', CANCEL)
    const confirm = part(CONFIRM_ID) ?? find('AXButton', SAVE) ?? find('AXButton', OPEN)
    if (!cancel || !confirm) return undefined
    const named = part(NAME_FIELD_ID)
    const nameField =
      named ?? find('AXTextField', NAME_FIELD) ?? (textFields.length === 1 ? textFields[0] : undefined)
    return { cancel, confirm, saves: named !== undefined || SAVE.test(confirm.label.trim()), nameField }
  }

  /** Replaces the text of the field that has the keyboard. */
  async function fill(text: string, { signal, isInFront, waitFor }: Attempt): Promise<void> {
    if (!isInFront()) throw new Refusal('not-in-front')
    await keyboard.press(SELECT_ALL)
    await typeText(keyboard, text, signal)
    if (!(await waitFor(async () => (await elements.focused())?.value === text)))
      throw new Refusal('path-not-entered')
  }

  /** Shows a folder in the dialog, or selects a file, by its path. */
  async function goTo(path: string, attempt: Attempt): Promise<void> {
    const before = await elements.focused()
    await keyboard.press(GO_TO_FOLDER)
    let field = before
    const hasOpened = async () => {
      field = await elements.focused()
      return field?.editable === true && field.id !== before?.id
    }
    if (!(await attempt.waitFor(hasOpened))) throw new Refusal('no-path-field')
    const hasClosed = async () => (await elements.focused())?.id !== field?.id
    try {
      await fill(path, attempt)
      await keyboard.press(ENTER)
      if (!(await attempt.waitFor(hasClosed))) throw new Refusal('path-not-found')
    } catch (error) {
      // In the dialog itself, this key would cancel it.
      if (attempt.isInFront() && !(await hasClosed())) await keyboard.press(ESCAPE)
      throw error
    }
  }

  async function press(button: Control): Promise<void> {
    try {
      const { label } = button
      await elementActions.act(
        centreOf(button.frame),
        { kind: 'press' },
        meantFor('press', { tag: 'button', label }),
      )
    } catch (error) {
      // The app may answer only when it has opened the file.
      if ((error as Error).message !== MAYBE_ACTED) throw error
    }
  }

  async function choose(
    { op, path: given, filename }: HelperInputs['dialogfile'],
    pid: number,
    attempt: Attempt,
  ): Promise<void> {
    if (!given) throw new Refusal('usage')
    const path = filename ? join(given, filename) : given
    await goTo(op === 'save' ? dirname(path) : path, attempt)
    // Its parts may have moved.
    const dialog = findDialog(pid)
    if (op === 'save') {
      // The name would replace the text of the document behind it.
      if (!dialog) throw new Refusal('no-active-dialog')
      // Where there are several without a name, it is the one that has the keyboard again.
      if (dialog.nameField) await elementActions.act(centreOf(dialog.nameField.frame), { kind: 'focus' })
      else if (!(await elements.focused())?.editable) throw new Refusal('no-name-field')
      await fill(basename(path), attempt)
    }
    attempt.signal.throwIfAborted()
    if (dialog) await press(dialog.confirm)
  }

  return async ({ input, signal }) => {
    const asked = requestOf<HelperInputs['dialogfile']>(input)
    const { op, timeoutMs = DIALOG_MS } = asked
    const deadline = performance.now() + timeoutMs
    const timeLeft = () => deadline - performance.now()
    const waitFor: Attempt['waitFor'] = (look) => shows(look, Math.min(FIELD_MS, timeLeft()), signal)

    const front = frontPid()
    const pid = asked.pid ?? front
    const dialog = findDialog(pid)
    if (op === 'inspect')
      return { ok: true, present: dialog !== undefined, ...(dialog && { hasSaveField: dialog.saves }) }
    if (!dialog || (op !== 'cancel' && dialog.saves !== (op === 'save')))
      throw new Refusal('no-active-dialog')

    const isInFront = () => frontPid() === pid
    if (pid !== front) {
      await windows.raise({ pid })
      if (!(await waitFor(async () => isInFront()))) throw new Refusal('not-in-front')
    }
    if (op === 'cancel') await press(dialog.cancel)
    else await choose(asked, pid, { signal, isInFront, waitFor })
    // Whether a file may be replaced is the user's to answer, in a dialog that has only the label "Cancel" in common with this one.
    const isGone = async () =>
      !(op === 'save' ? controlsOf(pid).hasButton(dialog.cancel.label) : findDialog(pid))
    if (!(await shows(isGone, timeLeft(), signal))) throw new Refusal('dialog-still-open')
    return { ok: true, method: 'ax' }
  }
}
