/*
 * Builds the dock's row of app buttons and hands back a switch for one more icon at its end. A
 * click on an app's button opens that app by name, and the running marks are set again for every
 * shown app whenever the apps report a change.
 */
import { appIcon, element } from '../apps/element.ts'
import { dockNameOf } from '../apps/language.ts'
import type { PracticeApp } from '../apps/practice-app.ts'
import type { Apps } from './apps.ts'
import { levels, stackAt } from './desk.ts'

export const jarnIcon = appIcon(
  '#2f6df6',
  '<g fill="#fff"><rect x="11" y="29" width="5" height="11" rx="2.5"/><rect x="48" y="29" width="5" height="11" rx="2.5"/><path fill-rule="evenodd" d="M15 34c0-11 6-17 17-17s17 6 17 17v3c0 7-5 11-17 11s-17-4-17-11Zm8-4a2.4 2.4 0 0 1 4.8 0v4a2.4 2.4 0 0 1-4.8 0Zm13.2 0a2.4 2.4 0 0 1 4.8 0v4a2.4 2.4 0 0 1-4.8 0ZM28 39.5h8q-.5 3.5-4 3.5t-4-3.5Z"/></g>',
)

function dockButton(name: string, icon: string, onclick: () => void) {
  const button = element('button', { type: 'button', tabIndex: -1, ariaLabel: name, onclick })
  button.innerHTML = icon
  button.append(element('span', { className: 'dock-name', ariaHidden: 'true' }, name))
  // Cancelling the press keeps the focus where it is; the click still fires.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  return button
}

/** Returns a function that shows or removes Jarn's icon. */
export function fillDock(
  dock: HTMLElement,
  shown: readonly PracticeApp[],
  apps: Apps,
  jarnClicked: () => void,
) {
  dock.style.zIndex = stackAt(levels.dock)
  const buttons = shown.map((app) => ({
    app,
    button: dockButton(dockNameOf(app), app.icon, () => apps.open(app.name)),
  }))
  dock.append(...buttons.map(({ button }) => button))
  apps.onRunningChange(() => {
    for (const { app, button } of buttons) button.classList.toggle('running', apps.isRunning(app))
  })
  const jarn = dockButton('Jarn', jarnIcon, jarnClicked)
  jarn.classList.add('running')
  // Appending a button that is already there moves it instead of doubling it, and removing an
  // absent one does nothing, so repeated calls are harmless.
  return (visible: boolean) => (visible ? dock.append(jarn) : jarn.remove())
}
