import { appIcon, element, oneWindow } from './element.ts'
import { fileAddress } from './file-tree.ts'
import { files } from './home-files.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'
import { createShell } from './shell.ts'

function openTerminal(mac: MacForApps) {
  const open = (what: string) => mac.openAddress(what.startsWith('/') ? fileAddress(what) : what)
  const shell = createShell({ files, open })
  const lines: string[] = []
  let at = 0

  const log = element('pre', { role: 'log', ariaLabel: 'Output' })
  const prompt = element('label', { htmlFor: 'terminal-line' })
  const line = element('input', {
    id: 'terminal-line',
    ariaLabel: 'Command line',
    autocomplete: 'off',
    spellcheck: false,
  })
  const content = element(
    'div',
    { className: 'practice-app terminal' },
    log,
    element('div', { className: 'line' }, prompt, line),
  )

  function showPrompt() {
    prompt.textContent = `robin ${shell.folder().replace(files.home, '~')} % `
  }

  function enter() {
    const typed = line.value
    if (typed.trim() && typed !== lines.at(-1)) lines.push(typed)
    at = lines.length
    if (typed.trim() === 'clear') log.textContent = ''
    else log.append(`${prompt.textContent}${typed}\n${shell.run(typed)}`)
    line.value = ''
    showPrompt()
    content.scrollTop = content.scrollHeight
  }

  line.addEventListener('keydown', (event) => {
    if (event.key === 'Enter') {
      // Otherwise the key would also press the button of an alert that the command shows.
      event.preventDefault()
      enter()
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      at = Math.min(Math.max(at + (event.key === 'ArrowUp' ? -1 : 1), 0), lines.length)
      line.value = lines[at] ?? ''
    }
  })
  content.addEventListener('click', () => {
    if (getSelection()?.isCollapsed) line.focus()
  })

  const window = mac.openWindow({ title: 'Terminal', width: 600, height: 380, content })
  log.textContent = 'Type “help” to see what this terminal can do.\n'
  showPrompt()
  line.focus()
  return { window }
}

const theTerminal = oneWindow(openTerminal)

export const terminal: PracticeApp = {
  name: 'Terminal',
  bundleId: 'practice.terminal',
  icon: appIcon(
    '#2c313a',
    '<path d="m18 24 9 8-9 8M32 42h14" fill="none" stroke="#e8ecf2" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/>',
  ),
  open: (mac) => void theTerminal(mac),
}
