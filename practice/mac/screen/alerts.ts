import type { PermissionId } from '../../../src/platform/chromium/protocol.ts'
import { element, type IconName, icon } from '../apps/element.ts'
import { type DeskWindow, levels, newWindowId, stackAt } from './desk.ts'
import { alertOwners } from './system-apps.ts'

export interface AlertText {
  message: string
  detail?: string
  buttons: string[]
  /** The buttons that Return and Escape press. */
  defaultButton?: number
  cancelButton?: number
  /** A field below the text. It gets the keyboard, and Return in it presses the default button. */
  field?: HTMLInputElement
  /** An SVG document. */
  icon?: string
  /** For a standalone alert: the app that shows it. */
  owner?: string
}

/** An alert that stands on the screen by itself. */
export interface AlertWindow {
  id: number
  owner: string
  title: string
  level: number
  element: HTMLElement
}
const standing = new Set<AlertWindow>()
/** The latest first. */
export const alertWindows = () => [...standing].reverse()

/** Shows an alert in the middle of the screen or over a window. Resolves with the index of the pressed button. */
export function showAlert(place: HTMLElement, text: AlertText, level: number, blocked?: HTMLElement) {
  const { message, detail, buttons, defaultButton = 0 } = text
  const cancelButton = text.cancelButton ?? buttons.indexOf('Cancel')
  const before = document.activeElement as HTMLElement | null
  if (blocked) blocked.inert = true
  return new Promise<number>((resolve) => {
    let window: AlertWindow | undefined
    const answer = (index: number) => {
      cover.remove()
      if (window) standing.delete(window)
      if (blocked) blocked.inert = false
      if (before?.isConnected) before.focus({ preventScroll: true })
      resolve(index)
    }
    const row = buttons.map((label, index) =>
      element(
        'button',
        {
          type: 'button',
          className: index === defaultButton ? 'primary' : '',
          onclick: () => answer(index),
        },
        label,
      ),
    )
    const picture = element('div', { className: 'alert-icon', ariaHidden: 'true' })
    picture.innerHTML = text.icon ?? ''
    const box = element(
      'div',
      { role: 'alertdialog', ariaModal: 'true', ariaLabel: message, className: 'alert', tabIndex: -1 },
      picture,
      element('h2', {}, message),
      element('p', {}, detail ?? ''),
      text.field ?? '',
      // The default button comes last, as on macOS.
      element('div', { className: 'alert-buttons' }, ...row.reverse()),
    )
    if (text.owner) {
      window = { id: newWindowId(), owner: text.owner, title: message, level, element: box }
      Object.assign(box.dataset, { app: text.owner, window: window.id })
      standing.add(window)
    }
    const cover = element('div', { className: 'alert-cover' }, box)
    cover.style.zIndex = stackAt(level)
    cover.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && cancelButton >= 0) answer(cancelButton)
      if (event.key === 'Enter' && event.target === text.field) answer(defaultButton)
      event.stopPropagation()
    })
    place.append(cover)
    const first = text.field ?? row.find((button) => button.className === 'primary') ?? box
    first.focus()
  })
}

/** An alert that keeps a window's own content from being used until it is answered. */
export const showSheet = (window: DeskWindow, text: AlertText) =>
  showAlert(window.element, text, levels.alert, window.content)

const prompts: Record<PermissionId, { sign: IconName; message: string; detail: string; pane?: string }> = {
  microphone: {
    sign: 'microphone',
    message: '“Jarn” would like to use the microphone.',
    detail: 'Jarn listens so that you can talk to it.',
  },
  automation: {
    sign: 'arrows',
    message: '“Jarn” would like to control other apps.',
    detail: 'It can then read their documents and do in them what you ask for.',
  },
  documents: {
    sign: 'folder',
    message: '“Jarn” would like to access files in your Documents folder.',
    detail: 'It can then work with them.',
  },
  calendar: {
    sign: 'calendar',
    message: '“Jarn” would like to access your calendar.',
    detail: 'It can then answer questions about your appointments.',
  },
  reminders: {
    sign: 'list',
    message: '“Jarn” would like to access your reminders.',
    detail: 'It can then read them and add new ones.',
  },
  contacts: {
    sign: 'card',
    message: '“Jarn” would like to access your contacts.',
    detail: 'It can then look up numbers and addresses.',
  },
  screen: {
    sign: 'desk',
    message: '“Jarn” would like to see this screen.',
    detail: 'Allow it in the settings, under Privacy & Security.',
    pane: 'Privacy_ScreenCapture',
  },
  accessibility: {
    sign: 'person',
    message: '“Jarn” would like to control this Mac using accessibility features.',
    detail: 'Allow it in the settings, under Privacy & Security.',
    pane: 'Privacy_Accessibility',
  },
  input: {
    sign: 'keyboard',
    message: '“Jarn” would like to notice the keys that you press in any app.',
    detail: 'Allow it in the settings, under Privacy & Security.',
    pane: 'Privacy_ListenEvent',
  },
}

/** The system's question; some permissions are given only in the settings, which it can open. */
export async function askPermission(
  screen: HTMLElement,
  permission: PermissionId,
  openAddress: (address: string) => void,
): Promise<boolean> {
  const { sign, pane, ...text } = prompts[permission]
  const buttons = pane ? ['Open Settings', 'Deny'] : ['Allow', 'Don’t Allow']
  const alert = { ...text, buttons, icon: icon(sign).innerHTML, owner: alertOwners.prompt }
  const agreed = (await showAlert(screen, alert, levels.prompt)) === 0
  if (agreed && pane) openAddress(`x-apple.systempreferences:com.apple.preference.security?${pane}`)
  return agreed && !pane
}
