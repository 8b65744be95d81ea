import { element } from '../apps/element.ts'
import type { PracticeApp } from '../apps/practice-app.ts'
import type { Apps } from './apps.ts'
import { levels, stackAt } from './desk.ts'

export function fillDock(dock: HTMLElement, shown: readonly PracticeApp[], apps: Apps) {
  dock.style.zIndex = stackAt(levels.dock)
  const buttons = shown.map((app) => {
    const button = element('button', { type: 'button', tabIndex: -1, ariaLabel: app.name })
    button.innerHTML = app.icon
    button.append(element('span', { className: 'dock-name', ariaHidden: 'true' }, app.name))
    button.addEventListener('mousedown', (event) => event.preventDefault())
    button.addEventListener('click', () => apps.open(app.name))
    return { app, button }
  })
  dock.append(...buttons.map(({ button }) => button))
  apps.onRunningChange(() => {
    for (const { app, button } of buttons) button.classList.toggle('running', apps.isRunning(app))
  })
}
